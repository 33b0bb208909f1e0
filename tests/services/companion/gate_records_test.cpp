#include <gmock/gmock.h>
#include <random>
#include "services/companion/activity_presence.hpp"
#include "services/companion/availability.hpp"
#include "services/companion/rail_governor.hpp"
#include "services/companion/session_state.hpp"
#include "support/disturbed.hpp"
#include "support/parsed.hpp"

// The parts of the companion's record that hold it back, each by itself
namespace tarnivel::companion {
namespace {

using testing::ElementsAre;

TEST(CompanionPowerSession, FollowsTheMachineAndItsDesktop) {
    using enum PowerSessionEvent;
    PowerSession session(0);
    const std::tuple<PowerSessionEvent, const char*, int, int> story[] = {
        {session_unlock, "session_unlock", 0, 0},
        {session_unlock, "session_unlock:deduplicated", 0, 0},
        {power_suspend, "power_suspend:waiting_for_interactive", 1, 0},
        {power_suspend, "power_suspend:waiting_for_interactive", 1, 0},
        {session_unlock, "session_unlock:waiting_for_interactive", 1, 0},
        {power_resume_automatic, "power_resume_automatic:waiting_for_interactive", 1, 0},
        {power_resume_interactive, "power_resume_interactive:recovery_armed", 2, 1},
        {session_lock, "session_lock:waiting_for_interactive", 3, 1},
        {session_unlock, "session_unlock:recovery_armed", 4, 2},
        {session_lock, "session_lock:waiting_for_interactive", 5, 2},
        {session_connect, "session_connect:recovery_armed", 6, 3},
        {session_poll_non_interactive, "session_poll_non_interactive:waiting_for_interactive", 7, 3},
        {session_logoff, "session_logoff:waiting_for_interactive", 7, 3},
        {session_logon, "session_logon:recovery_armed", 8, 4},
        {power_resume_critical, "power_resume_critical:waiting_for_interactive", 9, 4},
        {session_desktop_ready, "session_desktop_ready:recovery_armed", 10, 5},
        {power_resume_interactive, "power_resume_interactive:deduplicated", 10, 5},
    };
    std::uint64_t now_ms = 0;
    for (const auto& [event, reason, gates, resumes] : story) {
        const auto transition = session.apply(event, "  ", 7, ++now_ms);
        EXPECT_EQ(transition.reason, reason);
        const Json record = session.to_json();
        EXPECT_EQ(record["gateGeneration"], Json(gates)) << reason;
        EXPECT_EQ(record["resumeGeneration"], Json(resumes)) << reason;
        // A lock alone costs no connection.
        if (transition.recovery != Recovery::none) {
            EXPECT_EQ(record["lastResumeReconnectRequired"], Json(event != session_unlock)) << reason;
        }
    }
    const Json record = session.to_json();
    EXPECT_EQ(record["recentEvents"].size(), 16u);
    EXPECT_EQ(record["recentEvents"][0]["sequence"], Json(2));
    EXPECT_EQ(record["recentEvents"][1]["kind"], Json("power_suspend"));
    EXPECT_EQ(record["recentEvents"][2]["deduplicated"], Json(true));
    EXPECT_EQ(record["lastEventSource"], Json("native_window_message"));
    EXPECT_EQ(record["lastSessionId"], Json(7));
}

class CompanionAvailability : public testing::Test {
protected:
    Json tick(const char* payload = "{}") {
        availability.tick(parsed(payload), now_ms);
        return availability.to_json();
    }
    Json patch(const char* payload) {
        availability.patch(parsed(payload), now_ms);
        return availability.to_json();
    }

    std::uint64_t now_ms = 1'000'000;
    Availability availability{0};
};

TEST_F(CompanionAvailability, NamesWhatIsDueAndWhen) {
    const Json first = tick();
    EXPECT_EQ(first["status"], Json("ready"));
    EXPECT_EQ(first["lastTransitionReason"], Json("availability_tick"));
    EXPECT_EQ(first["pendingActions"].size(), 0u);

    patch(R"({"runtimeFeaturesActivated": "on"})");
    EXPECT_EQ(tick()["deferredInitDueAtMs"], Json(1'001'500));
    now_ms += 1500;
    const Json running = tick();
    EXPECT_EQ(running["pendingActions"].to_text(), R"(["run_deferred_init"])");
    EXPECT_EQ(running["deferredInitAttemptCount"], Json(1));
    EXPECT_EQ(tick()["pendingActions"].size(), 0u);

    patch(R"({"maintenanceActive": true})");
    EXPECT_EQ(tick()["pendingActions"].to_text(), R"(["probe_maintenance_resume"])");
    now_ms += 10'000;
    const Json waiting = tick();
    EXPECT_EQ(waiting["maintenanceResumeStatus"], Json("waiting"));
    EXPECT_EQ(waiting["pendingActions"].size(), 0u);
    now_ms -= 3'600'000;  // the clock is set back
    EXPECT_EQ(tick()["pendingActions"].size(), 1u);
    EXPECT_EQ(tick(R"({"maintenanceResumeIntervalMs": "18446744073709551615"})")["maintenanceResumeStatus"],
              Json("waiting"));
    patch(R"({"maintenanceActive": 0, "lifecycleReconnectPending": true})");
    EXPECT_EQ(availability.to_json()["maintenanceActive"], Json(true)) << "a number says nothing";

    patch(R"({"maintenanceActive": "off", "runtimeFeaturesActivated": true})");
    EXPECT_EQ(tick(R"({"maintenanceResumeIntervalMs": 200})")["lifecycleReconnectNextAttemptAtMs"],
              Json(now_ms + 1000));
    EXPECT_EQ(tick()["pendingActions"].size(), 0u);
}

TEST_F(CompanionAvailability, TakesWhatAPatchSays) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {R"({"queueWaiting": true})", "status", R"("queueing")"},
        {R"({"queueWaiting": 5})", "queueWaiting", "true"},
        {R"({"queueWaiting": "muted"})", "queueWaiting", "true"},
        {R"({"queueWaiting": " No "})", "queueFinishedAtMs", "1000000"},
        {R"({"activationStatus": "  APPLIED "})", "activationStatus", R"("applied")"},
        {R"({})", "runtimeFeaturesActivated", "true"},
        {R"({"activationStatus": "soon"})", "activationStatus", R"("idle")"},
        {R"({"pendingActions": [3, " a ", ""]})", "pendingActions", R"(["a"])"},
        {R"({"status": "broken"})", "status", R"("active")"},
        {R"({"reason": " b ", "lastTransitionReason": "c"})", "lastTransitionReason", R"("b")"},
        {R"({"lifecycleGateReason": "away", "lifecycleSuspended": true})", "lastGateReason", R"("away")"},
        {R"({"deferredInitAttemptCount": "4294967296"})", "deferredInitAttemptCount", "0"},
        {R"({"lifecycleResumeGeneration": "4294967296"})", "lifecycleResumeGeneration", "4294967296"},
    };
    for (const auto& [payload, member, expected] : cases)
        EXPECT_EQ(patch(payload)[member].to_text(), expected) << payload;
    EXPECT_EQ(availability.to_json()["runtimeAllowed"], Json(false));
    const Json before = availability.to_json();
    now_ms += 1;
    for (const char* payload : {"[]", "null", R"("a")"}) EXPECT_EQ(patch(payload), before) << payload;
}

