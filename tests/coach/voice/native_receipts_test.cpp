/*
 * Has receipts written for lines that were not spoken and reads them back from the log as JSON.
 * One test hands in a skipped card and also looks at the alert history; the other hands in
 * verdicts on a reminder rule, each in a room of its own.
 */
#include <gmock/gmock.h>
#include "coach/speech/voice_receipts.hpp"
#include "coach/voice/voice_room.hpp"

namespace tarnivel::coach {
namespace {

struct Receipts : testing::Test {
    VoiceRoom room{R"({"authSession": {"token": "t"}})"};

    // Gives an empty Json unless the log holds exactly one line, so a second receipt makes the
    // comparisons fail.
    Json receipt() const {  // the only one in the log
        const auto lines = room.log.lines();
        if (lines.size() != 1) return {};
        const std::string& line = lines[0];
        return parsed(std::string_view(line).substr(line.find('{')));
    }
    Json history() const {
        const Json snapshot = coach_voice_alert_history(room.context);
        return snapshot["alerts"][0];
    }
};

TEST_F(Receipts, ACardThatWasNeverSpokenSaysWhy) {
    record_coach_voice_receipt(room.context, parsed(R"({"voiceContext": {"gameId": "7001", "role": "MID"}})"), "x");
    EXPECT_THAT(room.log.lines(), testing::IsEmpty()) << "it had no line";
    record_coach_voice_receipt(room.context,
                               parsed(R"({"trigger": "t", "voiceContext": {"gameId": "7001", "role": "MID"},
                                   "speech": {"semanticKey": "k", "receiptId": "r", "text": "Ward."}})"),
                               "source_invalid");
    const Json made = receipt();
    // Game and role are put before the card's own key: 7001, MID and k become 7001:MID:k.
    EXPECT_EQ(made["semanticKey"], Json("7001:MID:k"));
    EXPECT_EQ(made["reason"], Json("source_invalid"));
    EXPECT_EQ(made["source"], Json("t"));
    EXPECT_TRUE(made.contains("topic")) << "null where there is none";
    EXPECT_EQ(history()["status"], Json("skipped"));
    EXPECT_EQ(history()["text"], Json("Ward."));
}

TEST_F(Receipts, ARuleThatStayedSilentNamesTheOther) {
    struct Case {
        const char *reason, *written;
        bool names_other;
    };
    // A reason outside the known ones is written as merged_with_builtin; cooldown_same_side keeps
    // its name but brings no otherRuleId.
    const Case cases[] = {{"merged_with_similar", "merged_with_similar", true},
                          {"same_moment_limit", "same_moment_limit", true},
                          {"cooldown_same_side", "cooldown_same_side", false},
                          {"anything", "merged_with_builtin", false}};
    for (const Case& c : cases) {
        VoiceRoom own;
        reminder_voice_verdict(
            own.context, "7001",
            Json::object({{"ruleId", "r1"}, {"gameTime", 95.5}, {"reason", c.reason}, {"text", "Ward."}}));
        const std::string line = own.log.lines().at(0);
        const Json made = parsed(std::string_view(line).substr(line.find('{')));
        EXPECT_EQ(made["reason"], Json(c.written));
        // The rule id goes in as JSON text, quotes included, but the receipt id below takes it
        // bare, followed by the game time 95.5.
        EXPECT_EQ(made["semanticKey"], Json(R"(custom:"r1")"));
        EXPECT_EQ(made["receiptId"], Json("merged:r1:95.5"));
        EXPECT_EQ(made.contains("otherRuleId"), c.names_other) << c.reason;
    }
}

}
}
