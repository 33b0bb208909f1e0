#pragma once
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/recording.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/settings/settings.hpp"
#include "support/captured.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {

// The recorder of a signed-in player in match 7001, which ticks when the test says so, on a clock that stands still
// meanwhile.
struct RunningRecorder : testing::Test {
    RunningRecorder() {
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("me");
        begin_match(7001);
        play(200);
        recorder().tasks.start("side files", [this](Scope& scope) { recorder().side_files.run(scope); });
    }
    ~RunningRecorder() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }

    void begin_match(std::int64_t id) {
        bridge::set_gameflow_phase(bridge, "InProgress", "ws");
        bridge::set_gameflow_session(
            bridge,
            Json::object({{"gameData", Json::object({{"gameId", id}, {"queue", Json::object({{"id", 420}})}})}}));
    }
    void end_match() { bridge::set_gameflow_phase(bridge, "EndOfGame", "ws"); }
    void play(double at) { http.answer("GET https://127.0.0.1:2999/liveclientdata/allgamedata", test::story_at(at)); }

    // One second of the match, which is long enough for what the recorder does beside
    Result<> tick() {
        clock.advance(1s);
        elapsed_ms += 1000;
        const auto ticked = prepare_and_run_session(recorder(), Scope(clock), elapsed_ms);
        static_cast<void>(recorder().documents.finish());
        while (std::ranges::count(recorder().tasks.running(), "recording: free space") > 0) std::this_thread::yield();
        return ticked;
    }
    void finish_interrupted() {
        const auto ticked = tick();
        if (!ticked) ADD_FAILURE() << ticked.error().text();
        recorder().repair.join();
    }
    void play_on(int seconds) {
        for (int i = 0; i < seconds; ++i) {
            play(game_time += 1);
            const auto ticked = tick();
            if (!ticked) ADD_FAILURE() << ticked.error().text();
        }
    }

    Recorder& recorder() { return runtime.recorder(); }
    std::string status() { return recorder().state.lock()->status; }

    fs::path root() const { return recording_raw_root().value(); }
    std::vector<fs::path> folders() const {
        std::vector<fs::path> found;
        std::error_code none;
        for (const auto& entry : fs::directory_iterator(root(), none))
            if (entry.is_directory()) found.push_back(entry.path());
        std::ranges::sort(found);
        return found;
    }
    static Json manifest(const fs::path& folder) { return read_json(folder / session_files::manifest).value(); }
    // The samples, each put together again
    static std::vector<Json> samples(const fs::path& folder) {
        std::vector<Json> found;
        std::istringstream lines(read_file(folder / session_files::samples).value());
        for (std::string line; std::getline(lines, line);) {
            Json sample = parse_json(line).value();
            const std::string packed = from_base64(text_of(sample["telemetryGzipBase64"])).value();
            const Json rest = parse_json(gunzip(packed, 4'194'304).value()).value();
            for (const auto& [key, value] : rest.members()) sample.set(key, value);
            found.push_back(std::move(sample));
        }
        return found;
    }

    test::TemporaryFolder folder;
    test::Variable data{"APPDATA", folder.path().string()};
    test::Variable authority{"TARNIVEL_LIVE_CLIENT_CA", folder.write("ca.pem", "PEM").string()};
    ManualClock clock;
    test::CapturedLog log;
    bridge::BridgeState bridge{clock};
    settings::Settings settings{
        folder.path() / "settings.json",
        settings::SettingsDocument(parsed(R"({"authSession": {"token": "t", "user": "lena"}})"))};
    test::ScriptedHttp http;
    live_client::LiveClientPoll poll{http, bridge, settings};
    Application application{ApplicationOptions()};
    TaskPool tasks{clock};
    RecordingRuntime runtime{{application, bridge, settings, tasks}, poll};
    std::uint64_t elapsed_ms = 0;
    double game_time = 200;
};

}
