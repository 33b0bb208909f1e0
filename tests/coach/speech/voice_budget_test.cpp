/*
 * Checks how VoiceBudgetLedger limits what the coach says in a match: by a pause between lines, by
 * counts and by seconds of speech. A game must be set first. speak() records lines that were said,
 * and refusal() asks whether one more may follow, without recording it. The answer depends on the
 * time, on the kind of line and on its key.
 */
#include "coach/speech/voice_budget.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

using LineClass = VoiceBudgetLedger::LineClass;

struct VoiceBudget : testing::Test {
    VoiceBudgetLedger ledger;
    // Gives each recorded line a key of its own, beginning with "0".
    int next = 0;
    VoiceBudget() { ledger.reset_voice_budget_for_game("7"); }

    void speak(std::uint64_t at, VoiceBudgetLedger::Line line = {}) {
        EXPECT_TRUE(ledger.record_voice_line(std::to_string(next++), at, line));
    }
    std::string_view refusal(std::uint64_t now, VoiceBudgetLedger::Line line = {},
                             LineClass line_class = LineClass::ordinary, const std::string& key = "new") {
        // An empty text means that the line may be spoken.
        return ledger.check_voice_budget(key, now, line, {}, line_class).value_or("");
    }
};

TEST_F(VoiceBudget, UrgentLinesAreTwoInTwentySeconds) {
    speak(0, {.urgent = true});
    speak(5000, {.urgent = true});
    // The line at 0 still counts after 19'999 ms and drops out after 20'000, which makes room.
    EXPECT_EQ(refusal(19'999, {.urgent = true}), "urgent_budget");
    EXPECT_EQ(refusal(20'000, {.urgent = true}), "");
}

TEST_F(VoiceBudget, OrdinaryLinesLeaveRoom) {
    speak(0);
    EXPECT_EQ(refusal(44'999), "ordinary_cooldown");
    EXPECT_EQ(refusal(45'000), "");
    speak(100'000);
    speak(200'000);
    EXPECT_EQ(refusal(299'999), "window_budget");
    EXPECT_EQ(refusal(300'000), "");
    // With the three above these are nine lines, far enough apart that only the count for the
    // match matters. The tenth is allowed, the next never, however long one waits. Exempt lines
    // and the lane return pass all the same.
    for (int i = 1; i <= 6; ++i) speak(200'000 + 300'000u * static_cast<unsigned>(i));
    EXPECT_EQ(refusal(9'000'000), "") << "the tenth";
    speak(9'000'000);
    EXPECT_EQ(refusal(19'000'000), "match_budget");
    EXPECT_EQ(refusal(19'000'000, {}, LineClass::exempt), "");
    EXPECT_EQ(refusal(19'000'000, {}, LineClass::ordinary, "7:MID:lane_return:lane-return:1"), "");
}

TEST_F(VoiceBudget, AMinuteHoldsTwentySecondsOfSpeech) {
    speak(0, {.duration_ms = 8000});
    speak(1, {.duration_ms = 8000, .companion = true});
    EXPECT_EQ(refusal(50'000, {.duration_ms = 5000}, LineClass::audio_only), "");
    // Both lines count here: 8 + 8 + 5 seconds are 21, more than 20. Without the companion's line
    // it is 13.
    EXPECT_EQ(refusal(50'000, {.duration_ms = 5000}, LineClass::audio_with_companion), "audio_budget");
}

TEST_F(VoiceBudget, NothingIsSaidTwiceInAMatch) {
    speak(0);
    EXPECT_EQ(refusal(90'000, {}, LineClass::exempt, "0"), "already_spoken");
    // The answer is whether it was consumed before, so the first call gives false.
    EXPECT_FALSE(ledger.mark_opportunity_consumed("a"));
    EXPECT_TRUE(ledger.mark_opportunity_consumed("a"));
    EXPECT_EQ(refusal(0, {}, LineClass::exempt, "a"), "opportunity_consumed");
    ledger.reset_voice_budget_for_game("8");
    EXPECT_EQ(refusal(90'000, {}, LineClass::exempt, "0"), "");
    // This ledger was never given a game, and then even an exempt line is refused.
    EXPECT_EQ(VoiceBudgetLedger().check_voice_budget("a", 0, {}, {}, LineClass::exempt), "source_invalid");
}

}
}
