/*
 * Turns the client's phase words into enum values and back, and checks that each listed word
 * survives the round trip.
 */
#include "base/game/game_phase.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(GamePhase, HasTheClientsOwnWords) {
    for (const char* word : {"None", "Lobby", "Matchmaking", "ReadyCheck", "ChampSelect", "GameStart", "InProgress",
                             "Reconnect", "WaitingForStats", "PreEndOfGame", "EndOfGame", "TerminatedInError"})
        EXPECT_EQ(game_phase_label(game_phase_named(word)), word);
    EXPECT_EQ(game_phase_named(" InProgress "), GamePhase::in_progress);
    // Spaces around a word are forgiven, but case and extra letters are not.
    for (const char* word : {"", "Unknown", "inprogress", "WatchInProgress"})
        EXPECT_EQ(game_phase_named(word), GamePhase::unknown) << word;
}

}
}
