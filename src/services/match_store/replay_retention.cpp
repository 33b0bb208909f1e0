/*
 * Removes replay clips that are too old or exceed the total size, and keeps rows and manifests in
 * step with the disk. find_clips groups the artifact rows into clips and adds the protection that
 * the manifests give; choose_clips marks what has to go; Cleanup deletes files and rows;
 * mark_as_expired notes it in the manifests. The first choice only finds out whether there is
 * work; the one within the transaction decides. Observers hear of it after the transaction has
 * ended.
 */
#include "services/match_store/replay_retention.hpp"
#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <system_error>
#include <tuple>
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/settled_time.hpp"
#include "services/match_store/replay_clips.hpp"

namespace tarnivel::match_store {

namespace fs = std::filesystem;

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::match_data_repository"};
constexpr std::int64_t retention_days = 30;
// 2,592,000,000 milliseconds, more than 32 bits hold, hence the 64-bit type from the first factor
// on.
constexpr std::int64_t retention_ms = retention_days * 24 * 60 * 60 * 1000;
// 20 GiB, or 21,474,836,480 bytes. The shift needs the long long operand, as the result doesn't
// fit a 32-bit int.
constexpr std::int64_t largest_total = 20ll << 30;

using MatchId = std::pair<std::string, std::int64_t>;  // the account and the game

struct ClipFile {
    std::string kind;
    std::string id;
    std::string path;
    std::int64_t size;
};
struct Clip {
    std::vector<ClipFile> files;
    std::int64_t size = 0;
    // The earliest time of its rows. A clip whose rows have no time keeps the largest value: it
    // never counts as too old, and the size limit reaches it last.
    std::int64_t created_at = std::numeric_limits<std::int64_t>::max();
    bool is_protected = false;
    bool is_chosen = false;  // to be removed
};
using ClipKey = std::pair<MatchId, std::string>;
using Clips = std::map<ClipKey, Clip>;

struct KeptClips {
    std::set<ClipKey> clips;
    std::set<MatchId> whole_matches;  // whose manifest can't be read, so that nobody knows what was kept
};

std::string_view clip_id_of(const Json& clip) {
    return json_trimmed_string(first_present_key(clip, {"clipId", "clip_id"}));
}

// Either sign is enough, the flag or one of the states. "expired" isn't among them, so an entry
// with that state and no flag protects nothing.
bool is_kept(const Json& clip) {
    const Json& state = first_present_key(clip, {"retentionState", "retention_state"});
    return clip["protected"].as_bool().value_or(false) ||
           one_of(json_trimmed_string(state), {"pinned", "final_review", "user_kept"});
}

Result<KeptClips> find_kept_clips(Database& database) {
    KeptClips kept;
    std::set<MatchId> seen;
    TRY(
        database.each("SELECT account_key, game_id, data_blob FROM derived_products WHERE "
                      "consumer='replay_clip_manifest' ORDER BY cached_at DESC",
                      {}, [&](const SqlRow& row) {
                          const MatchId match(row.text(0).value_or(""), row.integer(1).value_or(0));
                          // The newest row comes first, so of manifests cached at 200 and 100 only
                          // that of 200 counts. The match is noted before decoding: when the
                          // newest is unreadable, an older one doesn't stand in for it.
                          if (!seen.insert(match).second) return true;  // an older manifest
                          const auto manifest = decode_blob(row.blob(2).value_or(""));
                          if (!manifest) {
                              kept.whole_matches.insert(match);
                              log::warn(target, "unreadable replay clip manifest: the match keeps its clips",
                                        {{"game_id", match.second}, {"err", manifest.error().text()}});
                              return true;
                          }
                          for (const Json& clip : (*manifest)["clips"].items())
                              if (is_kept(clip)) kept.clips.emplace(match, clip_id_of(clip));
                          return true;
                      }));
    return kept;
}

Result<Clips> find_clips(Database& database) {
    const KeptClips kept = TRY(find_kept_clips(database));
    Clips clips;
    TRY(
        database.each("SELECT account_key, game_id, artifact_id, path, byte_size, created_at, protected, artifact_kind "
                      "FROM artifact_refs WHERE artifact_kind LIKE 'replay_%'",
                      {}, [&](const SqlRow& row) {
                          const MatchId match(row.text(0).value_or(""), row.integer(1).value_or(0));
                          const std::string id = row.text(2).value_or("");
                          // The clip's id is what stands before the first colon, so "clip_7:a" and
                          // "clip_7:b" are two files of clip_7. Without a colon, find returns npos
                          // and the whole id is taken.
                          const ClipKey key(match, std::string(trim(std::string_view(id).substr(0, id.find(':')))));
                          // A row without a clip id can't be matched with a manifest, so it is
                          // left alone.
                          if (key.second.empty()) return true;
                          // A missing or negative size counts as 0, so that no row can lower the
                          // total.
                          const std::int64_t size = std::max<std::int64_t>(row.integer(4).value_or(0), 0);
                          Clip& clip = clips[key];
                          clip.files.push_back({row.text(7).value_or(""), id, row.text(3).value_or(""), size});
                          clip.size = saturating_add(clip.size, size);
                          clip.created_at = std::min(clip.created_at, row.integer(5).value_or(clip.created_at));
                          // One protected file protects the whole clip, and a row without a value
                          // for the flag counts as protected: in doubt the clip stays.
                          clip.is_protected |= row.integer(6).value_or(1) != 0 || kept.clips.contains(key) ||
                                               kept.whole_matches.contains(match);
                          return true;
                      }));
    return clips;
}

std::int64_t total_size(const Clips& clips) {
    std::int64_t total = 0;
    for (const auto& [key, clip] : clips) total = saturating_add(total, clip.size);
    return total;
}

// Chooses those that are too old; then the oldest, until the rest fits. Returns whether there are any.
bool choose_clips(Clips& clips) {
    std::vector<Clip*> candidates;
    for (auto& [key, clip] : clips)
        if (!clip.is_protected) candidates.push_back(&clip);
    std::ranges::stable_sort(candidates, {}, &Clip::created_at);

    const std::int64_t cut_off = static_cast<std::int64_t>(settled_time_ms()) - retention_ms;
    // Protected clips count here although they can't be chosen. If they alone exceed the limit,
    // all the others go.
    std::int64_t remaining = total_size(clips);
    for (Clip* clip : candidates) {
        // The order is by age, so once a clip is young enough, all after it are too, and only the
        // size still matters. With 25 GiB in all and the oldest young clips of 3 GiB each, two go:
        // 25, 22, then 19, which fits.
        if (clip->created_at >= cut_off && remaining <= largest_total) break;
        clip->is_chosen = true;
        remaining -= clip->size;
    }
    return !candidates.empty() && candidates.front()->is_chosen;
}

// What became of a file decides about its row. With deleted and not_ours the row may go: the file
// is removed, was missing already, lies elsewhere or is needed by another clip. With stuck it may
// still be there, so the row has to stay.
enum class Fate { deleted, not_ours, stuck };

// Only what truly lies in the replay folder is ever deleted, whatever a row or a link says.
Fate delete_file(const fs::path& path, const fs::path& root) {
    std::error_code error;
    // Resolves links and ".." first, so that the test below compares real places.
    const fs::path file = fs::canonical(artifact_file(path), error);
    if (error) return error == std::errc::no_such_file_or_directory ? Fate::not_ours : Fate::stuck;
    // The root is empty when the replay folder couldn't be resolved; no file is deleted then.
    if (root.empty() || !lies_within(file, root) || !fs::is_regular_file(file, error)) return Fate::not_ours;
    fs::remove(file, error);
    if (error) return Fate::stuck;
    // Clears folders that have become empty, upwards and without the root itself. An error here
    // doesn't matter, as the file is already gone.
    for (fs::path folder = file.parent_path(); folder != root && lies_within(folder, root);
         folder = folder.parent_path())
        if (!fs::remove(folder, error)) break;  // not empty
    return Fate::deleted;
}

// One clean-up, within one transaction.
struct Cleanup {
    Database& database;
    const fs::path& root;
    // These are views of the paths in the caller's clips, so that map must not be replaced or
    // changed once this is filled.
    std::set<std::string_view> needed;  // files of clips that stay

