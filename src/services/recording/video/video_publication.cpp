/*
 * Settles a video once its worker has ended: the partial file is validated and renamed to the
 * video's name, or the state says why there is none. settle_video first applies what the worker
 * reported, then goes by status and frame count. settle_after_exit may come later and turns a
 * closed window into a normal end. Wherever a file is published, set_ready follows, which takes
 * the facts from the file at its final path.
 */
#include "services/recording/video/video_publication.hpp"
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/recording/video/clock_anchors.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;
constexpr log::Target target{"tarnivel_app_lib::recording"};
using video_end::cut_off, video_end::window_closed;

void clamp_coverage_to_duration(PlaybackVideoState& video, double duration) {
    if (!(duration > 0) || !std::isfinite(duration)) return;
    // Whoever reads the clock trusts none that goes on after the video.
    std::erase_if(video.clock.calibrated,
                  [&](const CalibratedInterval& part) { return part.media_end_sec > duration; });
    // Game time at the end is the start plus the duration: with a start of 30 and a file of 600
    // seconds, a part that runs to media time 605 is cut back to media 600 and game 630.
    const double offset = std::max(video.start_game_time.value_or(0), 0.0), end = offset + duration;
    std::erase_if(video.coverage, [&](const CoverageInterval& part) { return part.start_media_time > duration; });
    for (CoverageInterval& part : video.coverage)
        if (part.end_media_time > duration) {
            part.end_media_time = duration;
            part.end_game_time = end;
        }
    if (video.end_game_time) video.end_game_time = std::clamp(*video.end_game_time, offset, end);
}

// The file has to be at video.path already, as it's hashed there. Its own sample count replaces
// the one kept while recording, and a hash that fails leaves none rather than an old one.
void set_ready(PlaybackVideoState& video, const recorder::PlaybackMp4Summary& file, std::string_view reason) {
    video.frame_count = file.video_sample_count;
    video.audio |= file.has_audio_samples;
    video.fragmented = file.fragmented;
    clamp_coverage_to_duration(video, file.duration_seconds);
    video.status = "ready";
    video.reason = reason;
    video.sha256.reset();
    if (auto digest = file_sha256_hex(video.path)) video.sha256 = std::move(*digest);
}

// Nothing is missing between its first and its last picture.
bool is_unbroken(const PlaybackVideoState& video) { return video.coverage.size() <= 1; }

class Settling {
public:
    Settling(VideoAccount& video, const WorkerEnd& end, std::uint64_t now_ms)
        : video_(video),
          state_(video.state),
          end_(end),
          now_ms_(now_ms),
          partial_(partial_playback_path(state_.path)) {}

    void run() {
        state_.finished_at_ms = now_ms_;
        close_identity_pause(state_, false, now_ms_);
        // This may change the status, so it comes before the choice below. The report itself is
        // dropped last, because settle_recorded still reads it.
        if (video_.end) apply_end(*video_.end);
        if (state_.status == "failed")
            settle_failed();
        else if (state_.frame_count > 0)
            settle_recorded();
        else
            settle_empty();
        video_.end.reset();
    }

private:
    // A closed window fails a video without frames, while one with frames is interrupted and goes
    // on to settle_recorded. An earlier failure keeps its reason. Any other end matters only when
    // the first frame never came.
    void apply_end(const recorder::Stopped& end) {
        if (!end.source_closed_unexpectedly) {
            if (state_.frame_count == 0 && end.reason == "capture_first_frame_timeout")
                fail_video(state_, end.reason, now_ms_);
        } else if (state_.status != "failed") {
            if (state_.frame_count == 0) return fail_video(state_, window_closed, now_ms_);
            interrupt_video(video_);
            state_.status = "finalizing";
            state_.reason = cut_off;
        }
    }

