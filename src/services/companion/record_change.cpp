#include "services/companion/record_change.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

std::string clip_text_or_default(std::string_view text, std::string_view otherwise) {
    const std::string_view said = trim(text);
    return std::string(said.empty() ? otherwise : first_characters(said, longest_text));
}

LastChange last_change_by(Change change) { return {std::string(trim(change.reason)), change.now_ms}; }

}
