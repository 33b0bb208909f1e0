/*
 * Brings the video of a recording into line with map, window, disk space and identity. For each
 * call of control_session_video() a short-lived object takes in what the recorder reports, goes
 * through the conditions in run() and starts a video if nothing stands in the way. The outcome
 * lands in the session's video state: a waiting video is looked at again by a later call, one with
 * a terminal status is left alone. Attempts and the time of the next one are kept in the session,
 * since they have to outlast the object. can_film_on() answers a separate question, whether a lost
 * film is worth continuing.
 */
#include "services/recording/session/session_video.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/bridge/game_window.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/session/notices.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/recording/storage/storage_report.hpp"

// The video of a recording, as game, window and disk allow.
namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr std::uint64_t retry_limit_ms = 180'000;
// Four delays allow for four retries, so the fifth failure is final. The limit above counts from
// the start of the session, not from the first failure.
constexpr std::uint64_t retry_delays_ms[] = {2000, 4000, 8000, 15'000};

// As when the player leaves the game before there is a first picture: that is no fault of the recorder's.
bool lacked_window(std::string_view reason) {
    // Matches the obstacles for a missing or minimized window, but not "target_not_game_window:",
    // which has another beginning.
    return reason.starts_with("target_window_") || one_of(reason, {"wgc_item_size_empty", video_end::window_closed});
}

class SessionVideo {
public:
    SessionVideo(Recorder& recorder, const Scope& scope, RecordingSession& session,
                 const live_client::LiveClientSnapshot& snapshot)
        : recorder_(recorder),
          scope_(scope),
          session_(session),
          video_(session.video),
          snapshot_(snapshot),
          game_time_(recording_snapshot_game_time(snapshot.document)) {}

    void run();

private:
    bool is_active() const { return is_video_status_active(video_.status); }
    void wait_for(std::string_view reason) const { set_video_waiting_for_window(video_, reason); }
    bool refresh();  // false: it ended before its first picture, and another start will be tried
    void leave_map(std::int64_t map) const;
    void stop_for_disk(const FreeSpace& space) const;
    bool make_room(const FreeSpace& space) const;
    void tell_of_full_disk() const;
    void start();
    bool retry_after(std::string_view reason, std::string_view message);

    Recorder& recorder_;
    const Scope& scope_;
    RecordingSession& session_;
    // Refers into session_, so const methods still change the recording through it.
    PlaybackVideoState& video_;
    const live_client::LiveClientSnapshot& snapshot_;
    const std::optional<double> game_time_;
};

void SessionVideo::run() {
    // The status is asked for twice because refresh() may replace it with one that has ended. If
    // refresh() has scheduled a retry, the rest is left to a later call.
    if (is_video_status_terminal(video_.status) || !refresh() || is_video_status_terminal(video_.status)) return;
    const auto map = snapshot_map_id(snapshot_.document);
    // A known wrong map ends even a running video, while a missing map id or game time merely
    // holds back a start.
    if (map && *map != summoners_rift) return leave_map(*map);
    if (!is_active() && !map) return wait_for("waiting_for_map_id");
    // start() dereferences game_time_ without a test and relies on this line.
    if (!is_active() && !game_time_) return wait_for("waiting_for_game_time");

    const FreeSpace space = recorder_.free_space.read(session_.folder);
    // The verdict depends on the status: stop comes up for an active video only, wait and cleanup
    // only for one that isn't running yet.
    switch (classify_video_disk_space(video_.status, space)) {
        case DiskVerdict::stop:
            return stop_for_disk(space);
        case DiskVerdict::wait:
            return wait_for(space.probe == FreeSpace::Probe::failed ? "disk_space_probe_degraded"
                                                                    : "waiting_for_disk_space_probe");
        case DiskVerdict::cleanup_needed:
            if (!make_room(space)) return;
            break;
        case DiskVerdict::proceed:
            break;
    }
    if (!is_active()) start();
}

bool SessionVideo::refresh() {
    auto now = recorder_.video.current(session_.id);
    if (!now) return true;
    // exchange() hands back the former state, so this looks at the status before the update, while
    // the next lines look at the one after it.
    const bool was_starting = std::exchange(video_, std::move(*now)).status == "starting";
    // retry_after() stands last since calling it counts an attempt. It is reached only by a video
    // that failed while starting and has no frame.
    return !(was_starting && video_.status == "failed" && video_.frame_count == 0 &&
             retry_after(video_.reason, "recording: playback video failed before first frame; scheduled retry"));
}

void SessionVideo::leave_map(std::int64_t map) const {
    const std::string reason = fmt::format("unsupported_map_{}", map);
    // Without a recorder to abort there is no new state to take over, so it is set by hand. Map 12
    // gives the reason "unsupported_map_12".
    if (auto aborted = recorder_.video.abort(session_.id, reason))
        video_ = std::move(*aborted);
    else
        set_video_unavailable(video_, reason, recorder_.now_ms());
}

// Before the disk is full, so that the video and the samples stay whole.
void SessionVideo::stop_for_disk(const FreeSpace& space) const {
    // A failed probe also ends the video, as the space is then unknown, but the player is told of
    // a full disk only if one was measured.
    const bool is_full = space.probe == FreeSpace::Probe::measured;
    const std::string reason = is_full ? "stopped_low_disk_space" : "stopped_disk_space_probe_failed";
    if (auto stopped = recorder_.video.stop(session_.id)) {
        video_ = std::move(*stopped);
        // A film that can't be played keeps the reason the recorder gave for it, which says more
        // than the stop does.
        if (playback_video_ready(video_)) video_.reason = reason;
    } else {
        // Nothing was running, so the reason becomes, for example,
        // "stopped_low_disk_space_before_first_frame".
        set_video_unavailable(video_, reason + "_before_first_frame", recorder_.now_ms());
    }
    log::warn(target, "recording: playback video stopped before disk exhaustion",
              {{"available_free_bytes", space.figure()},
               {"probe_state", space.text()},
               {"stop_free_bytes", video_stop_free_bytes},
               {"video_status", video_.status},
               {"video_reason", video_.reason}});
    if (is_full) tell_of_full_disk();
}

bool SessionVideo::make_room(const FreeSpace& space) const {
    const Json cleaned =
        auto_cleanup_enabled() ? run_storage_maintenance(automatic_maintenance_options(), session_.id, scope_) : Json();
    // Measured afresh, as the figure passed in dates from before the cleanup.
    const FreeSpace now = recorder_.free_space.measure(session_.folder);
    log::warn(target, "recording: playback video disk-space preflight",
              {{"initial_free_bytes", space.figure()},
               {"available_free_bytes", now.figure()},
               {"initial_probe", space.text()},
               {"refreshed_probe", now.text()},
               {"minimum_free_bytes", video_start_free_bytes},
               {"cleanup_removed_bytes", cleaned["removedBytes"].as_u64().value_or(0)}});
    if (free_space_allows_playback_video(now.figure())) return true;
    // A measured shortage makes the video unavailable. A failed probe proves nothing about the
    // space, so the video goes on waiting.
    if (now.probe == FreeSpace::Probe::measured) {
        set_video_unavailable(video_,
                              fmt::format("insufficient_disk_space:{}:required:{}", now.bytes, video_start_free_bytes),
                              recorder_.now_ms());
        tell_of_full_disk();
    } else {
        wait_for("disk_space_probe_degraded");
    }
    return false;
}

void SessionVideo::tell_of_full_disk() const {
    using settings::RecordingNotice;
    // The game id can be dereferenced because a session pass gets here only after a matched
    // identity, which takes an id on both sides. The notice depends on whether there is some film
    // already.
    tell_of_lost_video(recorder_, *session_.identity.game_id,
                       has_film(session_) ? RecordingNotice::low_disk_stopped : RecordingNotice::low_disk);
}

void SessionVideo::start() {
    const auto window = bridge::tracked_window(recorder_.context.bridge);
    // An empty text means no obstacle, and that also guarantees a window for the dereferences
    // below.
    if (const std::string obstacle = obstacle_to_capture(window); !obstacle.empty()) return wait_for(obstacle);
    // Returns without touching the state, so the reason for the retry stays visible until its time
    // has come.
    if (session_.next_video_attempt_at_ms && recorder_.now_ms() < *session_.next_video_attempt_at_ms) return;
    const auto is_own_match = [&] {
        // Held for the comparison alone and released before the recorder starts, which may take
        // long.
        const settings::IdentityChange none_meanwhile;
        return !recorder_.ending && recorder_.identity_of(session_) == IdentityMatch::matched;
    };
    if (!is_own_match()) return;
    // The account could change and change back during the start. Both comparisons would then pass,
    // and only the generation shows it.
    const std::uint64_t generation = settings::account_binding_generation();
    auto started = recorder_.video_recorder->start(scope_, {.session_id = session_.id,
                                                            .file = video_.path,
                                                            .quality = video_.quality,
                                                            .window_handle = window->handle,
                                                            .game_time = *game_time_,
                                                            .started_at_ms = snapshot_.request_finished_at_ms,
                                                            .audio = session_.audio});
    // That took a while: it may have recorded somebody else.
    if (!is_own_match() || generation != settings::account_binding_generation()) {
        // The session's video state isn't touched, so a later call can try again.
        if (started) (*started)->abort("identity_changed");
        return;
    }
    if (started) {
        session_.next_video_attempt_at_ms.reset();
        // Handle and process together let can_film_on() tell later whether the game has a new
        // window.
        session_.filmed = {window->handle, window->process_id};
        video_ = recorder_.video.install(session_.id, std::move(*started));
        take_back_lost_video(recorder_, *session_.identity.game_id);
        return;
    }
    const std::string reason = started.error().text();
    if (retry_after(reason, "recording: transient playback video start failure; scheduled retry")) return;
    // No further attempt is left or useful, so the video ends here with the error as its reason.
    video_.status = "failed";
    video_.reason = reason;
    video_.finished_at_ms = recorder_.now_ms();
}

bool SessionVideo::retry_after(std::string_view reason, std::string_view message) {
    // Counted before the decision, and for both kinds of failure: a start that was refused and one
    // lost before its first frame.
    const std::uint32_t attempt = ++session_.video_attempts;
    // Stays set once a failure had another cause than the window, whatever later attempts bring.
    session_.recorder_failed |= !lacked_window(reason);
    const std::uint64_t now = recorder_.now_ms();
    session_.next_video_attempt_at_ms.reset();
    if (!is_transient_video_start_failure(reason) || now > session_.started_at_ms + retry_limit_ms ||
        attempt > std::size(retry_delays_ms))
        return false;
    // The tests above keep attempt between 1 and 4, so the index is in range. A third failure at
    // 50 000 waits 8000 and is tried again from 58 000 on.
    const std::uint64_t delay = retry_delays_ms[attempt - 1];
    session_.next_video_attempt_at_ms = now + delay;
    log::warn(target, message,
              {{"attempt", attempt},
               {"max_attempts", std::size(retry_delays_ms) + 1},
               {"delay_ms", delay},
               {"reason", reason}});
    // This status isn't terminal, which is what lets run() get as far as start() again. The end
    // time is cleared because the video isn't over.
    video_.status = "waiting_for_window";
    video_.reason = fmt::format("retrying_video_start:{}", reason);
    video_.finished_at_ms.reset();
    return true;
}

// Nobody ended it. One that was lost early may have no file that plays.
bool is_lost(const PlaybackVideoState& video) {
    return video.reason == video_end::cut_off || video.reason == video_end::window_closed ||
           (video.status == "failed" && video.frame_count > 0);
}

bool is_short(const PlaybackVideoState& video) {
    constexpr std::uint64_t shortest_film_ms = 60'000;
    // A missing start or end counts as short. A film from 10 000 to 69 999 is short, one to 70 000
    // is not.
    return !video.started_at_ms || !video.finished_at_ms ||
           *video.finished_at_ms < *video.started_at_ms + shortest_film_ms;
}

// Whatever has ended several recorders so soon would end the next one too.
bool keeps_being_lost(const Recorder& recorder, const RecordingSession& session) {
    constexpr std::ptrdiff_t most_short_films = 4;
    // Only parts of the same game and the same window count. The session itself makes one, so
    // three short earlier parts reach the limit of four.
    const auto is_another = [&](const RecordingSession& part) {
        return part.identity.game_id == session.identity.game_id && part.filmed == session.filmed &&
               is_short(part.video);
    };
    return is_short(session.video) && 1 + std::ranges::count_if(recorder.earlier_parts, is_another) >= most_short_films;
}

}

