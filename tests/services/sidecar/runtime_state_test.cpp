/*
 * Checks what the runtime state tells others: the health payload, the source health with its
 * availability, and the time at which an unused sidecar is to stop. Each check starts from a new
 * state, changes a few fields directly and asks at a fixed now, so no sidecar and no real clock
 * take part.
 */
#include "services/sidecar/runtime_state.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::sidecar {
namespace {

constexpr std::uint64_t now = 1'750'000'000'000;

// The member of the health payload once the state has been changed like this
Json told(std::string_view key, const std::function<void(SidecarRuntimeState&)>& change) {
    SidecarRuntimeState state("own");
    change(state);
    return sidecar_health_payload(state, now)[key];
}

TEST(SidecarViews, SayHowWellItSees) {
    using State = SidecarRuntimeState;
    // health stands for the sidecar's own report and frame for its last picture; "null" means that
    // it has not been received.
    const auto runs = [](State& state, const char* health, const char* frame = "null") {
        state.status = "running";
        state.health_document = parsed(health);
        state.raw_frame = parsed(frame);
    };
    EXPECT_EQ(told("visual_evidence_reason", [](State&) {}), Json("runtime_not_requested"));
    EXPECT_EQ(told("capture_target_status", [](State&) {}), Json("pending"));
    // Being ready does not depend on a picture: the report says there is none, and the answer is
    // still true.
    EXPECT_EQ(told("ready", [&](State& state) { runs(state, R"({"has_state": false})"); }), Json(true));
    // An unreadable has_state is not replaced by hasState. What decides then is whether there is a
    // frame, and an empty object already counts as one.
    EXPECT_EQ(told("has_state", [&](State& state) { runs(state, R"({"has_state": "?", "hasState": true})"); }),
              Json(false));
    EXPECT_EQ(told("has_state", [&](State& state) { runs(state, R"({"has_state": "?"})", "{}"); }), Json(true));
    // The frame's rate, rounded to two places, only fills in when the report has none; below, 5
    // from the report wins over 3.
    EXPECT_EQ(told("fps", [&](State& state) { runs(state, "null", R"({"fps": 7.456})"); }), Json(7.46));
    EXPECT_EQ(told("fps", [&](State& state) { runs(state, R"({"fps": 5})", R"({"fps": 3})"); }), Json(5.0));
    // A reason for failure outweighs the status, even if that says ready.
    EXPECT_EQ(told("capture_target_ready",
                   [](State& state) {
                       state.capture_target_status = "ready";
                       state.capture_target_reason = "http_500";
                   }),
              Json(false));
    EXPECT_EQ(told("teammateHud",
                   [&](State& state) { runs(state, "null", R"({"allyHudStatus": {"layout": "left", "slots": {}}})"); }),
              parsed(R"({"enabled": null, "status": null, "available": null, "source": null, "layout": "left",
                         "layout_source": null, "slot_count": 0, "summary": null})"));
    EXPECT_EQ(told("debug_url",
                   [](State& state) {
                       state.debug = true;
                       state.host = "here";
                       state.port = 8787;
                   }),
              Json("http://here:8787/debug.jpg"));
}

TEST(SidecarViews, SayWhetherTheCoachCanRelyOnIt) {
    struct Case {
        const char* name;
        std::function<void(SidecarRuntimeState&)> change;
        const char* expected;  // status, reason, whether the source is there, whether it can be used, and how old it is
    };
    const Case cases[] = {
        {"a stable frame, just fresh", [](auto&) {}, R"(["ready", null, true, true, 1200])"},
        {"an old one", [](auto& state) { --*state.stable_frame_at_ms; },
         R"(["unavailable", "no_fresh_stable_frame", true, false, 30])"},
        {"a degraded one", [](auto& state) { state.visual_quality_degraded = true; },
         R"(["degraded", "degraded_frame", true, false, 30])"},
        {"another status", [](auto& state) { state.status = "Running"; },
         R"(["unavailable", "runtime_not_running", false, false, 30])"},
    };
    for (const Case& c : cases) {
        SidecarRuntimeState state("own");
        state.status = "running";
        state.wanted = true;
        state.stable_frame = Json::object();
        // 1200 ms is the greatest age at which a stable frame counts; the second case moves its
        // time back by one to reach 1201. The age told is that of the stable frame while it is
        // usable, and otherwise the 30 ms of the raw one.
        state.stable_frame_at_ms = now - 1200;
        state.raw_frame_at_ms = now - 30;
        // Comes after the good values, so each case spoils just one of them.
        c.change(state);
        const Json health = sidecar_source_health(state, now);
        const Json& told = health["availability"];
        EXPECT_EQ(
            Json::array({told["status"], told["reason"], told["sourceAvailable"], told["usable"], health["ageMs"]}),
            parsed(c.expected))
            << c.name;
        EXPECT_EQ(health["sourceInstanceId"], Json("own"));
    }

    Json target = Json::object();
    // An id of 129 characters and a negative number are left out, while a null that is present is
    // copied as null.
    copy_observation_identity(
        target,
        Json::object({{"sourceInstanceId", std::string(129, 'x')}, {"observationSeq", -1}, {"freshForMs", nullptr}}));
    EXPECT_EQ(target, parsed(R"({"freshForMs": null})"));
}

TEST(SidecarDemand, EndsWithADelayUnlessNothingRuns) {
    SidecarRuntimeState state("own");
    release_sidecar_demand(state, now);
    EXPECT_FALSE(state.scheduled_stop_at);
    state.external = true;
    release_sidecar_demand(state, now);
    // A second release does not push the stop back: it stays 15 seconds after the first one, not
    // after this one.
    release_sidecar_demand(state, now + 5000);
    EXPECT_EQ(state.scheduled_stop_at, now + 15'000);
}

}
}
