#pragma once
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Whether to push a lane of the running match: "top", "mid", "bot", or the player's "own".
LiveAnswer answer_push_wave(const CoachLiveContext& context, std::string_view lane, std::string_view locale);

}
