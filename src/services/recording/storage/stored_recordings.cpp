/*
 * Reads the recording roots from disk into plain lists of sessions and files, from which sizes can
 * be summed without asking the disk again. read_stored_roots takes each root, read_stored_root
 * each folder in it, and read_files goes down through a session's subfolders. Errors don't break
 * the walk off with an exception: an unreadable size or time becomes 0, and a folder that can't be
 * read on is left with what was found. StorageTotals sorts each size by the file's name. keep_age
 * alone changes something on disk, namely times.
 */
#include "services/recording/storage/stored_recordings.hpp"
#include <algorithm>
#include "base/core/file_times.hpp"
#include "base/core/text.hpp"
#include "services/match_store/replay_clips.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;

// Clips of replays have a limit of their own, and mustn't cost any recording.
const fs::path clips_folder = fs::path(match_store::replay_clips_folder).filename();

std::uint64_t modified_ms(const fs::path& path) {
    std::error_code error;
    const fs::file_time_type time = fs::last_write_time(path, error);
    return error ? 0 : unix_ms_of(time);
}

std::uint64_t size_of(const fs::directory_entry& file) {
    std::error_code error;
    const std::uint64_t size = file.file_size(error);
    return error ? 0 : size;
}

// As the folder itself tells it, so that no file is asked for that alone. A link is a link, wherever it leads.
fs::file_type type_of(const fs::directory_entry& entry) {
    std::error_code unreadable;
    // Asked first, because is_directory and is_regular_file follow a link and would answer for its
    // target.
    if (entry.is_symlink(unreadable)) return fs::file_type::symlink;
    if (entry.is_directory(unreadable)) return fs::file_type::directory;
    return entry.is_regular_file(unreadable) ? fs::file_type::regular : fs::file_type::unknown;
}

void read_files(const fs::path& folder, const std::string& prefix, StoredSession& into) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const fs::file_type type = type_of(*entry);
        // Links are neither followed nor counted, so a link back to a parent can't make the
        // recursion endless, and nothing outside gets into the list.
        if (type != fs::file_type::directory && type != fs::file_type::regular) continue;
        std::string name = prefix + entry->path().filename().string();
        // The separator is "/" on each platform; clean-up compares these names as text with those
        // from the scene index.
        if (type == fs::file_type::directory) {
            read_files(entry->path(), name + "/", into);
            continue;
        }
        // Ends up as the newest time among the files and the session folder itself, with which
        // read_stored_session begins. The times of subfolders don't count.
        into.modified_ms = std::max(into.modified_ms, modified_ms(entry->path()));
        into.files.push_back({std::move(name), size_of(*entry)});
    }
}

std::uint64_t StorageTotals::*kind_of(std::string_view name) {
    const std::string lower = ascii_lower(name);
    // Both views point into lower, which must therefore outlive them. Without a slash rfind gives
    // npos, and npos + 1 is 0, so the whole name is the file.
    const std::string_view path = lower, file = path.substr(path.rfind('/') + 1);
    // The file's own name decides before its folder does: a manifest somewhere below the scenes
    // folder is metadata, not a scene asset.
    if (one_of(file, {session_files::manifest, session_files::scene_index, source_index_name}))
        return &StorageTotals::metadata;
    if (file == session_files::coach_notes) return &StorageTotals::coach_notes;
    if (one_of(file, {session_files::samples, session_files::minimap_track, session_files::life,
                      session_files::decision_events}))
        return &StorageTotals::telemetry;
    const auto folders = split(path, '/');
    if (std::ranges::find(folders, session_files::scene_frames) != folders.end()) return &StorageTotals::frames;
    if (std::ranges::find(folders, session_files::scenes) != folders.end()) return &StorageTotals::scene_assets;
    return &StorageTotals::other;
}

}

// Clean-up judges a recording by its newest time, so after a rewrite it would seem young again.
// This puts the known time back, one millisecond on, and raises modified_ms in the session as
// well, so that both agree. Paths that don't exist, such as a video already deleted, are passed
// over, as errors are ignored.
void keep_age(StoredSession& session) {
    const fs::file_time_type time = file_time_of(++session.modified_ms);
    std::error_code error;
    for (const fs::path& path : {session.folder / session_files::manifest, session.folder / session_files::scene_index,
                                 session.folder / session_files::scenes / playback_file_name,
                                 session.folder / session_files::scenes, session.folder})
        fs::last_write_time(path, time, error);
}

// Each file goes into exactly one kind, so the six kinds together always make up bytes.
void StorageTotals::add(std::string_view name, std::uint64_t size) {
    files += 1;
    bytes += size;
    this->*kind_of(name) += size;
}

// A new counter has to be entered in this list as well, otherwise it gets lost when sessions are
// added up to a root.
void StorageTotals::add(const StorageTotals& more) {
    for (const auto counter :
         {&StorageTotals::files, &StorageTotals::bytes, &StorageTotals::coach_notes, &StorageTotals::telemetry,
          &StorageTotals::metadata, &StorageTotals::frames, &StorageTotals::scene_assets, &StorageTotals::other})
        this->*counter += more.*counter;
}

Json StorageTotals::to_json() const {
    return Json::object({{"files", files},
                         {"bytes", bytes},
                         {"coachNotesBytes", coach_notes},
                         {"telemetryBytes", telemetry},
                         {"metadataBytes", metadata},
                         {"frameBytes", frames},
                         {"sceneAssetBytes", scene_assets},
                         {"otherBytes", other}});
}

StorageTotals StoredSession::totals() const {
    StorageTotals sum;
    for (const StoredFile& file : files) sum.add(file.name, file.bytes);
    return sum;
}

// Takes in loose files and foreign folders too, so it can be more than the totals of the sessions.
std::uint64_t StoredRoot::bytes() const {
    std::uint64_t sum = other_bytes;
    for (const StoredSession& session : sessions)
        for (const StoredFile& file : session.files) sum += file.bytes;
    return sum;
}

StoredSession read_stored_session(const fs::path& root, const fs::path& folder) {
    StoredSession session{root, folder, modified_ms(folder), {}};
    read_files(folder, "", session);
    return session;
}

StoredRoot read_stored_root(const fs::path& root) {
    std::error_code error, unreadable;
    StoredRoot stored{.folder = root, .exists = fs::exists(root, unreadable)};
    // A root that is a link isn't walked: it comes back without sessions, though exists may be
    // true.
    if (is_link(root)) return stored;
    for (fs::directory_iterator entry(root, error), end; !error && entry != end; entry.increment(error)) {
        const fs::file_type type = type_of(*entry);
        if (type == fs::file_type::regular) stored.other_bytes += size_of(*entry);
        // The folder of clips is passed over altogether and doesn't even count as other_bytes.
        if (type != fs::file_type::directory || entry->path().filename() == clips_folder) continue;
        // Read before it is known whether it is a session, because its size is needed either way:
        // as a session, or as part of other_bytes.
        StoredSession found = read_stored_session(root, entry->path());
        if (is_recorder_session_dir(root, entry->path()))
            stored.sessions.push_back(std::move(found));
        else
            stored.other_bytes += found.totals().bytes;
    }
    // A directory has no promised order; sorting makes two reads of the same root give the same
    // list.
    std::ranges::sort(stored.sessions, {}, &StoredSession::folder);
    return stored;
}

std::vector<StoredRoot> read_stored_roots() {
    std::vector<StoredRoot> roots;
    for (const fs::path& root : recording_root_directories()) roots.push_back(read_stored_root(root));
    return roots;
}

}
