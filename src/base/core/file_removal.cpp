/*
 * Deletes regular files, singly or through a whole tree, and adds up what was freed. Entries are
 * judged by their own type, so links inside are not followed.
 */
#include "base/core/file_removal.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

RemovedFiles remove_regular_file(const fs::path& path) {
    std::error_code failed;
    if (fs::symlink_status(path, failed).type() != fs::file_type::regular) return {};
    // Asked for before the removal, since nothing can be measured afterwards.
    const std::uintmax_t size = fs::file_size(path, failed);
    if (failed || !fs::remove(path, failed)) return {};
    return {1, size};
}

RemovedFiles remove_files_below(const fs::path& folder) {
    RemovedFiles removed;
    std::error_code failed;
    for (fs::directory_iterator entry(folder, failed), end; !failed && entry != end; entry.increment(failed)) {
        // An error code of its own keeps one unreadable entry from ending the loop.
        std::error_code gone;
        const bool is_folder = entry->symlink_status(gone).type() == fs::file_type::directory;
        const RemovedFiles inside = is_folder ? remove_files_below(entry->path()) : remove_regular_file(entry->path());
        removed.files += inside.files;
        removed.bytes += inside.bytes;
    }
    return removed;
}

}
