/*
 * Reads a file of JSON lines once and notes for each usable line where it lies, its time and its
 * digest. LineReader hands out lines one by one, IndexBuilder looks at them in parallel batches,
 * then counts them in file order and finally sorts them by time. A fingerprint taken before and
 * after the reading shows whether the file changed meanwhile. The finished index can be written as
 * JSON and read back; is_sound then checks the order on which the binary search in within relies.
 */
#include "services/recording/research/record_index.hpp"
#include <algorithm>
#include <chrono>
#include <optional>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/parallel.hpp"
#include "base/core/record_reader.hpp"
#include "services/recording/documents/record_time.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/research/minute_records.hpp"
#include "services/recording/research/record_projection.hpp"

namespace tarnivel::recording {

namespace {

// 536870912 bytes. Checked on the size in source_fingerprint and again while reading, since a file
// can grow in between.
constexpr std::uint64_t largest_file = 512 << 20;
constexpr std::string_view schema = "review_record_index_v2", byte_order_mark = "\xEF\xBB\xBF";

// The bytes include the newline, so offset plus bytes is where the next line begins. They are
// counted in full for an oversized line too.
struct Line {
    std::uint64_t offset = 0, bytes = 0;
    std::string text;  // empty for one that is too long
    bool is_oversized = false;
};

// One line after the other, with the digest of all that was read. Only one is held at a time.
class LineReader {
public:
    LineReader(FileReader file, std::size_t longest) : file_(std::move(file)), longest_(longest) {}

    // Joins pieces of the buffer until a newline or the end of the file. A last line without a
    // newline is still returned. An empty line has one byte, its newline, so zero bytes can only
    // mean the end.
    Result<std::optional<Line>> next() {
        Line line{.offset = offset_};
        bool is_whole = false;
        while (!is_whole) {
            // Refilled only when the buffer is used up, because fill overwrites it from the start.
            if (begin_ == end_ && !TRY(fill())) break;
            const std::string_view rest(buffer_.data() + begin_, end_ - begin_);
            const std::size_t newline = rest.find('\n');
            is_whole = newline != rest.npos;
            const std::string_view part = rest.substr(0, is_whole ? newline + 1 : rest.size());
            begin_ += part.size();
            line.bytes += part.size();
            // Checked for each piece, so that a line without end can't go on past the limit.
            if (line.offset + line.bytes > largest_file) return fail("source_size_limit");
            // Once too long, a line stays so and its text is dropped, which keeps the memory
            // within the longest record. The rest is still read for the offset and the digest:
            // with a longest of 10, pieces of 8 and 7 bytes give no text but 15 bytes.
            line.is_oversized |= line.bytes > longest_;
            if (line.is_oversized)
                line.text.clear();
            else
                line.text += part;
        }
        offset_ += line.bytes;
        return line.bytes ? std::optional(std::move(line)) : std::nullopt;
    }

    // Covers what was read so far, so it is the digest of the file only after next has returned
    // nothing.
    std::string finish() { return to_hex(hasher_.finish()); }

private:
    // Returns false at the end of the file. The digest takes the raw bytes here, before they are
    // split into lines, so oversized lines count in it as well.
    Result<bool> fill() {
        const auto read = file_.read(buffer_.data(), buffer_.size());
        if (!read) return fail("source_read_failed");
        hasher_.add({buffer_.data(), *read});
        begin_ = 0;
        end_ = *read;
        return *read > 0;
    }

    FileReader file_;
    const std::size_t longest_;
    Hasher hasher_{Digest::sha256};
    std::string buffer_ = std::string(1 << 18, '\0');
    std::size_t begin_ = 0, end_ = 0;
    std::uint64_t offset_ = 0;
};

// What became of one line
struct Looked {
    // Unreadable is the default, so an empty Looked counts as a parse error.
    enum class As : std::uint8_t { unreadable, of_others, without_time, usable };
    As as = As::unreadable;
    IndexedRecord entry;
    Json shown;  // of a sample
};

// Keeps references to the file, request and source, which must outlive it. Good for one build,
// since index_ is moved out at the end.
class IndexBuilder {
public:
    IndexBuilder(const fs::path& file, const ResearchRequest& request, const ResearchSource& source)
        : file_(file), request_(request), source_(source), minutes_(source.name) {}

