/*
 * Sets up a recording runtime around a scripted game answer, a clock moved by hand and large
 * documents of a plan, quests and hints, and then times run_session_pass() writing one sample
 * after another. The state has to be in place in order: account, game phase and match first, then
 * the session is begun, then one snapshot is fetched for all passes. The annotator is replaced by
 * one that hands out ready evidence.
 */
#include <benchmark/benchmark.h>
#include "data_folder.hpp"
#include "game_snapshot.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/recording/recording.hpp"
#include "services/recording/session/recorder.hpp"
#include "support/net/scripted_http.hpp"

// What a sample of a match costs that has gone on for a quarter of an hour, with all that the program knows of it.
namespace tarnivel::recording {
namespace {

// A document with so many entries, as plans and tasks have them
Json entries(int count) {
    // The entries differ in id and game time but repeat the same texts, so their number sets the
    // size of a document.
    Json list = Json::array();
    for (int i = 0; i < count; ++i)
        list.push(
            Json::object({{"id", fmt::format("entry_{}", i)},
                          {"title", "What to do next, and why it matters now"},
                          {"gameTime", 30.5 * i},
                          {"evidence", Json::object({{"lane", "mid"}, {"confidence", 0.75}, {"source", "plan"}})}}));
    return list;
}

// Made once, before the timing. The ten positions and 40 hints go in twice, as map evidence and as
// the sidecar's, and the quest plan is the largest part with its 200 tasks.
SampleEvidence late_evidence() {
    Json positions = Json::array();
    for (int i = 0; i < 10; ++i)
        positions.push(Json::object({{"championName", fmt::format("Champion{}", i)},
                                     {"confidence", 0.9},
                                     {"game_coord", Json::object({{"x", 3000 + i}, {"y", 9000 + i}})}}));
    const Json seen = Json::object(
        {{"availability", Json::object({{"usable", true}})}, {"minimap_positions", positions}, {"hints", entries(40)}});
    return {.map_evidence = seen,
            .sidecar = seen,
            .runtime = Json::object({{"runtimeAuthority", Json::object({{"status", entries(20)}})}}),
            .quests = Json::object({{"compactLines", entries(8)}}),
            .coach_references = Json::object({{"openingAdvisor", entries(60)},
                                              {"enemySkillContext", entries(60)},
                                              {"questPlan", Json::object({{"tasks", entries(200)}})}})};
}

// Everything but the game's answer and what the coach adds
void late_sample(benchmark::State& state) {
    const DataFolder data;
    ManualClock clock;
    bridge::BridgeState bridge{clock};
    settings::Settings settings(data.path() / "settings.json",
                                settings::SettingsDocument(parse_json(R"({"authSession": {"token": "t"}})").value()));
    // The account and, below it, the running match are known before the session is begun.
    settings::set_current_user_scope("lena");
    settings::set_current_account_puuid("me");
    bridge::set_gameflow_phase(bridge, "InProgress", "ws");
    bridge::set_gameflow_session(bridge, parse_json(R"({"gameData": {"gameId": 7}})").value());
    bridge.area<bridge::MatchDocuments>().lock()->coach_plan = Json::object({{"phases", entries(200)}});

    // 900 s is the quarter of an hour; the rest of the game's answer is the common test snapshot.
    Json match = parse_json(game_snapshot()).value();
    match.member("gameData").set("gameTime", 900.0);
    match.member("gameData").set("mapNumber", 11);
    test::ScriptedHttp http;
    http.answer("GET https://127.0.0.1:2999/liveclientdata/allgamedata", match);
    // The file and the variable that names it are there before the poll is made.
    const fs::path authority = data.path() / "ca.pem";
    create_file(authority, "PEM").value();
    setenv("TARNIVEL_LIVE_CLIENT_CA", authority.c_str(), 1);
    live_client::LiveClientPoll poll{http, bridge, settings};
    Application application{ApplicationOptions()};
    TaskPool tasks;
    RecordingRuntime runtime{{application, bridge, settings, tasks}, poll};
    // The annotator set next holds one copy of the evidence and assigns it anew for each sample. A
    // pass therefore pays for copying the documents, not for making them.
    Recorder& recorder = runtime.recorder();
    *recorder.annotator.lock() = [known = late_evidence()](SampleEvidence& evidence, const auto&) { evidence = known; };
    // Nothing here moves the clock, so the passes run at one and the same time.
    const Scope scope(clock);
    const auto begun = prepare_and_run_session(recorder, scope, 0);
    // Fetched once and reused, which keeps the game's answer and its parsing out of the time.
    const auto snapshot = poll.fetch_live_client_snapshot(scope);
    if (!begun || !snapshot) return state.SkipWithError("nothing is recorded");
    // A pass may end without a sample. That would look very fast, so it counts as an error.
    for (auto _ : state)
        if (!run_session_pass(recorder, scope, *snapshot).wrote_sample)
            state.SkipWithError("the sample wasn't written");
}
BENCHMARK(late_sample)->Unit(benchmark::kMillisecond);

}
}
