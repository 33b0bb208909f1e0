/*
 * Keeps the player's notices in the settings and tells the main window when they change. At the
 * end of a match the parts of its recording are checked for a failed video, and a notice follows
 * only if neither this part nor another recording of the match on disk has a film. The match last
 * told of stays in `lost_video`, which stops a second notice for it and lets the first be taken
 * back.
 */
#include "services/recording/session/notices.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "services/bridge/bridge.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/video/video_publication.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
using settings::RecordingNotice;

// What can't be written now holds all the same.
void tell_of_change(const Recorder& recorder, RecordingNotice notice, const Result<bool>& changed) {
    if (!changed)
        log::warn(target, "recording: could not persist notice",
                  {{"error", changed.error().text()}, {"notice", settings::recording_notice_name(notice)}});
    // A plain false keeps the window quiet; an error counts as true, so the window is told then
    // too.
    if (changed.value_or(true))
        bridge::emit_to_window(recorder.context.application, "main", "recording-notices-changed", {});
}

// An earlier run of the program may have left one that is only finished later.
bool holds_film(const fs::path& recording) {
    const fs::path film = recording / session_files::scenes / playback_file_name;
    if (is_usable_file(film)) return true;
    // A partial file counts only while the manifest still says "recording"; with a manifest that
    // can't be read it doesn't.
    return is_usable_file(partial_playback_path(film)) &&
           read_json(recording / session_files::manifest).value_or(Json())["lifecycleStatus"] == Json("recording");
}

// The match went on for minutes, and there was no window to film.
bool was_never_seen(const RecordingSession& session) {
    constexpr std::uint64_t long_enough_ms = 180'000;
    // A missing end time counts as 0, which is never long enough. A recording begun at 1,000,000
    // must end at 1,180,001 or later.
    return session.video.reason == capture_not_started && session.last_game_time &&
           session.video.finished_at_ms.value_or(0) > session.started_at_ms + long_enough_ms;
}

}

void raise_notice(const Recorder& recorder, RecordingNotice notice) {
    tell_of_change(recorder, notice, settings::raise_recording_notice(recorder.context.settings, notice));
}

void tell_of_lost_video(Recorder& recorder, std::int64_t match, RecordingNotice why) {
    // The first reason stands: another one for the same match raises nothing.
    if (recorder.lost_video && recorder.lost_video->match == match) return;
    recorder.lost_video = LostVideo{match, why};
    raise_notice(recorder, why);
}

void take_back_lost_video(Recorder& recorder, std::int64_t match) {
    if (!recorder.lost_video || recorder.lost_video->match != match) return;
    // Forgotten before it is withdrawn, so a new loss in this match can be told again.
    const RecordingNotice told = std::exchange(recorder.lost_video, std::nullopt)->why;
    tell_of_change(recorder, told, settings::withdraw_recording_notice(recorder.context.settings, told));
}

void tell_if_recorder_failed(Recorder& recorder, const RecordingSession& last) {
    const auto has_failed = [&](const RecordingSession& part) {
        return part.identity.game_id == last.identity.game_id &&
               (part.recorder_failed || was_never_seen(part) ||
                (part.video.status == "failed" && part.video.reason != video_end::window_closed));
    };
    // The look for a film may go through folders, so it comes last and only after a failure. The
    // game id must be known by then.
    if ((has_failed(last) || std::ranges::any_of(recorder.earlier_parts, has_failed)) && !has_film(last))
        tell_of_lost_video(recorder, *last.identity.game_id, RecordingNotice::recorder_failed);
}

bool has_film(const RecordingSession& session) {
    const auto is_film_of_match = [&](const fs::path& recording) {
        // Its own folder is left out, as `session.video` already answers for it.
        return recording != session.folder && game_of_recording(recording) == session.identity.game_id &&
               holds_film(recording);
    };
    return playback_video_ready(session.video) ||
           std::ranges::any_of(recording_root_directories(), [&](const fs::path& root) {
               return std::ranges::any_of(recordings_of_game(root, *session.identity.game_id), is_film_of_match);
           });
}

}
