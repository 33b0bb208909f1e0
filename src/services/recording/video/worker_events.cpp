/*
 * Turns the events of a recorder worker into changes of one video's account. apply_worker_event
 * wraps the account in a short-lived Account and picks the apply that fits the event's type.
 * Frames feed the clock through observe_frame and the coverage through record_progress; reports on
 * size feed observe_geometry and interrupt, which make the next frame begin a new stretch. Nothing
 * here locks, so the caller must keep other threads off the account.
 */
#include "services/recording/video/worker_events.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/log.hpp"
#include "services/diagnostics/recording_events.hpp"
#include "services/recording/video/clock_anchors.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
using diagnostics::DiagnosticClass;

std::string_view audio_backend_name(recorder::AudioCaptureBackend backend) {
    switch (backend) {
        case recorder::AudioCaptureBackend::game_alone:
            return "wasapi_process_loopback";
        case recorder::AudioCaptureBackend::whole_system:
            return "wasapi_system_loopback";
        case recorder::AudioCaptureBackend::disabled:
            break;
    }
    return "disabled";
}

class Account {
public:
    Account(VideoAccount& video, std::uint64_t now_ms) : video_(video), state_(video.state), now_ms_(now_ms) {}

    void apply(const recorder::Started& event) {
        state_.capture_backend = event.capture_backend;
        state_.audio_backend = audio_backend_name(event.audio_backend);
        state_.audio_warning = event.audio_warning;
        state_.width = event.width;
        state_.height = event.height;
        state_.fps = event.fps;
        state_.bitrate_bps = event.bitrate_bps;
        state_.fallback_reason = event.fallback_reason;
    }

    void apply(const recorder::FirstFrame& event) {
        // The game's time was read when the start began; the video begins with its first picture.
        if (!std::exchange(video_.first_frame_seen, true) && state_.started_at_ms && state_.start_game_time) {
            // The min keeps the unsigned subtraction from wrapping when the picture is stamped
            // before the start. Started at 10000 ms with game time 60 and first picture at 12500
            // ms: late is 2500 and the start becomes 62.5.
            const std::uint64_t late =
                event.observed_at_unix_ms - std::min(event.observed_at_unix_ms, *state_.started_at_ms);
            *state_.start_game_time += static_cast<double>(late) / 1000;
            state_.end_game_time = std::max(state_.end_game_time.value_or(0), *state_.start_game_time);
        }
        begin_recording();
        observe_frame(0, event.first_qpc_100ns, event.source_width, event.source_height);
        // Opens the first stretch with no length, at media time 0. If Progress has already opened
        // one, a count of 1 is no news and changes nothing.
        record_progress(1, 0);
    }

    void apply(const recorder::Progress& event) {
        using enum recorder::AudioCaptureBackend;
        if (event.frame_count > 0) begin_recording();
        state_.dropped_frames = std::max(state_.dropped_frames, event.dropped_frames);
        state_.audio_backend = audio_backend_name(event.audio_backend);
        state_.audio_warning = event.audio_warning;
        state_.audio |= event.audio_packets > 0 && event.audio_backend != disabled;
        state_.capture_backend = event.capture_backend;
        state_.fallback_reason = event.fallback_reason;
        // This must come before record_progress, which raises frame_count: afterwards no report
        // would look new and the clock would miss its frames.
        if (event.frame_count > state_.frame_count)
            observe_frame(event.last_media_sec, event.last_qpc_100ns, event.source_width, event.source_height);
        if (event.frame_count > 0) record_progress(event.frame_count, event.last_media_sec);
    }

    void apply(const recorder::Interruption& event) {
        // Where both sizes are given, they decide: 0 by 0 is an interruption, while 1280 by 720
        // ends one.
        if (event.width && event.height)
            observe_geometry(*event.width, *event.height, event.observed_at_unix_ms);
        else
            interrupt({}, {}, event.observed_at_unix_ms,
                      Json::object({{"kind", "video_source_interrupted"}, {"reason", event.reason}}));
    }
    void apply(const recorder::Recovered& event) {
        observe_geometry(event.width, event.height, event.observed_at_unix_ms);
    }
    void apply(const recorder::RouteChanged& event) {
        state_.capture_backend = event.capture_backend;
        state_.fallback_reason = event.fallback_reason;
    }

