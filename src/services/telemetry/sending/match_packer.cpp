/*
 * Turns recorded matches into packages in the player's queue. pack_new_matches() runs one round:
 * it prunes the queue, has look_at_recordings() refresh what is known of each folder, and then
 * packs the candidates from newest_first() one by one until the queue has enough pending packages.
 * Building happens without a lock; storing happens under the shared preparing mutex, after
 * permission has been asked for again. Matches that are too large are remembered in the player's
 * stored preference, other failures just in memory.
 */
#include "services/telemetry/sending/match_packer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/telemetry/consent/preference_store.hpp"
#include "services/telemetry/package/bundle.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr log::Target target{"tarnivel_app_lib::telemetry"};

std::unexpected<Error> may_not() { return fail(std::string(unavailable)); }
std::unexpected<Error> failed_to_store() { return fail(std::string(storage_failed)); }

// Looks through the whole chain of an error, so a code is still found after outer layers have
// added their own text.
bool says(const Error& error, Words codes) {
    return std::ranges::any_of(error.chain(), [&](const std::string& text) { return one_of(text, codes); });
}

// Without the optional parts it may still be packed.
bool is_fault_of_sections(const Error& error) {
    return says(error, {"candidate_invalid", "minimap_track_invalid", "official_truth_invalid", "review_starts_invalid",
                        "too_large"});
}

// Only matches that began after the player's last choice, or since telemetry was there, and that the queue would keep
std::uint64_t earliest_start(const StoredPreference& known, std::string_view channel, std::uint64_t now_ms) {
    // With now at 1000, a queue age of 300 and a choice at 500, the result is max(500, 700) = 700;
    // a choice at 900 gives 900.
    const std::uint64_t since = known.record.consent.changed_at_ms.value_or(known.install_seen_at_ms);
    // Capped at now_ms so that the subtraction below can't wrap around: with now at 200 and an age
    // of 300, the window is 200 and starts at 0.
    const std::uint64_t window = std::min(queue_max_age_ms(channel), now_ms);
    return std::max(since, now_ms - window);
}

bool is_known_to_be_too_large(const AccountPreference& record, std::uint64_t game_id, std::uint64_t max_bytes,
                              std::uint64_t now_ms) {
    // A game noted under a limit of 8 MiB is passed over while the service allows 8 MiB or less.
    // Once it allows 16 MiB, 8 >= 16 fails and the game is tried again. An entry without a limit
    // counts as 8 MiB.
    constexpr std::uint64_t usual_bytes = 8 << 20;
    return std::ranges::any_of(record.too_large, [&](const OversizedGame& game) {
        return game.game_id == game_id && game.is_recent(now_ms) && game.max_bytes.value_or(usual_bytes) >= max_bytes;
    });
}

}

MatchPacker::Papers MatchPacker::Papers::of(const std::filesystem::path& folder) {
    Papers papers;
    std::size_t place = 0;
    for (const std::string_view name : {recording::session_files::manifest, recording::session_files::official_evidence,
                                        recording::session_files::samples}) {
        // For a missing file both calls return a fixed error value instead of throwing. When the
        // file appears later, the papers differ and the folder is judged anew.
        std::error_code none;
        papers.sizes[place] = std::filesystem::file_size(folder / name, none);
        papers.written[place++] = std::filesystem::last_write_time(folder / name, none);
    }
    return papers;
}

void MatchPacker::look_at_recordings(std::uint64_t earliest_start_ms) {
    Known seen;
    for (const auto& root : recording::recording_root_directories())
        for (const auto& folder : recording::list_recorder_session_dirs(root)) {
            const Papers papers = Papers::of(folder);
            if (const auto known = recordings_.find(folder);
                known != recordings_.end() && known->second.papers == papers) {
                // Moves the earlier verdict over without reading the recording again, even if that
                // verdict came from a failed packing. Folders that have disappeared are never
                // moved, so they drop out when seen replaces recordings_.
                seen.insert(recordings_.extract(known));
                continue;
            }
            Recording& judged = seen[folder];
            judged.papers = papers;
            const auto found = recording::collect_recorded_game_sources(folder, player_.account, player_.session.user,
                                                                        earliest_start_ms);
            // The entry stays in the map as not to be packed, which spares reading this folder
            // again until its papers change.
            if (!found) continue;
            judged.started_at_ms = found->started_at_ms;
            judged.game_id = found->telemetry_identity["gameId"].as_u64().value_or(0);
            judged.is_to_be_packed = true;
        }
    recordings_ = std::move(seen);
}

