/*
 * Measures the work that follows a match: packing a long one, the bare minimum that such a package
 * needs, and a cycle of the worker that finds nothing to send. The first two share one long match,
 * which is recorded by the real recorder and then completed on disk by hand. The third makes sixty
 * short matches, marks half of them as sent and answers the worker's question about capabilities
 * from a script. Checks around the loops turn a run that did the wrong work into an error.
 */
#include <benchmark/benchmark.h>
#include <deque>
#include "base/core/zip_writer.hpp"
#include "running_match.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/replay/replay_archive.hpp"
#include "services/telemetry/game_telemetry.hpp"
#include "services/telemetry/package/bundle.hpp"
#include "support/recording/finished_match.hpp"

// Matches are packed while the player is in the client and may be about to play the next one.
namespace tarnivel::telemetry {
namespace {

namespace files = recording::session_files;
constexpr int samples_of_long_match = 2100;

// A long match as it was recorded, and its official record
class LongMatch {
public:
    // Plays and records the match first, then edits the files in its folder, and collects the
    // sources last, when the manifest and the evidence are both in place.
    LongMatch() {
        for (int i = 0; i < samples_of_long_match; ++i) {
            match_.play(i);
            match_.tick();
        }
        recording::Recorder& recorder = match_.runtime.recorder();
        recorder.tasks.stop_all();  // they write the manifest, too
        const auto session = recorder.session();
        folder = session->folder;
        Json manifest = read_json(folder / files::manifest).value();
        manifest.set("lifecycleStatus", "finished");
        // The match ends 2,400,000 ms after its start, which is 40 minutes and agrees with the
        // gameDuration of 2400 seconds in the evidence below. The manifest is read through
        // as_const, so looking up the start goes through the const operator.
        manifest.set("updatedAtUnixMs", std::as_const(manifest)["startedAtUnixMs"].as_u64().value() + 2'400'000);
        replace_json(folder / files::manifest, manifest).value();
        // The account and the user scope are those of the session, the same pair that the sources
        // are asked for below.
        Json evidence = Json::object({{"schemaVersion", recording::official_archive_schema},
                                      {"accountKey", session->identity.account},
                                      {"userScopeKey", session->identity.user_scope},
                                      {"gameId", 7001},
                                      {"detailAvailable", true},
                                      {"detailSource", "sgp"}});
        evidence.set("detail", parse_json(R"({"gameId": 7001, "gameDuration": 2400, "queueId": 420, "mapId": 11,
                                    "gameMode": "CLASSIC"})")
                                   .value());
        replace_json(folder / files::official_evidence, evidence).value();
        recorded = recording::collect_recorded_game_sources(folder, session->identity.account,
                                                            session->identity.user_scope, 0);
    }