    std::map<MatchId, std::set<std::string>> removed_clips;
    std::int64_t removed_files = 0;
    std::int64_t removed_bytes = 0;

    Result<> remove(const ClipKey& key, const Clip& clip);
};

// A row goes when its file is gone, so that no video is ever left that nothing names.
Result<> Cleanup::remove(const ClipKey& key, const Clip& clip) {
    const auto& [match, clip_id] = key;
    std::vector<const ClipFile*> gone;
    std::int64_t deleted = 0;
    for (const ClipFile& file : clip.files) {
        // A path that a staying clip also names loses only this clip's row; the file remains.
        const Fate fate = needed.contains(file.path) ? Fate::not_ours : delete_file(file.path, root);
        if (fate != Fate::stuck) gone.push_back(&file);
        if (fate == Fate::deleted) ++deleted;
    }
    // While nothing of it is missing, it is still a clip.
    if (gone.size() < clip.files.size() && deleted == 0) return {};
    // Of three files with one deleted, one needed elsewhere and one stuck, two rows go and the
    // clip expires; the third row stays, so a later run can try that file again. If the
    // transaction is rolled back, the rows return but deleted files don't; a later run that
    // chooses the clip finds them missing and drops the rows.
    for (const ClipFile* file : gone) {
        TRY(database.run(
            "DELETE FROM artifact_refs WHERE account_key=?1 AND game_id=?2 AND artifact_kind=?3 AND artifact_id=?4",
            {match.first, match.second, file->kind, file->id}));
        // Counts the size of each row that goes, even if its file was missing or stays for another
        // clip, because the total was summed from rows as well. removed_files counts only real
        // deletions.
        removed_bytes = saturating_add(removed_bytes, file->size);
    }
    removed_files += deleted;
    removed_clips[match].insert(clip_id);
    return {};
}

// The entries stay in the manifest. Their "expired" status is what set_replay_clip_retention looks
// at before it keeps a clip.
Result<> mark_as_expired(Database& database, const MatchId& match, const std::set<std::string>& clip_ids) {
    auto manifest = TRY(select_derived_product(database, match.first, match.second, clip_manifest_consumer));
    if (!manifest) return {};
    const std::int64_t now = system_clock().unix_ms();
    if ((*manifest)["clips"].is_array())
        for (Json& clip : manifest->member("clips").items()) {
            if (!clip.is_object() || !clip_ids.contains(std::string(clip_id_of(clip)))) continue;
            clip.set("status", "expired");
            clip.set("retentionState", "expired");
            clip.set("expiredAt", now);
        }
    if (manifest->is_object()) manifest->set("updatedAt", now);
    return replace_derived_product(database, match.first, match.second, clip_manifest_product(*manifest));
}

}

