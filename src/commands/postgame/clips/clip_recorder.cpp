/*
 * Films one window of a replay by polling the game's replay API. film seeks to the start while
 * paused, lets the replay run at normal speed, starts the recorder and has follow wait for its
 * end; then it checks the recorder's last state and the file. Along the way place_of keeps last_
 * and reached_, and follow keeps recorder_, which film needs afterwards because an idle recorder
 * may no longer tell them.
 */
#include "commands/postgame/clips/clip_recorder.hpp"
#include <algorithm>
#include <limits>
#include "base/game/match_fields.hpp"
#include "commands/postgame/clips/webm_container.hpp"
#include "platform/system/drive_paths.hpp"

namespace tarnivel::commands {

namespace {

using live_client::ReplayApi;

// Zero, negative sizes and those beyond 32 bits give way to the usual one.
std::int64_t size_or(const Json& value, std::int64_t usual) {
    const std::int64_t size = lenient_i64(value);
    return size > 0 && size <= std::numeric_limits<std::uint32_t>::max() ? size : usual;
}

}

Result<FilmedClip> ClipRecorder::film(const Scope& scope, const fs::path& folder,
                                      const std::function<void(double)>& progress) {
    // The first time that the recorder tells is checked against the start of the window, as no
    // earlier one exists.
    last_ = reached_ = window_.start;
    TRY(seek(scope));
    TRY(scope.check());
    progress(0);
    TRY(game_.post(scope, ReplayApi::playback, Json::object({{"paused", false}, {"speed", 1.0}})));
    const Json before = TRY(game_.get(scope, ReplayApi::recording));
    const ClipFormat usual;
    const ClipFormat format{.width = size_or(before["width"], usual.width),
                            .height = size_or(before["height"], usual.height)};
    TRY(game_.post(scope, ReplayApi::recording,
                   Json::object({{"recording", true},
                                 {"path", drive_path(folder).value_or(folder.string())},
                                 {"codec", format.codec},
                                 {"startTime", window_.start},
                                 {"endTime", window_.end},
                                 {"width", format.width},
                                 {"height", format.height},
                                 {"framesPerSecond", static_cast<int>(format.frames_per_second)},
                                 {"enforceFrameRate", true},
                                 {"replaySpeed", 1.0}})));
    const Json after = TRY(follow(scope, progress));
    // follow also returns when the recorder stayed idle for its first three seconds; recorder_ is
    // then still null.
    if (recorder_.is_null()) return fail("replay_recording_never_started");
    TRY(check_recording(recorder_, format, window_, reached_));
    const std::string_view told_path = json_trimmed_string(after["path"]);
    // The path told after the end comes first; the one told while recording stands in when that is
    // empty.
    const fs::path video = TRY(find_recorded_video(folder, told_path.empty() ? text_of(recorder_["path"]) : told_path));
    const std::int64_t size = TRY(check_webm_container(video));
    return FilmedClip{video, size, format, reached_};
}

Result<> ClipRecorder::seek(const Scope& scope) const {
    constexpr Duration longest = 30s, pause = 250ms;
    constexpr double near = 1.5;
    TRY(game_.post(scope, ReplayApi::playback,
                   Json::object({{"paused", true}, {"time", window_.start}, {"speed", 1.0}})));
    for (const TimePoint begun = scope.clock().now();;) {
        TRY(scope.check());
        const Json now = TRY(game_.get(scope, ReplayApi::playback));
        const double time = json_finite_f64(now["time"]).value_or(-1);
        // Both must hold: the seek is over and the clock is within 1.5 seconds of the start, so
        // for a start of 600 anything from 598.5 to 601.5 will do.
        if (now["seeking"].as_bool() != true && std::abs(time - window_.start) <= near) return {};
        if (scope.clock().now() - begun >= longest) return fail("replay_seek_timeout");
        TRY(scope.sleep(pause));
    }
}

// Until the recorder has ended; returns what it says then.
Result<Json> ClipRecorder::follow(const Scope& scope, const std::function<void(double)>& progress) {
    constexpr Duration longest = 300s, longest_start = 3s;
    const TimePoint begun = scope.clock().now();
    for (;;) {
        TRY(scope.check());
        const Json now = TRY(game_.get(scope, ReplayApi::recording));
        const bool is_recording = now["recording"].as_bool() == true;
        const double place = TRY(place_of(now));
        if (is_recording) recorder_ = now;
        // In a window from 600 to 620, place 605 gives 0.25. The lower bound on the length avoids
        // a division by zero.
        progress(std::clamp((place - window_.start) / std::max(window_.length(), 0.001), 0.0, 1.0));

        const Duration elapsed = scope.clock().now() - begun;
        if (is_recording && elapsed >= longest) return fail("replay_recording_timeout");
        // One that was told to begin may need a moment.
        if (!is_recording && (!recorder_.is_null() || elapsed >= longest_start)) return now;
        TRY(scope.sleep(is_recording ? 500ms : 250ms));
    }
}

// Before the first recording this is the start of the window, so progress stays at 0. While
// recording a time is required. After the end the clock may be missing or reset, and the furthest
// place reached counts instead.
Result<double> ClipRecorder::place_of(const Json& recorder) {
    const bool is_recording = recorder["recording"].as_bool() == true;
    if (!is_recording && recorder_.is_null()) return window_.start;
    const auto time = json_finite_f64(recorder["currentTime"]);
    if (is_recording && !time) return fail("replay_recording_time_missing");
    if (!is_recording && (!time || is_recording_time_reset(*time, window_))) return reached_;
    TRY(check_recording_time(*time, last_, window_));
    last_ = *time;
    reached_ = std::max(reached_, *time);
    return *time;
}

}
