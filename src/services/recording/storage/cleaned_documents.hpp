#pragma once
#include <cstdint>
#include "services/recording/storage/stored_recordings.hpp"

// After clean-up, the documents of a recording say what is left of it.
namespace tarnivel::recording {

struct SessionDocuments {
    Json manifest;  // null when it can't be read; then it stays as it is
    Json scene_index;
};
struct CleanupNote {
    std::uint64_t now_ms = 0;
    bool removed_any = false;  // else the documents are only written if they don't tell what is left
};
// What can't be written is left as it was, and written by the next clean-up. The recording doesn't become younger by
// this.
Result<> note_cleanup(StoredSession& session, SessionDocuments documents, const CleanupNote& note);

void refresh_manifest_sources(Json& manifest, const std::filesystem::path& session_folder, std::uint64_t now_ms);
void refresh_scene_index_assets(Json& scene_index, const std::filesystem::path& session_folder, std::uint64_t now_ms);
void check_source_entry_integrity(Json& entry, std::uint64_t now_ms);  // of the index of all recordings

}
