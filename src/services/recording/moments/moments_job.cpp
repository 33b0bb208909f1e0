/*
 * Turns the evidence gathered during a match into stored moments, each a record with a tracks
 * pack. start_moments_job() checks the owner and his consent, moves the evidence into a job and
 * hands it to a background task; there MomentsWork finds candidates, ranks them, plans clips and
 * stores those that fit. The steps build on one another, and permission is asked for again along
 * the way because a new match may begin meanwhile. moments_lock() is taken for clean-up and for
 * each clip, not for the waits, so pages can still get their answers.
 */
#include "services/recording/moments/moments_job.hpp"
#include <algorithm>
#include <fstream>
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/bridge/bridge.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/moments/highlight_outcome.hpp"
#include "services/recording/moments/moment_store.hpp"
#include "services/recording/replay/official_archive.hpp"
#include "services/recording/replay/recorded_game.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/video/video_clock.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr std::uint64_t least_free_space = 1'073'741'824;
// Signed, like the count from count_if() that it is compared with.
constexpr std::ptrdiff_t most_of_a_match = 2;

// find_folder() fills `folder_`, and find_video() needs it and fills `manifest_` and `segments_`.
// Ranking, planning and keep() use these, so the order in run() can't be changed freely.
class MomentsWork {
public:
    MomentsWork(const Recorder& recorder, const MomentsJob& job, const Scope& scope)
        : recorder_(recorder), job_(job), scope_(scope) {}

    void run() {
        if (!recorder_.side_files.wait_until_written(scope_.within(2s)) || !is_allowed() || !find_folder()) return;
        // Makes room first, since dead moments would count towards the limits in keep(). It takes
        // moments_lock() itself and so has to stay outside of it.
        remove_dead_moments(roots_, job_.owner);

        std::ifstream events(job_.folder / session_files::decision_events, std::ios::binary);
        auto candidates = gather_moment_candidates(events, job_.game_id, job_.session, job_.live);
        anchor_candidates_to_live_evidence(candidates, job_.live, job_.clock);
        // The cheapest test comes first: without candidates no video is checked, and without a
        // video nobody waits for the official record.
        if (candidates.empty() || !find_video() || !wait_for_official_record()) return;
        rank_highlight_candidates(
            candidates, load_official_truth_for_highlights(job_.folder, manifest_, job_.game_id, job_.started_at_ms),
            job_.live);
        // Asked a second time because ranking changes the list and may leave nothing in it.
        if (candidates.empty()) return;
        for (const PlannedClip& clip : plan_moment_clips(candidates, segments_))
            if (!keep(clip)) break;
        // Sent after the loop whether or not a clip was stored, and it carries no details.
        bridge::emit_to_window(recorder_.context.application, "main", "reminder-clips-ready", {});
    }

private:
    // Compares the whole consent, time included. If the owner turns moments off and on again
    // during the job, the time differs and the job ends.
    bool is_allowed() const {
        return !scope_.stopping() && moment_export_allowed(recorder_, job_.owner) &&
               moments_consent_since(recorder_.context.settings, job_.owner) == job_.consent;
    }

    bool find_folder() {
        const fs::path root = job_.folder.parent_path();
        const auto is_root = [&](const fs::path& known) {
            return recording_path_key(known) == recording_path_key(root);
        };
        // The recording must lie directly below one of the known folders of recordings, because
        // the moments folder is made beside it and listing looks in those roots alone.
        if (std::ranges::none_of(roots_, is_root) || !directory_within_root(root, job_.folder) ||
            !file_within_directory(job_.folder, job_.folder / session_files::decision_events))
            return false;
        const auto folder = moments_directory(root, job_.owner, MissingFolder::create);
        if (folder) folder_ = *folder;
        return folder.has_value();
    }

    bool find_video() {
        const auto video = locate_moment_playback(
            {folder_, {.session = job_.session, .game = job_.game_id, .date = job_.started_at_ms}}, job_.owner);
        const auto summary = video ? recorder::validate_playback_mp4(*video) : fail("no video");
        const auto manifest = read_json(job_.folder / session_files::manifest);
        if (!summary || !manifest) return false;
        manifest_ = *manifest;
        // The length comes from the checked video file itself, not from the manifest.
        segments_ = build_video_clock_segments(manifest_["researchVisualClock"], summary->duration_seconds);
        return true;
    }

    // It is fetched after the match, which may take a while.
    bool wait_for_official_record() const {
        // At most 180 rounds of 250 ms, so 45 seconds. After that the job goes on without the
        // record: true means that it may continue, not that the record has come.
        for (int round = 0; round < 180 && official_archive_fetch_in_flight(job_.folder); ++round)
            if (!is_allowed() || !scope_.sleep(250ms)) return false;
        return is_allowed();
    }

