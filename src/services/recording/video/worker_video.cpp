/*
 * Steers one video that a recorder worker makes: commands go out, the worker's events are applied
 * to the account, and stop or abort ends it. Each public call locks Inner, and pump brings in the
 * events that have waited. stop takes the worker out and waits without the lock, so from then on,
 * and after abort, the other calls must do without a worker. pause sets is_paused before it asks,
 * which makes apply delete stills until resume.
 */
#include "services/recording/video/worker_video.hpp"
#include "base/core/log.hpp"
#include "services/recording/video/clock_anchors.hpp"
#include "services/recording/video/video_publication.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;
constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr Duration answer_limit = 3s, stop_limit = 15s;

void remove_scene_file(const std::optional<SceneSnapshot>& scene) {
    std::error_code ignored;
    if (scene) fs::remove(scene->file, ignored);
}

void remove_aborted(const fs::path& file) {
    std::error_code error;
    fs::remove(file, error);
    if (error)
        log::warn(target, "playback video abort cleanup failed", {{"path", file.string()}, {"error", error.message()}});
}

}

void WorkerVideo::drop_scene(Inner& inner) {
    remove_scene_file(inner.scene.snapshot);
    inner.scene = {};
    inner.scene_request = 0;
}

void WorkerVideo::apply(Inner& inner, const recorder::WorkerEvent& event) const {
    if (const auto* ready = std::get_if<recorder::SnapshotReady>(&event)) {
        SceneSnapshot scene{ready->png_path, ready->width, ready->height,
                            qpc_100ns_to_ms(ready->source_capture_qpc_100ns), ready->captured_at_unix_ms};
        if (inner.is_paused) return remove_scene_file(scene);  // it may show another player
        // Removes a still that nobody took, with its file, and frees the way for the next request.
        // The new still must have a file of its own, or that is removed too.
        drop_scene(inner);
        inner.scene.snapshot = std::move(scene);
    } else if (const auto* skipped = std::get_if<recorder::SnapshotSkipped>(&event)) {
        log::debug(target, "recording: worker skipped scene snapshot",
                   {{"request_id", skipped->request_id}, {"reason", skipped->reason}});
        // A late skip of an earlier request must not end the wait for the present one.
        if (skipped->request_id == inner.scene_request) inner.scene.asked_at_ms.reset();
    } else {
        apply_worker_event(inner.account, event, clock_.unix_ms_u64());
    }
}

void WorkerVideo::pump(Inner& inner) const {
    if (!inner.worker) return;
    for (const recorder::WorkerEvent& event : inner.worker->drain_recorder_events()) apply(inner, event);
}

PlaybackVideoState WorkerVideo::state() {
    const auto inner = inner_.lock();
    pump(*inner);
    return inner->account.state;
}

bool WorkerVideo::has_ended() {
    const auto inner = inner_.lock();
    // Read before the pump: a worker that ends in between would otherwise be reported as ended
    // while its last events are missing from the account.
    const bool running = runs(*inner);
    pump(*inner);
    return !running || inner->account.end;
}

void WorkerVideo::observe_game_time(double game_time, std::uint64_t started, std::uint64_t finished) {
    const auto inner = inner_.lock();
    pump(*inner);
    add_clock_anchor(inner->account.state.clock, game_time, started, finished);
}

// Sends a command and waits for its own answer. What else comes meanwhile counts as always.
template <class Answer, class Command>
Result<> WorkerVideo::ask(Inner& inner, std::string_view what) const {
    const std::uint64_t id = inner.worker->next_recorder_request_id();
    TRY(inner.worker->send_recorder_command(Command{id}));
    // One limit for the whole wait, so other events can't stretch it beyond 3 s.
    const Scope limit = Scope(clock_).within(answer_limit);
    while (const auto event = inner.worker->recv_recorder_event_timeout(limit)) {
        const auto* answer = std::get_if<Answer>(&*event);
        if (answer && answer->ack_id == id) return {};
        apply(inner, *event);
    }
    // Tells a worker that has gone from one that is silent, since both end the loop.
    if (!inner.worker->recorder_worker_is_running()) return fail(fmt::format("recorder_worker_exited_during_{}", what));
    return fail(fmt::format("recorder_identity_{}_timeout", what));
}

// A worker that ends meanwhile records nobody any more; its video is as good as any.
Result<> WorkerVideo::pause() {
    const auto inner = inner_.lock();
    drop_scene(*inner);
    if (inner->is_paused || !runs(*inner)) return {};
    // Set before asking: a still that arrives during the wait is then deleted by apply.
    inner->is_paused = true;
    const std::uint64_t start = clock_.unix_ms_u64();
    auto paused = ask<recorder::Paused, recorder::Pause>(*inner, "pause");
    inner->is_paused = runs(*inner);
    if (!inner->is_paused) return {};

    PlaybackVideoState& video = inner->account.state;
    mark_capture_clock_unavailable(video.clock);
    // Starts at the time before the command, so the wait for the answer belongs to the pause. It
    // must be entered before give_up, which closes it.
    video.identity_pauses.push_back({.start_unix_ms = start, .end_unix_ms = {}, .resumed = false});
    if (!paused) give_up(*inner, "recorder_identity_pause_failed");  // rather no video than one of another player
    return paused;
}

