/*
 * Checks how the official timeline is searched for moments in which the player and a teammate die
 * in the enemy base while an enemy comes back to life. Each test adds deaths to a ready-made
 * match, has the evidence built and reads the reason of a candidate or, if there is no evidence,
 * of the whole. The times lie close to the limits, so small changes to them alter what is tested.
 */
#include "coach/reminder_review/official_evidence.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/reminder_review/official_match.hpp"

namespace tarnivel::coach {
namespace {

// Numbers 1 to 5 are the player's team and 6 to 10 the enemies. The killer is an enemy unless
// given, so the player, number 3, takes part in a kill only where a test says so.
struct Death {
    double second;
    int victim, killer = 8;
};

// The reason of the first candidate; empty when there is none
std::string outcome(std::initializer_list<Death> deaths, const char* end = nullptr, double end_at = 0) {
    OfficialMatch match;
    if (end) {
        // The match comes with an end at 1800 seconds. It is removed first, so that only the given
        // end remains.
        match.timeline.member("frames").item(0).member("events").take_items();
        match.add(end_at, end);
    }
    for (const auto& [second, victim, killer] : deaths) match.kill(second, victim, killer);
    const Json evidence = match.evidence();
    EXPECT_EQ(evidence["ready"], Json(true)) << evidence["reason"].to_text();
    return std::string(text_of(evidence["candidates"][0]["reason"]));
}

TEST(OfficialEvidence, FindsWhoStayedTooLongInTheEnemyBase) {
    // The enemy dies at 392 and is back ten seconds later, at 402, between the two deaths of the
    // team at 400 and 405.
    EXPECT_EQ(outcome({{392, 6, 3}, {400, 3}, {405, 2}}), "accepted");
    EXPECT_EQ(outcome({{392, 6, 3}, {400, 3}, {421, 2}}), "") << "not together";
    EXPECT_EQ(outcome({{400, 3}, {405, 2}}), "no_enemy_respawn");
    EXPECT_EQ(outcome({{391, 1}, {391.5, 4}, {392, 6}, {400, 3}, {405, 2}}), "no_enemy_respawn")
        << "an earlier one began";
    // Here the player neither kills nor dies.
    EXPECT_EQ(outcome({{392, 6}, {400, 1}, {405, 2}}), "self_not_involved");
    // The enemy who dies at 406 offsets one of the two losses, which leaves a net loss of one.
    EXPECT_EQ(outcome({{392, 6, 3}, {400, 3}, {405, 2}, {406, 7}}), "net_team_losses_below_two");
    const char* won = R"({"type": "GAME_END", "winningTeam": 100})";
    // The limit is inclusive: a victory at 450 still rules the moment out, and one half a second
    // later doesn't.
    EXPECT_EQ(outcome({{392, 6, 3}, {400, 3}, {405, 2}}, won, 450), "own_victory_within_window");
    EXPECT_EQ(outcome({{392, 6, 3}, {400, 3}, {405, 2}}, won, 450.5), "accepted");
}

TEST(OfficialEvidence, TellsAMomentOnlyOnce) {
    OfficialMatch match;
    // The second moment begins 59 seconds after the first and is a repeat. The third begins 60
    // seconds after the second and 119 after the first, so it counts again.
    for (const double began : {400.0, 459.0, 519.0}) {
        match.kill(began - 8, 6, 3);
        match.kill(began, 3, 8);
        match.kill(began + 5, 2, 8);
    }
    const Json evidence = match.evidence();
    EXPECT_EQ(evidence["occurrences"].size(), 2u);
    EXPECT_EQ(evidence["candidates"][1]["reason"], Json("deduplicated_60s"));
}

TEST(OfficialEvidence, SaysWhyThereIsNone) {
    const struct {
        const char *timeline, *detail, *reason;
    } cases[] = {
        {R"({"frames": []})", "{}", "timeline_unavailable"},
        {R"({"gameId": "7002"})", "{}", "timeline_game_mismatch"},
        {"{}", R"({"mapId": 12})", "official_roster_unbound"},
        {"{}", R"({"participantIdentities": []})", "official_roster_unbound"},
        {"{}", R"({"queueId": 450})", "formal_history_evidence_unknown"},
        {"{}", R"({"gameVersion": "16.22"})", "timeline_life_unavailable"},
    };
    for (const auto& c : cases) {
        OfficialMatch match;
        match.timeline = changed(match.timeline, c.timeline);
        match.detail = changed(match.detail, c.detail);
        EXPECT_EQ(match.evidence()["reason"], Json(c.reason));
    }
    OfficialMatch match;
    // Both documents are sound here; the recording alone is enough to refuse.
    match.match.complete = false;
    EXPECT_EQ(match.evidence()["reason"], Json("recording_incomplete"));
}

}
}
