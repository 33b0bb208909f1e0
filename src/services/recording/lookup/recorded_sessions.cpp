/*
 * Finds the recordings of one match on disk and lets through only those that belong to the player
 * who asks. Candidates come from the folders under each root and from that root's index. Admission
 * then checks each one's place, state and owner, fills it up from its manifest and drops
 * duplicates, and what remains is sorted by time. The lookups for official evidence and for event
 * counts are built on that list.
 */
#include "services/recording/lookup/recorded_sessions.hpp"
#include <algorithm>
#include <set>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/open_recordings.hpp"
#include "services/recording/lookup/recorded_player.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/replay/official_archive.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

namespace {

Json path_if_usable(const fs::path& file) { return is_usable_file(file) ? Json(file.string()) : Json(); }

// What a recording's folder says of it where the index doesn't; null when it holds none of this match.
Json session_in_folder(const fs::path& root, const fs::path& folder, std::int64_t game_id) {
    const fs::path scene_index = folder / session_files::scene_index;
    // The underscore after the number keeps match 12 from taking the folder of match 123. Folder
    // and scene index must also lie where they seem to.
    if (!folder.filename().string().starts_with(fmt::format("game_{}_", game_id)) ||
        !directory_within_root(root, folder) || !file_within_directory(folder, scene_index))
        return {};
    const fs::path samples = folder / session_files::samples, notes = folder / session_files::coach_notes,
                   events = folder / session_files::decision_events;
    const Json document = read_json(scene_index).value_or(Json());
    // A scene index that can't be parsed still gives a record, with no scenes and no video. The
    // planned paths are named whether or not the files exist, while the paths beside them are null
    // for a file that isn't usable.
    return Json::object({{"assetContractVersion", "recording_asset_manifest_v1"},
                         {"coachNotesPath", path_if_usable(notes)},
                         {"gameId", game_id},
                         {"liveClientSamplesPath", path_if_usable(samples)},
                         {"plannedPaths", Json::object({{"coachNotes", notes.string()},
                                                        {"liveClientSamples", samples.string()},
                                                        {"runtimeDecisionEvents", events.string()},
                                                        {"sceneIndex", scene_index.string()}})},
                         {"runtimeDecisionEventsPath", path_if_usable(events)},
                         {"sceneCount", document["scenes"].items().size()},
                         {"sceneIndexPath", path_if_usable(scene_index)},
                         {"sessionId", folder.filename().string()},
                         {"videoReady", document.at_pointer("/summary/video_ready").as_bool() == true}});
}

void gather(const fs::path& root, std::int64_t game_id, std::vector<Json>& records) {
    std::error_code error;
    // With the error code, a root that is missing or can't be listed ends the loop instead of
    // throwing. The index is still asked afterwards.
    for (fs::directory_iterator entry(root, error), end; !error && entry != end; entry.increment(error))
        if (Json record = session_in_folder(root, entry->path(), game_id); !record.is_null())
            records.push_back(std::move(record));
    const Json index = read_json(root / source_index_name).value_or(Json());
    for (const auto& [id, entry] : index["sessions"].members())
        if (json_i64_or_text(entry["gameId"]) == game_id) records.push_back(entry);
}

// Decides over one candidate after the other and remembers which scene indexes it has let through.
// Of two records for the same recording the first that passes stays, so the caller's order
// matters.
class Admission {
public:
    Admission(const RecordedMatch& match, std::span<const fs::path> roots) : match_(match), roots_(roots) {}

    // Completes the record from the recording's own manifest. Each recording is admitted once.
    bool admit(Json& record);

private:
    bool names_others(const Json& record) const;
    bool is_signed_players(const Json& subject) const;

    // The match and the roots are only borrowed and must outlive this object.
    const RecordedMatch& match_;
    const std::span<const fs::path> roots_;
    std::set<std::string> admitted_;
};

bool Admission::admit(Json& record) {
    const fs::path scene_index = text_of(std::as_const(record)["sceneIndexPath"]);
    const bool in_a_root =
        std::ranges::any_of(roots_, [&](const fs::path& root) { return file_within_directory(root, scene_index); });
    if (scene_index.empty() || !is_usable_file(scene_index) || !in_a_root) return false;
    const fs::path folder = scene_index.parent_path();
    // A recording that is still open isn't offered yet.
    if (is_recording_open(folder)) return false;

    const fs::path manifest_file = folder / session_files::manifest;
    const Json manifest =
        file_within_directory(folder, manifest_file) ? read_json(manifest_file).value_or(Json()) : Json();
    // The manifest speaks for the recording when it can be read, and the record only in its place.
    // The record is therefore checked on its own as well, or a foreign account named in it would
    // go unnoticed.
    const Json subject = manifest.is_null() ? record : manifest;
    if (names_others(record)) return false;
    const RecordingScope scope = check_recording_scope(subject, match_);
    if (scope == RecordingScope::other) return false;
    // No account is named here, so the stored match and the recording's samples must together show
    // that it was this account. Without a stored match there is nothing to compare with, and the
    // recording is refused.
    if (scope == RecordingScope::needs_proof) {
        const auto match = match_store::read_canonical_match(match_.account, match_.game_id);
        if (!match || !*match || !samples_confirm_account(folder, (*match)->document, match_.account)) return false;
    }
    // Since recordings say how they were made, they also say whose they are.
    if ((record.contains("sessionMode") || manifest.contains("sessionMode")) && !is_signed_players(subject))
        return false;

    // Only what the record lacks is filled in. A value it already has stays, even where the
    // manifest differs.
    for (const char* key :
         {"sessionId", "sessionMode", "accountKey", "userScopeKey", "startedAtUnixMs", "stopReason", "lifecycleStatus"})
        if (const Json* value = manifest.find(key); value && !record.contains(key)) record.set(key, *value);
    if (scope == RecordingScope::needs_proof) record.set("accountKey", match_.account);
    // The key is entered last, after all the checks. A refused index entry thus doesn't keep out
    // the folder's record of the same recording, which may still pass.
    return admitted_.insert(recording_path_key(scene_index)).second;
}

// Only a name that contradicts counts. An empty or unbound account, or a user scope that isn't a
// signed-in one, is no objection here.
bool Admission::names_others(const Json& record) const {
    const std::string_view account = text_of(record["accountKey"]), user = text_of(record["userScopeKey"]);
    return (!account.empty() && account != settings::unbound_account && account != match_.account) ||
           (user.starts_with(settings::signed_in_scope) && user != match_.user_scope);
}

bool Admission::is_signed_players(const Json& subject) const {
    return match_.user_scope.starts_with(settings::signed_in_scope) &&
           is_bound_to_player(subject, match_.account, match_.user_scope);
}

// The finish time, else the start. A record with neither gets 0 and sorts before those with a
// time.
std::int64_t finished_at(const Json& record) {
    const Json* time = first_member(record, {"finishedAtUnixMs", "startedAtUnixMs"});
    return time ? lenient_i64(*time) : 0;
}

}

