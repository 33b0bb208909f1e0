/*
 * Checks the record made of a fired reminder from its notice, the rules and the tick: which rule
 * it was, what its conditions were and whether the player could notice it.
 */
#include "coach/runtime/fired_reminders.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(FiredReminders, TellWhatFiredAndWhetherItWasNoticed) {
    // Six conditions give five kinds, since the empty one is left out. An area that isn't given
    // reads as unknown, and a roaming enemy without a position as ANY.
    const Json rules = parsed(R"([{"id": "r1", "_logicalRuleId": "l1", "conditions": [
        {"kind": "self_area", "area": "river"}, {"kind": "self_area"}, {"kind": "enemy_role_unseen", "mode": "roam"},
        {"kind": "enemy_role_unseen", "position": "MID"}, {}, {"kind": "stat"}]}])");
    struct Case {
        const char *name, *notice;
        bool live_bubbles;
        const char* expected;
    };
    const Case cases[] = {
        {"by its id", R"({"ruleId": "r1", "fireId": "f"})", true,
         R"({"ruleId": "r1", "logicalRuleId": "l1", "fireId": "f", "kind": "custom", "surfaceAdmitted": true,
             "conditionKinds": ["self_area:river", "self_area:unknown", "enemy_role_unseen:roam:ANY",
                                "enemy_role_unseen:MID", "stat"],
             "delivery": {"speak": true, "showText": false, "sound": null}})"},
        {"by its logical id, unseen", R"({"ruleId": "b1", "logicalRuleId": "l1", "kind": "custom"})", false,
         R"({"ruleId": "b1", "logicalRuleId": "l1", "surfaceAdmitted": false})"},
        {"an unknown rule that only sounds", R"({"ruleId": "x", "speak": false, "sound": "bell"})", true,
         R"({"logicalRuleId": "x", "conditionKinds": [], "surfaceAdmitted": true,
             "delivery": {"speak": false, "showText": false, "sound": "bell"}})"},
        {"nothing to notice", R"({"ruleId": "x", "speak": false})", true, R"({"surfaceAdmitted": false})"},
    };
    const Json none;
    // 1.0005 seconds are 1000.5 ms and are rounded to 1001; the game id is the number in the key,
    // without its plus sign.
    const TickView tick{.client_context = none, .role = MatchRole::mid, .game_time = 1.0005, .game_key = "+17"};
    for (const Case& c : cases) {
        const Json record = fired_reminder_record(tick, {rules, c.live_bubbles}, parsed(c.notice));
        // The listed members alone are compared, so a case can leave out what it isn't about. The
        // initialiser keeps the parsed object alive while its members are walked.
        for (const Json expected = parsed(c.expected); const Json::Member& member : expected.members())
            EXPECT_EQ(record[member.key], member.value) << c.name << ": " << member.key;
        EXPECT_EQ(record["gameId"], Json(17));
        EXPECT_EQ(record["gameTimeMs"], Json(1001));
    }
}

}
}
