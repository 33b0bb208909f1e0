#pragma once
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <span>
#include <string_view>
#include <vector>
#include "base/core/clock.hpp"
#include "services/recording/replay/context_references.hpp"

// Reads the lines that recordings have written. What can't be read is left out.
namespace tarnivel::recording {

struct StoredRow {
    std::uint64_t offset = 0;  // where it begins in its file
    std::string_view text;     // with its end, where it has one
};
std::vector<StoredRow> stored_rows(std::string_view content);

// The sample as it was before it was stored. The source is of the same file as the row.
Result<Json> decode_recording_sample(ContextAnchorSource& source, const Json& stored, std::uint64_t offset);

// The last ones of a file, in its order. Of samples only what reviews read of them, without the facts for a replay.
enum class RecordContent { whole, compact_sample };
std::vector<Json> read_recorded_samples(const std::filesystem::path& file, std::size_t limit, RecordContent content);
// Compact samples of whole matches are kept for the next question, which comes soon or not at all: they take hundreds
// of megabytes. This forgets what nobody has asked for since so long.
void forget_read_samples(Duration unused_for = Duration::zero());

// The last ones whose `schemaVersion` is one of these
std::vector<Json> read_matching_tail_records(const std::filesystem::path& file, std::size_t limit,
                                             std::span<const std::string_view> schemas);

}
