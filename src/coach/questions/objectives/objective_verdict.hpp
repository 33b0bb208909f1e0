#pragma once
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Whether to fight for a great monster in the running match; "next" is the one that appears next. The session may tell
// the game's version.
LiveAnswer answer_objective_fight(const CoachLiveContext& context, std::string_view objective, std::string_view locale,
                                  std::uint64_t now_ms);
// Whoever asks about it is told to leave it, and not merely to wait: so nobody stays or fights for it.
bool is_monster_left_alone(const CoachLiveContext& context, std::string_view monster, std::string_view locale,
                           std::uint64_t now_ms);

}
