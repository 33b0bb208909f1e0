/*
 * Plays made-up snapshots into a live record and compares the wire rows of the chances that come
 * out, then drives the tracker and its objective timers by hand. In the played tests a snapshot
 * goes through take_live_sample first and advance_chances second, both on the same record, so a
 * later play builds on what an earlier one left.
 */
#include "services/telemetry/growth/chances.hpp"
#include <gtest/gtest.h>
#include "services/telemetry/growth/live_samples.hpp"
#include "support/measured_match.hpp"

namespace tarnivel::telemetry {
namespace {

using namespace measured;

struct Match {
    LiveRecord record = live_record();
    Json events = Json::array();
    Json map;
    Json challenge = parsed(R"({"decision": "skipped", "role": "MID"})");

    // Steps the game time by two seconds, both ends included. A snapshot carries the events up to
    // its own time, so earlier ones are told again at later steps, and a kill at 197.5 first shows
    // up at 198. A failed assertion leaves this method but not the test that called it.
    void play(int from_s, int until_s) {
        for (int time = from_s; time <= until_s; time += 2) {
            Json snapshot = test::story_at(time), told = Json::array();
            for (const Json& event : std::as_const(events).items())
                if (event["EventTime"].as_f64().value_or(0) <= time) told.push(event);
            snapshot.set("events", Json::object({{"Events", std::move(told)}}));
            ASSERT_TRUE(take_live_sample(record, snapshot));
            advance_chances(record, {snapshot, map, "ahri", challenge});
        }
    }
    std::string chances() const { return record.opportunities.wire_form().to_text(); }
};

TEST(Chances, ADragonThatTheTeamTakes) {
    Match match;
    match.events = parsed(R"([{"EventID": 5, "EventName": "DragonKill", "EventTime": 310.0, "KillerName": "Vi"}])");
    match.play(264, 320);
    // The chance opens at 266 s, the second snapshot, and ends at the event's own time of 310 s.
    // The next timer is 300 s after that kill.
    EXPECT_EQ(match.chances(), "[[1,2,1,266000,310000,3,3,0,2,0,1,0]]");
    EXPECT_EQ(match.record.opportunities.timers.next[1], 610'000);
}

TEST(Chances, ATradeIsClosedByAKillAndMarkedByWhatWasHeard) {
    Match match;
    match.challenge.set("decision", "accepted");
    match.map = parsed(R"({"availability": {"usable": true}, "ageMs": 100, "minimap_positions": [
        {"team": "ally", "champion": "Ahri", "game_coord": {"x": 7000, "y": 7000}},
        {"team": "enemy", "champion": "Syndra", "game_coord": {"x": 7500, "y": 7500}}]})");
    match.play(190, 196);
    EXPECT_EQ(match.chances(), "[[1,4,2,190000,196000,21,13,0,0,1,2,0]]");
    // Heard at 196 s, while the trade is still open; afterwards the row's last number is 2 instead
    // of 0. Its end, so far the last snapshot's 196000, becomes the kill's 197500 and not the 198
    // s at which the kill was told.
    note_heard_reminder(match.record, parsed(R"({"statusBubble": {"evidence": {"actionDecision":
        {"action": "short_trade", "targetLane": "mid"}}}})"),
                        196);
    match.events = parsed(
        R"([{"EventName": "ChampionKill", "EventTime": 197.5, "KillerName": "Tester", "VictimName": "Syndra"}])");
    match.play(198, 200);
    EXPECT_EQ(match.chances(), "[[1,4,2,190000,197500,21,13,2,1,0,2,2]]");
    EXPECT_EQ(match.record.opportunities.trace()["events"].size(), 3u);
}

TEST(OpportunityTracker, ChangesOnlyWhatIsCertain) {
    OpportunityTracker tracker;
    const auto open = [&](Chance kind, int target, std::int64_t at_ms) {
        tracker.open({.kind = kind, .target = target, .at_ms = at_ms}, 1);
    };
    open(Chance::gank, 1, 0);
    open(Chance::gank, 1, 69'999);  // too soon after the last one
    open(Chance::gank, 3, 10);
    open(Chance::retreat, 0, 10);
    tracker.update({20, Chance::gank, 0, ChanceAction::moved_there});  // which one?
    tracker.update({30, Chance::gank, 3, ChanceAction::took_part, ChanceOutcome::kill});
    // Exactly 90 s after the kill at 30 ms the 8 is still added to the outcome 1, which gives the
    // 9 below. One millisecond later the 16 is left out.
    tracker.follow_up(90'030, 8);
    tracker.follow_up(90'031, 16);
    // The retreat is still open, so its row ends at this time.
    tracker.processed_ms = 40;
    EXPECT_EQ(tracker.wire_form().to_text(),
              "[[1,1,1,0,30,0,0,4,0,3,0,0],[1,1,3,10,30,0,0,2,9,0,0,0],[1,5,0,10,40,0,0,0,0,1,0,0]]");
    // With the three rows from above this would make 103, but the wire form stops at 80.
    for (int i = 0; i < 100; ++i) open(Chance::trade, i, 100'000);
    EXPECT_EQ(tracker.wire_form().size(), 80u);
}

TEST(ObjectiveTimers, TheFourthDragonOfATeamBringsTheElder) {
    OpportunityTracker tracker;
    std::int64_t at_ms = 300'000;
    for (int dragon = 1; dragon <= 4; ++dragon, at_ms += 300'000)
        tracker.note_objective({at_ms, Objective::dragon, 100});
    EXPECT_FALSE(tracker.timers.of(Objective::dragon));
    // The loop has already moved at_ms past the last dragon: 1'500'000 - 300'000 is its kill at
    // 1'200'000, and the elder follows at 1'560'000.
    EXPECT_EQ(tracker.timers.of(Objective::elder), at_ms - 300'000 + 360'000);
    tracker.note_objective({1'199'999, Objective::baron, 200});  // it wasn't there yet
    EXPECT_FALSE(tracker.timers.of(Objective::baron));
}

}
}