    Result<RecordIndex> build(const Scope& scope) {
        // Taken before the file is opened, so that a change at any time during the reading shows
        // in the comparison below.
        index_.fingerprint = TRY(source_fingerprint(file_));
        auto opened = FileReader::open(file_);
        if (!opened) return fail("source_unreadable");
        LineReader lines(*std::move(opened), source_.longest_record);
        std::vector<Line> batch;
        do {
            // Asked before each batch, so a build can be ended without reading the rest of a long
            // file.
            TRY(scope.check());
            batch = TRY(read_batch(lines));
            take(batch);
        } while (!batch.empty());

        index_.source_sha256 = lines.finish();
        // Offsets and digests from a file that changed halfway would belong to no single state of
        // it, so the whole index is given up.
        if (TRY(source_fingerprint(file_)) != index_.fingerprint) return fail("source_changed_during_index");
        std::ranges::stable_sort(index_.entries, {},
                                 [](const IndexedRecord& entry) { return std::pair(entry.time_ms, entry.sequence); });
        index_.minutes = minutes_.take();
        return std::move(index_);
    }

private:
    // Returns fewer lines than the most only at the end of the file, and none once nothing is
    // left, which ends the loop in build.
    static Result<std::vector<Line>> read_batch(LineReader& lines) {
        constexpr std::size_t most_lines = 64;
        std::vector<Line> batch;
        while (batch.size() < most_lines) {
            auto line = TRY(lines.next());
            if (!line) break;
            batch.push_back(*std::move(line));
        }
        return batch;
    }

    void take(const std::vector<Line>& batch) {
        constexpr std::size_t most_threads = 4;
        // One slot for each line, written by the one thread that has that line in its range, so no
        // lock is needed. Shared counters and minutes are touched only in the loop after it.
        std::vector<Looked> looked(batch.size());
        in_parallel(batch.size(), most_threads, [&](std::size_t begin, std::size_t end) {
            // One for each range, so that the threads share none.
            ContextAnchorSource context(file_);
            for (std::size_t i = begin; i < end; ++i)
                if (!batch[i].is_oversized) looked[i] = look_at(batch[i], context);
        });
        for (std::size_t i = 0; i < batch.size(); ++i) {
            ++sequence_;
            if (batch[i].is_oversized)
                ++index_.oversized_records;
            else
                count(looked[i]);
        }
    }

    Looked look_at(const Line& line, ContextAnchorSource& context) const {
        std::string_view text = line.text;
        // The mark can stand only at the start of the file. It is hidden from the parser alone;
        // the bytes and digest of the entry still include it, as they describe the line as it is
        // stored.
        if (line.offset == 0 && text.starts_with(byte_order_mark)) text.remove_prefix(byte_order_mark.size());
        const auto stored = parse_json(text);
        const auto record = stored ? decode_recording_sample(context, *stored, line.offset) : stored;
        if (!record) return {};
        // Asked before the time, so a record of another match counts as unbound even if it has no
        // time.
        if (!record_matches_request(*record, request_)) return {.as = Looked::As::of_others};
        const auto time = recorded_time_ms(*record);
        if (!time) return {.as = Looked::As::without_time};
        // The segment in timeV2 goes first. If it is there but isn't text, the segment becomes
        // "unknown" without a look at timeQuality.
        const Json* segment = record->at_pointer("/timeV2").find("segmentId");
        if (!segment) segment = record->at_pointer("/timeQuality").find("segmentId");
        // The sequence stays 0 here, because lines are looked at in parallel; count sets it in
        // file order.
        return {.as = Looked::As::usable,
                .entry = {.offset = line.offset,
                          .bytes = line.bytes,
                          .time_ms = *time,
                          .sha256 = sha256_hex(line.text),
                          .segment = std::string(segment ? segment->as_text().value_or("unknown") : "unknown")},
                .shown = source_.holds_states() ? project_research_record(*record, source_, *time, 0) : Json()};
    }

    void count(Looked& looked) {
        if (looked.as == Looked::As::unreadable) ++index_.parse_errors;
        if (looked.as == Looked::As::of_others) ++index_.unbound_records;
        if (looked.as == Looked::As::without_time) ++index_.untimed_records;
        if (looked.as != Looked::As::usable) return;
        IndexedRecord& entry = looked.entry;
        entry.sequence = sequence_;
        // An oversized line may hide anything, so the stretch counts as broken there. After the
        // first one, segment "a" becomes "a:after_oversized:1", and after the second
        // "a:after_oversized:2".
        if (index_.oversized_records) entry.segment += fmt::format(":after_oversized:{}", index_.oversized_records);
        minutes_.count(entry.time_ms);
        if (source_.holds_states()) minutes_.add_state(entry.time_ms, looked.shown);
        index_.entries.push_back(std::move(entry));
    }