Result<MatchPacker::Outcome> MatchPacker::pack_new_matches(const Scope& scope, const TelemetryScope& player,
                                                           const Capabilities& service) {
    const std::uint64_t now_ms = work_.now_ms();
    // The service may have confirmed a deletion before anybody looks here again; what was read before it doesn't hold.
    const std::uint64_t refusals = work_.refusals;
    // Asked again before the slow steps and before storing. It turns false when the scope is
    // stopping, when refusals has grown since this round began, or when the permission is gone.
    const MayGoOn may_go_on = [&] {
        return !scope.stopping() && work_.refusals == refusals && telemetry_still_permitted(work_.context, player);
    };
    if (!may_go_on()) return may_not();
    const StoredPreference known = TRY(update_account_preference(work_.settings(), player.session.user, now_ms));
    const TelemetryQueue queue = TRY(work_.queue(player.session.user));
    if (!queue.prune(now_ms)) return failed_to_store();

    // The verdicts were reached for one account and user, so they can't be used for another
    // player.
    if (player_ != player) recordings_.clear();
    player_ = player;
    const std::uint64_t earliest = earliest_start(known, work_.channel, now_ms);
    look_at_recordings(earliest);

    Outcome outcome;
    auto queued = queue.list();
    for (Known::value_type* recording : newest_first(earliest)) {
        if (!queued) break;
        const std::uint64_t game_id = recording->second.game_id;
        // Counted again before each match, as the queue is listed anew after each packing. The
        // newest matches get the free places, and older ones wait for a later round.
        if (std::ranges::count_if(*queued, &QueuedPackage::is_pending) >= std::ptrdiff_t(most_pending)) break;
        if (std::ranges::find(*queued, game_id, &QueuedPackage::game_id) != queued->end() ||
            is_known_to_be_too_large(known.record, game_id, service.max_compressed_bytes, now_ms))
            continue;
        TRY(pack({service, queue, may_go_on}, *recording, outcome));
        queued = queue.list();
    }
    return queued ? Result<Outcome>(outcome) : failed_to_store();
}

// The pointers lead into recordings_, so no entry may be removed while they are in use; pack()
// changes only fields. The start is compared again because an entry kept from an earlier round may
// have become too old.
std::vector<MatchPacker::Known::value_type*> MatchPacker::newest_first(std::uint64_t earliest_start_ms) {
    std::vector<Known::value_type*> found;
    for (auto& recording : recordings_)
        if (recording.second.is_to_be_packed && recording.second.started_at_ms >= earliest_start_ms)
            found.push_back(&recording);
    std::ranges::stable_sort(found, std::greater{}, [](const auto* one) { return one->second.started_at_ms; });
    return found;
}

Result<> MatchPacker::pack(const Round& round, Known::value_type& recording, Outcome& outcome) {
    auto& [folder, known] = recording;
    if (!round.may_go_on()) return may_not();
    // Just the verdict was remembered, so the sources are collected again here. The limit is 0
    // because newest_first() has already applied the real one.
    const auto match = recording::collect_recorded_game_sources(folder, player_.account, player_.session.user, 0);
    const auto package = match ? TRY(build(round, *match)) : std::unexpected(Error("recording_unavailable"));
    if (!package && says(package.error(), {cancelled_package})) return may_not();

    const std::lock_guard preparing(work_.preparing);
    // A refusal may have come during the long build. Asking with the lock held, and keeping it
    // until the package is stored, leaves no gap between the answer and the write.
    if (!round.may_go_on()) return may_not();
    if (package) {
        if (!round.queue.enqueue(known.game_id, *package, work_.now_ms())) return failed_to_store();
        ++outcome.queued;
    } else if (says(package.error(), {"too_large"})) {
        // The limit is stored with the game so that later rounds can pass it over. The recording
        // itself remains to be packed, in case the service allows more one day.
        TRY(update_account_preference(
            work_.settings(), player_.session.user, work_.now_ms(), [&](AccountPreference& record) {
                return record.add_oversized_game(known.game_id, round.service.max_compressed_bytes, work_.channel,
                                                 work_.now_ms());
            }));
        ++outcome.too_large;
    } else {
        // Holds until the papers change or the map is cleared for another player. The function
        // still succeeds, so the round goes on with the next match.
        known.is_to_be_packed = false;
        ++outcome.failed;
        log::warn(target, "a recorded match can't be packed",
                  {{"game_id", known.game_id}, {"error", package.error().text()}});
    }
    return {};
}

// The outer failure ends the whole round, the inner one only this match.
Result<Result<std::string>> MatchPacker::build(const Round& round, const recording::RecordedGameSources& match) const {
    auto snapshots = calibration_pictures_of_game(work_.settings(), player_.session,
                                                  match.telemetry_identity["gameId"].as_u64().value_or(0));
    // On the beta channel a match is packed without pictures if they can't be had. Elsewhere this
    // is the outer failure, which ends the round.
    if (!snapshots && work_.channel != "beta") return std::unexpected(snapshots.error());
    MatchToPack packed{
        .recorded = match,
        .channel = work_.channel,
        .max_compressed_bytes = round.service.max_compressed_bytes,
        .sections = round.service.sections,
        .snapshots = snapshots ? std::span<const MinimapSnapshot>(*snapshots) : std::span<const MinimapSnapshot>(),
        .may_go_on = round.may_go_on};
    auto package = build_game_telemetry_bundle(packed);
    // A second build is worth it only if there were sections to leave out and the fault may lie in
    // them; too_large counts, since the package shrinks without them. Other errors, a cancellation
    // included, are returned at once.
    if (package || packed.sections == OptionalSections() || !is_fault_of_sections(package.error())) return package;
    packed.sections = {};
    return build_game_telemetry_bundle(packed);
}

}
