#include "services/recording/replay/recorded_rows.hpp"
#include <algorithm>
#include <functional>
#include <ranges>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/compact_sample.hpp"

namespace tarnivel::recording {

namespace {

// From the end, until there are enough: of a long file mostly the last part is wanted.
std::vector<Json> last_records(std::span<const StoredRow> rows, std::size_t limit,
                               const std::function<Result<Json>(const StoredRow&)>& read) {
    std::vector<Json> records;
    for (const StoredRow& row : rows | std::views::reverse) {
        if (records.size() >= limit) break;
        if (auto record = read(row)) records.push_back(std::move(*record));
    }
    std::ranges::reverse(records);
    return records;
}

Result<Json> compact_sample(const StoredRow& row) {
    const Json sample = TRY(decode_stored_sample_row(TRY(parse_json(row.text))));
    Json compact = build_telemetry_sample(sample);
    if (!compact.is_object()) return compact;
    for (const char* key : {"replayContext", "replayContextRef"}) compact.erase(key);
    for (const char* key : {"game_id", "game_time_ms", "recordingSessionId", "eventId"})
        if (const Json* value = sample.find(key)) compact.set(key, *value);
    return compact;
}

}

std::vector<StoredRow> stored_rows(std::string_view content) {
    std::vector<StoredRow> rows;
    for (std::size_t begin = 0; begin < content.size();) {
        const std::size_t end = std::min(content.find('\n', begin), content.size() - 1) + 1;
        rows.push_back({begin, content.substr(begin, end - begin)});
        begin = end;
    }
    return rows;
}

Result<Json> decode_recording_sample(ContextAnchorSource& source, const Json& stored, std::uint64_t offset) {
    Json sample = TRY(decode_stored_sample_row(stored));
    TRY(source.expand_replay_context_ref(sample, offset, decode_stored_sample_row));
    return sample;
}

std::vector<Json> read_recorded_samples(const std::filesystem::path& file, std::size_t limit, RecordContent content) {
    const std::string text = read_file(file).value_or("");
    ContextAnchorSource source(file);
    return last_records(stored_rows(text), limit, [&](const StoredRow& row) -> Result<Json> {
        if (content == RecordContent::compact_sample) return compact_sample(row);
        return decode_recording_sample(source, TRY(parse_json(row.text)), row.offset);
    });
}

std::vector<Json> read_matching_tail_records(const std::filesystem::path& file, std::size_t limit,
                                             std::span<const std::string_view> schemas) {
    const std::string text = read_file(file).value_or("");
    std::vector<StoredRow> rows = stored_rows(text);
    // Of a compressed record nobody sees what it is.
    std::erase_if(rows, [&](const StoredRow& row) {
        return !row.text.contains("storageEncoding") &&
               std::ranges::none_of(schemas, [&](std::string_view schema) { return row.text.contains(schema); });
    });
    ContextAnchorSource source(file);
    return last_records(rows, limit, [&](const StoredRow& row) -> Result<Json> {
        Json record = TRY(decode_recording_sample(source, TRY(parse_json(row.text)), row.offset));
        const auto schema = std::as_const(record)["schemaVersion"].as_text();
        if (!schema || std::ranges::find(schemas, *schema) == schemas.end()) return fail("other schema");
        return record;
    });
}

}