    void apply(const recorder::Stopped& event) {
        // Counts take the larger value, so a smaller report can't take back what is known. Status
        // stays as it is: has_ended and stop look at the end kept in video_.
        state_.frame_count = std::max(state_.frame_count, event.frame_count);
        state_.dropped_frames = std::max(state_.dropped_frames, event.dropped_frames);
        state_.audio |= event.has_audio;
        if (event.audio_warning) state_.audio_warning = event.audio_warning;
        video_.end = event;
    }
    void apply(const recorder::Fatal& event) {
        const std::string code = normalize_recorder_error(event.code, event.detail);
        log::warn(target, "recording: isolated worker reported fatal error",
                  {{"code", event.code}, {"detail", event.detail}, {"normalized", code}});
        // The first failure stays: a later one is logged but changes neither the reason nor the
        // time it finished.
        if (state_.status == "failed") return;
        fail_video(state_, code, now_ms_);
        if (!state_.failure_reason) state_.failure_reason = code;
    }

    // Answers to whoever asked
    void apply(const recorder::Paused&) {}
    void apply(const recorder::Resumed&) {}
    void apply(const recorder::SnapshotReady&) {}
    void apply(const recorder::SnapshotSkipped&) {}
    void apply(const recorder::ProbeResult&) {}

private:
    void begin_recording() {
        // Leaves starting and nothing else, so events drained while stopping can't turn finalizing
        // or failed back into recording.
        if (state_.status != "starting") return;
        state_.status = "recording";
        state_.reason = "ok";
    }

    void observe_frame(double media_time, std::int64_t stamp, std::uint32_t width, std::uint32_t height) {
        if (width < 2 || height < 2) return;
        if (const auto moment = qpc_100ns_to_ms(stamp))
            observe_capture_frame(state_.clock, {media_time, *moment, width, height});
        else
            mark_capture_clock_unavailable(state_.clock);
    }

    void observe_geometry(std::uint32_t width, std::uint32_t height, std::uint64_t observed_at_ms) {
        FrameHealth& health = state_.health;
        if (width < 2 || height < 2)
            return interrupt(
                width, height, observed_at_ms,
                Json::object({{"kind", "video_geometry_interrupted"}, {"width", width}, {"height", height}}));
        // A good size while nothing is interrupted needs no word; the exchange also clears the
        // flag, so a recovery is reported once.
        if (!std::exchange(health.interrupted, false)) return;
        health.last_recovered_at_ms = observed_at_ms;
        diagnostics::enqueue_recording_diagnostic(DiagnosticClass::observation,
                                                  Json::object({{"kind", "video_geometry_recovered"},
                                                                {"observedAtUnixMs", observed_at_ms},
                                                                {"width", width},
                                                                {"height", height},
                                                                {"invalidFrames", health.invalid_frames}}));
    }

    // Reports that follow one another are one interruption: three in a row add 3 to invalid_frames
    // but 1 to interruptions, and send one diagnostic, until observe_geometry clears the flag.
    void interrupt(std::optional<std::uint32_t> width, std::optional<std::uint32_t> height,
                   std::uint64_t observed_at_ms, Json diagnostic) {
        FrameHealth& health = state_.health;
        if (!health.first_invalid_at_ms) health.first_invalid_at_ms = observed_at_ms;
        health.last_invalid_at_ms = observed_at_ms;
        health.invalid_width = width;
        health.invalid_height = height;
        ++health.invalid_frames;
        state_.interrupted |= state_.frame_count > 0;
        video_.coverage_breaks = true;
        if (std::exchange(health.interrupted, true)) return;
        ++health.interruptions;
        mark_capture_clock_unavailable(state_.clock);
        diagnostic.set("observedAtUnixMs", observed_at_ms);
        diagnostic.set("encodedFrames", state_.frame_count);
        diagnostics::enqueue_recording_diagnostic(DiagnosticClass::failure, diagnostic);
    }

