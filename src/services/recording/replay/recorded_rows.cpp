/*
 * Loads a recording's file as one text, cuts it into rows that are views into that text, and turns
 * the rows back into JSON records. Small requests read backwards from the end until enough records
 * are found, while large ones may read every row on several threads and put the results in file
 * order. Fully read compact samples stay in a small store behind a lock, found again by the path,
 * time and size of their file. The text has to outlive its rows, so each reader keeps it until the
 * records are made.
 */
#include "services/recording/replay/recorded_rows.hpp"
#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <ranges>
#include "base/core/async.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/parallel.hpp"
#include "services/recording/documents/compact_sample.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;

// From the end, until there are enough: of a long file mostly the last part is wanted.
std::vector<Json> last_records(std::span<const StoredRow> rows, std::size_t limit,
                               const std::function<Result<Json>(const StoredRow&)>& read) {
    // Only records that could be read count towards the limit. With five rows, a limit of 3 and an
    // unreadable fifth, rows 4, 3 and 2 are collected and then reversed to 2, 3, 4.
    std::vector<Json> records;
    for (const StoredRow& row : rows | std::views::reverse) {
        if (records.size() >= limit) break;
        if (auto record = read(row)) records.push_back(std::move(*record));
    }
    std::ranges::reverse(records);
    return records;
}

using Samples = std::vector<Json>;

// Long files keep several processors busy.
void each_place(std::size_t count, const std::function<void(std::size_t place)>& run) {
    // From 16 places on, `run` may be called on several threads at once, so it may write only to
    // what belongs to its own place.
    constexpr std::size_t worth_it = 16, most_threads = 4;
    in_parallel(count, count < worth_it ? 1 : most_threads, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) run(i);
    });
}

// What can't be read is left out.
Samples read_all(std::span<const StoredRow> rows, const std::function<Result<Json>(const StoredRow&)>& read) {
    // Each row has its own slot, so the threads need no lock and the order of the file is kept. A
    // slot left empty marks a row that couldn't be read.
    std::vector<std::optional<Json>> found(rows.size());
    each_place(rows.size(), [&](std::size_t i) {
        if (auto record = read(rows[i])) found[i] = std::move(*record);
    });
    Samples records;
    for (auto& record : found)
        if (record) records.push_back(*std::move(record));
    return records;
}

Result<Json> compact_sample(const StoredRow& row) { return read_sample_line(row.text); }

// Copies, because the samples may be shared with other callers through the store. The minimum is
// needed since std::span::last must not be asked for more than there is.
Samples last_of(const Samples& samples, std::size_t limit) {
    const auto last = std::span(samples).last(std::min(limit, samples.size()));
    Samples copies(last.size());
    each_place(last.size(), [&](std::size_t i) { copies[i] = last[i]; });
    return copies;
}

// What makes two reads of a file the same read
struct FileVersion {
    fs::path file;
    fs::file_time_type written;
    std::uintmax_t size = 0;
    bool operator==(const FileVersion&) const = default;

    // Without a time or a size there is no version, and so nothing is looked up or kept. The
    // canonical path lets two spellings of one file match; if it can't be had, the path as given
    // serves.
    static std::optional<FileVersion> of(const fs::path& file) {
        std::error_code failed;
        FileVersion version;
        version.written = fs::last_write_time(file, failed);
        if (!failed) version.size = fs::file_size(file, failed);
        if (failed) return {};
        version.file = fs::canonical(file, failed);
        if (failed) version.file = file;
        return version;
    }
};

// The compact samples of the last files that were read whole, the latest last. Reviews ask for one several times.
class ReadSamples {
public:
    // A hit moves to the end and gets a new time, so [A, B] becomes [B, A] when A is asked for.
    // This keeps the list ordered by `asked_at`, which the binary search in take_unused relies on.
    std::shared_ptr<const Samples> find(const FileVersion& version) {
        const auto found = std::ranges::find(files_, version, &File::version);
        if (found == files_.end()) return {};
        std::rotate(found, found + 1, files_.end());
        files_.back().asked_at = system_clock().now();
        return files_.back().samples;
    }
    // Two threads may both miss and read the same file, so an equal version is removed first. With
    // two files already there, a third pushes out the front one, which was asked for longest ago.
    void keep(FileVersion version, std::shared_ptr<const Samples> samples) {
        std::erase_if(files_, [&](const File& file) { return file.version == version; });
        if (files_.size() == most) files_.erase(files_.begin());
        files_.push_back({std::move(version), std::move(samples), system_clock().now()});
    }
    // Given back, so that so much memory isn't freed under the lock
    auto take_unused(Duration for_so_long) {
        // Everything up to the bound goes. With ten minutes given at 12:00, a file last asked for
        // at 11:45 is taken out and one from 11:55 stays.
        const auto used = std::ranges::upper_bound(files_, system_clock().now() - for_so_long, {}, &File::asked_at);
        std::vector<File> unused(std::move_iterator(files_.begin()), std::move_iterator(used));
        files_.erase(files_.begin(), used);
        return unused;
    }

private:
    static constexpr std::size_t most = 2;
    struct File {
        FileVersion version;
        std::shared_ptr<const Samples> samples;
        TimePoint asked_at;
    };
    std::vector<File> files_;
};
Guarded<ReadSamples> read_samples;

