#pragma once
#include <optional>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Whether to go home, for the reasons for which whoever asks about a push is sent there. `purchase` is what the match's
// item plan says of the next item: see draft::build_purchase_context_for. What the player says of his own state is in
// the match already: see take_said_state.
LiveAnswer answer_recall(const CoachLiveContext& context, const Json& purchase, std::string_view locale,
                         std::uint64_t now_ms);

// For who asks about going home and is there
std::optional<LiveAnswer> answer_at_home(const CoachLiveContext& context, std::string_view locale);
// For who asks whether he is safe there, while no enemy is near
std::optional<LiveAnswer> answer_safe_at_home(const CoachLiveContext& context, std::string_view locale);

// "Is it safe to recall?": whether somebody could reach the player before he is gone. The facts are the match's.
LiveAnswer answer_safe_recall(const Json& facts, std::string_view locale);

}
