/*
 * Fetches a minimap picture from the sidecar at each beat while a match is recorded to video, and
 * appends it to the recording. The sidecar's token follows the recording: it is set for the
 * present game and taken back when the recording changes, when writing stops and at the end of
 * run. follow must come first in each pass, as it resets the limits that belong to one session.
 */
#include "services/recording/minimap/native_feed.hpp"
#include "base/core/log.hpp"
#include "services/bridge/match_beat.hpp"
#include "services/recording/minimap/native_minimap.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/minimap_recording.hpp"
#include "services/sidecar/recording_token.hpp"

namespace tarnivel::recording {

namespace {
constexpr log::Target target{"tarnivel_app_lib::recording::native_minimap"};
constexpr std::uintmax_t byte_budget = 402'653'184;
}

void NativeMinimapFeed::run(const Scope& scope) {
    bridge::MatchBeat twice_a_second(recorder_.context.bridge, 500ms);
    while (twice_a_second.wait(scope) && !recorder_.ending) take_next(scope);
    allow_pictures({});
}

std::optional<RecordingTarget> NativeMinimapFeed::pictured_recording() const {
    const settings::Settings& settings = recorder_.context.settings;
    // With no recording to return, follow takes the token back, so a changed setting works from
    // the next pass on.
    if (settings::smooth_mode_enabled(settings) || !should_record_video(settings)) return {};
    return recording_target(recorder_);
}

void NativeMinimapFeed::allow_pictures(std::optional<std::int64_t> game_id) {
    set_minimap_recording_token(*sidecar_.match.lock(), game_id);
}

void NativeMinimapFeed::follow(const std::optional<RecordingTarget>& recording) {
    std::string id = recording ? recording->session_id : "";
    // No recording has an empty id, so the change to none takes the token back once and later
    // passes do nothing.
    if (id == session_id_) return;
    allow_pictures({});
    session_id_ = std::move(id);
    last_accepted_ms_ = 0;
    stopped_ = false;
}

void NativeMinimapFeed::take_next(const Scope& scope) {
    const auto recording = pictured_recording();
    follow(recording);
    if (!recording || stopped_) return;
    allow_pictures(recording->game_id);
    const auto document = minimap_recording_document(scope, sidecar_, recording->game_id);
    if (!document) return;
    const auto record = validate_native_minimap_frame(*document, *recording, recorder_.now_ms(), last_accepted_ms_);
    if (!record) return;
    // Set before the picture is written, so the interval to the next one also counts from a
    // picture that is dropped below.
    last_accepted_ms_ = record->captured_at_ms;
    // The request takes time. The whole target is compared, so a new segment or folder drops the
    // picture as well as a new session does.
    if (pictured_recording() != recording) return;

    const Result<bool> written = append_native_minimap_frame(recording->folder, *record, byte_budget);
    // Both a full budget, which is false without an error, and a failed write end the pictures; a
    // picture that was merely invalid has returned earlier and ends nothing.
    if (written && *written) return;
    allow_pictures({});
    stopped_ = true;
    log::warn(target, "local minimap capture stopped at storage limit or write error",
              {{"error", written ? "storage_limit" : written.error().text()}});
}

}
