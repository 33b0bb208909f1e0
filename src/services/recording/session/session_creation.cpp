/*
 * Starts a recording session: binds it to the match and account of the moment, picks and fills its
 * folder, and hands it to the recorder. The slow work on the disk happens between two short holds
 * on the identity. The first notes whom the session is for, and the second checks that this still
 * holds before the session is installed. Until then the recorder knows nothing of it, and an early
 * end removes the new folder. A missing folder for videos doesn't stop the session, which then
 * goes without a video.
 */
#include "base/core/atomic_file.hpp"
#include "base/core/full_disk.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/moments/live_moments.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/replay/replay_archive.hpp"
#include "services/recording/research/record_indexes.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/notices.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/setup/recording_setup.hpp"
#include "services/settings/account_identity.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr auto low_disk = settings::RecordingNotice::low_disk;

// The id must end in the suffix, or the length would be wrong.
std::string without_suffix(std::string_view id) { return std::string(id.substr(0, id.size() - session_suffix.size())); }

// At time 5000, game 42 gives "game_42", and "game_42_telemetry_5000" if only telemetry is
// collected, each followed by the suffix. Without a game id above 0 the name is "session_5000".
std::string session_id(const SessionIdentity& identity, CollectionMode mode, std::uint64_t now) {
    const std::string name =
        identity.game_id.value_or(0) > 0 ? fmt::format("game_{}", *identity.game_id) : fmt::format("session_{}", now);
    const std::string part = mode == CollectionMode::telemetry_only ? fmt::format("_telemetry_{}", now) : "";
    return fmt::format("{}{}{}", name, part, session_suffix);
}

// What was recorded of this match before stays as it is, even where nobody can read whose it was.
Result<> choose_folder(RecordingSession& session, const fs::path& root) {
    std::error_code error;
    session.folder = root / session.id;
    // A disk that can't tell may have one all the same.
    if (fs::status(session.folder, error).type() == fs::file_type::not_found) return {};
    // An unreadable manifest becomes an empty document, so both checks below pass and the session
    // gets a folder of its own beside the old one.
    const Json manifest = read_json(session.file(session_files::manifest)).value_or(Json());
    const auto account = manifest["accountKey"].as_text(), user = manifest["userScopeKey"].as_text();
    // Only a key that is there and differs stops the session. The user is compared only if the old
    // recording was made by one who was signed in.
    if (account && *account != session.identity.account) return fail("recording_account_binding_changed");
    if (user && user->starts_with(settings::signed_in_scope) && *user != session.identity.user_scope)
        return fail("recording_user_binding_changed");
    // "game_42" started again at 7000 becomes "game_42_resume_7000" plus the suffix.
    session.id = fmt::format("{}_resume_{}{}", without_suffix(session.id), session.started_at_ms, session_suffix);
    session.folder = root / session.id;
    return {};
}

// Telemetry alone needs no folders for scenes. After the first error no more are made, so that
// error is the one returned.
Result<> make_folders(const RecordingSession& session) {
    std::error_code error;
    fs::create_directories(session.folder, error);
    if (!session.telemetry_only())
        for (const std::string_view name : {session_files::scene_frames, session_files::scenes})
            if (!error) fs::create_directories(session.file(name), error);
    if (error) return file_failure(error);
    return {};
}

// A review can do without it, and a recording is worth having.
bool has_replay_archive(const RecordingSession& session) {
    const auto archived = archive_replay_context(session);
    if (!archived)
        log::warn(target, "recording: replay static archive unavailable; recording continues",
                  {{"error", archived.error().text()}});
    return archived.has_value();
}

// Good for one run: install() moves session_ into the recorder, and after that the session must be
// read from there.
class SessionCreation {
public:
    SessionCreation(Recorder& recorder, CollectionMode mode) : recorder_(recorder) { session_.mode = mode; }

    Result<> run();

private:
    Result<> create();
    bool bind_identity();
    Result<fs::path> prepare_root();
    bool still_holds() const;  // with the identity held
    Result<> write_first_documents();
    void install(std::unique_ptr<OpenRecording> open);

    Recorder& recorder_;
    RecordingSession session_;
    RecordingSessionSetup setup_;
    // Made together with this object, before any step touches the disk, and asked after a failure
    // whether a full disk was behind it.
    const FullDiskWatch disk_;
    std::optional<settings::RecordingNotice> lacks_folder_;  // of the player's own, for a video; why
};

// Success doesn't mean that a session exists: without a game or an account it only sets the
// waiting status.
Result<> SessionCreation::run() {
    if (!bind_identity()) {
        recorder_.set_status("waiting_for_identity");
        emit_recording_state(recorder_);
        return {};
    }
    Result<> created = create();
    // The game id can be dereferenced, as bind_identity() has returned true. Telemetry alone has
    // no video to lose, so nothing is told.
    if (!created && disk_.was_full() && !session_.telemetry_only())
        tell_of_lost_video(recorder_, *session_.identity.game_id, low_disk);
    return created;
}

