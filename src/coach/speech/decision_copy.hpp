#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The match that a card was made in; a line for another one isn't spoken.
struct VoiceContext {
    std::string_view game_id, role, plan_id;
};

// In characters. Whoever answers a question knows it, and says the conclusion alone where the whole would be longer.
inline constexpr std::size_t longest_spoken_answer = 110;

// Writes into the card's `speech` what is said of its decision; {enabled: false} when nothing is.
void apply_voice_copy(Json& card, const VoiceContext& context, std::uint64_t now_ms);

// What the card's status calls to do; null when it doesn't.
const Json& action_decision_evidence(const Json& card);

// Whether an enemy stands in the way, not only the player's own state
bool has_threat_gate(const Json& evidence);

int jungle_call_priority(std::string_view call);

}
