/*
 * Pins what holds the companion back, and what others learn of it, by taking a runtime store
 * through locks, sleep, queues, mutes and idle time. The fixture's helpers change or read one
 * shared store, whose record shows the block reasons under railGovernor and the microphone under
 * audioIngress. Two signals run beside the record: one that windows look different, one that
 * listening has to end. Reading a signal uses it up, so several tests read it once beforehand to
 * start afresh. Time passes by a manual clock, so absences of hours cost no waiting.
 */
#include "services/companion/runtime_gates.hpp"
#include <gmock/gmock.h>
#include "services/companion/presence_gate.hpp"
#include "services/companion/runtime_store.hpp"
#include "support/parsed.hpp"

namespace tarnivel::companion {
namespace {

class CompanionGates : public testing::Test {
protected:
    // Begins with a visible anchor and an active session. The anchor matters: while it is hidden,
    // a long absence does not mute the microphone, as a test below shows.
    CompanionGates() {
        store_shell_anchor_visibility(store, true);
        session({.active = true});
    }

    void session(const DesktopSessionStatus& status) { store_desktop_session(store, status); }
    void lock() { session({.active = true, .locked = true}); }
    void unlock() { session({.active = true}); }
    void control(const char* payload) { store_audio_control(store, parsed(payload)); }
    void hear_all() { control(R"({"voiceMode": "LIVE", "listening": true, "reason": "test"})"); }
    // Writes the gateway outcome straight into the record. follow_conversation runs within the
    // same change, so that the outcome and the gates that depend on it move together.
    void gateway(const std::function<void(GatewayOutcome&)>& say) {
        store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
            say(record.session.gateway);
            follow_conversation(record, {"gateway_outcome_applied", now_ms});
        });
    }
    Json part(const char* name) { return store.to_json()[name]; }
    // Gives the reasons as one JSON text, so a comparison covers their order too, such as terminal
    // before runtime_suspended.
    std::string blocked_by() {
        const auto reasons = store.read([](const RuntimeRecord& record) { return record.rails.to_json(); });
        return reasons["blockReasons"].to_text();
    }
    // Waits for no time at all, so it tells whether news is there already. A true answer takes the
    // news away, and a second call then gives false.
    bool looks_new() { return store.wait_for_new_appearance(Scope().within(0ms)).has_value(); }
    // Does the same for the signal that listening has to end. Its result is dropped where a test
    // merely wants old signals gone.
    bool must_be_silent() { return store.wait_for_silence(Scope().within(0ms)).has_value(); }

    ManualClock clock;
    RuntimeStore store{clock};
};

TEST_F(CompanionGates, NothingHoldsItBackAtFirst) {
    EXPECT_EQ(blocked_by(), "[]") << "it is muted, but nobody has asked for that";
    EXPECT_EQ(part("audioIngress")["muted"], Json(true));
    EXPECT_EQ(part("presence")["sessionGateAllowed"], Json(true));
    EXPECT_EQ(part("powerSessionLifecycle")["lastEventKind"], Json("session_desktop_ready"));
}

