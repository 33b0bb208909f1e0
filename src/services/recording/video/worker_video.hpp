/*
 * Holds one video together with the worker that makes it. The account, the worker and the latest
 * still share one Guarded, so a call sees them in step. The private methods take an Inner by
 * reference and don't lock, so whoever calls them must hold the lock already.
 */
#pragma once
#include "platform/recorder/recorder_host.hpp"
#include "services/recording/video/video_recorder.hpp"
#include "services/recording/video/worker_events.hpp"

namespace tarnivel::recording {

// A video that a worker of ours makes.
class WorkerVideo : public RunningVideo {
public:
    // The clock is kept by reference and must outlive the video.
    WorkerVideo(Clock& clock, VideoAccount account, std::unique_ptr<recorder::RecorderHost> worker)
        : clock_(clock), inner_(Inner{std::move(account), std::move(worker)}) {}

    PlaybackVideoState state() override;
    bool has_ended() override;
    void observe_game_time(double game_time, std::uint64_t request_started, std::uint64_t request_finished) override;
    Result<> pause() override;
    Result<> resume() override;
    void request_scene(const std::filesystem::path& file) override;
    SceneAnswer take_scene() override;
    PlaybackVideoState stop() override;
    PlaybackVideoState abort(std::string_view reason) override;

private:
    struct Inner {
        VideoAccount account;
        std::unique_ptr<recorder::RecorderHost> worker;  // until the video is ended
        // Also while the worker hasn't confirmed the pause yet.
        bool is_paused = false;
        SceneAnswer scene{};
        // Of the request sent last; a skip with another id is ignored.
        std::uint64_t scene_request = 0;
    };
    void apply(Inner& inner, const recorder::WorkerEvent& event) const;
    void pump(Inner& inner) const;
    template <class Answer, class Command>
    Result<> ask(Inner& inner, std::string_view what) const;
    static void drop_scene(Inner& inner);
    static bool runs(const Inner& inner) { return inner.worker && inner.worker->recorder_worker_is_running(); }
    void give_up(Inner& inner, std::string_view reason) const;

    Clock& clock_;
    Guarded<Inner> inner_;
};

}
