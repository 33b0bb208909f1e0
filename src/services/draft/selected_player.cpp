#include "services/draft/selected_player.hpp"
#include "base/core/json.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::draft {

std::optional<std::string> selected_player_context(const bridge::ServiceContext&) {
    return missing<"draft: profile for advice">();
}

Json build_selected_context(const std::string&, const Json&, const Json&) {
    return missing<"draft: profile for advice", Json>();
}

}
