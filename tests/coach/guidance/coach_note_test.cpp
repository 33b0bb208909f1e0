/*
 * Checks the notes kept of what the coach told the player: one made from any card, one made from a
 * strategy that was really delivered, and a summary over many. Cards come in several spellings and
 * with fields missing, so most cases settle which source wins and when there is no note at all.
 */
#include "coach/guidance/coach_note.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(CoachNote, IsMadeOfWhatWasShown) {
    struct Case {
        const char* card;
        const char* expected;
    };
    // A note inside the card goes before the tip, and its own trigger and displayed flag are kept;
    // unknown fields such as title are dropped. In the last two cases the preferred field is there
    // but of the wrong type. That gives no note, and neither coach_note nor text steps in.
    const Case cases[] = {
        {R"({"primaryTip": " Ward. ", "gameTime": 60})",
         R"({"schema_version": "coach_note_v1", "trigger": "t", "mainlinePhase": null, "gameTime": 60, "text": "Ward.",
             "source": "realtime_tip", "displayed": true, "recordedAt": 7})"},
        {R"({"coachNote": {"message": "M", "trigger": "own", "displayed": false, "title": "x", "statusBubble": {"x": 1}}})",
         R"({"message": "M", "trigger": "own", "text": "M", "source": "realtime_tip", "displayed": false, "recordedAt": 7,
             "statusBubble": {}, "status_bubble": {}})"},
        {R"({"coachNote": "text", "coach_note": {"message": "M"}})", "null"},
        {R"({"coachNote": {"message": 1, "text": "T"}})", "null"},
    };
    for (const Case& c : cases) EXPECT_EQ(Json(build_coach_note(parsed(c.card), "t", 7)), parsed(c.expected)) << c.card;
}

TEST(CoachNote, OfAStrategySaysWhatItAskedFor) {
    // The blank action gives way to the tip. The time is the card's 60 and not the strategy's 50,
    // but the strategy's expiry of 90 beats the card's 70.
    const auto note = build_delivered_strategy_note(
        parsed(R"({"primaryTip": "Go top.", "gameTime": 60, "expiresAtGameTime": 70, "target": "tower",
                   "strategyDecision": {"action": " ", "gameTime": 50, "expires_at_game_time": 90},
                   "nodeBubble": {"bound_task_id": "t1"}, "coachNote": {"displayed": false}})"),
        "t", 7);
    ASSERT_TRUE(note);
    EXPECT_EQ((*note)["deliveredStrategy"],
              parsed(R"({"action": "Go top.", "boundTaskId": "t1", "expiresAtGameTime": 90, "gameTime": 60,
                         "target": "tower", "trigger": "t"})"));
    // A delivered strategy counts as displayed, whatever the nested note says.
    EXPECT_EQ((*note)["displayed"], Json(true));
    // Hidden, suppressed, or without a primary tip: nothing was delivered.
    for (const char* none :
         {R"({"primaryTip": "x", "show": false})", R"({"primaryTip": "x", "suppressed": true})", R"({"riskTip": "x"})"})
        EXPECT_FALSE(build_delivered_strategy_note(parsed(none), "t", 7)) << none;
}

TEST(CoachNote, SummaryNamesTheLatestFirst) {
    EXPECT_TRUE(build_coach_note_summary(Json::array()).is_null());
    // The 81 letters are one over the limit and get cut to 80 with an ellipsis. The other text has
    // exactly 80 once its spaces are trimmed, and stays whole.
    const Json summary = build_coach_note_summary(
        parsed(fmt::format(R"(["x", {{"displayed": true, "deliveredStrategy": {{"action": "a"}}, "text": "{}"}},
                           {{"trigger": "gank", "message": " {} ", "game_time": 5}}])",
                           std::string(81, 'a'), std::string(80, 'b'))));
    // The stray "x" counts in the total but under no trigger.
    EXPECT_EQ(summary["totalCount"], Json(3));
    EXPECT_EQ(summary["byTrigger"], parsed(R"({"gank": 1, "unknown": 1})"));
    // Comes from the older note, as the newest has no strategy.
    EXPECT_EQ(summary["latestDeliveredStrategy"], parsed(R"({"action": "a"})"));
    EXPECT_EQ(summary["latest"][0],
              Json::object({{"trigger", "gank"}, {"gameTime", 5}, {"source", ""}, {"text", std::string(80, 'b')}}));
    EXPECT_EQ(summary["latest"][1]["text"], Json(std::string(80, 'a') + "…"));
}

}
}
