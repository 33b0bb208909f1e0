/*
 * Follows a judged status on its way to a spoken call. read_jungle_call turns the status into a
 * call with kind, lane, instance, reason and expiry, and keeps nothing. evaluate_jungle_call
 * compares that call with a JungleCallState and yields an event when the call is new, marked with
 * a skip reason if it is to be held back. The event can then be taken once, matched while it
 * holds, or written out as a record. The fixture's tests are sequences: each at() builds on the
 * state left by the one before, so their lines can't be reordered.
 */
#include <gmock/gmock.h>
#include "coach/jungle/jungle_call_events.hpp"
#include "coach/jungle/jungle_call_reading.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// Expiries are checked as distances from this moment.
constexpr std::uint64_t start_ms = 1'000'000;

Json status(std::string_view copy, std::string_view state, std::string_view evidence) {
    return Json::object(
        {{"statusBubble", Json::object({{"copyId", copy}, {"stateKey", state}, {"evidence", parsed(evidence)}})}});
}
// The window id becomes the call's instance, which is how repeats are recognised. The
// pendingOnlyVetoesLeft flag is there for the pending wording, which is no call without it; the
// same helper can then build both stages of one gank.
Json gank_status(std::string_view lane, std::string_view window, std::string_view copy = "gank_window_go.") {
    return status(
        fmt::format("{}{}", copy, lane), fmt::format("gank_{}_window", lane),
        fmt::format(R"({{"jungleGankWindow": {{"windowId": "{}"}}, "pendingOnlyVetoesLeft": true}})", window));
}
// The cycle is the objective's key and so the call's instance. The nested flag is what lets the
// "verify" wording be read as a call: the table below has the same wording without it, and expects
// none.
Json dragon_status(std::string_view verdict, std::string_view cycle = "dragon:3") {
    return status(fmt::format("objective_resource_{}.dragon", verdict), "objective_resource_dragon",
                  fmt::format(R"({{"objectiveWindow": {{"key": "{}"}},
                      "resourceDecision": {{"jungleResourceDecisionTreePackage": {{"objectiveOnlyLaneLeft": true}}}}}})",
                              cycle));
}

std::optional<JungleCall> read(const Json& judged, const Json& jungler_sighting = {}) {
    return read_jungle_call({.game_id = 7001,
                             .role = MatchRole::jungle,
                             .game_time = 600,
                             .now_ms = start_ms,
                             .jungler_sighting = jungler_sighting},
                            judged);
}

TEST(JungleCallReading, KnowsEachCallByItsWording) {
    // The expected text is "none" where the status must not become a call.
    struct Case {
        const char* copy;
        const char* state;
        const char* evidence;
        const char* expected;  // call, lane and instance
    };
    // The lane comes from the gank window or from a lower-case lane in the state key, not from the
    // wording: "gank_window_counter.mid" with state "x_Top" gives none. The instance is the window
    // id or the objective's key if there is one, otherwise kind and lane. Objective calls have no
    // lane, even when a gank window names one, and need a key. The pending flag must be a real
    // boolean, as the text "true" is not accepted.
    const Case cases[] = {
        {"gank_window_go.top", "gank_top_window", "{}", "gank top gank:top"},
        {"gank_window_go.top.self_state_verify.v0", "gank_top_window", "{}", "self_state top self_state:top"},
        {"gank_window_pending.top.weak_wave", "x_top", R"({"pendingOnlyVetoesLeft": true})",
         "wave_short top wave_short:top"},
        {"gank_window_pending.top.other", "x_top", R"({"pendingOnlyVetoesLeft": true})",
         "gank_almost top gank_almost:top"},
        {"gank_window_pending.top.other", "x_top", R"({"pendingOnlyVetoesLeft": "true"})", "none"},
        {"gank_window_go.top", "x_top", R"({"jungleGankWindow": {"strongProximitySource": ""}})", "none"},
        {"gank_window_pending.top.other", "x_top",
         R"({"pendingOnlyVetoesLeft": true, "jungleGankWindow": {"windowType": "ally_pressing_countergank_window"}})",
         "none"},
        {"gank_window_counter.mid", "x", R"({"jungleGankWindow": {"lane": "mid"}})", "countergank mid countergank:mid"},
        {"gank_window_counter.mid", "x_Top", "{}", "none"},
        {"a.ally_recheck.damage.b", "x_bot", R"({"jungleGankWindow": {"windowId": "w"}})", "ally_changed bot w"},
        {"objective_resource_commit.x", "objective_resource_dragon",
         R"({"objectiveWindow": {"key": "dragon:5:2"}, "jungleGankWindow": {"lane": "bot"}})",
         "objective_go - dragon:5:2"},
        {"objective_resource_verify.x", "objective_resource_dragon", R"({"objectiveWindow": {"key": "dragon:5"}})",
         "none"},
        {"objective_resource_skip.x", "objective_resource_dragon", "{}", "none"},
        {"objective_resource_skip.x", "objective_resource_dragon", R"({"objectiveWindow": {"key": "dragon:5"}})",
         "objective_skip - dragon:5"},
        {"objective_resource_risk.x", "objective_resource_dragon", R"({"objectiveWindow": {"key": "dragon:5"}})",
         "objective_risk - dragon:5"},
        {"something_else", "x_top", "{}", "none"},
    };
    for (const Case& c : cases) {
        const auto call = read(status(c.copy, c.state, c.evidence));
        EXPECT_EQ(
            call ? fmt::format("{} {} {}", jungle_call_kind_name(call->kind), call->lane.value_or("-"), call->instance)
                 : "none",
            c.expected)
            << c.copy;
    }
    // The status is a valid gank, so the role alone rules it out.
    EXPECT_FALSE(read_jungle_call({.role = MatchRole::mid, .now_ms = start_ms}, gank_status("top", "w")));
    EXPECT_FALSE(read(Json()));
}

