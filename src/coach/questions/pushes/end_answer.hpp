#pragma once
#include <optional>
#include <string_view>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// "Can we end?": by what of their base is open, who is dead for how long, and how far the player has to go
LiveAnswer answer_end(const CoachLiveContext& context, std::string_view locale);
// The same of the enemies
LiveAnswer answer_whether_they_end(const CoachLiveContext& context, std::string_view locale);

// The same for who asks something else, when that is what counts: the match can be ended now, or he stands in their
// base.
std::optional<LiveAnswer> end_in_reach(const CoachLiveContext& context, std::string_view locale);

}