// The machine is locked for so long.
TEST_F(CompanionGates, WhoComesBackAfterALongTimeIsNotListenedTo) {
    // 600 seconds already count as long, 599 do not. The long absence has to come first: the short
    // one pauses nothing, so in its round autoPauseCount 1 and auto_pause_away_return are still
    // what the long one left.
    for (const auto& [absence, is_long] : {std::pair(600s, true), std::pair(599s, false)}) {
        must_be_silent();
        hear_all();
        EXPECT_FALSE(must_be_silent());
        lock();
        EXPECT_TRUE(must_be_silent()) << "nobody may be heard while it is locked";
        EXPECT_EQ(blocked_by(), R"(["runtime_suspended"])");
        EXPECT_EQ(part("activityPresence")["awayReason"], Json("desktop_session_locked"));
        clock.advance(absence);
        unlock();
        EXPECT_EQ(part("audioIngress")["muted"], Json(is_long));
        EXPECT_EQ(blocked_by(), is_long ? R"(["activity_suspended","mute_suspended"])" : "[]");
        const Json activity = part("activityPresence");
        EXPECT_EQ(activity["lastAction"], Json("auto_pause_away_return"));
        EXPECT_EQ(activity["autoPauseCount"], Json(1));
        // The duration is recorded for the short absence as well: 600000 in the first round,
        // 599000 in the second.
        EXPECT_EQ(activity["lastAwayDurationMs"], Json(absence / 1ms));
        if (!is_long) continue;
        EXPECT_EQ(part("railGovernor")["lastTransitionReason"], Json("auto_pause_away_return"));
        EXPECT_EQ(activity["status"], Json("paused"));
        // Taking back the mute lifts both reasons, the mute's own and the pause's, and so prepares
        // the store for the next round.
        control(R"({"isMuted": " OFF "})");
        EXPECT_EQ(blocked_by(), "[]");
        EXPECT_EQ(part("activityPresence")["status"], Json("monitoring"));
    }
}

TEST_F(CompanionGates, WhoWantsAKeyAgainIsNoLongerHeardWithoutIt) {
    hear_all();
    // Drops the signals left from setting up, so that the next one can come from the change of
    // mode alone.
    must_be_silent();
    control(R"({"voiceMode": "push_to_talk"})");
    EXPECT_TRUE(must_be_silent()) << "its microphone closes";
    EXPECT_EQ(part("audioIngress")["listening"], Json(false));
}

TEST_F(CompanionGates, AMachineThatSleptCountsAsAnAbsence) {
    hear_all();
    store_power_session_event(store, PowerSessionEvent::power_suspend);
    EXPECT_EQ(part("presence")["sessionGateReason"], Json("power_suspended"));
    // The desktop was not locked here. The time between suspend and resume is itself the absence,
    // and eight hours are far beyond the 600 seconds that count as long.
    clock.advance(8h);
    store_power_session_event(store, PowerSessionEvent::power_resume_interactive);
    EXPECT_EQ(blocked_by(), R"(["activity_suspended","mute_suspended"])");
}

TEST_F(CompanionGates, ItComesWhenItIsCalledUnlessItIsHeldBack) {
    // Hands the function itself to read, which calls it on the record. An empty answer means that
    // it may come.
    const auto refusal = [&] { return store.read(reason_not_to_come); };
    EXPECT_EQ(refusal(), "");
    store_shell_anchor_visibility(store, false);
    // The same suspended phase is tried with the anchor hidden and then shown. Hidden, it is free
    // to come; shown, it counts as switched off and refuses.
    store_session_set_phase(store, SessionPhase::suspended, "test");
    EXPECT_EQ(refusal(), "") << "it is only hidden";
    store_shell_anchor_visibility(store, true);
    EXPECT_EQ(refusal(), "runtime_disabled") << "he has sent it to sleep";
    store_session_set_phase(store, SessionPhase::idle, "test");
    control(R"({"muted": true})");
    EXPECT_EQ(refusal(), "mute_suspended");
    // The mute is still on, so this also shows that the lock is named before it.
    lock();
    EXPECT_EQ(refusal(), "session_lock:waiting_for_interactive");
}

// The microphone of the reminders' page goes by the same record.
TEST_F(CompanionGates, WhoHasNoCompanionIsNeverMutedForHisAbsence) {
    store_shell_anchor_visibility(store, false);
    hear_all();
    lock();
    clock.advance(2h);
    unlock();
    EXPECT_EQ(part("audioIngress")["muted"], Json(false));
    EXPECT_EQ(part("activityPresence")["status"], Json("inactive"));
}

TEST_F(CompanionGates, AQuietOneHasNothingToPause) {
    // hear_all is not called here, so there is no listening to pause, and a return after two hours
    // adds no reason.
    lock();
    clock.advance(2h);
    unlock();
    EXPECT_EQ(blocked_by(), "[]") << "he has never asked for quiet, so it may answer";
    EXPECT_EQ(part("activityPresence")["lastAction"], Json("none"));
}

