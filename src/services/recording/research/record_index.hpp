#pragma once
#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <utility>
#include <vector>
#include "base/core/async.hpp"
#include "services/recording/research/research_source.hpp"

// Where in a file of records what lies, so that a question reads only the lines that it asks for, and can prove that
// they are still the ones that were meant.
namespace tarnivel::recording {

// Tells cheaply whether a file is still the same. Fails with "source_missing", "source_size_limit", "source_unreadable"
// or "source_changed".
struct SourceFingerprint {
    std::uint64_t size = 0;
    std::uint64_t modified_ns = 0;
    std::string edge_sha256;  // of its first and last bytes
    bool operator==(const SourceFingerprint&) const = default;
};
Result<SourceFingerprint> source_fingerprint(const std::filesystem::path& file);

struct IndexedRecord {
    std::uint64_t offset = 0, bytes = 0;
    std::uint64_t time_ms = 0;
    std::uint64_t sequence = 0;  // the number of its line, from 1
    std::string sha256;          // of the line
    std::string segment;         // of the recording: an unbroken stretch
};

struct RecordIndex {
    SourceFingerprint fingerprint;
    std::string source_sha256;
    std::vector<IndexedRecord> entries;  // by time
    std::uint64_t parse_errors = 0, unbound_records = 0, untimed_records = 0, oversized_records = 0;
    Json minutes = Json::array();  // what each minute holds: services/recording/research/minute_records.hpp

    Json json() const;
    static Result<RecordIndex> read(const Json& document);  // "review_record_index_v2"
    bool is_sound(const ResearchSource& source) const;      // each line within the file, and in their order

    // The places of the entries from the start to the end, both included
    std::pair<std::size_t, std::size_t> within(std::uint64_t start_ms, std::uint64_t end_ms) const;
};

// Reads the whole file. A line that can't be used is counted; only a file that can't be read, or that changes
// meanwhile, fails.
Result<RecordIndex> build_record_index(const Scope& scope, const std::filesystem::path& file,
                                       const ResearchRequest& request, const ResearchSource& source);

}
