#pragma once
#include <string_view>
#include "services/lcu/client_link.hpp"

// What pages ask of the player inspector. Each gives its document afterwards.
namespace tarnivel::lcu {

// A page that looks at the inspector, or no longer does. It is on while anybody looks.
Json set_player_inspector_active(ClientLink& link, const Scope& scope, std::string_view page, bool active);

Json reload_player_inspector(ClientLink& link, const Scope& scope);

// Of a player in the current match or draft
Result<Json> reload_inspected_player(ClientLink& link, const Scope& scope, std::string_view puuid);

}