    // The failure came in the middle: what was recorded until then may still play.
    void settle_failed() {
        if (state_.frame_count == 0) return remove_partial();
        // Who closed the window isn't known yet, and a worker that couldn't be paused may have seen another player.
        if (one_of(state_.reason, {window_closed, "recorder_identity_pause_failed"})) return;
        std::error_code unreadable;
        if (!fs::exists(partial_, unreadable)) return;
        // set_ready overwrites the reason, so the cause is kept here first.
        if (!state_.failure_reason) state_.failure_reason = state_.reason;
        const auto file = publish_playback_video(partial_, state_.path);
        if (!file) {
            log::warn(target, "recording: could not recover valid fMP4 fragments after mid-match error",
                      {{"prior_reason", state_.reason},
                       {"recovery_error", file.error().text()},
                       {"output_path", state_.path.string()}});
            return;
        }
        mark_unavailable();
        set_ready(state_, *file, cut_off);
    }

    void settle_recorded() {
        const auto file = publish_playback_video(partial_, state_.path);
        if (!file) return fail_video(state_, end_.stop_error.value_or(file.error().text()), now_ms_);
        const bool ended_badly = !end_.is_clean || end_.stop_error;
        // Judged by the coverage before set_ready trims it. settle_after_exit later gives such a
        // video the reason "ok".
        state_.ended_with_window =
            video_.end && video_.end->source_closed_unexpectedly && !ended_badly && is_unbroken(state_);
        if (ended_badly) mark_unavailable();
        if (!state_.failure_reason) state_.failure_reason = end_.stop_error;
        // A worker that had to be killed still leaves a ready video if its file can be published,
        // but one marked as cut off.
        const bool is_partial = state_.health.interrupted || state_.interrupted || ended_badly;
        set_ready(state_, *file, is_partial ? cut_off : "ok");
    }

    void settle_empty() {
        if (end_.stop_error || !end_.is_clean) {
            remove_partial();
            fail_video(state_, end_.stop_error.value_or("recorder_worker_exited_unexpectedly"), now_ms_);
        } else if (state_.status != "unsupported") {
            // An "unsupported" video doesn't get here and keeps its status and reason.
            remove_partial();
            set_video_unavailable(state_, "no_encoded_frames", now_ms_);
        }
    }

    void mark_unavailable() { mark_capture_clock_unavailable(state_.clock); }
    void remove_partial() {
        std::error_code ignored;
        fs::remove(partial_, ignored);
    }

    VideoAccount& video_;
    // Has to be declared before partial_, which is built from its path: members are initialised in
    // the order of declaration.
    PlaybackVideoState& state_;
    const WorkerEnd& end_;
    const std::uint64_t now_ms_;
    const fs::path partial_;
};

}

fs::path partial_playback_path(const fs::path& file) { return file.parent_path() / partial_playback_file_name; }

void settle_video(VideoAccount& video, const WorkerEnd& end, std::uint64_t now_ms) {
    Settling(video, end, now_ms).run();
}

// Handles two cases: a ready video that ended with the window only changes its reason, while a
// failed one with frames has its partial file published now. Once that has worked the status is
// "ready", so another call won't publish again.
void settle_after_exit(PlaybackVideoState& video) {
    if (video.status == "ready" && video.ended_with_window) video.reason = "ok";
    if (video.status != "failed" || video.reason != window_closed || video.frame_count == 0) return;
    const auto file = publish_playback_video(partial_playback_path(video.path), video.path);
    if (file)
        set_ready(video, *file, is_unbroken(video) ? "ok" : cut_off);
    else
        log::warn(target, "playback video recovery after expected gameflow exit failed",
                  {{"error", file.error().text()}, {"output_path", video.path.string()}});
}

Result<recorder::PlaybackMp4Summary> publish_playback_video(const fs::path& partial, const fs::path& file) {
    const auto summary = TRY(recorder::validate_and_repair_playback_mp4(partial));
    std::error_code error;
    // rename could replace a file of that name, so this is asked first. Validation comes before
    // both, so that a file that fails it doesn't get the video's name.
    if (fs::exists(file, error)) return fail("playback_video_publish_failed:target_exists");
    fs::rename(partial, file, error);
    if (error) return fail("playback_video_publish_failed:" + error.message());
    return summary;
}

}
