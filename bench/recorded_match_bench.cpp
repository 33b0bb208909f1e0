/*
 * Writes a long recording of game 7001 through the recorder's own functions and times how its
 * samples, overviews, time windows and video are read back. RecordedMatch takes the evidence and
 * snapshot of one real tick and repeats them as many samples; add_others() puts further recordings
 * beside it, so that searching among many folders counts too. Some benchmarks forget what was read
 * before each pass and so time a first look, while others ask once before the loop and time the
 * looks after it. The plain reading and unpacking benchmarks show the part of the cost that can't
 * be avoided.
 */
#include <benchmark/benchmark.h>
#include "base/core/codecs.hpp"
#include "base/core/file_times.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/child_process.hpp"
#include "running_match.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/recording/catalog/recorded_matches.hpp"
#include "services/recording/catalog/visual_window.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/history/recorded_games.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/replay/replay_context.hpp"
#include "services/recording/research/record_indexes.hpp"
#include "services/recording/research/review_evidence.hpp"
#include "services/recording/storage/stored_recordings.hpp"

// What a player waits for who looks at a recorded match. What must be done in any case is measured beside it.
namespace tarnivel::recording {
namespace {

// A recording with a video, which keeps whole samples
class RecordedMatch {
public:
    // A running match supplies one genuine sample. The constructor then writes its own session
    // from it, with the game time moved on for each sample, so a match of half an hour needs no
    // half hour to record.
    explicit RecordedMatch(int samples) {
        SampleEvidence evidence;
        live_client::LiveClientSnapshot snapshot;
        // The annotator is copied before it is replaced, so the new one can still call it and then
        // keep what it found and saw. This has to stand before the tick, which is when evidence
        // and snapshot get their values.
        auto annotate = *match_.runtime.recorder().annotator.lock();
        *match_.runtime.recorder().annotator.lock() = [&](SampleEvidence& known, const auto& seen) {
            annotate(known, seen);
            evidence = known;
            snapshot = seen;
        };
        match_.tick();
        // A copy: the new id and folder below leave the recorder's own session as it is, and its
        // folder can still be found and removed at the end.
        session_ = *match_.runtime.recorder().session();
        session_.mode = CollectionMode::video_and_telemetry;
        // The new folder lies beside the recorder's and keeps the form of its name, with the
        // game's number in front and the usual suffix, as the other matches' folders have it too.
        session_.id = fmt::format("game_7001_long{}", session_suffix);
        session_.folder = session_.folder.parent_path() / session_.id;
        session_.replay_anchors = {};
        evidence.replay_context = build_replay_context_record(match_.context, 7001, evidence);
        fs::create_directories(session_.folder);
        for (int i = 0; i < samples; ++i) {
            // Game time and capture time advance together by 1.5 s. Sample 400 is at 600 s of the
            // game and was captured at 601,000 ms; its index is 401, since indexes start at 1.
            snapshot.document.member("gameData").set("gameTime", 1.5 * i);
            const SampleMoment moment{.snapshot = snapshot,
                                      .captured_at_ms = 1000 + 1500 * static_cast<std::uint64_t>(i),
                                      .index = i + 1ul,
                                      .segment_reason = "continuous_sample"};
            append_live_client_sample(session_, build_live_client_sample(session_, moment, evidence)).value();
        }
        finish();
        Recorder& recorder = match_.runtime.recorder();
        recorder.tasks.stop_all();  // they write into the folder
        // The short session of the tick goes, so the long one is what remains of it in the store.
        fs::remove_all(recorder.session()->folder);
    }