Result<> SessionCreation::create() {
    session_.started_at_ms = session_.segment_started_at_ms = recorder_.now_ms();
    session_.id = session_id(session_.identity, session_.mode, session_.started_at_ms);
    const fs::path root = TRY(prepare_root());
    // Must come before the guard below: while it runs, the folder may be that of an earlier
    // recording, which the guard would delete.
    TRY(choose_folder(session_, root));

    // Whatever ends this early leaves no folder behind: on a full disk there would be one a second.
    AtExit remove_folder([&] {
        std::error_code ignored;
        fs::remove_all(session_.folder, ignored);
    });
    // Declared after the guard, so on an early return it is destroyed before the folder is
    // removed.
    auto open = std::make_unique<OpenRecording>(session_.folder);
    TRY(make_folders(session_));
    TRY(write_first_documents());

    {
        // One hold spans both the check and the installing, so the identity can't change between
        // them.
        const settings::IdentityChange none_meanwhile;
        // The match or account has changed meanwhile. That is no error: the guard is still armed
        // and removes the folder.
        if (!still_holds()) return {};
        remove_folder.disarm();
        install(std::move(open));
    }
    // Read from the recorder, since session_ has been moved away.
    if (lacks_folder_) tell_of_lost_video(recorder_, *recorder_.active->identity.game_id, *lacks_folder_);
    return {};
}

// Identity, binding generation and the count of ended games are noted under one hold, so they
// belong together. still_holds() later compares against them.
bool SessionCreation::bind_identity() {
    const settings::IdentityChange none_meanwhile;
    session_.identity = current_recording_identity(recorder_.context.bridge);
    session_.binding_generation = session_.last_binding_generation = settings::account_binding_generation();
    session_.live_game_generation = recorder_.live_game().ended_count;
    return session_.identity.game_id && session_.identity.account != settings::unbound_account;
}

// Without the player's folder, as when its disk isn't there, the match is kept without a video.
Result<fs::path> SessionCreation::prepare_root() {
    // Returns before the setup is resolved, so a telemetry session can't lack a folder and causes
    // no notice.
    if (session_.telemetry_only()) return usual_recording_root();
    const auto setup = resolve_recording_setup(recorder_.context.settings);
    if (!setup) {
        lacks_folder_ = disk_.was_full() ? low_disk : settings::RecordingNotice::folder_missing;
        log::warn(target, "recording: no folder for a video", {{"error", setup.error().text()}});
        return usual_recording_root();
    }
    setup_ = *setup;
    session_.audio = setup_.audio;
    return setup_.raw_root ? Result<fs::path>(*setup_.raw_root) : usual_recording_root();
}

// The count of ended games catches what the state alone can't: 3 when bound and 4 now means that
// the match is over, even if the next one is already live.
bool SessionCreation::still_holds() const {
    using State = bridge::LiveGameSessionView::State;
    const bridge::LiveGameSessionView view = recorder_.live_game();
    return settings::account_binding_generation() == session_.binding_generation &&
           recorder_.identity_of(session_) == IdentityMatch::matched && recorder_.signed_in() &&
           view.state != State::ended && view.state != State::pending &&
           view.ended_count == session_.live_game_generation;
}

Result<> SessionCreation::write_first_documents() {
    session_.queue_id = snapshot_queue_id_for_game(bridge::current_gameflow_session(recorder_.context.bridge),
                                                   session_.identity.game_id);
    session_.video = planned_playback_video(session_.folder, setup_.quality);
    if (!session_.telemetry_only()) recorder_.free_space.refresh(session_.folder);
    // The planned video is overruled here, with the missing folder as the reason if there is one.
    // Live moments are set up only where a video is planned.
    if (session_.telemetry_only() || lacks_folder_)
        set_video_unavailable(session_.video, lacks_folder_ ? "recording_directory_unavailable" : "telemetry_only",
                              session_.started_at_ms);
    else
        session_.live_moments = std::make_shared<Guarded<LiveMoments>>();
    session_.replay_archive_ready = has_replay_archive(session_);

    const GamePhase phase = recorder_.phase();
    // Both documents get the same moment, so their phase and time agree. If the index can't be
    // written, no manifest is written either.
    const DocumentMoment moment{.phase = phase, .now_ms = recorder_.now_ms()};
    TRY(write_scene_index(session_, moment));
    return write_session_manifest(session_, moment);
}

// The id and the game are read before session_ is moved. The status is set last, when the session
// is in place and published.
void SessionCreation::install(std::unique_ptr<OpenRecording> open) {
    recorder_.open = std::move(open);
    recorder_.newest_session = session_.id;
    if (recorder_.sidecar) recorder_.sidecar->set_minimap_track_game(session_.identity.game_id);
    recorder_.active = std::move(session_);
    recorder_.publish();
    const auto state = recorder_.state.lock();
    state->status = recorder_.active->telemetry_only() ? "telemetry_only" : "recording";
    state->last_error.reset();
    state->updated_at_ms = recorder_.now_ms();
}

}

// What was remembered of earlier recordings is dropped first, even if no session comes of this
// call. After an error the new state isn't emitted from here.
Result<> create_session(Recorder& recorder, CollectionMode mode) {
    forget_read_samples();
    forget_record_indexes();
    TRY(SessionCreation(recorder, mode).run());
    emit_recording_state(recorder);
    return {};
}

}
