/*
 * Runs the search of videos in the background while the player is away. At intervals it checks
 * whether work is allowed, has a job prepared for the signed-in user, and starts the worker on it
 * as a separate process. It then watches that process closely, so that it can be stopped soon
 * after the conditions change. Folders on which the worker fails are remembered and left out of
 * later searches.
 */
#include "services/recording/minimap/backfill_worker.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/idle_time.hpp"
#include "platform/system/process_load.hpp"
#include "platform/system/volumes.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"
#include "services/recording/minimap/backfill_job.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/settings/account_identity.hpp"
#include "services/sidecar/launch.hpp"

namespace tarnivel::recording {

namespace {
constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr Duration between_looks = 15s, longest_pause = 6h;
}

bool minimap_backfill_allowed(const Recorder& recorder) {
    constexpr std::uint64_t away_after_ms = 120'000;
    // An idle time that cannot be determined counts as zero, so the work does not start on a
    // guess.
    return recorder.signed_in() &&
           one_of(recorder.phase(), {GamePhase::end_of_game, GamePhase::lobby, GamePhase::none}) &&
           system_idle_ms().value_or(0) >= away_after_ms;
}

MinimapBackfill::Surroundings MinimapBackfill::surroundings_of(const Recorder& recorder) {
    // Holds the recorder by reference, so the recorder must outlive the surroundings.
    return {.is_allowed = [&recorder] { return !recorder.ending && minimap_backfill_allowed(recorder); },
            .user_scope = settings::current_user_scope_key,
            .search =
                [](std::string user_scope) {
                    return BackfillSearch{std::move(user_scope), sidecar::shipped_sidecar(),
                                          recording_root_directories(), is_on_system_volume};
                }};
}

void MinimapBackfill::run(const Scope& scope) {
    while (scope.sleep(between_looks)) work_once(scope);
}

void MinimapBackfill::work_once(const Scope& scope) {
    if (scope.clock().now() < resting_until_ || !around_.is_allowed()) return;
    std::string user_scope = around_.user_scope();
    if (!user_scope.starts_with(settings::signed_in_scope)) return;
    // The skip set was built up for one user, so a change of user starts again with an empty one.
    if (user_scope != user_scope_) skipped_.clear();
    user_scope_ = std::move(user_scope);

    const BackfillSearch search = around_.search(user_scope_);
    std::error_code none;
    if (!std::filesystem::exists(search.worker, none)) return;
    const auto job = prepare_minimap_backfill_job(scope, search, skipped_);
    // Preparing the job takes time, so the conditions are asked again before a process is started.
    if (job && may_go_on()) supervise(scope, search.worker, job->game_id, job->file);
}

void MinimapBackfill::supervise(const Scope& scope, const std::filesystem::path& worker, std::int64_t game_id,
                                const std::filesystem::path& job) {
    auto running =
        ChildProcess::start_unconnected({.path = worker, .arguments = {"--offline-minimap-job", job.string()}});
    // Only a failed start lengthens the pause: from zero it goes to 30 s, then 60 s, 120 s and so
    // on, until the eleventh failure in a row reaches the limit of 6 h. A successful start sets it
    // back to zero.
    pause_ = running ? Duration() : std::clamp(2 * pause_, 2 * between_looks, longest_pause);
    resting_until_ = scope.clock().now() + pause_;
    if (!running) return;
    static_cast<void>(lower_priority(running->process()));
    // Begins as a timeout so that the loop is entered. Each wait lasts 250 ms at most, which
    // bounds how long a change of conditions goes unnoticed.
    Result<int> ended = fail(std::string(timed_out));
    while (!ended && ended.error().cause() == timed_out && may_go_on()) ended = running->wait(scope.within(250ms));
    // A worker that was interrupted, or could not be waited for, leaves its folder unskipped, so
    // the recording can be tried again later.
    if (!ended || *ended == 0) return;  // one that still runs is ended here
    log::warn(target, "recording minimap backfill worker failed", {{"game", game_id}});
    // The job lies directly in the recording's folder, so its parent is the path that the search
    // compares with.
    skipped_.insert(job.parent_path());
}

}
