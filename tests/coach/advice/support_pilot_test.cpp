/*
 * Follows the support pilot from a sidecar picture to a block of facts for the backend, and from
 * there to the answer and the player's reports about it. The tests start from one frame in which
 * everything allows the support to leave his lane, then spoil one value at a time. Most thresholds
 * are checked on both sides. A fact that can't be established stays null, and the rules for
 * windows and answers treat that differently from a plain false.
 */
#include "coach/advice/support_pilot.hpp"
#include <gmock/gmock.h>
#include "coach/advice/support_pilot_events.hpp"
#include "coach/advice/support_pilot_tracking.hpp"
#include "services/sidecar/lane_pressure.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now = 1'000'000;

// A wave that has crashed, and a healthy carry who can do without the support
const Json frame = parsed(R"({
    "availability": {"usable": true}, "observedAtMs": 999000,
    "minimap_positions": [
        {"team": "ally", "champion": "Kai'Sa", "confidence": 0.9, "game_coord": {"x": 12100, "y": 2300}},
        {"team": "ally", "champion": "lulu", "confidence": 0.9, "game_coord": {"x": 12000, "y": 2250}},
        {"team": "enemy", "champion": "Zed", "confidence": 0.9, "game_coord": {"x": 12000, "y": 3750}}],
    "champion_state": {"ally": {"ADC": {"champion": "KaiSa", "confidence": 0.8, "healthPct": 0.6, "dead": false}}},
    "lanePressure": {"bot": {"confidence": 0.9, "wave_state": "crashed", "canReturnToLane": true, "adc_safe": true,
        "roamTargetReady": true, "ally_minions": 9, "enemy_minions": 2, "avg_progress": 0.8,
        "pressure_state": "ally_push"}}})");
const Json self = parsed(R"({"healthPct": 0.55, "dead": false, "level": 6})");

// Everything but the picture is fixed. The picture was taken at 999000, so it is 1'000 ms old when
// it is read.
SupportPilotObservation observe(const Json& seen) {
    return observe_support_pilot({.window_key = "7001",
                                  .game_time = 312.46,
                                  .champion = "Lulu",
                                  .team = "ORDER",
                                  .self = self,
                                  .observation = seen,
                                  .now_ms = now});
}

TEST(SupportPilot, SeesWhenTheLaneCanDoWithoutHim) {
    const SupportPilotObservation seen = observe(frame);
    // Health is told in whole tenths, rounded down: 0.55 becomes bar 5. Positions are told as
    // coarse cells, so (12100, 2300) and (12000, 2250) both fall into [16, 3], and a small step
    // changes no fact.
    EXPECT_EQ(seen.fact, parsed(R"({
        "self": {"healthBar": 5, "dead": false, "level": 6, "positionCell": [16, 3], "inBase": false},
        "adc": {"healthBar": 6, "dead": false, "safeToLeave": true, "positionCell": [16, 3]},
        "lane": {"wave": "crashed", "reliable": true, "returnReady": true, "targetReady": true, "leaveWindow": true,
                 "comparisonWindowObserved": true, "allyMinions": 9, "enemyMinions": 2, "progress": 0.8,
                 "pressureState": "ally_push"},
        "combat": {"nearbyEnemy": false}})"));
    // The revision is computed from the text of a list, so the order of its items counts, and so
    // does the way its numbers are written. It leaves out the exact minion counts that the facts
    // do carry.
    EXPECT_EQ(
        seen.comparison_revision,
        support_pilot_revision(parsed(R"([[16.0, 3.0], [16.0, 3.0], 2.0, false, 3, 3.0, "ally_push"])").to_text()));
}

