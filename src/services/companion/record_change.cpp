#include "services/companion/record_change.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

std::string_view trim_or(std::string_view text, std::string_view otherwise) {
    const std::string_view said = trim(text);
    return said.empty() ? otherwise : said;
}

std::string clip_text_or_default(std::string_view text, std::string_view otherwise) {
    return std::string(first_characters(trim_or(text, otherwise), longest_text));
}

LastChange last_change_by(Change change) { return {std::string(trim(change.reason)), change.now_ms}; }

}
