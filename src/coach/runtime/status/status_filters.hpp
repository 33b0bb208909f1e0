#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// False for a status that would only tell the player to look after himself, while nothing says that now is the moment.
bool passive_supply_allows(const Json& status, const Json& snapshot, const Json& active_player, std::string_view role);

}
