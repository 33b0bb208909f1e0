/*
 * Translates between phases and the client's words by their place in one table, so the labels must
 * keep the enum's order and number.
 */
#include "base/game/game_phase.hpp"
#include <array>
#include <cstddef>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {
// In the order of the phases
constexpr std::array<std::string_view, 13> labels{
    "Unknown",    "None",      "Lobby",           "Matchmaking",  "ReadyCheck", "ChampSelect",      "GameStart",
    "InProgress", "Reconnect", "WaitingForStats", "PreEndOfGame", "EndOfGame",  "TerminatedInError"};
}

std::string_view game_phase_label(GamePhase phase) { return labels[static_cast<std::size_t>(phase)]; }

GamePhase game_phase_named(std::string_view text) {
    const auto found = std::ranges::find(labels, trim(text));
    // The place found is the phase's value: "Lobby" stands at 2, as GamePhase::lobby does.
    return found == labels.end() ? GamePhase::unknown : static_cast<GamePhase>(found - labels.begin());
}

}