TEST(SupportPilot, KnowsOnlyWhatTheSidecarIsSureOf) {
    struct Case {
        const char* name;
        const char* place;
        Json value;
        const char* fact;
        // Null means that nobody knows, false that the answer is known to be no. The two must not
        // be mixed up.
        Json expected;
    };
    const Case cases[] = {
        {"an old picture", "/observedAtMs", 998'499, "/lane/leaveWindow", {}},
        {"an old picture shows nobody", "/observedAtMs", 998'499, "/combat/nearbyEnemy", {}},
        {"a picture that can't be used", "/availability/usable", false, "/self/positionCell", {}},
        {"an icon that may be another's", "/minimap_positions/1/confidence", 0.79, "/self/positionCell", {}},
        {"an enemy close by", "/minimap_positions/2/game_coord/y", 3749, "/combat/nearbyEnemy", true},
        {"a weak carry", "/champion_state/ally/ADC/healthPct", 0.59, "/lane/leaveWindow", false},
        {"a carry who may be another", "/champion_state/ally/ADC/confidence", 0.7, "/lane/leaveWindow", {}},
        {"a wave on its way", "/lanePressure/bot/wave_state", "even", "/lane/leaveWindow", false},
        {"minions that were hard to count", "/lanePressure/bot/minion_count_confidence", 0.5, "/lane/reliable", false},
        {"on the way out of the base",
         "/minimap_positions/1/game_coord",
         parsed(R"({"x": 2500, "y": 1000})"),
         "/self/inBase",
         {}},
        {"in the base", "/minimap_positions/1/game_coord", parsed(R"({"x": 2200, "y": 2200})"), "/self/inBase", true},
        {"in the base, nobody leaves his lane", "/minimap_positions/1/game_coord", parsed(R"({"x": 2200, "y": 2200})"),
         "/lane/leaveWindow", false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(observe(changed_at(frame, c.place, c.value)).fact.at_pointer(c.fact), c.expected) << c.name;
}

// A pilot with nothing to hold it back: enabled, just observed, nothing shown yet. The short
// fingerprint makes the evidence version easy to spell out.
SupportPilotState ready_pilot() {
    SupportPilotState pilot;
    pilot.enabled_until_ms = now + 100'000'000;
    pilot.observation = observe(frame);
    pilot.observed_at_ms = now;
    pilot.dependency_fingerprint = "f";
    return pilot;
}

TEST(SupportPilot, AWindowIsGoodForOneBlock) {
    SupportPilotState pilot = ready_pilot();
    // Two kinds wait side by side, so the test can see that taking one leaves the other in place.
    pilot.pending_events = {{"leave_lane_strategy", now}, {"base_departure_strategy", now}};
    pilot.revision_change = parsed(R"({"a": 1})");

    const auto block = take_support_pilot_block(pilot, "leave_lane_strategy", "w1", now);
    ASSERT_TRUE(block);
    // The version joins the fingerprint and the game time at one decimal, so 312.46 is written as
    // 312.5.
    EXPECT_EQ((*block)["evidenceVersion"], Json("f:312.5"));
    EXPECT_EQ((*block)["comparisonTransition"], pilot.revision_change);
    EXPECT_EQ(pilot.pending_events.size(), 1u);
    // The event has been used up and so has the window, so the same request brings nothing the
    // second time.
    EXPECT_FALSE(take_support_pilot_block(pilot, "leave_lane_strategy", "w1", now));

    // A refusal costs the window too. The departure is filled in right after, but w2 stays spent
    // and it takes w3 to get the block.
    EXPECT_FALSE(take_support_pilot_block(pilot, "base_departure_strategy", "w2", now)) << "he hasn't left the base";
    pilot.departure = support_departure_record(300.0, 310);
    EXPECT_FALSE(take_support_pilot_block(pilot, "base_departure_strategy", "w2", now)) << "the window is spent";
    EXPECT_TRUE(take_support_pilot_block(pilot, "base_departure_strategy", "w3", now));
}

TEST(SupportPilot, AdviceIsRareAndNeverInAFight) {
    SupportPilotState pilot = ready_pilot();
    // Moves the observation along with the clock, so that its age can't be what closes the window
    // and each check meets just one rule.
    const auto is_open_at = [&](std::uint64_t at) {
        pilot.observed_at_ms = at;
        return support_pilot_window_open(pilot, at);
    };
    EXPECT_TRUE(is_open_at(now));
    // Calls the function directly to leave the observation behind: at 2'001 ms it is too old to
    // advise on.
    EXPECT_FALSE(support_pilot_window_open(pilot, now + 2'001)) << "nobody has looked since";
    pilot.shown_at_ms = {now};
    // After one piece of advice the next has to wait 90 seconds.
    EXPECT_FALSE(is_open_at(now + 89'999));
    EXPECT_TRUE(is_open_at(now + 90'000));
    // Two pieces of advice fill the quota for five minutes, counted from the older one. At 299'999
    // the newer one is already 209'999 ms old, so the 90 second rule is not what refuses.
    pilot.shown_at_ms = {now, now + 90'000};
    EXPECT_FALSE(is_open_at(now + 299'999));
    EXPECT_TRUE(is_open_at(now + 300'000));
    pilot.hold_until_ms = now + 300'002;
    EXPECT_FALSE(is_open_at(now + 300'001));
    pilot.hold_until_ms = 0;
    // With the hold gone, the window would be open at this time. An unknown enemy closes it just
    // as a near one would.
    pilot.observation->fact.member("combat").set("nearbyEnemy", nullptr);
    EXPECT_FALSE(is_open_at(now + 300'001));
}

TEST(SupportPilot, OldEventsAreForgotten) {
    // An event may be 10'000 ms old but not 10'001, whatever its kind.
    const std::vector<SupportPilotEvent> noticed{{"base_departure_strategy", now - 10'001},
                                                 {"base_departure_strategy", now - 10'000},
                                                 {"leave_lane_strategy", now}};
    const auto left = [&](bool may_leave, bool holds) {
        auto events = noticed;
        prune_support_pilot_events(events, now, may_leave, holds);
        return events.size();
    };
    // The departure event survives on its age alone. The leave-lane event also needs a reason that
    // is still true: he may leave, or the changed situation holds. Either is enough; with neither,
    // one event is left.
    EXPECT_EQ(left(true, false), 2u);
    EXPECT_EQ(left(false, true), 2u);
    EXPECT_EQ(left(false, false), 1u);
}

TEST(SupportPilot, TakesOnlyAnswersThatStillFit) {
    const SupportPilotState pilot = ready_pilot();
    Json block = build_support_pilot_block(pilot, "w").value();
    // The account is not part of the built block. It is added before the answer is copied from it,
    // so both carry the same one.
    block.set("accountKey", "riot:a");
    const Json answer = changed(block, R"({"expiresAtGameTime": 322.46, "recordId": "r"})");
    const auto accepts = [&](const char* changes, std::uint64_t asked_at = now, std::uint64_t at = now) {
        return accept_support_pilot_response(pilot, block, changed(answer, changes), asked_at, at);
    };
    EXPECT_TRUE(accepts("{}"));
    // An answer to a question asked 10 seconds ago comes too late.
    EXPECT_FALSE(accepts("{}", now - 10'000));
    // Here the question is fresh, but the pilot's last look is 2'001 ms old when the answer
    // arrives.
    EXPECT_FALSE(accepts("{}", now, now + 2'001));
    for (const char* changes :
         {R"({"expiresAtGameTime": 312.46})", R"({"expiresAtGameTime": 322.5})", R"({"expiresAtGameTime": null})",
          R"({"windowId": "other"})", R"({"accountKey": null})", R"({"dependencyFingerprint": "other"})"})
        EXPECT_FALSE(accepts(changes)) << changes;
}

// The wave as the sidecar counts it some seconds later: minions die, others come, and all walk.
Json lane_after(int seconds) {
    Json minions = Json::array();
    for (int n = 0; n < 12 - seconds; ++n)
        minions.push(Json::object({{"team", n % 2 ? "enemy" : "ally"},
                                   {"lane_region", "bot"},
                                   {"confidence", 0.9},
                                   {"lane_meta", Json::object({{"progress", 0.4 + 0.02 * seconds + 0.01 * n}})}}));
    return sidecar::sidecar_lane_pressure(Json::object({{"minions", std::move(minions)}}), now, now);
}

TEST(SupportPilot, AnAnswerFitsUntilSomethingElseWouldBeAnswered) {
    struct Case {
        const char* name;
        const char* place;
        Json value;
        bool fits;
    };
    const Case cases[] = {
        {"the wave alone moves", "/minimap_positions/0/game_coord/x", 12100, true},
        {"both walk on", "/minimap_positions/1/game_coord", parsed(R"({"x": 10100, "y": 2900})"), true},
        {"the carry is hidden by another icon", "/champion_state/ally/ADC/confidence", 0.5, true},
        {"a little more health", "/champion_state/ally/ADC/healthPct", 0.71, true},
        {"a carry who is nearly dead", "/champion_state/ally/ADC/healthPct", 0.2, false},
        {"a dead carry", "/champion_state/ally/ADC/dead", true, false},
        {"a carry who has gone home", "/minimap_positions/0/game_coord", parsed(R"({"x": 500, "y": 500})"), false},
        {"an enemy close by", "/minimap_positions/2/game_coord/y", 2500, false},
        {"nobody knows who is close by", "/minimap_positions/1/confidence", 0.5, false},
        {"a wave that has crashed", "/lanePressure/bot/enemy_minions", 0, false},
    };
    for (const Case& c : cases) {
        SupportPilotState pilot{.enabled_until_ms = now + 100'000};
        SupportPilotTracking tracking;
        // Goes through the tracking instead of setting the observation by hand, so that the
        // pilot's state follows from what was seen.
        const auto see = [&](const Json& seen) { track_support_pilot(pilot, tracking, observe(seen), now); };
        see(changed_at(frame, "/lanePressure", lane_after(0)));
        const Json block = build_support_pilot_block(pilot, "w").value();
        // The wave is replaced first and the case applied on top of it. The other way round, the
        // new wave would wipe out the changed enemy minions of the last case.
        see(changed_at(changed_at(frame, "/lanePressure", lane_after(5)), c.place, c.value));
        pilot.hold_until_ms = 0;  // an enemy keeps it quiet anyway
        // The block serves as its own answer, so its fields agree, and a refusal has to come from
        // what has changed since it was built.
        EXPECT_EQ(accept_support_pilot_response(pilot, block, block, now, now), c.fits) << c.name;
    }
}

TEST(SupportPilot, ReportsAreAboutTheDecisionThatIsShown) {
    SupportPilotState pilot = ready_pilot();
    const Json report =
        parsed(R"({"event": "viewed", "recordId": "r", "gameId": "7001", "accountKey": "riot:a", "windowId": "w"})");
    const auto event = [&](const char* changes) {
        return record_support_decision_event(pilot, changed(report, changes), "7001", "riot:a").has_value();
    };
    EXPECT_FALSE(event("{}")) << "none is shown";
    pilot.shown =
        parsed(R"({"recordId": "r", "gameId": "7001", "accountKey": "riot:a", "windowId": "w", "text": "x"})");
    EXPECT_TRUE(event("{}"));
    EXPECT_TRUE(event(R"({"event": "feedback", "reasonCode": "helpful"})"));
    // Feedback needs a reason from a known set, and a view may not carry one. Unknown events and
    // ids that differ from the shown decision are refused.
    for (const char* changes :
         {R"({"event": "feedback"})", R"({"event": "feedback", "reasonCode": "nice"})", R"({"reasonCode": "helpful"})",
          R"({"event": "closed"})", R"({"windowId": "v"})", R"({"recordId": null})"})
        EXPECT_FALSE(event(changes)) << changes;
    // The report agrees with what is shown, but the match being played is another.
    EXPECT_FALSE(record_support_decision_event(pilot, report, "7002", "riot:a"));
    // The recorded event gains the observed game time in milliseconds, 312.46 * 1000, and names
    // the missing reason as null.
    Json expected = changed(report, R"({"gameTimeMs": 312460})");
    expected.set("reasonCode", nullptr);
    EXPECT_EQ(record_support_decision_event(pilot, report, "7001", "riot:a"), expected);
}

TEST(SupportPilot, TasksAreToldInShort) {
    // The records come out sorted by id, with the same five members for each task. A task that
    // isn't an object keeps its id and gets nulls; members outside the five are dropped.
    EXPECT_EQ(compact_task_records(parsed(R"({"b": {"status": "active", "x": 1}, "a": 1})")),
              parsed(R"([{"id": "a", "status": null, "goalText": null, "compactLine": null, "resourceMode": null},
                         {"id": "b", "status": "active", "goalText": null, "compactLine": null, "resourceMode": null}])"));
}

}
}
