/*
 * Checks the record that tells an earlier match's review that a reminder saved from it has now
 * played. Match holds a valid case, made of rule, card and receipt; each test changes one part and
 * looks at the record, which is null when there is nothing to report.
 */
#include "coach/reminders/library/review_reminders.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {
namespace {

// Rule r1 was saved from match 5 and plays in match 7.
struct Match {
    Json rule = stored_rule("r1", R"({"sound": "ding"})");
    std::string saved_from = "5";
    Json card = parsed(R"({"coachNoticeDecision": {"ruleId": "r1", "fireId": "f1"}})");
    Json receipt = parsed(R"({"gameId": "7", "phase": "started", "receiptId": "p1", "playbackMode": "sound"})");

    // The card must carry the exact text of the rule as it fired; a rule changed after this no
    // longer matches it.
    Match() { card.member("coachNoticeDecision").set("ruleVersion", rule.to_text()); }

    // With a sound name the record is made from that sound, without card and receipt; otherwise
    // from the notice.
    Json record(std::string_view sound = {}) const {
        const ReviewSource sources[] = {{"r1", saved_from, "riot:p", "tarnivel:u"}};
        const Json rules = Json::array({rule});
        const ReviewPlayback playback{sources, rules, "7", "f1", 300.5, 1000};
        return sound.empty() ? review_notice_started_record(playback, card, receipt)
                             : review_sound_started_record(playback, "r1", sound);
    }
};

TEST(ReviewReminders, AreReportedToTheMatchTheyWereSavedFrom) {
    EXPECT_EQ(Match().record(), parsed(R"({"schemaVersion": "review_reminder_started_v1", "ruleId": "r1",
        "sourceGameId": "5", "fireId": "f1", "startId": "1000:p1:f1", "outputMode": "sound", "gameTime": 300.5,
        "clockBasis": "sample_extrapolation_unverified", "hearingVerified": false})"));
    // A sound has no receipt, so its name takes that place in the id. "alert" isn't the sound of
    // r1 and gives no record.
    EXPECT_EQ(Match().record("ding")["startId"], "1000:sound:ding:f1");
    EXPECT_EQ(Match().record("alert"), Json());

    Match branch;
    // The branch plays as b1 but is reported as r1, the id known to the match it was saved from.
    branch.rule = stored_rule("b1", R"({"_logicalRuleId": "r1"})");
    branch.card = parsed(R"({"coachNoticeDecision": {"ruleId": "b1", "logicalRuleId": "r1", "fireId": "f1"}})");
    branch.card.member("coachNoticeDecision").set("ruleVersion", branch.rule.to_text());
    EXPECT_EQ(branch.record()["ruleId"], "r1");
}

TEST(ReviewReminders, SayNothingOfOthers) {
    // Each differs in one way: changed words, switched off, saved from the match now played, no
    // receipt id, and a receipt for the end instead of the start.
    Match edited, off, same_match, unnamed, ended;
    edited.rule.set("text", "Other words.");
    off.rule.set("enabled", false);
    same_match.saved_from = "7";
    unnamed.receipt.set("receiptId", "");
    ended.receipt.set("phase", "ended");
    for (const Match* match : {&edited, &off, &same_match, &unnamed, &ended}) EXPECT_EQ(match->record(), Json());
}

}
}
