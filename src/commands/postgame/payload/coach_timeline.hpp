#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// The match and its timeline as the service's reviews read them, without what they never look at, and with who dealt
// the damage of each kill: "coach_timeline_v1". Says whether the sources were whole. The players are those of
// player_entry.
Json coach_timeline(std::int64_t game_id, const Json& detail, const Json& timeline, std::int64_t focus,
                    std::string_view source, std::span<const Json> players);

}