RecordedMatch match_of_current_player(std::int64_t game_id) {
    return {game_id, settings::current_account_key(), settings::current_user_scope_key()};
}

bool is_current_player(const RecordedMatch& match) {
    return match.account != settings::unbound_account && match.account == settings::current_account_key() &&
           match.user_scope == settings::current_user_scope_key();
}

bool is_bound_to_player(const Json& document, std::string_view account, std::string_view user_scope) {
    return document["accountKey"].as_text() == account && document["userScopeKey"].as_text() == user_scope;
}

// The match is compared first, then the user, then the account. A different signed-in user rules
// the document out even if the account is the same, while a scope that isn't signed in leaves the
// decision to the account. A document without a match number is always other.
RecordingScope check_recording_scope(const Json& document, const RecordedMatch& match) {
    const std::string_view user = text_of(document["userScopeKey"]), account = text_of(document["accountKey"]);
    if (json_i64_or_text(document["gameId"]) != match.game_id) return RecordingScope::other;
    if (user.starts_with(settings::signed_in_scope) && user != match.user_scope) return RecordingScope::other;
    if (account.empty() || account == settings::unbound_account) return RecordingScope::needs_proof;
    return account == match.account ? RecordingScope::recorded_account : RecordingScope::other;
}

std::int64_t own_recorded_game(const Json& manifest, std::string_view account, std::string_view user_scope) {
    const std::int64_t game = json_i64_or_text(manifest["gameId"]).value_or(0);
    // The number is taken from the manifest itself, so the scope check can't fail on the match.
    // What it adds is that an unbound account isn't accepted.
    const bool is_own = game > 0 && settings::is_known_player(account, user_scope) &&
                        is_bound_to_player(manifest, account, user_scope) &&
                        check_recording_scope(manifest, {game, std::string(account), std::string(user_scope)}) ==
                            RecordingScope::recorded_account;
    return is_own ? game : 0;
}

std::vector<Json> load_recording_source_index(const RecordedMatch& match, std::span<const fs::path> roots) {
    if (match.game_id < 1) return {};
    std::vector<Json> records;
    for (const fs::path& root : roots) gather(root, match.game_id, records);
    // The index knows more than a look into the folder, so its entry is asked first.
    std::ranges::reverse(records);
    // Folder records were gathered before the index entries of their root, so after the reversal
    // the entry meets the admission first and the folder's record of the same recording is dropped
    // as a duplicate. The predicate holds the admission by reference, so that all calls share one
    // memory of what was let in. Sorting has to wait until this is done.
    Admission admission(match, roots);
    std::erase_if(records, [&](Json& record) { return !admission.admit(record); });
    std::ranges::stable_sort(records, {}, finished_at);
    return records;
}

std::vector<Json> find_recording_source_index(std::int64_t game_id) {
    return load_recording_source_index(match_of_current_player(game_id), recording_root_directories());
}

std::optional<match_store::CanonicalRecord> read_official_evidence_for_game(std::int64_t game_id,
                                                                            std::string_view account,
                                                                            std::string_view kind) {
    const RecordedMatch match = match_of_current_player(game_id);
    if (account != match.account) return {};
    // The oldest recording is asked first, and the first one with a usable entry of this kind
    // answers. The account was compared before, so nothing is read for anyone but the current
    // player.
    for (const Json& record : load_recording_source_index(match, recording_root_directories())) {
        const fs::path folder = fs::path(text_of(record["sceneIndexPath"])).parent_path();
        const Json receipt = read_json(folder / session_files::official_evidence).value_or(Json());
        if (auto document = read_official_archive_entry(receipt, match, kind)) return document;
    }
    return {};
}

std::int64_t recorded_runtime_decision_event_count(std::int64_t game_id) {
    std::int64_t count = 0;
    // A negative count adds nothing. Records made from a folder carry no such count, so only index
    // entries can raise the sum.
    for (const Json& record : find_recording_source_index(game_id))
        count += std::max<std::int64_t>(lenient_i64(record["runtimeDecisionEventCount"]), 0);
    return count;
}

}
