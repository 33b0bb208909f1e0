#include <benchmark/benchmark.h>
#include "data_folder.hpp"
#include "game_snapshot.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/recording/replay/replay_context.hpp"

// What a sample of a match costs that has gone on for a quarter of an hour, with all that the program knows of it.
namespace tarnivel::recording {
namespace {

// A document with so many entries, as plans and tasks have them
Json entries(int count) {
    Json list = Json::array();
    for (int i = 0; i < count; ++i)
        list.push(
            Json::object({{"id", fmt::format("entry_{}", i)},
                          {"title", "What to do next, and why it matters now"},
                          {"gameTime", 30.5 * i},
                          {"evidence", Json::object({{"lane", "mid"}, {"confidence", 0.75}, {"source", "plan"}})}}));
    return list;
}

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

void late_sample(benchmark::State& state, CollectionMode mode) {
    const DataFolder data;
    bridge::BridgeState bridge;
    settings::Settings settings(data.path() / "settings.json", settings::SettingsDocument());
    Application application{ApplicationOptions()};
    TaskPool tasks;
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    bridge.area<bridge::MatchDocuments>().lock()->coach_plan = Json::object({{"phases", entries(200)}});

    live_client::LiveClientSnapshot snapshot;
    snapshot.document = parse_json(game_snapshot()).value();
    snapshot.document.member("gameData").set("gameTime", 900.0);
    RecordingSession session;
    session.id = "game_7";
    session.folder = data.path() / session.id;
    session.identity = {"tarnivel:lena", "riot:me", 7};
    session.mode = mode;
    const SampleEvidence known = late_evidence();
    for (auto _ : state) {
        SampleEvidence evidence = known;
        evidence.replay_context = build_replay_context_record(context, 7, evidence);
        Json sample = build_live_client_sample(session, {.snapshot = snapshot}, evidence);
        if (!append_live_client_sample(session, std::move(sample))) state.SkipWithError("the sample wasn't written");
    }
}

BENCHMARK_CAPTURE(late_sample, telemetry, CollectionMode::telemetry_only)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(late_sample, video, CollectionMode::video_and_telemetry)->Unit(benchmark::kMillisecond);

}
}
