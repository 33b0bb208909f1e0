/*
 * Lists the log files with a byte limit for each, and reads the end of one file within such a
 * limit. What goes wrong with a file is told by a word in its error field; a file that isn't there
 * is no error and leaves exists false.
 */
#include "services/diagnostics/log_tails.hpp"
#include <algorithm>
#include "base/core/file_streams.hpp"
#include "base/core/runtime_log.hpp"
#include "base/core/text.hpp"

namespace tarnivel::diagnostics {

std::vector<LogFileForSupport> log_files_for_support() {
    constexpr std::size_t kib = 1024;
    std::vector<LogFileForSupport> files;
    for (const LogFileRow& row : log_files) {
        // The row is known by its address, so the loop has to take references; a copy would never
        // match.
        const bool is_main = &row == &log_files[std::size_t(LogSlot::application)];
        files.push_back({std::string(row.name), "current", (is_main ? 2048 : 128) * kib});
        for (int copy = 1; copy <= row.copies; ++copy)
            files.push_back({fmt::format("{}.{}", row.name, copy), "previous", (is_main ? 1024 : 64) * kib});
    }
    files.push_back({"main.log", "legacy", 512 * kib});  // of older versions
    return files;
}

LogTail read_log_tail(const std::filesystem::path& path, std::size_t most_bytes) {
    auto file = FileReader::open(path);
    if (!file && file.error().cause() == "not_found") return {};
    LogTail tail{.exists = true};
    if (!file) {
        tail.error = "open_failed";
        return tail;
    }
    const auto state = file->state();
    if (!state) {
        tail.error = "metadata_failed";
        return tail;
    }
    tail.bytes = state->size;
    // A time before 1970 is negative and would turn into a huge number as unsigned, so it stays
    // unset.
    if (state->modified_ns >= 0) tail.modified_at_ms = std::uint64_t(state->modified_ns) / 1'000'000;
    tail.truncated = tail.bytes > most_bytes;
    if (tail.truncated && !file->skip_to(tail.bytes - most_bytes)) {
        tail.error = "seek_failed";
        return tail;
    }

    // In pieces: what stands before a damaged place of the disk is kept.
    std::string text;
    std::vector<char> piece(64 << 10);
    // A file of 300 KiB with a limit of 128 is read from 172 KiB on, in pieces of at most 64. The
    // limit also holds when the log grows meanwhile.
    while (text.size() < std::min<std::uint64_t>(tail.bytes, most_bytes)) {
        const auto read = file->read(piece.data(), std::min(piece.size(), most_bytes - text.size()));
        if (!read) tail.error = "read_failed";
        if (read.value_or(0) == 0) break;
        text.append(piece.data(), *read);
    }
    // The cut can fall inside a line, whose rest is dropped; a text without a line break stays
    // whole.
    if (tail.truncated)
        if (const std::size_t line_end = text.find('\n'); line_end != text.npos) text.erase(0, line_end + 1);
    tail.kept_bytes = text.size();
    tail.text = repair_utf8(text);
    return tail;
}

}
