#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>
#include <utility>
#include "base/core/result.hpp"

// Files that are too large to hold in memory, read and written piece by piece. Small ones: base/core/atomic_file.hpp.
namespace tarnivel {

// Why the last system call on a file failed: "not_found", "already_exists", else the system's text.
std::unexpected<Error> file_failure();

Result<> write_all(int descriptor, std::string_view data);

// An open file; closed when it ends.
class OpenFile {
public:
    explicit OpenFile(int descriptor) : descriptor_(descriptor) {}
    OpenFile(OpenFile&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    OpenFile& operator=(OpenFile&& other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~OpenFile();
    int descriptor() const { return descriptor_; }

private:
    int descriptor_;
};

// While it stays equal, nobody has written the file or put another one in its place.
struct FileState {
    std::uint64_t device = 0, inode = 0, size = 0;
    std::int64_t modified_ns = 0, changed_ns = 0;
    bool operator==(const FileState&) const = default;
};

class FileReader {
public:
    static Result<FileReader> open(const std::filesystem::path& path);  // "not_found" where there is none
    // Fills the buffer as far as the file reaches; less than its size only at the end.
    Result<std::size_t> read(char* buffer, std::size_t size);
    Result<> skip_to(std::uint64_t position);
    Result<std::uint64_t> size() const;  // fails with "not_a_file" for folders, pipes and the like
    Result<FileState> state() const;
    int descriptor() const { return file_.descriptor(); }

private:
    explicit FileReader(OpenFile file) : file_(std::move(file)) {}
    OpenFile file_;
};

class FileWriter {
public:
    enum class Existing { refuse, replace };  // "already_exists" when refused
    static Result<FileWriter> create(const std::filesystem::path& path, Existing existing = Existing::refuse);
    Result<> write(std::string_view data);  // all of it
    Result<> flush_to_disk();

private:
    explicit FileWriter(OpenFile file) : file_(std::move(file)) {}
    OpenFile file_;
};

// Programs that came as plain data must be allowed to run.
Result<> make_executable(const std::filesystem::path& path);

// Free bytes that this user may fill on the path's volume; folders that don't exist yet count for their nearest parent
// that does. Nothing when the system can't tell.
std::optional<std::uint64_t> available_disk_space(const std::filesystem::path& path);

}
