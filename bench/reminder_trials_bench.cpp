/*
 * Writes a match of 2100 seconds to the disk and times how it is read and how packs of reminders
 * are replayed on it. RecordedMatch runs one tick of a RunningMatch, keeps what the annotator saw
 * and repeats it as samples and minimap lines under a session of its own. Its sources and account
 * go to read_match_with_minimap, whose result replay_rules takes. The second benchmark stops after
 * the reading, so the share of the replay can be told from the two.
 */
#include <benchmark/benchmark.h>
#include "base/core/parallel.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminder_review/minimap_frames.hpp"
#include "coach/reminder_review/rule_replay.hpp"
#include "running_match.hpp"
#include "services/recording/minimap/track_lines.hpp"
#include "services/recording/replay/replay_context.hpp"

// What a player waits for who tries a pack of reminders on his last five matches.
namespace tarnivel::coach {
namespace {

// 35 minutes with the minimap beside them
class RecordedMatch {
public:
    static constexpr int length = 2100;

    RecordedMatch() {
        recording::SampleEvidence evidence;
        live_client::LiveClientSnapshot snapshot;
        // The annotator is copied first, so that the wrapper can still call it and then keep the
        // evidence that it filled in. The wrapper has to be in place before the tick, as the loop
        // below reuses what that one call saw.
        auto annotate = *match_.runtime.recorder().annotator.lock();
        *match_.runtime.recorder().annotator.lock() = [&](recording::SampleEvidence& known, const auto& seen) {
            annotate(known, seen);
            evidence = known;
            snapshot = seen;
        };
        match_.tick();
        // A copy gets the new id and folder, so the recorder's own session stays as it is. The
        // folder lies beside the recorded one and has to exist before the first line is appended.
        recording::RecordingSession session = *match_.runtime.recorder().session();
        session.id = "game_7001_long";
        session.folder = session.folder.parent_path() / session.id;
        session.replay_anchors = {};
        evidence.replay_context = build_replay_context_record(match_.context, 7001, evidence);
        fs::create_directories(session.folder);
        // A minimap line comes each second and a sample each third one: 2100 lines and 700
        // samples. Second 0 gives the sample with index 1, second 3 index 2 and second 2097 index
        // 700.
        for (int second = 0; second < length; ++second) {
            if (second % 3 == 0) {
                // One snapshot is reused with its clock moved on. In the two seconds between
                // samples its gameTime lags behind, which does not matter to frame_at, as that
                // reads only the players.
                snapshot.document.member("gameData").set("gameTime", double(second));
                const recording::SampleMoment moment{.snapshot = snapshot,
                                                     .captured_at_ms = at_ms(second),
                                                     .index = second / 3 + 1ul,
                                                     .segment_reason = "continuous_sample"};
                append_live_client_sample(session, build_live_client_sample(session, moment, evidence)).value();
            }
            append_line(track_of(session),
                        recording::track_line(frame_at(second, snapshot.document), session.id + ":segment:1"))
                .value();
        }
        account = session.identity.account;
        sources = {.live_client_sample_paths = {session.file(recording::session_files::samples)},
                   .minimap_tracks = {{track_of(session), session.id}},
                   .game_id = 7001};
    }

    std::string account;
    recording::ReminderSources sources;

private:
    // Samples and minimap lines take their time from here, so both carry the same one for the same
    // second: second 3 gives 1'760'000'003'000.
    static std::uint64_t at_ms(int second) { return 1'760'000'000'000 + 1000 * static_cast<std::uint64_t>(second); }
    static fs::path track_of(const recording::RecordingSession& session) {
        return session.file(recording::session_files::minimap_track);
    }
    static recording::MinimapTrackFrame frame_at(int second, const Json& snapshot) {
        recording::MinimapTrackFrame frame;
        frame.game_id = 7001;
        frame.game_time_ms = 1000 * static_cast<std::uint64_t>(second);
        frame.captured_at_ms = at_ms(second);
        frame.source = "run";
        frame.sequence = static_cast<std::uint64_t>(second) + 1;
        frame.scope = recording::MinimapTrackFrame::Scope::both_teams;
        frame.bounds = sidecar::MinimapBox{980, 420, 1280, 720};
        // The size is read before the push, so the first champion gets y 2000 and the second 3000,
        // while x grows by one each second. At second 60 they are at 3060, 2000 and 3060, 3000.
        // The largest x is 5099, which fits in 16 bits.
        for (const Json& player : snapshot["allPlayers"].items())
            frame.positions.push_back({normalize_champion_key(champion_name_of_player(player)),
                                       static_cast<std::uint16_t>(3000 + second),
                                       static_cast<std::uint16_t>(1000 * frame.positions.size() + 2000), 0.9});
        return frame;
    }

    recording::RunningMatch match_;
};

// Takes the conditions in turn, one for each rule, so a pack of 20 holds each of the five four
// times.
Json pack_of(int size) {
    constexpr const char* conditions[] = {
        R"({"kind": "interval", "value": 90, "team": "my", "position": "self", "compare": "gte"})",
        R"({"kind": "stat", "metric": "level", "value": 16, "team": "my", "position": "self", "compare": "gte"})",
        R"({"kind": "objective_spawn", "objective": "dragon", "value": 60, "team": "my", "position": "self",
            "compare": "gte"})",
        R"({"kind": "nearby_count", "metric": "allies", "value": 2, "team": "my", "position": "self",
            "compare": "gte"})",
        R"({"kind": "lane_wave", "lane": "any", "state": "priority_ally", "holdSeconds": 3})"};
    Json rules = Json::array();
    for (int number = 0; number < size; ++number)
        rules.push(Json::object(
            {{"id", fmt::format("rule-{}", number)},
             {"text", fmt::format("Reminder {}", number)},
             {"enabled", true},
             {"cooldownSec", 30},
             {"op", "and"},
             {"conditions", Json::array({parse_json(conditions[number % std::size(conditions)]).value()})}}));
    return rules;
}

// As many at once as the player's own matches are
void pack_on_five_matches(benchmark::State& state) {
    const RecordedMatch match;
    const Json pack = pack_of(20);
    const std::vector<TriedRules> tried{{"quiet", pack}, {"standard", pack}, {"detailed", pack}};
    // One iteration reads the same match five times and tries three packs of 20 rules on each
    // reading. The return after an error leaves only this lambda, not the benchmark.
    for (auto _ : state)
        in_parallel(5, 3, [&](std::size_t begin, std::size_t end) {
            for (; begin < end; ++begin) {
                const ReviewedMatch read = read_match_with_minimap(match.sources, match.account, Scope());
                if (!read.can_be_replayed() || !read.has_minimap_track) return state.SkipWithError("not readable");
                benchmark::DoNotOptimize(replay_rules(read, tried, Scope()).value());
            }
        });
}
// Wall time is what the player waits for; the CPU time of the calling thread would leave out the
// work of other threads.
BENCHMARK(pack_on_five_matches)->Unit(benchmark::kMillisecond)->Iterations(2)->UseRealTime();

void reading_of_a_match(benchmark::State& state) {
    const RecordedMatch match;
    for (auto _ : state) benchmark::DoNotOptimize(read_match_with_minimap(match.sources, match.account, Scope()));
}
BENCHMARK(reading_of_a_match)->Unit(benchmark::kMillisecond)->Iterations(3);

}
}
