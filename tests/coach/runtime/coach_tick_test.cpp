/*
 * Drives the coach through whole ticks, and through some of its stages by themselves, against a
 * scripted game and League client. The tests sign in, show a match at a chosen game time and tick,
 * then read what the bridge told its listeners, the stage the tracker last reached and the live
 * state. That state ties the ticks together: it holds the match's memory, which has to outlast a
 * crash of the game but not the end of the match.
 */
#include "coach/runtime/coach_tick.hpp"
#include <gmock/gmock.h>
#include "coach/facts/item_prices.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/runtime/request_upkeep.hpp"
#include "coach/runtime/ticking_coach.hpp"
#include "coach/runtime/tip_requests.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "support/patience.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Two seconds a tick make 80 seconds. The reason stays the same and is told once, while the log
// line comes back after a minute, hence two of them.
TEST_F(CoachTickTest, WithoutASignInTheGameIsNotReadAndThePlayerIsToldOnce) {
    for (int i = 0; i < 40; ++i) tick();
    EXPECT_THAT(told_of("QUEST_RUNTIME_STATE_UPDATE", "/unavailable/reason"), ElementsAre(Json("auth_required")));
    EXPECT_THAT(http.seen(), IsEmpty());
    EXPECT_EQ(log.count("realtime coach tick skipped"), 2) << "80 seconds, and one line a minute";
    EXPECT_EQ(tracker.snapshot(0).stage, "phase_gate");
    EXPECT_EQ(coach.live.lock()->quests.last_quest_state["role"], Json("UNKNOWN"));
}

TEST_F(CoachTickTest, TheMatchsPhaseIsToldWhenItChanges) {
    sign_in();
    // The mid phase starts at 840 exactly: 839.9 is still the opening, and 900 brings no message
    // because the phase is unchanged.
    for (double time : {100.0, 839.9, 840.0, 900.0, 1500.0}) {
        show_match(time);
        tick();
    }
    EXPECT_THAT(told_of("MAINLINE_PHASE_UPDATE", "/phase"), ElementsAre(Json("opening"), Json("mid"), Json("late")));
    EXPECT_THAT(told_of("MAINLINE_PHASE_UPDATE", "/gameTime"), ElementsAre(Json(100.0), Json(840.0), Json(1500.0)));
}

TEST_F(CoachTickTest, StagesEndWhereThePlayerCannotUseATip) {
    sign_in();
    // The stage left in the tracker shows how far the tick came. At 29.9 seconds it ends before
    // the gate for strategic tips, at 30 it gets there, and a game that can't be reached ends it
    // at the fetch.
    show_match(29.9);
    tick();
    EXPECT_EQ(tracker.snapshot(0).stage, "teamfight_profile");
    show_match(30);
    tick();
    EXPECT_EQ(tracker.snapshot(0).stage, "strategic_tip_gate");
    http.fail(match_data, http_failure::connect);
    tick();
    EXPECT_EQ(tracker.snapshot(0).stage, "live_client_fetch");
}

TEST_F(CoachTickTest, AStatusIsTakenBackAtTheTimeOfTheLastTick) {
    const auto finish_jobs = [&] {
        // A marker job: once it has run, the jobs added before it have too, provided that they are
        // taken in order. The wait has a limit, so a stuck queue fails the test instead of hanging
        // it.
        Signal reached;
        coach.services.jobs.add([&](const Scope&) { reached.raise(); });
        EXPECT_TRUE(reached.wait(Scope().within(test::patience)));
    };
    const auto taken_back_at = [&] {
        // What earlier ticks sent has to be out before the record is emptied; otherwise their
        // messages would be counted with the one under test.
        finish_jobs();
        told.lock()->clear();
        coach.live.lock()->shown.status_since_clear = true;
        display_status_reason(coach, "live_client_unavailable");
        finish_jobs();
        return told_of("LIVE_GUIDANCE_UPDATE", "/gameTime");
    };
    EXPECT_THAT(taken_back_at(), ElementsAre(Json())) << "the game hasn't been heard yet";
    sign_in();
    show_match(900);
    tick();
    EXPECT_THAT(taken_back_at(), ElementsAre(Json(900.0)));
}

