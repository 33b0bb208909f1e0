#pragma once
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Which lane to gank: where the enemies have pushed or have no Flash, else where the fight is won most clearly. Where
// the plan names `lanes`, it is one of these.
LiveAnswer answer_best_gank(const CoachLiveContext& context, const Json& facts, const Json& plan,
                            std::string_view locale, std::uint64_t now_ms);

}
