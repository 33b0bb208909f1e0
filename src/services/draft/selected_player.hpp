#pragma once
#include <optional>
#include <string>
#include "services/bridge/service_context.hpp"

namespace tarnivel {
class Json;
}

namespace tarnivel::draft {

// Names the player whose profile was chosen for advice; none while nobody is.
std::optional<std::string> selected_player_context(const bridge::ServiceContext& context);

// What advice may know of that player in this match; null when it isn't his.
Json build_selected_context(const std::string& selected, const Json& client_context, const Json& summoner);

}
