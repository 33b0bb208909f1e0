#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include "services/match_store/match_data_hub.hpp"

// Files that belong to a match: recordings, notes, replay clips.
namespace tarnivel::match_store {

struct ArtifactRef {
    ArtifactRef(std::string_view kind, std::string_view id, std::string_view path, std::string_view content_hash,
                bool is_protected);
    std::string kind;
    std::string id;    // a clip's own files have its id, a colon and a name
    std::string path;  // absolute, or from the data folder
    std::string content_hash;
    std::int64_t byte_size;  // 0 while there is no file
    bool is_protected;       // once it is, it stays so
};

std::filesystem::path artifact_file(const std::filesystem::path& path);

// Within the caller's transaction.
Result<> insert_artifact_ref(Database& database, std::string_view account_key, std::int64_t game_id,
                             const ArtifactRef& artifact, std::int64_t created_at);

// Keeps all files of a replay clip from being cleaned up. Returns how many there are.
Result<std::int64_t> protect_clip_files(Database& database, std::string_view account_key, std::int64_t game_id,
                                        std::string_view clip_id);

}
