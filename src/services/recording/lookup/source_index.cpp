/*
 * Keeps the index file of a folder of recordings: entries are changed by reading the whole
 * document, altering its sessions and writing it back. All changes go through one function that
 * holds a lock from the read to the write, so that no change within the process overwrites
 * another. Reading back the last finished recording goes through all the entries and compares
 * their times.
 */
#include "services/recording/lookup/source_index.hpp"
#include <mutex>
#include "base/core/atomic_file.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/session_documents.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::string_view schema = "tarnivel_recording_source_index_v1";

// One lock serves the indexes of all roots.
std::mutex& index_lock() {
    static std::mutex lock;
    return lock;
}

// The damaged file is kept under a new name, such as recording_source_index.json.damaged.1700 when
// now_ms is 1700.
Result<> put_aside(const fs::path& index, std::uint64_t now_ms) {
    std::error_code error;
    fs::rename(index, fmt::format("{}.damaged.{}", index.string(), now_ms), error);
    if (error) return fail(error.message());
    return {};
}

// A missing file is an empty index, and any other read error is passed on. Content that isn't an
// object, or whose sessions aren't one, is renamed first; if that fails, so does the call, and the
// file stays as it was.
Result<Json> read_index(const fs::path& index, std::uint64_t now_ms) {
    const auto content = read_file(index);
    if (!content && content.error().cause() != "not_found") return std::unexpected(content.error());
    if (!content) return Json::object();
    auto document = parse_json(*content);
    if (document && document->is_object() && (!document->contains("sessions") || (*document)["sessions"].is_object()))
        return document;
    TRY(put_aside(index, now_ms));
    return Json::object();
}

}

Result<> change_source_index(const fs::path& root, std::uint64_t now_ms,
                             const std::function<void(Json& sessions)>& change) {
    const std::lock_guard alone(index_lock());
    const fs::path file = root / source_index_name;
    Json index = TRY(in("read recording source index", read_index(file, now_ms)));
    index.set("schemaVersion", schema);
    index.set("updatedAtUnixMs", now_ms);
    Json& sessions = index.member("sessions");
    if (!sessions.is_object()) sessions = Json::object();
    // Runs under the lock, which can't be taken twice: a callback that calls change_source_index
    // again would never return.
    change(sessions);
    return write_recording_json(file, index);
}

Result<> update_recording_source_index(const RecordingSession& session, std::string_view stop_reason,
                                       std::uint64_t now_ms) {
    if (!session.folder.has_parent_path()) return fail("recording session root missing");
    Json entry = source_index_entry(session, stop_reason, now_ms);
    // The session's parent folder is the root. An entry already there under the same id is
    // replaced.
    return change_source_index(session.folder.parent_path(), now_ms,
                               [&](Json& sessions) { sessions.set(session.id, std::move(entry)); });
}

Json last_completed_recording(const fs::path& root) {
    const Json index = read_json(root / source_index_name).value_or(Json());
    Json newest;
    std::uint64_t newest_at = 0;
    for (const auto& [id, entry] : index["sessions"].members()) {
        Json account = normalize_completed_recording_diagnostic(entry["diagnostics"]);
        const auto own = account["finishedAtUnixMs"].as_u64();
        const std::uint64_t at = own ? *own : entry["finishedAtUnixMs"].as_u64().value_or(0);
        // Of equal times the later entry wins. One without any time counts as 0 and is still taken
        // while nothing newer is known.
        if (account.is_null() || at < newest_at) continue;
        newest = std::move(account);
        newest_at = at;
    }
    return newest;
}

}
