/*
 * Empties cache folders and removes files of matches and of the broker in each data folder, and
 * builds a report of what went. The folders are first reduced to a list of roots without repeats,
 * and each part of the clean-up then walks that same list and adds its own member to the answer.
 * Parts that hold matches get a flag from the caller; without it they delete nothing but still
 * report their places. The command supplies the real folders and that flag, so clear_local_caches
 * itself depends on nothing but its argument.
 */
#include "commands/settings/local_caches.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/file_removal.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_store/legacy_import.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::commands {

namespace {

// One data folder to go through. The current one is reported even where it has nothing to delete;
// others only where the file or folder in question exists.
struct Root {
    fs::path folder;
    bool current = false;
};

// File names on Linux can hold bytes that are not valid UTF-8, while the answer is JSON text, so
// paths are repaired for display only. Deleting works with the original path.
std::string shown(const fs::path& path) { return repair_utf8(path.string()); }

bool is_there(const fs::path& path) {
    // With an error code the check does not throw: a place that cannot be examined counts as
    // absent.
    std::error_code failed;
    return fs::exists(path, failed);
}

// A part of the answer: the sums, and an entry for each place that counts.
Json clear_folder(const std::vector<Root>& roots, const char* name, bool allowed) {
    RemovedFiles sum;
    Json entries = Json::array();
    for (const Root& root : roots) {
        const fs::path folder = root.folder / name;
        if (!root.current && !is_there(folder)) continue;
        // Without permission the entry still appears, with 0 files and 0 bytes.
        const RemovedFiles removed = allowed ? remove_files_below(folder) : RemovedFiles();
        std::error_code failed;
        // The current folder is made again, or made for the first time, whether or not anything
        // could be deleted. A failure here is left out of the answer.
        if (root.current) fs::create_directories(folder, failed);
        sum.files += removed.files;
        sum.bytes += removed.bytes;
        entries.push(Json::object({{"dir", shown(folder)},
                                   {"removedFiles", removed.files},
                                   {"removedBytes", removed.bytes},
                                   {"current", root.current}}));
    }
    return Json::object({{"removedFiles", sum.files}, {"removedBytes", sum.bytes}, {"dirs", std::move(entries)}});
}

Json clear_match_history(const std::vector<Root>& roots, bool allowed) {
    std::uint64_t matches = 0, bytes = 0;
    bool any = false;
    Json entries = Json::array();
    for (const Root& root : roots) {
        const fs::path file = root.folder / "match_history.json";
        if (!root.current && !is_there(file)) continue;
        // Reading has to come before removal, since the number of matches can only be taken from
        // the file while it exists.
        const auto document = allowed ? read_json(file) : Result<Json>();
        const RemovedFiles removed = allowed ? remove_regular_file(file) : RemovedFiles();
        // Matches count only if the file really went. One that went but could not be parsed adds
        // its bytes and 0 matches; one that stayed adds no matches, whatever it holds.
        const std::uint64_t held = removed.files && document ? (*document)["matches"].items().size() : 0;
        matches += held;
        bytes += removed.bytes;
        any |= removed.files > 0;
        entries.push(Json::object({{"path", shown(file)},
                                   {"removed", removed.files > 0},
                                   {"removedMatches", held},
                                   {"removedBytes", removed.bytes},
                                   {"current", root.current}}));
    }
    return Json::object(
        {{"removed", any}, {"removedMatches", matches}, {"removedBytes", bytes}, {"paths", std::move(entries)}});
}

Json clear_broker_state(const std::vector<Root>& roots) {
    bool any = false;
    Json entries = Json::array();
    for (const Root& root : roots) {
        const fs::path file = root.folder / "data" / "aram_request_broker.json";
        if (!root.current && !is_there(file)) continue;
        // There is no permission flag here, so this file goes even while the files with matches
        // have to stay.
        const bool removed = remove_regular_file(file).files > 0;
        any |= removed;
        entries.push(Json::object({{"path", shown(file)}, {"removed", removed}, {"current", root.current}}));
    }
    return Json::object({{"removed", any}, {"paths", std::move(entries)}});
}

std::vector<Root> roots_of(const LocalCaches& caches) {
    std::vector<Root> roots;
    // Skips folders that do not exist and repeats of the same path, or a file would be reported
    // twice. With A, B, A given and B absent, only A remains. Paths are compared as written,
    // without looking at the disk.
    for (const fs::path& folder : caches.existing)
        if (is_there(folder) && std::ranges::find(roots, folder, &Root::folder) == roots.end())
            roots.push_back({folder, folder == caches.current});
    // With no folder at all the current one still stands in, so each part of the answer has an
    // entry and the cache folders get created.
    if (roots.empty()) roots.push_back({caches.current, true});
    return roots;
}

}

Json clear_local_caches(const LocalCaches& caches) {
    const std::vector<Root> roots = roots_of(caches);
    // These two are fixed values; what was really removed is told by the counts in the parts
    // below.
    Json cleared = Json::object({{"success", true}, {"sessionCacheCleared", false}, {"cacheRoots", Json::array()}});
    // This has to come before the clearing: clear_folder creates folders below the current root,
    // and "exists" would then be true for a root that was not there before.
    for (const Root& root : roots)
        cleared.member("cacheRoots")
            .push(Json::object(
                {{"path", shown(root.folder)}, {"current", root.current}, {"exists", is_there(root.folder)}}));

    cleared.set("mayhemCache", clear_folder(roots, "data/mayhem_cache", true));
    // Bound to the flag, like the timelines and the history below, because until the database has
    // these matches the files may be their only copy.
    cleared.set("matchDetailCache", clear_folder(roots, "match_detail_cache", caches.matches_taken_over));
    cleared.set("matchTimelineCache", clear_folder(roots, "match_timeline_cache", caches.matches_taken_over));
    cleared.set("postgameAuthorityCache", clear_folder(roots, "postgame_authority_cache", true));
    cleared.set("localMatchHistory", clear_match_history(roots, caches.matches_taken_over));
    cleared.set("aramBrokerState", clear_broker_state(roots));
    return cleared;
}

void add_local_cache_commands(CommandRegistry& registry) {
    registry.add("settings_clear_local_app_cache", [](CommandCall&) -> Result<Json> {
        // If the data folder cannot be determined, the command ends here, before anything is
        // deleted.
        const fs::path current = TRY(app_data_dir());
        return clear_local_caches({.current = current,
                                   .existing = settings::app_data_dir_candidates(),
                                   .matches_taken_over = match_store::legacy_files_taken_over()});
    });
}

}
