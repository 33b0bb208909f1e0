#pragma once
#include <cstdint>
#include <optional>
#include "base/game/live_match.hpp"

// The client context is what every tick reasons over: the League client's payload with both line-ups, the lanes and a
// match context. In a running match the game itself knows them best.
namespace tarnivel::coach {

// The context with the line-ups filled in: from an official match context that it brings along, else from the game. Of
// all ten players it keeps what it has where the game tells the positions of some.
Json attach_match_context(Json context, const LiveMatch& match, std::optional<std::int64_t> game_id);

// The line-ups by the positions that the running game tells; null when it doesn't tell enough of them.
Json build_lcu_live_snapshot(const LiveMatch& match);

// From role to champion; null unless all five roles are there, once each.
Json lane_assignments_from_team(const Json& team);

}