    const fs::path& file_;
    const ResearchRequest& request_;
    const ResearchSource& source_;
    RecordIndex index_;
    MinuteRecords minutes_;
    std::uint64_t sequence_ = 0;
};

}

Result<SourceFingerprint> source_fingerprint(const fs::path& file) {
    constexpr std::size_t edge = 4096;
    std::error_code missing, unreadable;
    const std::uint64_t size = fs::file_size(file, missing);
    const auto written = fs::last_write_time(file, unreadable);
    if (missing || unreadable) return fail("source_missing");
    if (size > largest_file) return fail("source_size_limit");
    auto reader = FileReader::open(file);
    if (!reader) return fail("source_unreadable");
    // Room for the first 4096 bytes and, in a larger file, the last 4096. They may overlap: at
    // 5000 bytes the second part starts at 904. A file of up to 4096 bytes is taken whole, once.
    std::string edges(std::min<std::uint64_t>(size, edge) + (size > edge ? edge : 0), '\0');
    const std::size_t first = std::min<std::size_t>(size, edge);
    // Fewer bytes than the size just promised count as a change. An empty file asks for 0 bytes
    // and passes.
    if (reader->read(edges.data(), first).value_or(0) != first) return fail("source_changed");
    if (size > edge) {
        if (!reader->skip_to(size - edge)) return fail("source_unreadable");
        if (reader->read(edges.data() + first, edge).value_or(0) != edge) return fail("source_changed");
    }
    const auto changed = std::chrono::file_clock::to_sys(written).time_since_epoch();
    return SourceFingerprint{
        .size = size,
        .modified_ns = static_cast<std::uint64_t>(std::max<std::int64_t>(std::chrono::nanoseconds(changed).count(), 0)),
        .edge_sha256 = sha256_hex(edges)};
}

// The names must match those in read, which refuses a document with another schema_version.
Json RecordIndex::json() const {
    Json::Items records;
    for (const IndexedRecord& entry : entries)
        records.push_back(Json::object({{"offset", entry.offset},
                                        {"bytes", entry.bytes},
                                        {"time_ms", entry.time_ms},
                                        {"sequence", entry.sequence},
                                        {"sha256", entry.sha256},
                                        {"segment", entry.segment}}));
    return Json::object({{"schema_version", schema},
                         {"fingerprint", Json::object({{"size", fingerprint.size},
                                                       {"modified_ns", fingerprint.modified_ns},
                                                       {"edge_sha256", fingerprint.edge_sha256}})},
                         {"source_sha256", source_sha256},
                         {"entries", std::move(records)},
                         {"parse_errors", parse_errors},
                         {"unbound_records", unbound_records},
                         {"untimed_records", untimed_records},
                         {"oversized_records", oversized_records},
                         {"minutes", minutes}});
}

// A member that doesn't fit is noted by its reader and fails at result(). Entries have their own
// readers and are checked one by one, so the first bad entry ends the reading.
Result<RecordIndex> RecordIndex::read(const Json& document) {
    RecordReader read(document);
    if (read.text("schema_version") != schema) read.refuse("schema_version");
    RecordReader print(read.value("fingerprint"));
    RecordIndex index{.fingerprint = {.size = print.u64("size"),
                                      .modified_ns = print.u64("modified_ns"),
                                      .edge_sha256 = print.text("edge_sha256")},
                      .source_sha256 = read.text("source_sha256")};
    for (const Json& record : read.value("entries").items()) {
        RecordReader entry(record);
        index.entries.push_back({.offset = entry.u64("offset"),
                                 .bytes = entry.u64("bytes"),
                                 .time_ms = entry.u64("time_ms"),
                                 .sequence = entry.u64("sequence"),
                                 .sha256 = entry.text("sha256"),
                                 .segment = entry.text("segment")});
        TRY(entry.result());
    }
    index.parse_errors = read.u64("parse_errors");
    index.unbound_records = read.u64("unbound_records");
    index.untimed_records = read.u64("untimed_records");
    index.oversized_records = read.u64("oversized_records");
    index.minutes = read.value("minutes");
    TRY(print.result());
    TRY(read.result());
    return index;
}

// The offset is compared with the size first, so the subtraction can't wrap below zero. In a file
// of 1000 bytes, an entry at 900 may have 100 bytes but not 101.
bool RecordIndex::is_sound(const ResearchSource& source) const {
    // 24 hours in milliseconds.
    constexpr std::uint64_t latest_ms = 86'400'000;
    const auto fits = [&](const IndexedRecord& entry) {
        return entry.bytes <= source.longest_record && entry.offset <= fingerprint.size &&
               entry.bytes <= fingerprint.size - entry.offset && entry.time_ms <= latest_ms;
    };
    return std::ranges::all_of(entries, fits) && std::ranges::is_sorted(entries, {}, &IndexedRecord::time_ms);
}

// Returns the first place and the one after the last, and needs entries sorted by time. For times
// 10, 20, 20, 30, asking from 20 to 30 gives 1 and 4. If the start lies after the end, the maximum
// makes the range empty instead of reversed.
std::pair<std::size_t, std::size_t> RecordIndex::within(std::uint64_t start_ms, std::uint64_t end_ms) const {
    const auto first = std::ranges::lower_bound(entries, start_ms, {}, &IndexedRecord::time_ms);
    const auto last = std::ranges::upper_bound(entries, end_ms, {}, &IndexedRecord::time_ms);
    const auto place = [&](auto found) { return static_cast<std::size_t>(found - entries.begin()); };
    return {place(first), std::max(place(first), place(last))};
}

Result<RecordIndex> build_record_index(const Scope& scope, const fs::path& file, const ResearchRequest& request,
                                       const ResearchSource& source) {
    return IndexBuilder(file, request, source).build(scope);
}

}
