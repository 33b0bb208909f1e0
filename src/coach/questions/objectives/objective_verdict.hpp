#pragma once
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Whether to fight for a great monster in the running match; "next" is the one that appears next.
LiveAnswer answer_objective_fight(const CoachLiveContext& context, std::string_view objective, std::string_view locale,
                                  std::uint64_t now_ms);

}