TEST_F(CompanionGates, OnlyWhatHadBeenActiveIsRecovered) {
    // Nothing has been activated yet, so the lock leaves nothing to bring back and the resume is
    // completed at once.
    lock();
    unlock();
    EXPECT_EQ(part("availability")["status"], Json("ready"));
    EXPECT_EQ(part("availability")["lifecycleResumeStatus"], Json("completed"));

    const auto availability = [&](const char* member) { return part("availability")[member]; };
    // From here on it counts as activated, and losing the session calls for a recovery in two
    // steps: first reconnect the transport, then run the deferred initialisation.
    store_availability_patch(store, parsed(R"({"activationStatus": " Applied "})"));
    session({.active = false});
    EXPECT_EQ(availability("lifecycleGateReason"), Json("session_disconnect:waiting_for_interactive"));
    EXPECT_EQ(availability("runtimeFeaturesActivated"), Json(false));
    unlock();
    EXPECT_EQ(availability("status"), Json("recovering"));
    EXPECT_EQ(availability("runtimeFeaturesActivated"), Json(true));
    EXPECT_EQ(blocked_by(), R"(["runtime_suspended"])");
    // A second lock in the middle of the recovery must not lose the steps still to be done.
    lock();  // before it has recovered
    unlock();
    EXPECT_EQ(availability("lifecycleReconnectPending"), Json(true));

    // The tick names the step that is due, one at a time. That a step is done is told by a patch
    // setting its pending flag to false.
    store_availability_tick(store, {});
    EXPECT_EQ(availability("pendingActions").to_text(), R"(["reconnect_session_transport"])");
    store_availability_patch(store, parsed(R"({"lifecycleReconnectPending": false})"));
    // With a delay of 0 the deferred step is due in this very tick.
    store_availability_tick(store, parsed(R"({"deferredInitDelayMs": 0})"));
    EXPECT_EQ(availability("pendingActions").to_text(), R"(["run_deferred_init"])");
    // The text no is read as false. With the last step done the status is active and the block is
    // gone.
    store_availability_patch(store, parsed(R"({"lifecycleDeferredInitPending": "no"})"));
    EXPECT_EQ(availability("status"), Json("active"));
    EXPECT_EQ(blocked_by(), "[]");
}

TEST_F(CompanionGates, AFullQueueWhileHeWasAwayCostsItNothing) {
    store_availability_patch(store, parsed(R"({"activationStatus": "applied"})"));
    lock();
    // Code 901 puts him into the queue while the desktop is locked, and 900 below lets him out.
    // The activation has to outlast both.
    store_patch_session_transport(store, parsed(R"({"gatewayCode": "901"})"));
    unlock();
    EXPECT_EQ(part("availability")["status"], Json("queueing"));
    store_patch_session_transport(store, parsed(R"({"gatewayCode": "900"})"));
    EXPECT_EQ(part("availability")["runtimeFeaturesActivated"], Json(true)) << "or nobody would work off its recovery";
}

