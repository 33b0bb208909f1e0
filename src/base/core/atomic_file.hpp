#pragma once
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include "base/core/file_streams.hpp"
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// The one way to read and write files whose content must survive a crash.
namespace tarnivel {

namespace fs = std::filesystem;

// Fails with "not_found" where there is no file, "too_large" beyond the limit, else with the system's text.
Result<std::string> read_file(const fs::path& path, std::size_t limit = std::numeric_limits<std::size_t>::max());
Result<Json> read_json(const fs::path& path);

struct WriteOptions {
    bool only_owner = false;  // mode 0600
    bool make_folders = true;
    std::string temporary_name;  // beside the file; empty for a name of its own
    // False for what is soon written again: it survives the program's end, but perhaps not the machine's.
    bool flushes = true;
    // For replacing: asked once the new content is complete, and just before it takes the file's place. What fails here
    // leaves the old content.
    std::function<Result<>()> before_replacing;
};

// Readers see the old content or the new one, never a part: temporary file, flush, replace, folder flushed.
Result<> replace_file(const fs::path& path, std::string_view content, const WriteOptions& options = {});
Result<> replace_json(const fs::path& path, const Json& value, const WriteOptions& options = {});  // pretty

// Fails with "already_exists" where there is a file.
Result<> create_file(const fs::path& path, std::string_view content, const WriteOptions& options = {});

// One write for the whole line, its end included, so that lines of several writers never mix.
Result<> append_line(const fs::path& path, std::string_view line);

Result<> flush_to_disk(const fs::path& path);  // a file or a folder

// A file that stays open for appending whole lines.
class LineFile {
public:
    static Result<LineFile> open(const fs::path& path);
    Result<> append(std::string_view line);
    Result<> flush();
    std::uint64_t size() const { return size_; }

private:
    LineFile(OpenFile file, std::uint64_t size) : file_(std::move(file)), size_(size) {}
    OpenFile file_;
    std::uint64_t size_;
};

// True when the path is the folder or lies in it, compared by component after normalising.
bool lies_within(const fs::path& path, const fs::path& folder);

}