DiskVerdict classify_video_disk_space(std::string_view status, const FreeSpace& space) {
    if (is_video_status_terminal(status)) return DiskVerdict::proceed;
    const auto bytes = space.figure();
    // An unknown amount of space stops a running video, but lets one that hasn't started wait. The
    // two cases also have thresholds of their own.
    if (is_video_status_active(status))
        return bytes && *bytes >= video_stop_free_bytes ? DiskVerdict::proceed : DiskVerdict::stop;
    if (!bytes) return DiskVerdict::wait;
    return free_space_allows_playback_video(bytes) ? DiskVerdict::proceed : DiskVerdict::cleanup_needed;
}

bool is_transient_video_start_failure(std::string_view reason) {
    // The codes are looked for inside the text and regardless of case, so a reason with more words
    // around the code is recognised too.
    const std::string text = ascii_lower(reason);
    const auto names = [&](std::initializer_list<std::string_view> codes) {
        return std::ranges::any_of(codes, [&](std::string_view code) { return text.contains(code); });
    };
    // The first list wins: a text with both "hardware_encoder_unavailable" and
    // "capture_first_frame_timeout" isn't retried. Nor is a reason that is in neither list.
    return !names({"hardware_encoder_unavailable", "hardware_encoder_busy_or_unavailable",
                   "graphics_capture_api_unsupported", "unsupported_platform"}) &&
           names({"target_window_minimized", "target_window_invalid", "wgc_item_size_empty",
                  "capture_first_frame_timeout", "recorder_worker_start_timeout", "recorder_worker_exited_during_start",
                  "recorder_worker_exited_unexpectedly", "target_window_monitor_unavailable"});
}