Samples compact_samples(const fs::path& path, std::size_t limit) {
    constexpr std::size_t whole_file_from = 1200;
    // Taken before the reading, so that a write during it shows as a different version afterwards.
    const auto before = FileVersion::of(path);
    // The lock is held only for the lookup. The shared pointer keeps the samples alive during the
    // copying, even if another thread drops them from the store.
    if (const auto known = before ? read_samples.lock()->find(*before) : nullptr) return last_of(*known, limit);

    const std::string text = read_file(path).value_or("");
    const auto rows = stored_rows(text);
    // Below 1200 only as much of the tail as needed is parsed, and that part isn't kept, as it
    // couldn't answer a larger request.
    if (limit < whole_file_from) return last_records(rows, limit, compact_sample);
    const auto samples = std::make_shared<const Samples>(read_all(rows, compact_sample));
    // A recording that goes on meanwhile isn't kept.
    if (before && before == FileVersion::of(path)) read_samples.lock()->keep(*before, samples);
    return last_of(*samples, limit);
}

}

std::vector<StoredRow> stored_rows(std::string_view content) {
    std::vector<StoredRow> rows;
    for (std::size_t begin = 0; begin < content.size();) {
        // Without a further newline, find gives npos and the minimum falls back to the last byte.
        // "ab\ncd" gives "ab\n" at 0 and "cd" at 3, with 3 and 5 as ends. The loop runs only for
        // content that isn't empty, so size() - 1 can't wrap.
        const std::size_t end = std::min(content.find('\n', begin), content.size() - 1) + 1;
        rows.push_back({begin, content.substr(begin, end - begin)});
        begin = end;
    }
    return rows;
}

// Undoes the row's own stored form first, because the context reference is expanded in the decoded
// sample. A failure of either step is returned, and the readers here then skip the row.
Result<Json> decode_recording_sample(ContextAnchorSource& source, const Json& stored, std::uint64_t offset) {
    Json sample = TRY(decode_stored_sample_row(stored));
    TRY(source.expand_replay_context_ref(sample, offset, decode_stored_sample_row));
    return sample;
}

std::vector<Json> read_recorded_samples(const fs::path& file, std::size_t limit, RecordContent content) {
    if (limit == 0) return {};
    if (content == RecordContent::compact_sample) return compact_samples(file, limit);
    const std::string text = read_file(file).value_or("");
    const auto rows = stored_rows(text);
    // If neither word occurs anywhere in the text, plain parsing is enough and the rows can be
    // read in parallel without a shared source. A word that occurs by chance only leads to the
    // slower way below.
    const bool stands_alone = !text.contains("replayContextRef") && !text.contains("storageEncoding");
    if (stands_alone && limit >= rows.size())
        return read_all(rows, [](const StoredRow& row) { return parse_json(row.text); });
    ContextAnchorSource source(file);
    return last_records(rows, limit, [&](const StoredRow& row) -> Result<Json> {
        return decode_recording_sample(source, TRY(parse_json(row.text)), row.offset);
    });
}

// The named variable outlives the lock, which ends with this statement, so the samples are
// released after it. As a mere temporary they would go while the lock is still held.
void forget_read_samples(Duration unused_for) { const auto unused = read_samples.lock()->take_unused(unused_for); }

std::vector<Json> read_matching_tail_records(const fs::path& file, std::size_t limit,
                                             std::span<const std::string_view> schemas) {
    const std::string text = read_file(file).value_or("");
    // Rows are dropped by a cheap text search before any parsing. Each remaining row carries its
    // own offset, so the gaps don't disturb the decoding.
    std::vector<StoredRow> rows = stored_rows(text);
    // Of a compressed record nobody sees what it is.
    std::erase_if(rows, [&](const StoredRow& row) {
        return !row.text.contains("storageEncoding") &&
               std::ranges::none_of(schemas, [&](std::string_view schema) { return row.text.contains(schema); });
    });
    ContextAnchorSource source(file);
    return last_records(rows, limit, [&](const StoredRow& row) -> Result<Json> {
        Json record = TRY(decode_recording_sample(source, TRY(parse_json(row.text)), row.offset));
        // The text search may have hit the name in some other member, so the decoded record
        // decides. A row that fails here doesn't count towards the limit.
        const auto schema = std::as_const(record)["schemaVersion"].as_text();
        if (!schema || std::ranges::find(schemas, *schema) == schemas.end()) return fail("other schema");
        return record;
    });
}

}