TEST_F(CoachTickTest, AfterTheMatchItsMemoryIsGone) {
    sign_in();
    show_match(900);
    tick();
    EXPECT_EQ(coach.live.lock()->tick.mainline.phase, "mid");
    coach.live.lock()->notices.lights.current = parsed(R"({"sourceKey": "lane-recall-wave"})");
    coach.live.lock()->support_pilot.enabled_until_ms = 900'000;
    // Without a session the next tick counts the match as over.
    settings.store_setting_value("authSession", Json()).value();
    tick();
    EXPECT_THAT(told_of("REMINDER_LIGHT_UPDATE", "/clear"), ElementsAre(Json(true)));
    const auto state = coach.live.lock();
    EXPECT_FALSE(state->tick.in_game_session_active);
    EXPECT_EQ(state->tick.mainline.phase, "");
    EXPECT_EQ(state->support_pilot.enabled_until_ms, 900'000u) << "the backend's word holds for the next match too";
}

// Both the game and the League client have crashed, and the player comes back.
TEST_F(CoachTickTest, AMatchThatGoesOnIsStillKnown) {
    sign_in();
    // The phase could be worked out anew from the game time, since 900, 902 and 1100 all lie in
    // the mid phase. The mark among the last firings could not, so it shows that the memory was
    // kept.
    const auto play = [&](double game_time) {
        show_match(game_time);
        tick();
        const auto state = coach.live.lock();
        return state->reminders->last_fire_ms.contains("told") && state->tick.mainline.phase == "mid";
    };
    play(900);
    coach.live.lock()->reminders->last_fire_ms["told"] = 1;
    ASSERT_TRUE(play(902));
    const Json session = bridge::current_gameflow_session(bridge);
    http.fail(match_data, http_failure::connect);
    tick();
    bridge::set_gameflow_phase(bridge, "None", "http");
    bridge::set_gameflow_session(bridge, parsed(R"({"phase": "None", "gameData": {"gameId": 0}})"));
    // Two minutes with no phase and the game id 0 must not wipe the memory, because a reconnect to
    // the same session may follow.
    for (int i = 0; i < 60; ++i) tick();
    bridge::set_gameflow_phase(bridge, "Reconnect", "ws");
    tick();
    bridge::set_gameflow_session(bridge, session);
    tick();
    bridge::set_gameflow_phase(bridge, "InProgress", "ws");
    EXPECT_TRUE(play(1100));

    bridge::set_gameflow_phase(bridge, "None", "http");
    http.fail(match_data, http_failure::connect);
    for (int i = 0; i < 3; ++i) tick();
    // A ready check belongs to a new match, so here the memory must end, where a reconnect kept
    // it.
    bridge::set_gameflow_phase(bridge, "ReadyCheck", "ws");
    tick();
    EXPECT_FALSE(coach.live.lock()->tick.in_game_session_active) << "he plays another match";
}

TEST_F(CoachTickTest, TheGamesProgramTellsWhichPricesHold) {
    Json verified;
    application.managed().manage(std::make_shared<bridge::AllWindowEventTap>(
        bridge::AllWindowEventTap{[&](std::string_view channel, const Json& payload) {
            if (channel == "economy-data") verified = payload["pricePatchVerified"];
        }}));
    sign_in();
    show_match(100);
    tick();
    EXPECT_EQ(verified, Json(false));
    // The catalogue's patch starts with a major and a minor number, and a process with that
    // version plays the game. It is held in a variable so that it outlasts the tick.
    const auto patch = split(embedded_item_price_catalog()->patch, '.');
    const ChildProcess game =
        run_game(static_cast<std::uint32_t>(*parse_u64(patch[0])), static_cast<std::uint32_t>(*parse_u64(patch[1])));
    tick();
    EXPECT_EQ(verified, Json(true));
}

TEST_F(CoachTickTest, ATaskThatIsOnlyWatchedRemindsOfNothing) {
    const Json match = parsed(R"({"gameData": {"gameTime": 260, "mapNumber": 11, "gameMode": "CLASSIC"}})"), client;
    const auto reminds = [&](std::string_view status) {
        Json quests = parsed(R"({"schemaVersion": "quest_runtime_state_v1", "state": "available", "planId": "p",
                                 "activeTaskIds": ["early_resources"], "tasksById": {"early_resources": {}}})");
        quests.member("tasksById").member("early_resources").set("status", status);
        coach.live.lock()->quests.last_quest_state = quests;
        run_short_reminder_stage(coach,
                                 {read_live_match(match), client, MatchRole::jungle, 260, coach.now_ms(), "7001"});
        return coach.live.lock()->short_reminder.decision["taskId"].as_text() == "early_resources";
    };
    EXPECT_FALSE(reminds("observed"));
    EXPECT_TRUE(reminds("active"));
}

// A reminder that waits for a line from the backend
struct TipRequests : CoachTickTest {
    const Json nothing = Json();
    // The reminder is observed at 100 and select() ticks at 100 too, so `holds` is the time it has
    // left: 9.5 seconds is too short to ask the backend, 10 is enough.
    void remind(std::string_view id, double holds = 10) {
        coach.live.lock()->short_reminder.decision = Json::object({{"reminderId", id},
                                                                   {"kind", "resource_preparation"},
                                                                   {"observedAtGameTime", 100.0},
                                                                   {"expiresAtGameTime", 100 + holds}});
    }
    // True also when another request is running, so the test looks at done_keys to see whether
    // this reminder was settled.
    bool select() { return select_live_trigger(coach, {{}, nothing, MatchRole::mid, 100, coach.now_ms(), "7001"}); }
    RequestRecorder tips() { return coach.live.lock()->tick.tips; }
};

TEST_F(TipRequests, AreMadeOnceForAReminderAndAMinuteApart) {
    remind("short", 9.5);
    EXPECT_FALSE(select());
    remind("a");
    EXPECT_TRUE(select()) << "settled at once: the match isn't known well enough";
    EXPECT_FALSE(tips().in_flight);
    EXPECT_TRUE(tips().done_keys.contains("a"));
    clock.advance(60s);
    EXPECT_FALSE(select()) << "the same reminder";
    remind("b");
    EXPECT_TRUE(select());
    remind("c");
    clock.advance(59s);
    EXPECT_FALSE(select());
    clock.advance(1s);
    coach.live.lock()->tick.tips.in_flight = true;
    EXPECT_TRUE(select()) << "another request runs";
    EXPECT_FALSE(tips().done_keys.contains("c")) << "so this reminder still waits for its own";
}

}
}
