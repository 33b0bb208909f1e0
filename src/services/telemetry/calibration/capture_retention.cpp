/*
 * Lists the captures stored for a user and deletes those beyond a count or an age.
 * `stored_captures` reads the folder and puts the latest changed first; `prune_captures` walks
 * that order to choose what goes and hands each choice to `remove_capture`. `list_captures` prunes
 * first and then reads the folder again, so its answer shows what is left. No list is kept between
 * calls.
 */
#include "services/telemetry/calibration/capture_retention.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "platform/system/settled_time.hpp"

namespace tarnivel::telemetry {

namespace fs = std::filesystem;

namespace {

Result<std::vector<fs::path>> entries_of(const fs::path& folder) {
    std::vector<fs::path> entries;
    std::error_code error;
    // A failure part-way ends the loop and fails the whole listing, so no caller mistakes a
    // partial list for the full one.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        entries.push_back(entry->path());
    if (error) return fail(error.message());
    return entries;
}

// What says whose they are goes last: if the program ends before that, the rest is still found.
Result<> remove_capture(const fs::path& folder) {
    auto files = TRY(entries_of(folder));
    // Every name is checked before the first deletion: one file that isn't a capture's leaves the
    // folder whole, and that counts as success.
    for (const fs::path& file : files)
        if (!capture_file(folder, file.filename().native())) return {};
    std::ranges::partition(files, [](const fs::path& file) { return file.filename() != "capture-meta.json"; });
    // `fs::remove` deletes a directory only when it is empty, so the folder follows its files.
    files.push_back(folder);
    for (const fs::path& path : files) {
        std::error_code error;
        fs::remove(path, error);
        if (error) return fail(error.message());
    }
    return {};
}

Json summary(const CaptureMeta& capture, const std::optional<std::string>& recording) {
    // An automatic capture without an upload is "pending"; under another policy the state is
    // "manual", whatever the upload says.
    const bool is_automatic = one_of(capture.collection_policy, {policy::automatic, policy::with_pictures});
    const std::string_view sent = capture.upload ? std::string_view(capture.upload->status) : "pending";
    return Json::object({{"captureId", capture.game_id},
                         {"role", capture.role},
                         {"createdAtUnixMs", capture.created_at_ms},
                         {"updatedAtUnixMs", capture.updated_at_ms},
                         {"startGameTime", capture.start_sec},
                         {"endGameTime", capture.end_sec},
                         {"sizeBytes", capture.bytes},
                         {"truncated", capture.truncated},
                         {"droppedRows", capture.dropped_rows},
                         {"inProgress", recording == capture.game_id},
                         {"uploadState", is_automatic ? sent : "manual"},
                         {"reportId", capture.upload ? Json(capture.upload->report_id) : Json()}});
}

}

Result<std::vector<StoredCapture>> stored_captures(const fs::path& root, std::string_view user) {
    std::vector<StoredCapture> captures;
    if (const auto sound = check_capture_root(root); !sound) {
        // A root that doesn't exist yet means no captures, not a failure.
        if (sound.error().cause() == "not_found") return captures;
        return std::unexpected(sound.error());
    }
    for (const fs::path& entry : TRY(entries_of(root))) {
        CapturePlace place{root, std::string(user), entry.filename().string()};
        if (auto meta = load_capture(place)) captures.push_back({std::move(place), *std::move(meta)});
    }
    std::ranges::stable_sort(captures, std::ranges::greater(), [](const auto& one) { return one.meta.updated_at_ms; });
    return captures;
}

Result<> prune_captures(const fs::path& root, std::string_view user, const std::optional<std::string>& recording,
                        std::uint64_t now_ms, std::size_t keep) {
    constexpr std::uint64_t day_ms = 86'400'000;
    // Age counts to the earlier of the two clocks, so a `now_ms` that runs ahead can't make
    // captures look old.
    const std::uint64_t settled_ms = std::min(now_ms, settled_time_ms());
    std::size_t newer = 0;
    for (const StoredCapture& capture : TRY(stored_captures(root, user))) {
        // With nothing being recorded, the empty optional equals no id and nothing is skipped. A
        // skipped capture doesn't use up one of the `keep` places.
        if (recording == capture.place.game_id) continue;
        const bool is_old = ms_since(capture.meta.updated_at_ms, settled_ms) >= capture_days * day_ms;
        // The count goes up even for a capture that is too old, as `newer++` is evaluated first.
        // With `keep` 2 and four captures, the counts 0 and 1 stay unless old, and 2 and 3 go.
        if (newer++ >= keep || is_old) TRY(remove_capture(capture.place.folder()));
    }
    return {};
}

Result<Json> list_captures(const fs::path& root, std::string_view user, const std::optional<std::string>& recording,
                           std::uint64_t now_ms) {
    // The recording is passed over when pruning, so one place is held for it: two others and the
    // recording make three.
    TRY(prune_captures(root, user, recording, now_ms, recording ? most_captures - 1 : most_captures));
    Json listed = Json::array();
    // Pruning can leave more than three, since it passes over folders with unknown files; the
    // limit is therefore applied here too.
    for (const StoredCapture& capture : TRY(stored_captures(root, user)))
        if (listed.size() < most_captures) listed.push(summary(capture.meta, recording));
    return listed;
}

}
