#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::diagnostics {

// A file of the log, and how much of its end support gets
struct LogFileForSupport {
    std::string name, kind;  // "current", "previous", "legacy"
    std::size_t most_bytes;
};
std::vector<LogFileForSupport> log_files_for_support();

struct LogTail {
    bool exists = false;
    std::uint64_t bytes = 0;     // of the whole file
    std::size_t kept_bytes = 0;  // of the text as it stands in the file
    std::optional<std::uint64_t> modified_at_ms;
    bool truncated = false;
    std::string_view error;  // what couldn't be done with a file that exists
    std::string text;        // from the beginning of a line
};
LogTail read_log_tail(const std::filesystem::path& path, std::size_t most_bytes);

}
