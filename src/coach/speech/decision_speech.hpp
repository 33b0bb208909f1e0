#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Says in a card's `speech` whether and how it is spoken.
void finalize_decision_speech(Json& card, std::string_view game_key, std::string_view role, std::uint64_t now_ms);

// Whose decision a card carries; each has its own form of speech.
enum class DecisionKind : std::uint8_t {
    companion,
    live_question,
    equipment_notice,
    ward_notice,
    advisor_notice,
    coach_notice,
    lane_return,
    other,
};
// Whether the card's speech says what its decision says, in the right form.
bool accept_decision_speech(DecisionKind kind, const Json& card, std::uint64_t now_ms);

}
