/*
 * Measures two halves of keeping a match for calibration: handing a frame over during a tick, and
 * writing a frame to disk. The first repeats session_of_tick() and observe_frame() with one shared
 * snapshot, after a grant has been recorded; the second has a CaptureRecorder write one frame for
 * each second of the match into a temporary folder.
 */
#include <benchmark/benchmark.h>
#include "running_match.hpp"
#include "services/telemetry/calibration/status_calibration.hpp"
#include "services/telemetry/consent/capabilities.hpp"

// A match is kept for checking the coach while it is played.
namespace tarnivel::telemetry {
namespace {

Json match_of_people(double game_time) {
    Json match = parse_json(game_snapshot()).value();
    match.member("gameData").set("gameTime", game_time);
    match.member("gameData").set("gameMode", "CLASSIC");
    for (Json& player : match.member("allPlayers").items()) player.set("isBot", false);
    return match;
}

// What the coach's tick waits for, each second
void a_second_told_to_calibration(benchmark::State& state) {
    recording::RunningMatch match;
    StatusCalibration calibration(match.context, match.sidecar);
    // Recorded before the loop, in which a tick without a session ends the benchmark as not
    // allowed.
    record_capability_grant(match.bridge, current_telemetry_session(match.settings).value(),
                            match.tasks.clock().unix_ms_u64());
    const auto snapshot = std::make_shared<const Json>(match_of_people(900));
    if (!is_match_to_calibrate(*snapshot, "MID")) return state.SkipWithError("not such a match");
    for (auto _ : state) {
        const auto session = calibration.session_of_tick();
        if (!session) return state.SkipWithError("not allowed");
        calibration.observe_frame(*session, snapshot, "MID");
    }
}
BENCHMARK(a_second_told_to_calibration)->Unit(benchmark::kMicrosecond)->Iterations(60);

// And what is then written on a thread of its own
void a_second_written_for_calibration(benchmark::State& state) {
    // Declared before the recorder, so the folder is removed after the recorder is gone.
    const DataFolder data;
    CaptureRecorder recorder;
    const CapturePlace place{data.path() / "captures" / "lena", "lena", "7001"};
    Json match = match_of_people(0);
    std::uint64_t second = 0;
    for (auto _ : state) {
        // The count moves the game's clock and the frame's time together: at 3 the match is 3
        // seconds old and the frame's time ends in 003000.
        match.member("gameData").set("gameTime", static_cast<double>(++second));
        const CalibrationFrame frame{std::make_shared<const Json>(match), {}, "MID", 1'750'000'000'000 + 1000 * second};
        recorder.record_frame(place, frame, 0).value();
    }
    state.counters["rows"] = static_cast<double>(load_capture(place)->rows(stream::snapshots));
}
BENCHMARK(a_second_written_for_calibration)->Unit(benchmark::kMicrosecond)->Iterations(300);

}
}
