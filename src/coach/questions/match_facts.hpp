#pragma once
#include <cstdint>
#include "coach/facts/coach_live_context.hpp"

namespace tarnivel::coach {

// What the coach knows of the running match, for whoever answers questions or plans them: the players with their
// whereabouts, timers of great monsters, waves of minions, the player's own place and ways, and the last great events.
// What isn't known is left out, and never a zero.
Json build_live_match_facts(const CoachLiveContext& context, std::uint64_t captured_at_ms, std::uint64_t now_ms);

// What these facts call a player, "p7", and whom they call so; null for any other word
std::string player_id(const LivePlayer& player);
const LivePlayer* player_with_id(const LiveMatch& match, std::string_view id);

}