TEST(JungleCallReading, SaysWhy) {
    struct Case {
        const char* copy;
        const char* evidence;
        const char* reason;
        // Null means that the enemy jungler has not been seen.
        const char* jungler_sighting = "null";
    };
    // Health counts only when it is marked as known, so the second row falls through to the lane
    // setup. A sighting at 570 is exactly 30 seconds old at 600 and still counts, while one at
    // 569.9 gives no reason. Numbers are differences, as in 5 - 3 = 2. In the last row nothing is
    // known of top, so mid is named, with "home" as the detail.
    const Case cases[] = {
        {"gank_window_go.x", R"({"topLane": {"enemyHealthKnown": true, "enemyHealthMin": 0.45}})", "enemy_half_hp"},
        {"gank_window_go.x", R"({"topLane": {"enemyHealthMin": 0.45, "laneSetup": {"strongSetup": true}}})", "ally_cc"},
        {"gank_window_go.x", "{}", "past_river"},
        {"gank_window_skip.x", R"({"topLane": {"hasCountSignal": true, "minionDelta": -3}})", "minions_down"},
        {"objective_resource_commit.x", R"({"resourceDecision": {"allyAliveCount": 5, "enemyAliveCount": 3}})",
         "numbers_up:2"},
        {"objective_resource_commit.x", R"({"resourceDecision": {"allyAliveCount": 5.0, "enemyAliveCount": 3},
             "objectiveLanes": {"supportedCount": 2}})",
         "lanes_priority"},
        {"objective_resource_commit.x", "{}", "enemy_jg_seen_far:upper", R"({"gameTime": 570, "side": "upper"})"},
        {"objective_resource_commit.x", "{}", "", R"({"gameTime": 569.9, "side": "upper"})"},
        {"objective_resource_risk.x", "{}", "enemy_jg_seen_near:lower", R"({"gameTime": 600, "side": "lower"})"},
        {"objective_resource_risk.x", R"({"resourceDecision": {"allyAliveCount": 3, "enemyAliveCount": 5}})",
         "numbers_down:2"},
        {"objective_resource_risk.x", R"({"objectiveLanes": {"relevantLanes": ["top", "mid"]},
             "midLane": {"teammateDeadKnown": true, "teammateDead": false, "teammateHomeKnown": true, "teammateHome": true}})",
         "lane_ally_down:mid home"},
    };
    for (const Case& c : cases) {
        Json evidence = parsed(c.evidence);
        // The objective rows are not read as calls without a key, so every row gets one; the gank
        // rows are unaffected by it.
        evidence.set("objectiveWindow", parsed(R"({"key": "dragon:300"})"));
        const auto call = read(status(c.copy, "x_top", evidence.to_text()), parsed(c.jungler_sighting));
        // This has to stop the test, because the call is dereferenced right below.
        ASSERT_TRUE(call) << c.copy;
        const std::string detail = call->reason_detail ? " " + *call->reason_detail : "";
        EXPECT_EQ(call->reason.value_or("") + detail, c.reason) << c.evidence;
    }
}

