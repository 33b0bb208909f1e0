#pragma once
#include <optional>
#include <string_view>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

// Answers that need no more than what the game itself tells
namespace tarnivel::coach {

// When a great monster appears; "next" is the one that appears next.
LiveAnswer answer_objective_timer(const CoachLiveContext& context, std::string_view objective, std::string_view locale);

// For who is dead and asks whether to push, or whether he may be ganked: "push_wave" or "gank_risk". None for others.
std::optional<LiveAnswer> self_respawn_answer(const LiveMatch& match, std::string_view kind, std::string_view locale);

}