TEST_F(CompanionGates, EachGateIsNamedAndTheWorkerLearnsOfIt) {
    using Outcome = GatewayOutcome;
    // Each row sets at most one thing in the outcome, then gives the expected block reasons and
    // the gate that presence names. terminal and force_logout_required are different flags with
    // the same result.
    const struct {
        std::function<void(Outcome&)> say;
        const char *blocked_by, *gate;
    } cases[] = {
        {[](Outcome& o) { o.force_logout_required = true; }, R"(["terminal","runtime_suspended"])",
         "force_logout_required"},
        {[](Outcome& o) { o.terminal = true; }, R"(["terminal","runtime_suspended"])", "force_logout_required"},
        {[](Outcome& o) { o.outcome = "rebind_required"; }, R"(["runtime_suspended"])", "rebind_required"},
        {[](Outcome& o) { o.maintenance_active = true; }, R"(["runtime_suspended"])", "maintenance_active"},
        {[](Outcome& o) { o.queue_waiting = true; }, R"(["queue_suspended","runtime_suspended"])", "queue_waiting"},
        {[](Outcome& o) { o.runtime_allowed = false; }, R"(["runtime_suspended"])", "runtime_disabled"},
        {[](Outcome&) {}, "[]", "allowed"},
    };
    for (const auto& c : cases) {
        gateway([&](Outcome& outcome) {
            // Each case starts from a default outcome. Otherwise flags would pile up, and the last
            // case, which sets nothing, could not show that the gates open again.
            outcome = {};
            c.say(outcome);
        });
        EXPECT_EQ(blocked_by(), c.blocked_by) << c.gate;
        EXPECT_EQ(part("presence")["sessionGateReason"], Json(c.gate));
    }
    store_shell_anchor_visibility(store, false);
    // Suspended and hidden gives no presence; suspended and shown does, but without a tick.
    store_session_set_phase(store, SessionPhase::suspended, "shortcut_sleep_toggle");
    EXPECT_FALSE(store.read(presence_gate).presence);
    store_shell_anchor_visibility(store, true);
    EXPECT_TRUE(store.read(presence_gate).presence) << "it sleeps on the screen, and makes room for a game";
    EXPECT_FALSE(store.read(presence_gate).tick);
}

TEST_F(CompanionGates, WindowsHearOfWhatTheyShowAndOfNothingElse) {
    // Uses up what the fixture's own setup announced.
    looks_new();
    control(R"({"muted": true})");
    EXPECT_TRUE(looks_new());
    // The mute is the one already set. Neither the pending first words nor the lobby phase is news
    // for a window.
    control(R"({"muted": true, "firstSayPending": true})");
    store_presence_client_phase(store, GamePhase::lobby, GamePhase::lobby, false);
    EXPECT_FALSE(looks_new());
    // Two changes in a row leave one signal: the first look takes it and the second finds nothing.
    store_session_set_phase(store, SessionPhase::suspended, "sleep");
    update_companion_shell_surface(store, "blocking_panel", {.visible = true}, "");
    EXPECT_TRUE(looks_new());
    EXPECT_FALSE(looks_new()) << "told once for all";
}

TEST_F(CompanionGates, WhatItHearsEndsWithWhateverHoldsItBack) {
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"hidden", [&] { store_session_set_phase(store, SessionPhase::suspended, "native_window_hidden"); }},
        {"a queue", [&] { store_patch_session_transport(store, parsed(R"({"gatewayCode": "901"})")); }},
        {"quiet", [&] { control(R"({"muted": "muted"})"); }},
        {"its first words", [&] { store_gates(store, {.first_say_blocked = true}, ""); }},
        {"another user", [&] { store_forget_user(store); }},
        {"not any longer", [&] { control(R"({"listening": "no"})"); }},
    };
    for (const auto& [name, hold_back] : cases) {
        store_forget_user(store);
        // Lifts these three gates by hand, so that what one case closed cannot keep the next from
        // listening.
        store_gates(store, {.queue_suspended = false, .muted = false, .first_say_blocked = false}, "");
        hear_all();
        // A microphone that is already closed has nothing to stop, so without this check a failed
        // setup could be mistaken for a failed signal.
        ASSERT_EQ(part("audioIngress")["listening"], Json(true)) << name;
        must_be_silent();
        hold_back();
        EXPECT_TRUE(must_be_silent()) << name;
    }
}

TEST_F(CompanionGates, AudioControlsAreReadLeniently) {
    // The payloads go to one store in turn, so their order counts. After the unreadable perhaps,
    // muted is still true, and OFF then makes it false. Listening stays off while the queue holds;
    // the next payload does not mention the queue and finds queueSuspended false again.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {R"({"voice_mode": " PUSH-TO-TALK "})", "mode", R"("push_to_talk")"},
        {R"({"voiceMode": "loud"})", "mode", R"("muted")"},
        {R"({"isMuted": "perhaps"})", "muted", "true"},
        {R"({"isMuted": "OFF"})", "muted", "false"},
        {R"({"is_muted": "Muted"})", "muted", "true"},
        {R"({"muted": false, "queueSuspended": "yes", "listening": true})", "listening", "false"},
        {R"({"listening": 1})", "queueSuspended", "false"},
        {R"({"interrupted_reply": "active"})", "interruptedReply", "true"},
        {R"({})", "lastTransitionReason", R"("audio_control")"},
    };
    for (const auto& [payload, member, expected] : cases) {
        control(payload);
        EXPECT_EQ(part("audioIngress")[member].to_text(), expected) << payload;
    }
    EXPECT_EQ(part("session")["turnTrace"]["muteState"], Json("unmuted"));
}