TEST(JungleCallReading, HoldsForThreeSecondsAtMost) {
    // Gives the milliseconds the call still holds, or 0 if there is no call at all.
    auto end = [](std::string_view decision) -> std::uint64_t {
        const auto call =
            read(status("gank_window_go.x", "x_top", fmt::format(R"({{"actionDecision": {}}})", decision)));
        return call ? call->expires_at_ms - start_ms : 0;
    };
    EXPECT_EQ(end("{}"), 3000u);
    // Three seconds run from the observation: 999'000 + 3000 = 1'002'000, which leaves 2000.
    EXPECT_EQ(end(R"({"observedAtMs": 999000})"), 2000u);
    // A stated expiry can shorten the three seconds but not stretch them: 1'001'000 leaves 1000,
    // while 1'009'000 on the next line is cut to 2000.
    EXPECT_EQ(end(R"({"observedAtMs": 999000, "expiresAtMs": 1001000})"), 1000u);
    EXPECT_EQ(end(R"({"observedAtMs": 999000, "expiresAtMs": 1009000})"), 2000u);
    // Here the three seconds end exactly at the present moment, and that already counts as over.
    EXPECT_EQ(end(R"({"observedAtMs": 997000})"), 0u);
    // An observation from the future, if only by a millisecond, gives no call.
    EXPECT_EQ(end(R"({"observedAtMs": 1000001})"), 0u);
}

// The game and role are fields so that a test can change them halfway through a sequence.
struct JungleCalls : testing::Test {
    JungleCallState state;
    std::optional<std::int64_t> game = 7001;
    std::string role = "JUNGLE";

    // So many seconds after the start: the id of the new call, how it came about, and why it is held back
    std::string at(double seconds, const Json& judged) {
        const auto event = evaluate_jungle_call(state, moment(seconds), judged);
        // Empty text means that nothing new happened: there is no call, or the active one goes on.
        if (!event) return "";
        return fmt::format("{} {}{}", event->call_event_id, event->reason_kind,
                           event->skip_reason ? fmt::format(" {}", *event->skip_reason) : "");
    }
    // Seconds may be negative, to turn the clock back. The cast goes through a signed integer
    // first because converting a negative double straight to an unsigned type is undefined. The
    // unsigned sum then wraps to the right value: -20 gives 980'000.
    JungleCallMoment moment(double seconds) const {
        return {game,
                match_role_named(role),
                600 + seconds,
                start_ms + static_cast<std::uint64_t>(static_cast<std::int64_t>(seconds * 1000)),
                {}};
    }
};

TEST_F(JungleCalls, AreToldOnce) {
    EXPECT_EQ(at(0, gank_status("top", "w1")), "7001:1 entered");
    EXPECT_EQ(at(1, gank_status("top", "w1")), "");
    EXPECT_EQ(at(2, Json()), "");
    // The call had ended at 2, so this is a new event with its own number, but the instance was
    // already told. A minute's distance doesn't change that below.
    EXPECT_EQ(at(3, gank_status("top", "w1")), "7001:2 entered same_instance");
    EXPECT_EQ(at(60, Json()), "");
    EXPECT_EQ(at(61, gank_status("top", "w1")), "7001:3 entered same_instance");
}

TEST_F(JungleCalls, ForTheSameLaneComeWithTimeInBetween) {
    at(0, gank_status("top", "w1"));
    at(5, Json());
    // A different window, so not the same instance, but too soon after the last call for top.
    EXPECT_EQ(at(20, gank_status("top", "w2")), "7001:2 entered same_target_gap");
    at(21, Json());
    EXPECT_EQ(at(50, gank_status("top", "w3")), "7001:3 entered");
    // Starts 50 seconds after w3, just as w3 started 50 seconds after w1 and was let through. The
    // difference is that no empty status came between, so w3 was active until now: the gap is
    // counted from a call's end.
    EXPECT_EQ(at(100, gank_status("top", "w4")), "7001:4 entered same_target_gap")
        << "the last one has only just ended";
}

TEST_F(JungleCalls, GrowOutOfAnotherButNotBack) {
    const char* pending = "gank_window_pending.";
    EXPECT_EQ(at(0, gank_status("mid", "w", pending)), "7001:1 entered");
    // Lane and window are unchanged, yet this isn't held back as a repeat, because going from
    // pending to go is a step up.
    EXPECT_EQ(at(1, gank_status("mid", "w")), "7001:2 escalated");
    EXPECT_EQ(at(2, gank_status("top", "v")), "7001:3 entered");
    // The step in the other direction still takes a number and becomes the active call, but is
    // held back.
    EXPECT_EQ(at(3, gank_status("top", "v", pending)), "7001:4 entered downgrade");
}

TEST_F(JungleCalls, ThatAreCalledOffWereCalledBefore) {
    const char* skip = "gank_window_skip.";
    // Nothing was called for this lane before, so there is nothing to call off.
    EXPECT_EQ(at(0, gank_status("bot", "other", skip)), "7001:1 follow_up follow_up_expired");
    at(1, gank_status("bot", "w1"));
    // The gank was called 15 seconds earlier, which is recent enough. At 81 below, 21 seconds have
    // passed and it is too late.
    EXPECT_EQ(at(16, gank_status("bot", "other", skip)), "7001:3 follow_up");
    // The follow-up takes over the instance of the call it ends, not the "other" it was given.
    EXPECT_EQ(state.active_call->instance, "w1");
    at(60, gank_status("bot", "w2"));
    EXPECT_EQ(at(81, gank_status("bot", "other", skip)), "7001:5 follow_up follow_up_expired");
}