// One list for the whole program, created at the first call, so that those who subscribe and the
// clean-up share it.
Observers<const std::string&, std::int64_t>& clips_cleaned_up() {
    static Observers<const std::string&, std::int64_t> observers;
    return observers;
}

Result<Json> run_replay_artifact_retention() {
    const auto data = app_data_dir();
    if (!data) return fail("match data app-data directory unavailable");
    std::error_code error;
    const fs::path root = fs::canonical(*data / replay_clips_folder, error);

    Database database = TRY(open_match_data_hub());
    Clips clips = TRY(find_clips(database));
    Cleanup cleanup{.database = database, .root = root};
    if (choose_clips(clips))
        // Chosen again where nobody can decide to keep one of them in between.
        TRY(database.transaction([&]() -> Result<> {
            // The map must be replaced before needed is filled, since that holds views into it.
            clips = TRY(find_clips(database));
            choose_clips(clips);
            // All clips that stay are gone through before the first removal, as a path may be
            // shared with one that comes later in the map.
            for (const auto& [key, clip] : clips)
                if (!clip.is_chosen)
                    for (const ClipFile& file : clip.files) cleanup.needed.insert(file.path);
            for (const auto& [key, clip] : clips)
                if (clip.is_chosen) TRY(cleanup.remove(key, clip));
            for (const auto& [match, ids] : cleanup.removed_clips) TRY(mark_as_expired(database, match, ids));
            return {};
        }));
    // A failed transaction has returned above, so nobody hears of a removal that was rolled back.
    for (const auto& [match, ids] : cleanup.removed_clips) clips_cleaned_up().notify(match.first, match.second);

    std::size_t expired = 0;
    for (const auto& [match, ids] : cleanup.removed_clips) expired += ids.size();
    // clips still contains what was removed, hence the subtraction. The result can remain above
    // the limit when protected clips or stuck files take up too much.
    const std::int64_t remaining = total_size(clips) - cleanup.removed_bytes;
    return Json::object(
        {{"schemaVersion", "replay_artifact_retention_v1"},
         {"retentionDays", retention_days},
         {"maxBytes", largest_total},
         {"expiredClips", expired},
         {"removedFiles", cleanup.removed_files},
         {"removedBytes", cleanup.removed_bytes},
         {"remainingBytes", remaining},
         {"quotaSatisfied", remaining <= largest_total},
         {"protectedClips", std::ranges::count_if(clips, [](const auto& clip) { return clip.second.is_protected; })}});
}

}