    // Lengthens the last stretch of coverage or begins a new one. With a start at 62.5 and a
    // stretch ending at media time 10, progress at 10.8 lengthens it to game time 73.3; progress
    // at 12 instead leaves a gap of 2 s, so a new stretch begins at 74.5 and the video counts as
    // interrupted.
    void record_progress(std::uint64_t frames, double media_time) {
        std::vector<CoverageInterval>& coverage = state_.coverage;
        // Must be read before frame_count is raised. An empty coverage counts as news so that a
        // stretch can still begin when the count doesn't grow.
        const bool is_news = frames > state_.frame_count || coverage.empty();
        state_.frame_count = std::max(state_.frame_count, frames);
        // The negated comparison also turns away NaN. Frames are counted by now, and a pending
        // coverage break stays set for the next usable time.
        if (!is_news || !(media_time >= 0) || !std::isfinite(media_time) || !state_.start_game_time) return;

        const double offset = std::max(*state_.start_game_time, 0.0), game_time = offset + media_time;
        const bool goes_on = !coverage.empty() && !video_.coverage_breaks &&
                             media_time >= coverage.back().end_media_time &&
                             media_time - coverage.back().end_media_time <= 1;
        if (!goes_on) {
            state_.interrupted |= !coverage.empty();
            coverage.push_back({game_time, game_time, media_time, media_time});
        }
        coverage.back().end_game_time = game_time;
        coverage.back().end_media_time = media_time;
        video_.coverage_breaks = false;
        state_.end_game_time = std::max(game_time, state_.end_game_time.value_or(offset));
    }

    VideoAccount& video_;
    PlaybackVideoState& state_;
    const std::uint64_t now_ms_;
};

}

void apply_worker_event(VideoAccount& video, const recorder::WorkerEvent& event, std::uint64_t now_ms) {
    std::visit([&](const auto& content) { Account(video, now_ms).apply(content); }, event);
}

void interrupt_video(VideoAccount& video) {
    // Set without counting an interruption, so a bad size that follows isn't counted as a new one
    // and a good size reports a recovery.
    video.state.health.interrupted = true;
    video.coverage_breaks = true;
    mark_capture_clock_unavailable(video.state.clock);
}

void close_identity_pause(PlaybackVideoState& video, bool resumed, std::uint64_t now_ms) {
    // A pause that is already closed keeps its end, so closing it again changes nothing.
    if (video.identity_pauses.empty() || video.identity_pauses.back().end_unix_ms) return;
    IdentityPause& pause = video.identity_pauses.back();
    // The wall clock may be set back during the pause: with a start at 5000 and now at 4900 it
    // ends at 5000.
    pause.end_unix_ms = std::max(now_ms, pause.start_unix_ms);
    pause.resumed = resumed;
}

void fail_video(PlaybackVideoState& video, std::string_view reason, std::uint64_t now_ms) {
    video.status = "failed";
    video.reason = reason;
    video.finished_at_ms = now_ms;
}

std::string normalize_recorder_error(std::string_view code, std::string_view detail) {
    for (const std::string_view known :
         {"hardware_encoder_busy_or_unavailable", "hardware_encoder_unavailable", "capture_first_frame_timeout",
          "graphics_capture_api_unsupported", "target_window_minimized", "target_window_invalid", "wgc_item_size_empty",
          "recorder_worker_start_timeout", "recorder_worker_exited_during_start", "recorder_worker_stop_timeout"})
        if (code.contains(known) || detail.contains(known)) return std::string(known);
    // An unknown code is kept up to its first colon, so encoder_lost:42 becomes encoder_lost; one
    // without a colon is kept whole.
    return code.empty() ? "video_recorder_failed" : std::string(code.substr(0, code.find(':')));
}

}
