#pragma once
#include <string_view>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// "Should I roam?": by what the player leaves behind, his wave above all
LiveAnswer answer_roam(const CoachLiveContext& context, std::string_view locale);

}
