#pragma once
#include <span>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Which lane to push, once the player can; of all, or of those between which he chooses
LiveAnswer answer_lane_choice(const CoachLiveContext& context, std::string_view locale, std::uint64_t now_ms,
                              std::span<const Json> asked = {});

// "Quinn keeps split pushing, do I answer her?", by whether she can be beaten, and what else there is to do
LiveAnswer answer_side_lane(const CoachLiveContext& context, const Json& facts, const Json& plan,
                            std::string_view locale, std::uint64_t now_ms);

}
