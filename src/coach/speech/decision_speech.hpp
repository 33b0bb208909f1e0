#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Every card that may be spoken carries one decision, the match that it was made in (`voiceContext`), and in `speech`
// what to say of it and when.
namespace tarnivel::coach {

// A status light has a plan and a kind ("danger", "prepare", "go"); other cards have neither.
struct StatusOrigin {
    std::string_view plan_id;
    std::optional<std::string_view> kind;
};

// The last step before a card is shown: says in its `speech` whether and how it is spoken.
void finalize_decision_speech(Json& card, std::string_view game_key, std::string_view role, std::uint64_t now_ms,
                              const StatusOrigin& status = {});

// Whose decision a card carries; each has its own form of speech.
enum class DecisionKind : std::uint8_t {
    companion,
    live_question,
    equipment_notice,
    ward_notice,
    advisor_notice,
    coach_notice,
    lane_return,
};
// Whether the card carries a decision of this kind, and its speech says what that decision says, in the right form.
// Pages hand cards back; what was changed on the way isn't spoken.
bool is_voice_payload(DecisionKind kind, const Json& card);
// A card without a decision of its own: the strategy that was made last, while it still holds.
bool is_current_strategy_voice_payload(const Json& card, std::uint64_t now_ms);

// "GAME:ROLE:WHAT IT IS ABOUT": equal keys are the same line, which is spoken once.
std::optional<std::string> voice_budget_key(const Json& card);

std::uint64_t voice_read_duration_ms(const Json& notice);  // guessed from its text
std::uint64_t narration_paragraph_priority(const Json& paragraph);

}