// Nobody touches anything, and it has nothing to say.
TEST_F(CompanionGates, ItFallsSilentWhenNobodyIsThere) {
    hear_all();
    struct Sight : PresenceSight {
        std::vector<CompanionGameProcessSnapshot> processes(const GameCatalog&) const override { return {}; }
        PresenceObservation observe(const GameCatalog&) const override {
            return {.desktop_session = {.connection_state = "active", .input_idle_ms = idle_ms}};
        }
        std::uint64_t idle_ms = 0;
    } sight;
    const auto wait = [&](Duration time) {
        clock.advance(time);
        // Moves the idle time along with the clock, as on a machine that nobody touches. Dividing
        // by 1ms turns the duration into a plain count.
        sight.idle_ms += static_cast<std::uint64_t>(time / 1ms);
        store_presence_refresh(store, sight, "test");
        return part("activityPresence")["status"];
    };
    // The looks fall at 599, 628, 629 and 1200 seconds. At 628 the look at 599 is just 29 seconds
    // old, so nothing happens yet; at 629 the 30 seconds are full and the idleness is reported. By
    // 1200 it pauses.
    EXPECT_EQ(wait(599s), Json("monitoring"));
    EXPECT_EQ(wait(29s), Json("monitoring")) << "it looks every 30 seconds";
    EXPECT_EQ(wait(1s), Json("idle_reported"));
    EXPECT_EQ(blocked_by(), "[]");
    EXPECT_EQ(wait(571s), Json("paused"));
    EXPECT_EQ(blocked_by(), R"(["activity_suspended","mute_suspended"])");
    EXPECT_EQ(part("railGovernor")["lastTransitionReason"], Json("auto_pause_idle"));
    // A further hour leaves the pause as it is.
    EXPECT_EQ(wait(1h), Json("paused"));
}

TEST_F(CompanionGates, ASystemThatDoesNotAnswerHasNotUnlockedTheDesktop) {
    struct Sight : PresenceSight {
        std::vector<CompanionGameProcessSnapshot> processes(const GameCatalog&) const override { return {}; }
        PresenceObservation observe(const GameCatalog&) const override { return {.desktop_session = session}; }
        DesktopSession session{.connection_state = "active", .lock_state = "locked", .is_interactive = false};
    } sight;
    store_presence_refresh(store, sight, "test");
    // The second look sees the same locked desktop and must add no event, so the sequence stays at
    // 2.
    store_presence_refresh(store, sight, "test");
    EXPECT_EQ(part("powerSessionLifecycle")["eventSequence"], Json(2)) << "the first one, and a lock";
    EXPECT_EQ(part("powerSessionLifecycle")["lastEventSource"], Json("desktop_session_poll:test"));
    // Builds a session out of nothing known, as when the system gives no answer. Taking that for
    // an unlock would lift the block while the desktop is still locked.
    sight.session = desktop_session({});
    store_presence_refresh(store, sight, "test");
    EXPECT_EQ(part("powerSessionLifecycle")["desktopState"], Json("locked"));
}

TEST_F(CompanionGates, AnotherUserAtALockedDesktopIsNotHeardEither) {
    lock();
    // Forgetting the user leaves the lock in force, since it belongs to the desktop. The block
    // goes with the unlock.
    store_forget_user(store);
    EXPECT_EQ(blocked_by(), R"(["runtime_suspended"])");
    unlock();
    EXPECT_EQ(blocked_by(), "[]");
}

}
}