    // Writes the manifest from the session as it stands now. Whoever changes the session
    // afterwards, as the video benchmark does, has to call this again, or readers of the manifest
    // will see the old state.
    void finish() {
        write_session_manifest(session_, {.status = "finished", .stop_reason = "phase-exit", .now_ms = 1}).value();
    }
    // The request for the review side. The range is in milliseconds of game time, as in look(),
    // which asks the live history for the same game.
    ResearchRequest ask(const char* kind, std::uint64_t start, std::uint64_t end) const {
        return {.game_id = 7001,
                .told_game_id = 7001,
                .account = session_.identity.account,
                .query = {.id = "bench", .kind = kind, .start_ms = start, .end_ms = end}};
    }
    Json look(const char* kind, std::uint64_t start, std::uint64_t end) const {
        return read_live_history_window(
                   Scope(), session_.identity.account, session_.identity.user_scope,
                   Json::object({{"gameId", 7001}, {"kind", kind}, {"startMs", start}, {"endMs", end}}))
            .value();
    }
    // Other matches' recordings, with manifests as large as those of long videos
    void add_others(int count, std::size_t manifest_bytes) const {
        // The anchors fill the manifest up to about the size asked for, at some 180 bytes each in
        // pretty text: with 4,000 bytes there already, 400,000 needs 2,200 anchors. The min()
        // keeps the unsigned difference at 0 when the manifest is already larger.
        Json manifest = read_json(session_.folder / session_files::manifest).value();
        const std::size_t missing = manifest_bytes - std::min(manifest_bytes, manifest.to_pretty_text().size());
        Json anchors = Json::array();
        for (std::size_t i = 0; i < missing / 180; ++i)
            anchors.push(Json::object({{"game_time_ms", i},
                                       {"media_time_sec", 1.5},
                                       {"monotonic_ms", i},
                                       {"uncertainty_ms", 120},
                                       {"capture_segment", 0}}));
        manifest.member("researchVisualClock").set("anchors", std::move(anchors));
        for (int i = 0; i < count; ++i) {
            const fs::path folder = session_.folder.parent_path() / fmt::format("game_{}{}", 8000 + i, session_suffix);
            // Each recording ended an hour before the one made ahead of it and began 30 minutes
            // before its end. Numbers from 8000 on keep clear of game 7001.
            const auto ended = fs::file_time_type::clock::now() - std::chrono::hours(i);
            manifest.set("gameId", 8000 + i);
            manifest.set("startedAtUnixMs", unix_ms_of(ended) - 1'800'000);
            fs::create_directories(folder);
            replace_file(folder / session_files::manifest, manifest.to_pretty_text()).value();
            // Must follow the writing, which would set the file's time to now and make the
            // recordings look equally new.
            fs::last_write_time(folder, ended);
        }
    }

