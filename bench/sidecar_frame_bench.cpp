/*
 * Times two steps of the sidecar's frame path over one made-up frame: taking it in, and telling it
 * to the coach. Both benchmarks build a whole core on a manual clock, so a frame can be stamped
 * with a new moment without any waiting. The first takes in the same frame again and again with
 * fresh stamps; the second takes it in once and then only asks. After its loop, each checks that
 * the frame had an effect, and reports an error if it had none.
 */
#include <benchmark/benchmark.h>
#include "base/core/json.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/settings.hpp"
#include "services/sidecar/coach_observation.hpp"
#include "services/sidecar/frame_ingest.hpp"
#include "support/net/scripted_http.hpp"

// What a frame of the sidecar costs, several times a second beside a running game, while no page listens.
namespace tarnivel::sidecar {
namespace {

// About 60 KB
Json busy_frame() {
    Json frame = *parse_json(R"({"camera_lane": "mid", "degraded": false, "minimap": {"box": [0, 0, 262, 262]},
                                 "sourceInstanceId": "a", "sourceGeneration": 1})");
    for (const char* champion :
         {"garen", "vi", "ahri", "jinx", "thresh", "darius", "leesin", "syndra", "caitlyn", "nautilus"})
        frame.member("minimap_champions")
            .push(Json::object({{"champion", champion},
                                {"confidence", 0.9},
                                {"bbox_minimap", Json::array({100, 100, 120, 120})},
                                {"game_coord", Json::object({{"x", 7000}, {"y", 7000}, {"xy_valid", true}})}}));
    // The teams alternate, 150 minions each. Their points run from 130.5 to 160.4 across at a
    // height of 131.5, so all of them lie within the box of 262 by 262.
    for (int i = 0; i < 300; ++i)
        frame.member("minions").push(
            Json::object({{"id", fmt::format("minion-{}", i)},
                          {"lane_region", "mid"},
                          {"team", i % 2 ? "ally" : "enemy"},
                          {"confidence", 0.9},
                          {"team_confidence", 0.9},
                          {"hp_ratio", 0.5},
                          {"minimap_point", Json::array({130.5 + i * 0.1, 131.5})},
                          {"lane_meta", Json::object({{"progress", 0.5}, {"segment_tag", "mid_center"}})}}));
    return frame;
}

// The core stands last because it is built from the members above it, and members are built in the
// order of their declaration. It is also the first to be destroyed.
struct Watching {
    // Takes in the frame as one of this moment.
    void take_in(Json& frame) {
        // The clock moves before the stamps are read, so each frame is 250 ms newer than the one
        // before it.
        clock.advance(250ms);
        const std::uint64_t now_ms = clock.unix_ms_u64();
        for (std::string_view key : {"frame_id", "observationSeq", "captureStartedAtMs", "capturedAtMs"})
            frame.set(key, now_ms);
        ingest_bound_frame(core, frame, {}, {});
    }
    // Answers for the latest call of take_in only: a frame that was refused earlier in the loop
    // goes unnoticed if the last one was taken.
    bool has_taken_it() { return core.state.lock()->stable_frame_at_ms == clock.unix_ms_u64(); }

    ManualClock clock;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge{clock};
    settings::Settings settings{"/nowhere/settings.json", settings::SettingsDocument()};
    test::ScriptedHttp http;
    TaskPool tasks;
    SidecarCore core{{application, bridge, settings, tasks}, http, {}};
};

void frame_taken_in(benchmark::State& state) {
    Watching sidecar;
    Json frame = busy_frame();
    state.counters["bytes"] = static_cast<double>(frame.to_text().size());
    for (auto _ : state) sidecar.take_in(frame);
    if (!sidecar.has_taken_it()) state.SkipWithError("the frame wasn't taken");
}

// As the coach asks for it, several times a second
void frame_told_to_coach(benchmark::State& state) {
    Watching sidecar;
    Json frame = busy_frame();
    // Nothing in this benchmark starts the sidecar, so its state is set by hand.
    sidecar.core.state.lock()->status = "running";
    sidecar.take_in(frame);
    Json told;
    // The clock stands still here, so the frame doesn't grow old however long the loop runs.
    for (auto _ : state) told = coach_observation(sidecar.core, "ahri", Json());
    if (told["lanePressure"].is_null()) state.SkipWithError("the frame wasn't told");
}

BENCHMARK(frame_taken_in)->Unit(benchmark::kMicrosecond);
BENCHMARK(frame_told_to_coach)->Unit(benchmark::kMicrosecond);

}
}