TEST_F(CompanionAvailability, WhateverStrangersSendItCanBeWritten) {
    std::minstd_rand chance(53);
    const Json payload = patch(R"({"activationStatus": "requested", "pendingActions": ["a"], "reason": "b"})");
    for (int i = 0; i < 5000; ++i) {
        Json disturbed = payload;
        disturb(disturbed, chance);
        availability.patch(disturbed, now_ms);
        availability.tick(disturbed, now_ms);
        const Json record = availability.to_json();
        ASSERT_EQ(record.size(), 41u);
        ASSERT_EQ(parse_json(record.to_text()), record) << disturbed.to_text();
    }
}

TEST(CompanionRails, RememberWhatGoesOnAfterwards) {
    RailGovernor rails(0);
    using enum RailGovernor::Outcome;
    const auto look = [&](const RailGates& gates, VisualRails running = {}) { return rails.apply(gates, running, {}); };
    const auto last = [&] { return std::string(*rails.to_json()["lastTransitionReason"].as_text()); };
    EXPECT_EQ(look({}), none);
    EXPECT_EQ(look({.queue = true, .mute = true}, {.main_screen = true}), blocked);
    EXPECT_EQ(rails.to_json()["blockReasons"].to_text(), R"(["queue_suspended","mute_suspended"])");
    EXPECT_EQ(rails.reason(), "queue_suspended");
    EXPECT_EQ(last(), "rail_gate_blocked");
    const Json before = rails.to_json();
    EXPECT_EQ(look({.queue = true, .mute = true}), none);
    EXPECT_EQ(rails.to_json(), before);
    EXPECT_EQ(look({.runtime = true}), changed);
    EXPECT_EQ(look({}), resumed);
    const VisualRails goes_on = rails.take_resume_intents({});
    EXPECT_TRUE(goes_on.main_screen && !goes_on.second_window);
    EXPECT_EQ(last(), "rail_governor_main_resume_consumed");
    EXPECT_EQ(rails.to_json()["gateGeneration"], Json(4));

    EXPECT_EQ(look({.activity = true}, {.second_window = true}), blocked);
    EXPECT_EQ(look({.terminal = true}), terminal);
    EXPECT_EQ(look({.terminal = true, .mute = true}), none);
    EXPECT_EQ(look({.mute = true}), changed);
    EXPECT_EQ(look({}), resumed);
    EXPECT_FALSE(rails.take_resume_intents({}).second_window) << "what has ended for good doesn't go on";
    EXPECT_EQ(rails.to_json()["suspendCount"], Json(2));
    EXPECT_EQ(rails.to_json()["resumeCount"], Json(2));
}

TEST(CompanionActivity, CountsTheShorterOfBothSilences) {
    ActivityPresence activity(0);
    using enum ActivityPresence::Action;
    activity.set_companion_active(true, {"", 0});
    const Json begun = activity.to_json();
    activity.set_companion_active(true, {"again", 5});
    activity.clear_pause({"again", 5});
    EXPECT_EQ(activity.to_json(), begun);
    EXPECT_EQ(begun["nextCheckAtMs"], Json(30'000));

    activity.note_output_end({"said something", 800'000});
    EXPECT_EQ(activity.observe_idle(1'300'000, {"", 1'300'000}), none) << "it has spoken since";
    EXPECT_EQ(activity.to_json()["effectiveIdleMs"], Json(500'000));
    EXPECT_EQ(activity.observe_idle(1'500'000, {"", 1'500'000}), report_idle);
    EXPECT_EQ(activity.observe_idle(1'530'000, {"", 1'530'000}), none) << "reported once";
    EXPECT_EQ(activity.observe_idle({}, {"", 1'560'000}), none);
    EXPECT_EQ(activity.observe_idle(2'000'000, {"", 2'000'000}), auto_pause_idle);
    activity.set_companion_active(false, {"", 2'000'000});
    EXPECT_TRUE(activity.is_paused());
    EXPECT_EQ(activity.to_json()["status"], Json("paused"));
}

}
}
