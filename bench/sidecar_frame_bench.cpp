#include <benchmark/benchmark.h>
#include "base/core/json.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/settings.hpp"
#include "services/sidecar/frame_ingest.hpp"
#include "support/net/scripted_http.hpp"

// What a frame of the sidecar costs, several times a second beside a running game, while no page listens.
namespace tarnivel::sidecar {
namespace {

// About 60 KB
Json busy_frame() {
    Json frame = *parse_json(R"({"camera_lane": "mid", "degraded": false, "minimap": {"box": [0, 0, 262, 262]},
                                 "sourceInstanceId": "a", "sourceGeneration": 1})");
    for (int i = 0; i < 308; ++i)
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

void frame_taken_in(benchmark::State& state) {
    ManualClock clock;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge{clock};
    settings::Settings settings("/nowhere/settings.json", settings::SettingsDocument());
    test::ScriptedHttp http;
    TaskPool tasks;
    SidecarCore core({application, bridge, settings, tasks}, http, {});
    Json frame = busy_frame();
    state.counters["bytes"] = static_cast<double>(frame.to_text().size());
    for (auto _ : state) {
        clock.advance(250ms);
        const std::uint64_t now_ms = clock.unix_ms_u64();
        for (std::string_view key : {"frame_id", "observationSeq", "captureStartedAtMs", "capturedAtMs"})
            frame.set(key, now_ms);
        ingest_bound_frame(core, frame, {}, {});
    }
    if (core.state.lock()->stable_frame_at_ms != clock.unix_ms_u64()) state.SkipWithError("the frame wasn't taken");
}

BENCHMARK(frame_taken_in)->Unit(benchmark::kMicrosecond);

}
}
