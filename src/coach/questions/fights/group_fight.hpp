#pragma once
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Who would win a fight between several: of the players whom the plan names ("players"), or between all who live
LiveAnswer answer_group_fight(const CoachLiveContext& context, const Json& plan, std::string_view locale);

}