    // False when there is no room for this one or any other, or the time for it is over.
    bool keep(const PlannedClip& clip) const {
        if (!is_allowed()) return false;
        // Held from the count until the moment is saved. Otherwise a change in between could make
        // the limits below wrong.
        const std::lock_guard alone(moments_lock());
        const auto stored = list_stored_moments(roots_, job_.owner);
        const auto of_this_match = [&](const StoredMoment& other) { return other.moment.game == job_.game_id; };
        // The first limit counts the owner's moments in all roots, the second those of this game.
        // With one of this game stored there is room for one more; with two the loop ends.
        if (stored.size() >= most_stored_moments || std::ranges::count_if(stored, of_this_match) >= most_of_a_match)
            return false;
        // Skips a clip that shares time with a stored one, and lets the next be tried. If a moment
        // of this game came from another session, this holds for every clip, as times in two
        // recordings can't be compared.
        if (std::ranges::any_of(stored, [&](const StoredMoment& other) {
                return of_this_match(other) && (other.moment.session != job_.session ||
                                                clip.window.overlaps(other.moment.start, other.moment.end));
            }))
            return true;
        // Relies on the candidate's key being in `job_.live`, with which the candidates were
        // gathered.
        const LiveMoment& live = *job_.live.find(clip.candidate.key);
        Json pack = live_tracks_for_moment(live, clip.window, job_.clock, segments_);
        if (pack.is_null()) return true;
        pack.set("gameAudio", job_.game_audio);
        return store(moment_of(clip, live), pack);
    }

    Moment moment_of(const PlannedClip& clip, const LiveMoment& live) const {
        const RulePacker pack_rule = recorder_.rule_packer.copy();
        // A UUID has 36 characters; without its four hyphens it has the 32 hex digits that
        // read_moment() asks for. `share` stays null when there is no packer or no rule, or
        // packing fails, and the moment then can't be shared. `pending` makes it wait for a page
        // to make the clip.
        return {.id = replace_all(random_uuid(), "-", ""),
                .session = job_.session,
                .game = job_.game_id,
                .date = job_.started_at_ms,
                .at = clip.candidate.at,
                .start = clip.window.start,
                .end = clip.window.end,
                .played = clip.candidate.played,
                .review = clip.candidate.from_review,
                .kind = clip.candidate.kind,
                .share = pack_rule && !live.rule.is_null() ? pack_rule(live.rule).value_or(Json()) : Json(),
                .outcome = clip.candidate.outcome,
                .pending = true};
    }

    bool store(const Moment& moment, const Json& pack) const {
        // Free space that can't be found out counts as 0, so nothing is written then. The pack
        // comes before the record: a moment that can be listed already has what its clip is made
        // from.
        if (!is_allowed() || is_link(folder_) || available_disk_space(folder_).value_or(0) < least_free_space ||
            !write_moment_tracks_pack(folder_, moment, pack))
            return false;
        // Asked again because writing the pack takes time, in which a match may have begun.
        const Result<> saved = is_allowed() && !is_link(folder_) ? save_moment({folder_, moment}) : fail("cancelled");
        if (saved) return true;
        log::warn(target, "recording: moment not kept", {{"error", saved.error().text()}});
        // Clean-up goes by records, so a pack without one would be left lying there.
        remove_moment_tracks_pack(folder_, moment);
        return false;
    }

    const Recorder& recorder_;
    const MomentsJob& job_;
    const Scope& scope_;
    const std::vector<fs::path> roots_ = recording_root_directories();
    fs::path folder_;  // of the owner's moments
    Json manifest_, segments_;
};

}

Json load_official_truth_for_highlights(const fs::path& folder, const Json& manifest, std::int64_t game_id,
                                        std::uint64_t started_at_ms) {
    const auto account = manifest["accountKey"].as_text(), user = manifest["userScopeKey"].as_text();
    auto sources =
        account && user ? collect_recorded_game_sources(folder, *account, *user, started_at_ms) : std::nullopt;
    // The start must match to the millisecond, or the sources belong to another recording. A
    // record for another game, or without a timeline, is refused below in the same way, with null.
    if (!sources || sources->started_at_ms != started_at_ms || !sources->match_source) return {};
    const Json& truth = *sources->match_source;
    if (truth["gameId"].as_i64() != game_id || truth["timelineAvailable"].as_bool() != true) return {};
    return truth;
}

void run_moments_job(const Recorder& recorder, const MomentsJob& job, const Scope& scope) {
    // A lock of its own, so a second job waits for the first without keeping pages from
    // moments_lock(). It is taken before that one.
    static std::mutex one_at_a_time;
    const std::lock_guard alone(one_at_a_time);
    MomentsWork(recorder, job, scope).run();
}

void start_moments_job(Recorder& recorder, const RecordingSession& session) {
    const settings::Settings& settings = recorder.context.settings;
    const auto owner = moments_owner_key(settings);
    const MomentsConsent consent = owner ? moments_consent_since(settings, *owner) : MomentsConsent();
    // Without an owner the consent is empty and covers nothing, so `*owner` below is there. The
    // last test compares the recorded player with the one logged in now, who may be somebody else.
    if (!session.live_moments || session.identity.game_id.value_or(0) <= 0 ||
        !consent.covers_session(session.started_at_ms) ||
        moments_owner_digest(session.identity.account, session.identity.user_scope) != owner)
        return;
    // Holds its own copies because the task may run after the session is gone. The live evidence
    // is moved out and an empty one left behind, so a second start for this session would find
    // nothing.
    auto job = std::make_shared<MomentsJob>(MomentsJob{.folder = session.folder,
                                                       .session = session.id,
                                                       .game_id = *session.identity.game_id,
                                                       .started_at_ms = session.started_at_ms,
                                                       .owner = *owner,
                                                       .consent = consent,
                                                       .clock = session.video.clock,
                                                       .game_audio = session.video.audio,
                                                       .live = std::exchange(*session.live_moments->lock(), {})});
    recorder.tasks.start("moments of reminders",
                         [&recorder, job](const Scope& scope) { run_moments_job(recorder, *job, scope); });
}

}