Result<> WorkerVideo::resume() {
    const auto inner = inner_.lock();
    if (!inner->is_paused) return {};
    // With no running worker there is nobody to ask. After a pause that failed this merely clears
    // is_paused, as give_up has closed the pause.
    auto resumed = runs(*inner) ? ask<recorder::Resumed, recorder::Resume>(*inner, "resume") : Result<>();
    if (!resumed && runs(*inner)) {
        give_up(*inner, "recorder_identity_resume_failed");
        return resumed;
    }
    inner->is_paused = false;
    close_identity_pause(inner->account.state, true, clock_.unix_ms_u64());
    return {};
}

void WorkerVideo::give_up(Inner& inner, std::string_view reason) const {
    // The worker object stays, so has_ended finds it no longer running and stop still settles what
    // there is.
    inner.worker->terminate_recorder_worker();
    fail_video(inner.account.state, reason, clock_.unix_ms_u64());
    close_identity_pause(inner.account.state, false, clock_.unix_ms_u64());
}

void WorkerVideo::request_scene(const fs::path& file) {
    const auto inner = inner_.lock();
    pump(*inner);
    if (!inner->worker || inner->is_paused || inner->scene.asked_at_ms || inner->account.state.status != "recording")
        return;
    const std::uint64_t id = inner->worker->next_recorder_request_id();
    // A command that couldn't be sent leaves no open request, so the next call may try again.
    if (!inner->worker->send_recorder_command(recorder::RequestSnapshot{id, file})) return;
    inner->scene_request = id;
    inner->scene.asked_at_ms = clock_.unix_ms_u64();
}

SceneAnswer WorkerVideo::take_scene() {
    const auto inner = inner_.lock();
    pump(*inner);
    // With snapshot emptied, drop_scene no longer removes the file: it is the caller's now.
    return {std::exchange(inner->scene.snapshot, std::nullopt), inner->scene.asked_at_ms};
}

PlaybackVideoState WorkerVideo::stop() {
    VideoAccount account;
    std::unique_ptr<recorder::RecorderHost> worker;
    {
        const auto inner = inner_.lock();
        pump(*inner);
        drop_scene(*inner);
        // A second stop, or one after abort, has nothing to end and gives the state as it stands,
        // which may still be finalizing.
        if (!inner->worker) return inner->account.state;
        worker = std::move(inner->worker);
        if (inner->account.state.status != "failed") {
            inner->account.state.status = "finalizing";
            inner->account.state.reason = "finalizing_mp4";
        }
        // From here on the copy is worked on without the lock, while state answers others from
        // inner_.
        account = inner->account;
    }

    WorkerEnd end;
    // The wait is for another process, whose time is the system's.
    auto stopped = recorder::stop_recorder_worker(Scope().within(stop_limit), std::move(worker));
    if (!stopped) {
        log::warn(target, "recording: worker stop timed out; killed child cleanly", {{"err", stopped.error().text()}});
        end = {stopped.error().text(), false};
    } else {
        for (const recorder::WorkerEvent& event : stopped->events)
            if (const auto* scene = std::get_if<recorder::SnapshotReady>(&event))
                remove_scene_file(SceneSnapshot{.file = scene->png_path});
            else
                apply_worker_event(account, event, clock_.unix_ms_u64());
        if (stopped->last)
            std::visit([&](const auto& last) { apply_worker_event(account, last, clock_.unix_ms_u64()); },
                       *stopped->last);
        // Clean means that the worker said its last word, now or in a Stopped that had been
        // applied before.
        end.is_clean = stopped->last || account.end;
    }
    settle_video(account, end, clock_.unix_ms_u64());
    const auto inner = inner_.lock();
    inner->account = std::move(account);
    return inner->account.state;
}

PlaybackVideoState WorkerVideo::abort(std::string_view reason) {
    const auto inner = inner_.lock();
    drop_scene(*inner);
    // The worker goes first, as it could still be writing the files that are removed below.
    if (inner->worker) inner->worker->terminate_recorder_worker();
    inner->worker.reset();
    PlaybackVideoState& video = inner->account.state;
    close_identity_pause(video, false, clock_.unix_ms_u64());
    remove_aborted(partial_playback_path(video.path));
    remove_aborted(video.path);
    video.status = "unavailable";
    video.reason = reason;
    video.finished_at_ms = clock_.unix_ms_u64();
    return video;
}

}
