#pragma once
#include <string_view>
#include "coach/facts/coach_live_context.hpp"

namespace tarnivel::coach {

// What decides between the player and one enemy, "p7" of the match's facts: the lane's balance at their levels, how the
// match-up usually goes, a way to trade, and whether the enemy's Flash is down. Null where there is no such enemy.
Json build_duel_context(const CoachLiveContext& context, const Json& facts, std::string_view target,
                        std::uint64_t now_ms);

}