std::string obstacle_to_capture(const std::optional<WindowInfo>& window) {
    if (!window) return "target_window_unavailable";
    // Tested before the kind of window, so a minimized window is reported as such whatever it
    // belongs to.
    if (window->is_minimized) return "target_window_minimized";
    if (window->kind == "game" || ascii_equal(trim(window->process_name), "League of Legends.exe")) return "";
    return "target_not_game_window:" + window->kind;
}

bool can_film_on(const Recorder& recorder, const RecordingSession& session) {
    // Meanwhile a window that has closed is known to have.
    constexpr std::uint64_t tracked_within_ms = 10'000;
    const PlaybackVideoState& video = session.video;
    if (!is_video_status_terminal(video.status) || !is_lost(video)) return false;
    const auto window = bridge::tracked_window(recorder.context.bridge);
    if (!obstacle_to_capture(window).empty()) return false;
    // Another handle or process means that the game has a new window, so filming can go on without
    // a wait.
    if (session.filmed != FilmedWindow{window->handle, window->process_id}) return true;
    // For the same window more is asked: the film didn't end with it, 10 seconds have passed and
    // the losses aren't piling up. A film that finished at 50 000 can go on from 60 000.
    return !video.ended_with_window && video.finished_at_ms &&
           recorder.now_ms() >= *video.finished_at_ms + tracked_within_ms && !keeps_being_lost(recorder, session);
}

void control_session_video(Recorder& recorder, const Scope& scope, RecordingSession& session,
                           const live_client::LiveClientSnapshot& snapshot) {
    SessionVideo(recorder, scope, session, snapshot).run();
}

}
