/*
 * Plays a video recorder without capturing anything. A start notes itself, takes the next failure
 * or fills the scripted state from the request, and hands out a Video that reads and writes the
 * same Script. The test may change that script under its lock while a video runs, and the video's
 * next answer shows it. Stopping and aborting share one path, which waits for the scripted time,
 * settles the status and, for a stop, leaves a small file.
 */
#pragma once
#include <fstream>
#include <string>
#include <vector>
#include "services/recording/video/video_recorder.hpp"

namespace tarnivel::test {

// A recorder whose videos are what the test says. Each start takes the next of `failures`, as long as there are any.
class ScriptedVideoRecorder : public recording::VideoRecorder {
public:
    struct Script {
        std::vector<std::string> failures;
        Duration stopping{};  // how long a stop takes, by the clock of who started the video
        bool has_ended = false;
        std::string first_status = "recording";
        recording::PlaybackVideoState state;
        std::vector<std::string> calls;
        std::optional<recording::SceneSnapshot> scene;
    };
    // Shared by the recorder and its videos, which hold a reference to the recorder, so the
    // recorder must outlive them.
    Guarded<Script> script;

    Result<std::unique_ptr<recording::RunningVideo>> start(const Scope& scope,
                                                           const recording::VideoRequest& request) override;
    // The partial file is moved, not copied: after success only the final name is left, and an
    // error of the rename comes back as the failure.
    Result<bool> publish_interrupted(const std::filesystem::path& partial, const std::filesystem::path& file) override {
        std::error_code error;
        std::filesystem::rename(partial, file, error);
        if (error) return fail(error.message());
        return true;
    }

private:
    class Video;
};

class ScriptedVideoRecorder::Video : public recording::RunningVideo {
public:
    Video(ScriptedVideoRecorder& owner, Clock& clock) : owner_(owner), clock_(clock) {}

    recording::PlaybackVideoState state() override { return owner_.script.lock()->state; }
    bool has_ended() override { return owner_.script.lock()->has_ended; }
    void observe_game_time(double, std::uint64_t, std::uint64_t) override {}
    Result<> pause() override { return called("pause"); }
    Result<> resume() override { return called("resume"); }
    void request_scene(const std::filesystem::path&) override { static_cast<void>(called("scene")); }
    // A scene is handed out once: the exchange leaves nothing behind, so a second call finds none
    // until the test sets another.
    recording::SceneAnswer take_scene() override {
        return {std::exchange(owner_.script.lock()->scene, std::nullopt), {}};
    }
    recording::PlaybackVideoState stop() override { return end("stop"); }
    recording::PlaybackVideoState abort(std::string_view reason) override {
        // The reason is set after the common end, so it also replaces the reason of a video whose
        // status is "failed".
        static_cast<void>(end("abort"));
        const auto script = owner_.script.lock();
        script->state.reason = reason;
        return script->state;
    }

private:
    Result<> called(std::string name) {
        owner_.script.lock()->calls.push_back(std::move(name));
        return {};
    }
    recording::PlaybackVideoState end(std::string name) {
        static_cast<void>(called(name));
        // The lock lasts only for this statement. Held over the sleep, it would keep the test and
        // state() from the script for as long as the stop takes.
        const Duration takes = owner_.script.lock()->stopping;
        static_cast<void>(Scope(clock_).sleep(takes));
        const auto script = owner_.script.lock();
        // A failure set before or during the wait outlasts the stop, and no file is written for
        // it.
        if (script->state.status == "failed") return script->state;
        script->state.status = name == "abort" ? "unavailable" : "ready";
        if (name != "abort") std::ofstream(script->state.path) << "video";
        return script->state;
    }
    ScriptedVideoRecorder& owner_;
    Clock& clock_;
};

inline Result<std::unique_ptr<recording::RunningVideo>> ScriptedVideoRecorder::start(
    const Scope& scope, const recording::VideoRequest& request) {
    const auto state = script.lock();
    state->calls.push_back("start");
    // A failing start is already in `calls` and leaves the state of the video before it as it was.
    // With two failures, the third start is the first to succeed.
    if (!state->failures.empty()) {
        std::string reason = state->failures.front();
        state->failures.erase(state->failures.begin());
        return fail(std::move(reason));
    }
    // Only the state begins anew; `has_ended`, `scene` and `calls` carry over from one video to
    // the next.
    state->state = {};
    state->state.path = request.file;
    state->state.started_at_ms = request.started_at_ms;
    state->state.status = state->first_status;
    state->state.reason = "ok";
    state->state.frame_count = 1;
    return std::make_unique<Video>(*this, scope.clock());
}

}
