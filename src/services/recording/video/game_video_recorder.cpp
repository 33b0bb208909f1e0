/*
 * Turns a request for a video into a running recorder worker, and publishes partial files that an
 * interrupted recording left. A start first checks the window and the machine, then clears the
 * place for the file, launches the worker within a time limit and hands its host, with an account
 * of the video, to the object that is returned. The worker is given a partial path, not the final
 * one. A step that fails ends the start with a code.
 */
#include "services/recording/video/game_video_recorder.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/log.hpp"
#include "platform/recorder/capture_capabilities.hpp"
#include "platform/system/file_guard.hpp"
#include "services/recording/video/target_window.hpp"
#include "services/recording/video/video_publication.hpp"
#include "services/recording/video/video_quality.hpp"
#include "services/recording/video/worker_video.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;
constexpr log::Target target{"tarnivel_app_lib::recording"};
// Two seconds more than the worker gets for its first picture, which leaves it time to report that
// none came before the start as a whole is given up.
constexpr Duration start_limit = 10s;
constexpr std::uint64_t first_frame_limit_ms = 8000;

// Used before a start and again after a failed one, where its error says better than the worker's
// what became of the window.
Result<TargetWindow> window_to_record(std::string_view handle) {
    const TargetWindow window = TRY(resolve_target_window(handle));
    if (window.minimized) return fail("target_window_minimized");
    if (window.client_width < 2 || window.client_height < 2) return fail("wgc_item_size_empty");
    return window;
}

Result<std::vector<recorder::CaptureRouteMode>> capture_routes() {
    const auto machine = recorder::probe_capture_capabilities(false);
    // Asked before the routes are planned, so a machine without an encoder gets that reason even
    // if it has no route either.
    if (!machine.has_encoder) return fail("hardware_encoder_unavailable");
    auto routes = recorder::plan_capture_routes(machine);
    if (routes.empty()) return fail("graphics_capture_api_unsupported");
    return routes;
}

// Clears both the final and the partial file of an earlier recording. A folder that exists or a
// file that doesn't is no error to these calls, so a first recording passes. It runs only after
// start_request succeeded: a refused window leaves the earlier video where it is.
Result<> make_room_for(const fs::path& file) {
    std::error_code error;
    fs::create_directories(file.parent_path(), error);
    if (error) return fail("playback_video_create_dir_failed:" + error.message());
    fs::remove(file, error);
    if (error) return fail("playback_video_replace_failed:" + error.message());
    fs::remove(partial_playback_path(file), error);
    if (error) return fail("playback_video_partial_replace_failed:" + error.message());
    return {};
}

Result<recorder::StartRequest> start_request(const VideoRequest& request) {
    const TargetWindow window = TRY(window_to_record(request.window_handle));
    auto routes = TRY(capture_routes());
    const VideoSize size = preset_output_size(request.quality, {window.client_width, window.client_height});
    // The window passed the same test, but what gets encoded is the size derived from it by the
    // quality.
    if (size.width < 2 || size.height < 2) return fail("video_encoder_invalid_output_size");
    recorder::StartRequest start;
    start.session_id = request.session_id;
    start.target_hwnd = window.handle;
    start.target_pid = window.process_id;
    start.monitor_handle = window.monitor;
    start.output_path = partial_playback_path(request.file);
    start.output_width = size.width;
    start.output_height = size.height;
    start.fps = quality_fps(request.quality);
    start.bitrate_bps = preset_bitrate_bps(request.quality, size);
    start.preferred_routes = std::move(routes);
    start.audio_preference =
        request.audio ? recorder::AudioCapturePreference::game_audio : recorder::AudioCapturePreference::disabled;
    start.first_frame_timeout_ms = first_frame_limit_ms;
    return start;
}

VideoAccount account_of(const VideoRequest& request, const recorder::Started& started) {
    VideoAccount video;
    // The session's folder lies two levels above the file: taking off the file's name and then the
    // scenes folder gives it. The path planned from that is replaced by the requested one on the
    // next line.
    video.state = planned_playback_video(request.file.parent_path().parent_path(), request.quality);
    video.state.path = request.file;
    video.state.status = "starting";
    video.state.reason = "waiting_for_first_frame";
    video.state.started_at_ms = request.started_at_ms;
    // A negative game time or NaN becomes 0. Start and end begin equal, so the video covers no
    // game time yet.
    video.state.start_game_time = video.state.end_game_time = request.game_time > 0 ? request.game_time : 0;
    // Comes last, so that the worker's event meets a state that is already filled in.
    apply_worker_event(video, started, request.started_at_ms);
    return video;
}

void log_start(const PlaybackVideoState& video, const recorder::Started& started) {
    log::info(target, "recording: isolated recorder worker started",
              {{"backend", video.capture_backend},
               {"audio_backend", video.audio_backend},
               {"audio_warning", video.audio_warning},
               {"encoder", started.encoder_name},
               {"adapter", started.adapter_name},
               {"width", video.width},
               {"height", video.height},
               {"fps", video.fps},
               {"bitrate_bps", video.bitrate_bps}});
}

}

Result<std::unique_ptr<RunningVideo>> GameVideoRecorder::start(const Scope& scope, const VideoRequest& request) {
    const recorder::StartRequest start = TRY(start_request(request));
    TRY(make_room_for(request.file));
    const Program worker = TRY(recorder::recorder_worker_command_line());
    // Not wrapped in TRY like the steps before it, because a failure here still needs a diagnosis
    // and the partial file removed.
    auto started = recorder::start_recorder_worker(scope.within(start_limit), worker, start);
    if (!started) {
        const std::string why = started.error().text();
        // A recorder whose window went away meanwhile only knows that it got no picture.
        const auto window = window_to_record(request.window_handle);
        // If the window is still fit to record, the worker's text is normalized, with the part
        // before the first colon as its code; without a colon that is the whole text. Otherwise
        // the window's own error is the answer, such as "target_window_minimized".
        const std::string code =
            window ? normalize_recorder_error(why.substr(0, why.find(':')), why) : window.error().text();
        log::warn(target, "recording: isolated recorder worker failed to start",
                  {{"raw_error", why}, {"normalized", code}});
        std::error_code ignored;
        // A failure to delete is ignored so that the caller gets the reason the start failed.
        fs::remove(start.output_path, ignored);
        return fail(code);
    }
    VideoAccount video = account_of(request, started->started);
    log_start(video.state, started->started);
    // The host is moved out here, so whatever is needed from the worker's answer has to be read
    // before.
    return std::make_unique<WorkerVideo>(scope.clock(), std::move(video), std::move(started->host));
}

// Has three outcomes: an error when the file can't be opened, is still being written or can't be
// published; false when it isn't a playable video, which is then left in place; true once it is
// published.
Result<bool> GameVideoRecorder::publish_interrupted(const fs::path& partial, const fs::path& file) {
    {
        // The inner block ends the use of the reader and the hold before the file is validated and
        // published.
        const FileReader reader = TRY(FileReader::open(partial));
        const auto unwritten = FileGuard::hold(reader.descriptor());
        // Not every file system can tell.
        if (!unwritten && unwritten.error().cause() == open_for_writing) return std::unexpected(unwritten.error());
    }
    if (!recorder::validate_playback_mp4(partial)) return false;
    TRY(publish_playback_video(partial, file));
    return true;
}

}
