/*
 * Keeps one process-wide, locked list of folders being recorded into, which OpenRecording objects
 * enter and leave.
 */
#include "services/recording/lookup/open_recordings.hpp"
#include <set>
#include "base/core/async.hpp"

namespace tarnivel::recording {

namespace {

using Folders = std::multiset<std::filesystem::path>;

// A multiset, so a folder opened twice stays open until both objects end.
Guarded<Folders>& open_folders() {
    static Guarded<Folders> folders;
    return folders;
}

// A folder that cannot be resolved, for instance because it does not exist, is compared by its
// spelling.
std::filesystem::path comparable(const std::filesystem::path& folder) {
    std::error_code error;
    std::filesystem::path found = std::filesystem::canonical(folder, error);
    return error ? folder.lexically_normal() : found;
}

}

OpenRecording::OpenRecording(const std::filesystem::path& folder) : folder_(comparable(folder)) {
    open_folders().lock()->insert(folder_);
}

OpenRecording::~OpenRecording() {
    const auto folders = open_folders().lock();
    // Erasing by iterator removes one entry; by value it would remove all equal ones.
    if (const auto own = folders->find(folder_); own != folders->end()) folders->erase(own);
}

bool is_recording_open(const std::filesystem::path& folder) {
    const std::filesystem::path wanted = comparable(folder);
    return open_folders().lock()->contains(wanted);
}

}
