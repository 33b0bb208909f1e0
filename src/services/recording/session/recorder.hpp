#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include "base/core/async.hpp"
#include "base/game/game_phase.hpp"
#include "services/bridge/live_game_session.hpp"
#include "services/bridge/service_context.hpp"
#include "services/live_client/recording_live_client.hpp"
#include "services/recording/documents/live_client_sample.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/lookup/open_recordings.hpp"
#include "services/recording/replay/official_archive.hpp"
#include "services/recording/session/runtime_state.hpp"
#include "services/recording/session/side_files.hpp"
#include "services/recording/video/free_space_probe.hpp"
#include "services/recording/video/game_video_recorder.hpp"
#include "services/recording/video/video_control.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/recording_defaults.hpp"

namespace tarnivel::sidecar {
class SidecarManager;
}

namespace tarnivel::recording {

// Adds what the coach knew at the moment of a sample.
using SampleAnnotator = std::function<void(SampleEvidence& evidence, const live_client::LiveClientSnapshot& snapshot)>;

// Makes of a reminder's rule what another player can take over; nothing where the rule can't be passed on.
using RulePacker = std::function<std::optional<Json>(const Json& rule)>;

// What the player has been told of a match's video
struct LostVideo {
    std::int64_t match = 0;
    settings::RecordingNotice why{};
};

// What the parts of the recorder share. Whoever needs the identity to stay as it is holds a settings::IdentityChange,
// never across a file or a request; it comes before the lock of the state.
struct Recorder : settings::IdentityChangeGuard {
    Recorder(const bridge::ServiceContext& services, live_client::LiveClientPoll& live_client,
             sidecar::SidecarManager* watcher);

    const bridge::ServiceContext context;
    live_client::LiveClientPoll& game;
    sidecar::SidecarManager* const sidecar;  // may be none
    std::timed_mutex tick;                   // held for a whole tick, and by whoever ends a recording beside it
    std::optional<RecordingSession> active;  // the recording that runs; belongs to who holds the tick
    std::unique_ptr<OpenRecording> open;     // and its folder
    Guarded<RecordingRuntimeState> state;    // what all others see of it
    VideoControl video;
    GameVideoRecorder game_videos;
    VideoRecorder* video_recorder = &game_videos;  // who makes the videos
    FreeSpaceProbe free_space{tasks};
    RunningDocuments documents{tasks};  // of the active recording
    SideFileWriter side_files;
    OfficialArchive official;
    Guarded<SampleAnnotator> annotator;
    Guarded<RulePacker> rule_packer;
    std::atomic<bool> ending = false;
    std::string newest_session;                        // the last that this run of the program began
    std::vector<RecordingSession> earlier_parts;       // of the match that is being filmed
    std::optional<LostVideo> lost_video;               // of the last match that lacks some
    bool idle_maintenance_started = false;             // once in a run of the program
    std::atomic<std::uint64_t> next_repair_at_ms = 0;  // when interrupted recordings are looked for again
    Task repair;                                       // of those
    Guarded<Json> told;                                // the state that pages know

    Clock& clock() const;
    std::uint64_t now_ms() const { return clock().unix_ms_u64(); }
    bool smooth_mode_applies() const;  // to the match that is being played
    bool signed_in() const;
    GamePhase phase() const;
    bridge::LiveGameSessionView live_game() const;
    std::optional<RecordingSession> session() const;  // as all others see it
    bool has_session() const { return state.lock()->session != nullptr; }
    void publish();                                     // shows them what has become of the active recording
    std::optional<CollectionMode> active_mode() const;  // none when nothing is being recorded
    bool match_is_over() const;                         // also when another one has begun since the recording did
    IdentityMatch identity_of(const RecordingSession& session) const;
    void set_status(std::string_view status);

    std::shared_ptr<void> hold() override;
    void identity_changes() override;

    TaskPool tasks;  // last: they use all of it

private:
    std::mutex identity_;
};

Json recording_state_payload(const Recorder& recorder);  // as of now

// For who holds the tick. The first tells all windows, when something has changed.
void emit_recording_state(Recorder& recorder);
void note_tick_failure(Recorder& recorder, const Error& error);

// The steps of a tick; each is in a file of its own.
Result<> prepare_and_run_session(Recorder& recorder, const Scope& scope, std::uint64_t elapsed_ms);
Result<> create_session(Recorder& recorder, CollectionMode mode);  // or none, when this isn't the moment

struct PassOutcome {
    bool wrote_sample = false;
    Result<> result;
};
// These only change the recording that is given.
void control_session_video(Recorder& recorder, const Scope& scope, RecordingSession& session,
                           const live_client::LiveClientSnapshot& snapshot);
// The video was lost in the middle of the match, and the game can be seen again: another recording goes on with it.
bool can_film_on(const Recorder& recorder, const RecordingSession& session);
void capture_scene_frame(Recorder& recorder, RecordingSession& session, const Json& snapshot, std::uint64_t now_ms);
PassOutcome run_session_pass(Recorder& recorder, const Scope& scope, live_client::SharedSnapshot snapshot);

inline constexpr std::string_view film_goes_on = "video_goes_on_in_another_part",
                                  capture_not_started = "capture_not_started";  // until the match was over
Result<> finalize_session(Recorder& recorder, std::string_view stop_reason);
std::optional<std::string_view> session_stop_reason(const Recorder& recorder);  // when the settings end it

// On a task of its own; the log then gets the text, which must last. The newest recording is spared: its review is only
// beginning.
void start_storage_maintenance(Recorder& recorder, std::string_view finished);

void checkpoint_sample_integrity(Recorder& recorder);  // counts a sample that couldn't be taken
void keep_life_sample(const Recorder& recorder, RecordingSession& session, const LifeObservation& life);
void record_life_observation(Recorder& recorder, const live_client::LiveClientSnapshot& snapshot,
                             const LifeObservation& life);

// Ends from their own files what a killed program or a full disk left without an end, on a task of its own: a video
// that is read as a whole may take longer than the next match waits.
void finish_interrupted_sessions(Recorder& recorder);

inline constexpr std::string_view fetch_failed = "liveclient snapshot fetch failed";

}