TEST_F(JungleCalls, SpeakOfEachMonsterTwiceAtMost) {
    EXPECT_EQ(at(0, dragon_status("commit")), "7001:1 entered");
    // Held back after the commit, which leaves room for the risk warning as the second call told.
    // The skip then finds the monster used up, while the next cycle, dragon:4, starts afresh.
    EXPECT_EQ(at(1, dragon_status("verify")), "7001:2 entered objective_cycle_limit");
    EXPECT_EQ(at(2, dragon_status("risk")), "7001:3 entered");
    EXPECT_EQ(at(3, dragon_status("skip")), "7001:4 entered objective_cycle_limit");
    EXPECT_EQ(at(4, dragon_status("commit", "dragon:4")), "7001:5 entered");
}

TEST_F(JungleCalls, NumbersGoOnThroughoutAMatch) {
    EXPECT_EQ(at(0, gank_status("top", "w1")), "7001:1 entered");
    role = "UNKNOWN";
    // An unknown role gives no event and also drops the remembered calls, but not the counter.
    EXPECT_EQ(at(1, gank_status("top", "w1")), "");
    role = "JUNGLE";
    EXPECT_EQ(at(2, gank_status("top", "w1")), "7001:2 entered") << "a new state knows nothing of the first call";
    reset_jungle_call_state(state);
    // The reset forgets w1, so it is no repeat, yet the count goes on from 2 to 3.
    EXPECT_EQ(at(-20, gank_status("top", "w1")), "7001:3 entered");
    // The clock falls by 31 seconds, from -20 to -51. Had the state been kept, w1 would still be
    // active and there would be no event.
    EXPECT_EQ(at(-51, gank_status("top", "w1")), "7001:4 entered") << "the game's clock went far back";
    game = 7002;
    // A new game starts its numbers again at 1. Without a game id, the prefix is "unknown" and has
    // a count of its own.
    EXPECT_EQ(at(0, gank_status("top", "w1")), "7002:1 entered");
    game.reset();
    EXPECT_EQ(at(1, gank_status("top", "w1")), "unknown:1 entered");
}

TEST_F(JungleCalls, AreTakenOnceAndWhileTheyHold) {
    at(0, gank_status("top", "w1"));
    // Taking the event marks it as used, so the same request a moment later gives null.
    const Json taken = take_jungle_call_event(state, start_ms + 1000);
    EXPECT_EQ(taken["eventId"], Json("7001:1"));
    EXPECT_EQ(taken["reason"], Json("past_river"));
    EXPECT_TRUE(take_jungle_call_event(state, start_ms + 1000).is_null());
    EXPECT_TRUE(match_jungle_call_event(state, taken, start_ms + 2999));
    // The end is exclusive: a call made at 0 holds at 2999 ms and no longer at 3000.
    EXPECT_FALSE(match_jungle_call_event(state, taken, start_ms + 3000));

    at(10, gank_status("mid", "w2"));
    EXPECT_TRUE(take_jungle_call_event(state, start_ms + 13'000).is_null()) << "too late";
    at(20, gank_status("bot", "w3"));
    // This downgrade is held back itself, but it replaces the go call as the active one. The go
    // event is only a second old and was not taken, yet it may no longer be told.
    at(21, gank_status("bot", "w3", "gank_window_pending."));
    EXPECT_TRUE(take_jungle_call_event(state, start_ms + 21'000).is_null()) << "another call holds";
}

TEST_F(JungleCalls, AreRecordedEvenWhenHeldBack) {
    auto record = [&](double seconds, const Json& judged) {
        // Throws if there is no event, so every status recorded here has to bring a new call.
        return build_jungle_call_event(evaluate_jungle_call(state, moment(seconds), judged).value());
    };
    const Json first = record(0.3219, dragon_status("commit"));
    EXPECT_EQ(first["deliveryStatus"], Json("observed"));
    // 600.3219 seconds become 600'321 ms: the rest is cut off, not rounded.
    EXPECT_EQ(first["gameTimeMs"], Json(600'321));
    EXPECT_EQ(first["cycle"], Json("dragon:3"));
    // The objective belongs to no lane, and the key is present with null.
    EXPECT_EQ(first["lane"], Json());
    const Json second = record(1, dragon_status("verify"));
    EXPECT_EQ(second["deliveryStatus"], Json("skipped"));
    EXPECT_EQ(second["skipReason"], Json("objective_cycle_limit"));
}

}
}
