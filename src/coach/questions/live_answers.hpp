#pragma once
#include <cstdint>
#include <string_view>
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// The last answers to the player's questions
struct LiveAnswerHistory {};

// "accepted" while the answer may be spoken; else why not: "expired", "not_issued", …
std::string_view live_answer_receipt(const LiveAnswerHistory& history, const Json& decision, std::uint64_t now_ms);

// The same for what answers in the Mayhem mode rest on besides
bool mayhem_question_state(const CoachServices& services, const Json& decision);

// Hands what the player chose among the augments to the question that waits for it. False when none does.
bool publish_mayhem_answer(const CoachServices& services, const Json& reply);

}