    fs::path folder;
    // Empty if the folder gave no sources, so it has to be checked before it is used.
    std::optional<recording::RecordedGameSources> recorded;

private:
    recording::RunningMatch match_;
};

// Made at the first call and kept until the program ends. Both benchmarks call it before their
// loops, so playing the match isn't timed, and a run that is filtered to other benchmarks doesn't
// pay for it.
LongMatch& long_match() {
    static LongMatch match;
    return match;
}

void package_of_a_long_match(benchmark::State& state) {
    LongMatch& match = long_match();
    if (!match.recorded) return state.SkipWithError("no sources");
    std::size_t bytes = 0;
    for (auto _ : state) {
        // The callback always agrees to go on, so nothing cuts the packing short. The limit is 128
        // << 20, or 134,217,728 bytes.
        const auto package = build_game_telemetry_bundle({.recorded = *match.recorded,
                                                          .channel = "beta",
                                                          .max_compressed_bytes = 128 << 20,
                                                          .sections = {},
                                                          .snapshots = {},
                                                          .may_go_on = [] { return true; }});
        // The loop has to be left at once after SkipWithError, which the return does.
        if (!package) return state.SkipWithError(package.error().text().c_str());
        bytes = package->size();
    }
    state.counters["bytes"] = static_cast<double>(bytes);
}
BENCHMARK(package_of_a_long_match)->Unit(benchmark::kMillisecond);

// What nobody can do without: each sample decoded, parsed and compressed once
void least_work_for_a_package(benchmark::State& state) {
    // The match is made here, before the loop, if the other benchmark hasn't run yet.
    const fs::path file = long_match().folder / files::samples;
    std::size_t bytes = 0, packed = 0;
    for (auto _ : state) {
        // The file is read again in each round, so the reading is part of the time.
        const std::string text = read_file(file).value();
        // A new source for each round, so that no round can profit from what an earlier one has
        // looked up.
        recording::ContextAnchorSource source(file);
        ZipWriter archive;
        archive.start("samples").value();
        // Counted from zero in each round: the counter tells the size of one package's text, not
        // the sum over all rounds.
        bytes = 0;
        for (const recording::StoredRow& row : recording::stored_rows(text)) {
            const Json sample =
                recording::decode_recording_sample(source, parse_json(row.text).value(), row.offset).value();
            // The decoded sample is written out as text again, and it is this text, not the stored
            // row, that goes into the archive.
            const std::string line = sample.to_text();
            bytes += line.size();
            archive.write(line).value();
        }
        packed = archive.finish().value().size();
    }
    state.counters["bytes"] = static_cast<double>(bytes);
    state.counters["packed"] = static_cast<double>(packed);
}
BENCHMARK(least_work_for_a_package)->Unit(benchmark::kMillisecond);

// Every minute, for as long as the program runs: thirty matches that were sent, and thirty that nobody packs
void cycle_with_nothing_new(benchmark::State& state) {
    recording::RunningMatch match;
    bridge::set_gameflow_phase(match.bridge, "Lobby", "ws");
    match.settings.commit_setting_value("gameTelemetry", Json::object({{"installSeenAtMs", 1}})).value();
    // The versions come from the program's own constants, so the scripted answer goes on fitting
    // when they change.
    match.http.answer("GET https://api-cn.tarnivel.invalid/__beta/api/game-telemetry/capabilities",
                      Json::object({{"available", true},
                                    {"schema_version", bundle_schema},
                                    {"policy_version", consent_version("beta")},
                                    {"channel", "beta"},
                                    {"upload_epoch", 7}}));
    GameTelemetry telemetry(match.context, match.service);
    const std::uint64_t now_ms = telemetry.work().now_ms();
    const TelemetryScope player = telemetry_identity_scope(match.settings).value();
    const TelemetryQueue queue = telemetry.work().queue(player.session.user).value();
    // A deque leaves its elements where they are while it grows at the end, so a match isn't moved
    // once it is made.
    std::deque<test::FinishedMatch> matches;
    for (std::int64_t game = 1; game <= 60; ++game) {
        test::FinishedMatch& made =
            matches.emplace_back(recording::usual_recording_root().value(), game,
                                 test::FinishedMatch::Owner{player.account, player.session.user}, now_ms - 3'600'000);
        // Games 31 to 60 get another queue id and nothing in the telemetry queue. Games 1 to 30
        // keep the usual one and are queued below. The change comes before write, so that it is
        // among what is written.
        if (game > 30) made.evidence.member("detail").set("queueId", 450);
        made.add_sample(60);
        made.write();
        if (game > 30) continue;
        const QueuedPackage sent = queue.enqueue(game, "package", now_ms).value();
        // The receipt repeats the hash and the size of the queued package, so that it matches what
        // was queued.
        queue.record_receipt(sent.request_id, {"GT-0123456789abcdef01234567", sent.sha256, sent.size_bytes}).value();
    }
    // One cycle ahead of the loop, so that work which only the first one has to do isn't timed.
    telemetry.worker().run_cycle(Scope(match.clock));
    for (auto _ : state) telemetry.worker().run_cycle(Scope(match.clock));
    // The thirty games queued above must still be the whole list. A 31st entry would mean that a
    // cycle had packed one of the others.
    if (queue.list()->size() != 30) state.SkipWithError("something was new");
    // One request may come from the cycle before the loop, so at least two are needed to show that
    // the timed cycles ran that far as well.
    if (match.http.times_seen("GET https://api-cn.tarnivel.invalid/__beta/api/game-telemetry/capabilities") < 2)
        state.SkipWithError("there was no cycle");
}
BENCHMARK(cycle_with_nothing_new)->Unit(benchmark::kMillisecond);

}
}
