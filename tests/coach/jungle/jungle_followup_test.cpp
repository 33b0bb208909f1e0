/*
 * Checks the record of what the player did after a call. A JungleCallFollowup collects positions
 * by second and kills by event id, and evaluate_jungle_followup closes it at a given time into one
 * document. recent_champion_kills supplies kills from live match data, and
 * take_expired_jungle_followup closes a pending follow-up whose time has run out and clears it.
 * Values without evidence stay null instead of becoming false or zero.
 */
#include "coach/jungle/jungle_followup.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// Zero milliseconds corresponds to game time 600. The call's expiry at 50'000 lies beyond the
// 45-second limit, so the limit ends this follow-up unless a test moves the expiry forward.
JungleCallFollowup followup() {
    return {.call_event_id = "7:1",
            .call = {.kind = JungleCallKind::countergank, .lane = "bot", .expires_at_ms = 50'000},
            .started_at_ms = 0,
            .start_game_time = 600,
            .game_time = 640};
}

TEST(JungleFollowup, FillsShortGapsBetweenSightings) {
    JungleCallFollowup short_gap = followup();
    // The key is the second since the start; the value is the position and the exact millisecond.
    short_gap.positions[2] = {{10'000, 6000}, 2000};
    short_gap.positions[6] = {{13'000, 2000}, 5900};
    Json record = evaluate_jungle_followup(short_gap, 610.2, 10'200, "expired");
    // The 10.2 seconds count as 11, rounded up.
    EXPECT_EQ(record["totalSeconds"], Json(11));
    // The sightings are 3.9 seconds apart, so seconds 3, 4 and 5 are filled in. With the two
    // sightings that makes 5 known seconds.
    EXPECT_EQ(record["interpolatedPositionSeconds"], Json(3));
    EXPECT_EQ(record["positionSeconds"], Json(5));
    EXPECT_EQ(record["enteredTargetLane"], Json(true));
    EXPECT_EQ(record["nearestLaneRegionDistance"], Json(0.0));

    JungleCallFollowup long_gap = followup();
    long_gap.positions[2] = {{10'000, 6000}, 2000};
    // Now 6001 ms lie between the two, too long to guess a path, so nothing is filled in.
    long_gap.positions[8] = {{13'000, 2000}, 8001};
    EXPECT_EQ(evaluate_jungle_followup(long_gap, 610, 10'000, "expired")["interpolatedPositionSeconds"], Json(0));
}

TEST(JungleFollowup, SaysNothingThatIsNotKnown) {
    JungleCallFollowup unseen = followup();
    // Both Zed kills fall before the end at 610 and name him once. The third, at 650, comes after
    // the end and must not add Vi.
    unseen.kills["1"] = {.event_id = "1", .victim_champion = "Zed", .event_time = 605, .focus_involved = true};
    unseen.kills["2"] = {.event_id = "2", .victim_champion = "Zed", .event_time = 606, .focus_involved = true};
    unseen.kills["3"] = {.event_id = "3", .victim_champion = "Vi", .event_time = 650, .focus_involved = true};
    Json record = evaluate_jungle_followup(unseen, 610, 0, "expired");
    EXPECT_TRUE(record["positionCoverage"].is_null() && record["enteredTargetLane"].is_null());
    // The kills are marked as the player's, but with his identity not established that mark isn't
    // relied on.
    EXPECT_TRUE(record["participatedInKill"].is_null());
    EXPECT_EQ(record["victimChampions"], Json::array({"Zed"}));

    unseen.identity_available = true;
    record = evaluate_jungle_followup(unseen, 610, 0, "expired");
    EXPECT_EQ(record["participatedInKill"], Json(true));
    // Once identity is available, no recorded death means false, not null.
    EXPECT_EQ(record["selfDied"], Json(false));
}

TEST(JungleFollowup, TellsWhatAKillMeansForThePlayer) {
    // The events use names without the tag, so they have to be matched to riotIdGameName. At 800
    // the limit is 45 seconds: the kill at 755 is just inside, the one at 754.5 just outside.
    const LiveMatch match = live_match(R"({"activePlayer": {"riotId": "Me#EU1"}, "allPlayers": [
        {"riotId": "Annie#EU1", "riotIdGameName": "Annie", "championName": "Zed", "team": "CHAOS"},
        {"riotId": "Me#EU1", "riotIdGameName": "Me", "championName": "Vi", "team": "ORDER"},
        {"riotId": "Friend#EU1", "riotIdGameName": "Friend", "championName": "Jinx", "team": "ORDER"}],
        "events": {"Events": [
            {"EventID": 1, "EventName": "ChampionKill", "EventTime": 754.5, "KillerName": "Me", "VictimName": "Annie"},
            {"EventID": 2, "EventName": "ChampionKill", "EventTime": 755, "KillerName": "Friend", "VictimName": "Annie",
             "Assisters": ["Me"]},
            {"EventID": 3, "EventName": "DragonKill", "EventTime": 780, "KillerName": "Me"},
            {"EventID": 4, "EventName": "ChampionKill", "EventTime": 790.5, "KillerName": "Annie", "VictimName": "Me",
             "Assisters": []}]}})");
    const auto kills = recent_champion_kills(match, 800);
    ASSERT_EQ(kills.size(), 2u) << "the first is too long ago";
    EXPECT_EQ(kills[0].event_id, "event_id_2");
    EXPECT_EQ(kills[0].victim_champion, "Zed");
    // An assist is enough to be involved, while dying is kept apart from involvement.
    EXPECT_TRUE(kills[0].focus_involved && !kills[0].victim_is_focus);
    EXPECT_TRUE(kills[1].victim_is_focus && !kills[1].focus_involved);
}

TEST(JungleFollowup, TakenLateItEndsWhereItWasLastSeen) {
    std::optional<JungleCallFollowup> pending = followup();
    EXPECT_EQ(take_expired_jungle_followup(pending, 60'000)["endReason"], Json("45_seconds"));
    // Taking clears the optional, which is why the second attempt returns null.
    EXPECT_FALSE(pending);
    EXPECT_TRUE(take_expired_jungle_followup(pending, 60'000).is_null());

    pending = followup();
    pending->call.expires_at_ms = 20'000;
    const Json record = take_expired_jungle_followup(pending, 60'000);
    EXPECT_EQ(record["endReason"], Json("expired"));
    // The record ends at the expiry, 20 seconds in, though it was taken at 60.
    EXPECT_EQ(record["totalSeconds"], Json(20));
}

}
}
