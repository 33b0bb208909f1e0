/*
 * Times three steps in keeping a minimap track: turning an observation into a frame, appending a
 * frame to a file as a line, and building the review track from a full file. SeenMinimap supplies
 * the input for all three, an observation with ten champions and the match context that belongs to
 * it. Two of the benchmarks check the number of positions or frames after the loop, so a result
 * with parts left out isn't taken for a fast one.
 */
#include <benchmark/benchmark.h>
#include "base/core/atomic_file.hpp"
#include "data_folder.hpp"
#include "services/recording/minimap/review_track.hpp"
#include "services/recording/minimap/track_lines.hpp"
#include "services/recording/session/recording_session.hpp"

// What it costs to keep the minimap of a match, four times a second beside a running game, and to read it again.
namespace tarnivel::recording {
namespace {

constexpr const char* champions[] = {"garen",  "vi",     "ahri",   "jinx",    "thresh",
                                     "darius", "leesin", "syndra", "caitlyn", "nautilus"};

struct SeenMinimap {
    SeenMinimap() {
        for (const char* champion : champions) {
            // Counts the champions added so far, before this one is pushed: garen to thresh find 0
            // to 4 and become allies, darius to nautilus find 5 to 9 and become enemies.
            const bool is_ally = context["champions"].size() < 5;
            context.member("champions")
                .push(Json::object({{"championKey", champion}, {"team", is_ally ? "ally" : "enemy"}}));
            observation.member("minimap_champions")
                .push(Json::object({{"champion", champion},
                                    {"confidence", 0.9},
                                    {"matchContextId", "c"},
                                    {"game_coord", Json::object({{"x", 7000}, {"y", 7000}, {"xy_valid", true}})}}));
        }
    }
    std::optional<MinimapTrackFrame> frame() const {
        return sidecar::minimap_track_frame(observation, {context, 7001, 1'000'000}, Json());
    }

    // Initialized before the constructor body, which adds the champions to both objects. The game
    // id 7001 and context id "c" are repeated in the observation, in its champions and in frame(),
    // and have to agree.
    Json context = *parse_json(R"({"active": true, "gameId": "7001", "contextId": "c", "observedAtMs": 999500,
                                   "gameTime": 300.0})");
    Json observation = *parse_json(R"({"capturedAtMs": 1000000, "sourceInstanceId": "s", "sourceGeneration": 1,
        "observationSeq": 5, "degraded": false, "matchContext": {"status": "active", "gameId": "7001",
        "contextId": "c"}, "minimap": {"enabled": true, "box": [0, 780, 300, 1080]}})");
};

void minimap_frame_seen(benchmark::State& state) {
    const SeenMinimap seen;
    for (auto _ : state) benchmark::DoNotOptimize(seen.frame());
    if (seen.frame()->positions.size() != 10) state.SkipWithError("not all were seen");
}

void minimap_frame_written(benchmark::State& state) {
    const DataFolder folder;
    // Made before the loop, so that formatting and appending the line are timed, but not the
    // making of the frame.
    const auto frame = SeenMinimap().frame();
    for (auto _ : state)
        if (!append_line(folder.path() / "track", track_line(*frame, "a:segment:1")))
            return state.SkipWithError("not written");
}

// Forty minutes
void minimap_track_read(benchmark::State& state) {
    const DataFolder folder;
    auto frame = SeenMinimap().frame();
    std::string lines;
    // Four frames a second for 40 minutes are 4 * 60 * 40 = 9600. Both times advance by 250 ms and
    // the sequence by 1, as in an unbroken recording.
    for (int i = 0; i < 9600; ++i) {
        frame->captured_at_ms += 250;
        frame->game_time_ms += 250;
        frame->sequence += 1;
        lines += track_line(*frame, "a:segment:1") + "\n";
    }
    // The outcome can be ignored here, because a track that wasn't written fails the count of
    // frames below.
    static_cast<void>(replace_file(folder.path() / session_files::minimap_track, lines));
    // The index file itself isn't created. Its path names the folder that holds the track.
    const Json entry =
        Json::object({{"sessionId", "a"}, {"sceneIndexPath", (folder.path() / "scene_index.json").string()}});
    Json track;
    for (auto _ : state) track = build_review_minimap_track(7001, {&entry, 1});
    if (track["segments"][0]["frames"].size() != 9600) state.SkipWithError("not all was read");
}

BENCHMARK(minimap_frame_seen)->Unit(benchmark::kMicrosecond);
BENCHMARK(minimap_frame_written)->Unit(benchmark::kMicrosecond);
BENCHMARK(minimap_track_read)->Unit(benchmark::kMillisecond);

}
}
