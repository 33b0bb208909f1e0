#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What recordings take on the disk. Each folder is read once; what is counted and deleted comes out of that.
namespace tarnivel::recording {

struct StorageTotals {
    std::uint64_t files = 0;
    std::uint64_t bytes = 0;  // the sum of all that follow
    std::uint64_t coach_notes = 0;
    std::uint64_t telemetry = 0;
    std::uint64_t metadata = 0;
    std::uint64_t frames = 0;
    std::uint64_t scene_assets = 0;
    std::uint64_t other = 0;

    void add(std::string_view name, std::uint64_t size);  // of a file, from its recording's folder on
    void add(const StorageTotals& more);
    Json to_json() const;
    bool operator==(const StorageTotals&) const = default;
};

struct StoredFile {
    std::string name;  // from its recording's folder on, such as "scenes/full_match_playback.mp4"
    std::uint64_t bytes = 0;
};

struct StoredSession {
    std::filesystem::path root;
    std::filesystem::path folder;
    std::uint64_t modified_ms = 0;  // when any of it last changed; 0 when that can't be told
    std::vector<StoredFile> files;  // nothing that lies behind a link

    std::string id() const { return folder.filename().string(); }
    StorageTotals totals() const;
};

struct StoredRoot {
    std::filesystem::path folder;
    bool exists = false;
    std::vector<StoredSession> sessions;  // by their paths
    std::uint64_t other_bytes = 0;        // of what belongs to no recording

    std::uint64_t bytes() const;
};

// After its documents were changed: the age of a recording is that of its match. One millisecond more shows who
// remembers the documents by their times that they are new.
void keep_age(StoredSession& session);

StoredSession read_stored_session(const std::filesystem::path& root, const std::filesystem::path& folder);
StoredRoot read_stored_root(const std::filesystem::path& root);
std::vector<StoredRoot> read_stored_roots();

}