    RecordingSession& session() { return session_; }
    fs::path samples() const { return session_.folder / session_files::samples; }

private:
    RunningMatch match_;
    Database running_ = match_store::open_match_data_hub().value();
    RecordingSession session_;
};

// The rows are read and parsed before the loop, so only the two decoding steps are timed.
void undo_base64_and_gzip_of_1200_samples(benchmark::State& state) {
    const RecordedMatch match(1200);
    const std::string text = read_file(match.samples()).value();
    std::vector<std::string> packed;
    for (const StoredRow& row : stored_rows(text))
        packed.emplace_back(text_of(parse_json(row.text).value()["telemetryGzipBase64"]));
    for (auto _ : state)
        for (const std::string& payload : packed)
            benchmark::DoNotOptimize(gunzip(from_base64(payload).value(), 4 << 20).value());
}
BENCHMARK(undo_base64_and_gzip_of_1200_samples)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void read_1200_samples_in_compact_form(benchmark::State& state) {
    const RecordedMatch match(1200);
    for (auto _ : state) {
        // Without this, later passes could be answered from samples kept by the first.
        forget_read_samples();
        benchmark::DoNotOptimize(read_recorded_samples(match.samples(), 1200, RecordContent::compact_sample));
    }
}
BENCHMARK(read_1200_samples_in_compact_form)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// The bare cost of finding the folders and loading their manifests, about 200 MB in a pass, to
// compare with the listing below.
void read_512_manifests(benchmark::State& state) {
    RecordedMatch match(1);
    match.add_others(512, 400'000);
    for (auto _ : state)
        for (const fs::path& folder : list_recorder_session_dirs(match.session().folder.parent_path()))
            benchmark::DoNotOptimize(read_file(folder / session_files::manifest).value());
}
BENCHMARK(read_512_manifests)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void list_beside_512_manifests(benchmark::State& state) {
    RecordedMatch match(1);
    match.add_others(512, 400'000);
    const SessionIdentity& player = match.session().identity;
    // Of the 513 recordings the list shows 40. Checking the number keeps a listing that found too
    // little from passing as a fast one.
    for (auto _ : state)
        if (list_live_history(player.account, player.user_scope)["matches"].size() != 40)
            state.SkipWithError("not listed");
}
BENCHMARK(list_beside_512_manifests)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// Reading the file is timed as well, and each pass makes a new anchor source, so nothing it has
// looked up is carried into the next pass.
void decode_and_parse_1000_samples(benchmark::State& state) {
    const RecordedMatch match(1000);
    for (auto _ : state) {
        const std::string text = read_file(match.samples()).value();
        ContextAnchorSource source(match.samples());
        for (const StoredRow& row : stored_rows(text))
            benchmark::DoNotOptimize(decode_recording_sample(source, parse_json(row.text).value(), row.offset).value());
    }
}
BENCHMARK(decode_and_parse_1000_samples)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void first_overview_of_1000_samples(benchmark::State& state) {
    const RecordedMatch match(1000);
    for (auto _ : state) {
        forget_record_indexes();
        // The last of 1000 samples is at 999 * 1.5 = 1498.5 s, within the 25th minute, so one
        // piece of evidence for each minute makes 25. The range of 86,400,000 ms is a whole day
        // and takes in the entire match.
        if (match.look("overview", 0, 86'400'000)["evidence"].size() != 25) state.SkipWithError("minutes are missing");
    }
}
BENCHMARK(first_overview_of_1000_samples)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// An overview asks for the whole day, another kind for the one minute from 660,000 to 720,000 ms,
// where samples 440 to 480 lie. The end tells the two cases apart when the start is chosen.
void next_minute_beside_1000_recordings(benchmark::State& state, const char* kind, bool is_review) {
    const RecordedMatch match(1000);
    match.add_others(1000, 400'000);
    const std::uint64_t end = std::string_view(kind) == "overview" ? 86'400'000 : 720'000;
    const auto ask = [&] {
        return is_review ? query_review_evidence(Scope(), match.ask(kind, end == 720'000 ? 660'000 : 0, end)).value()
                         : match.look(kind, end == 720'000 ? 660'000 : 0, end);
    };
    // The first answer isn't timed: it does the work that later questions about the same recording
    // may build on.
    ask();
    for (auto _ : state)
        if (ask()["evidence"].empty()) state.SkipWithError("nothing found");
}
BENCHMARK_CAPTURE(next_minute_beside_1000_recordings, history_overview, "overview", false)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(next_minute_beside_1000_recordings, history_states, "state_window", false)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(next_minute_beside_1000_recordings, review_overview, "overview", true)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(next_minute_beside_1000_recordings, review_states, "state_window", true)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

// Puts the common options in front of the given ones, then the options for the output and last the
// file. The order matters to ffmpeg, where options apply to the file named after them; -y lets it
// replace a file without asking.
std::vector<std::string> with_input(std::vector<std::string> input, const fs::path& file) {
    input.insert(input.begin(), {"-loglevel", "error", "-y"});
    for (const char* more : {"-movflags", "frag_keyframe+empty_moov+default_base_moof"}) input.emplace_back(more);
    input.push_back(file.string());
    return input;
}

void second_window_on_a_video_of_1_gb(benchmark::State& state) {
    RecordedMatch match(1);
    PlaybackVideoState& video = match.session().video;
    video = planned_playback_video(match.session().folder, "720p30");
    fs::create_directories(video.path.parent_path());
    const fs::path minute = video.path.parent_path() / "minute.mp4";
    const auto made = [&](std::vector<std::string> input, const fs::path& file) {
        return run_program(Scope(), {.path = "ffmpeg", .arguments = with_input(std::move(input), file)})->exit_code ==
               0;
    };
    // One minute is encoded and then copied without encoding: played once and repeated 30 times it
    // lasts 31 * 60 = 1860 s, at 4.5 Mbit/s about 1 GB. The noise makes the pictures hard to
    // compress, so the rate is really used. The second command reads the first one's file and
    // doesn't run if that failed.
    if (!made({"-f",       "lavfi",     "-i",       "testsrc2=s=1280x720:r=30,noise=alls=12:allf=t",
               "-t",       "60",        "-c:v",     "libx264",
               "-preset",  "ultrafast", "-b:v",     "4500k",
               "-maxrate", "4500k",     "-bufsize", "4500k",
               "-pix_fmt", "yuv420p",   "-g",       "60"},
              minute) ||
        !made({"-stream_loop", "30", "-i", minute.string(), "-c", "copy"}, video.path))
        return state.SkipWithError("no video");
    // No recorder made this video, so the session is told by hand what it would know of it. The
    // hash is taken from the finished file, so the two agree.
    video.status = "ready";
    video.capture_backend = "windows_graphics_capture_game_window";
    video.frame_count = 50'000;
    video.sha256 = file_sha256_hex(video.path).value();
    // An anchor every 2 s up to 1798 s makes 900, and each after the first closes a span from the
    // one before: at 2 it runs from 0 to 2000 ms and from 0.0 to 2.0 s of video. The first has
    // none before it, and 0 - 2000 would wrap around.
    for (std::uint64_t at = 0; at < 1800; at += 2) {
        video.clock.anchors.push_back({at * 1000, static_cast<double>(at), at * 1000, 120, 0});
        if (at > 0)
            video.clock.calibrated.push_back(
                {at * 1000 - 2000, at * 1000, static_cast<double>(at) - 2, static_cast<double>(at), 120, 0});
    }
    // Only now does the manifest tell of the video and its clock.
    match.finish();
    const auto ask = [&] {
        return prepare_visual_scan_window(Scope(), match.ask("visual_window", 600'000, 660'000)).value();
    };
    // The first window is left out of the time; the loop measures what a player waits for with the
    // next one.
    ask();
    for (auto _ : state)
        if (ask()["status"] != "available") state.SkipWithError("the video isn't proved");
    state.counters["GB"] = static_cast<double>(fs::file_size(video.path)) / 1e9;
}
BENCHMARK(second_window_on_a_video_of_1_gb)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}
}
