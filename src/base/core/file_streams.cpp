/*
 * Reads and writes files through POSIX descriptors, each owned by an OpenFile that closes it.
 * Failed system calls go through file_failure(), which has fixed words for a missing and an
 * existing file and counts a full disk for FullDiskWatch. It reads errno, so nothing that might
 * change errno may come between the failed call and it.
 */
#include "base/core/file_streams.hpp"
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <cerrno>
#include <system_error>
#include "base/core/full_disk.hpp"
#include "base/core/own_files.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

// Each thread counts for itself. The count is never set back; a watch compares it with its value
// at the watch's own start.
thread_local std::uint64_t FullDiskWatch::times_ = 0;

std::unexpected<Error> file_failure() { return file_failure({errno, std::generic_category()}); }

std::unexpected<Error> file_failure(std::error_code error) {
    if (error == std::errc::no_such_file_or_directory) return fail("not_found");
    if (error == std::errc::file_exists) return fail("already_exists");
    // A used-up quota counts as a full disk too.
    if (error == std::errc::no_space_on_device || error.value() == EDQUOT) FullDiskWatch::note();
    return fail(error.message());
}

OpenFile::~OpenFile() {
    if (descriptor_ >= 0) ::close(descriptor_);
}

Result<FileReader> FileReader::open(const fs::path& path) {
    const int descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return file_failure();
    return FileReader(OpenFile(descriptor));
}

Result<std::size_t> FileReader::read(char* buffer, std::size_t size) {
    std::size_t filled = 0;
    while (filled < size) {
        const ssize_t count = ::read(file_.descriptor(), buffer + filled, size - filled);
        // An interrupted read falls through both tests below and is tried again.
        if (count < 0 && errno != EINTR) return file_failure();
        // Only 0 means the end: of 100 bytes asked for, 60 may come first and 40 in the next
        // round.
        if (count == 0) break;
        if (count > 0) filled += static_cast<std::size_t>(count);
    }
    return filled;
}

Result<> FileReader::skip_to(std::uint64_t position) {
    if (::lseek(file_.descriptor(), static_cast<off_t>(position), SEEK_SET) < 0) return file_failure();
    return {};
}

Result<std::uint64_t> FileReader::size() const {
    struct stat status {};
    if (::fstat(file_.descriptor(), &status) != 0) return file_failure();
    if (!S_ISREG(status.st_mode)) return fail("not_a_file");
    return static_cast<std::uint64_t>(status.st_size);
}

Result<FileState> FileReader::state() const {
    struct stat status {};
    if (::fstat(file_.descriptor(), &status) != 0) return file_failure();
    const auto ns = [](const timespec& time) { return std::int64_t{time.tv_sec} * 1'000'000'000 + time.tv_nsec; };
    // The time of change is kept beside that of modification because a program can set the latter
    // back, but not the former.
    return FileState{.device = status.st_dev,
                     .inode = status.st_ino,
                     .size = static_cast<std::uint64_t>(status.st_size),
                     .modified_ns = ns(status.st_mtim),
                     .changed_ns = ns(status.st_ctim)};
}

Result<FileWriter> FileWriter::create(const fs::path& path, Existing existing) {
    // O_EXCL makes check and creation one step, so two writers can't both create the file; O_TRUNC
    // empties the old one at once.
    const int flags = O_WRONLY | O_CREAT | (existing == Existing::refuse ? O_EXCL : O_TRUNC);
    return FileWriter(TRY(open_in(TRY(open_own_folder(path.parent_path())), path.filename(), flags, 0644)));
}

Result<> write_all(int descriptor, std::string_view data) {
    while (!data.empty()) {
        const ssize_t count = ::write(descriptor, data.data(), data.size());
        if (count < 0 && errno != EINTR) return file_failure();
        if (count > 0) data.remove_prefix(static_cast<std::size_t>(count));
    }
    return {};
}

Result<> FileWriter::write(std::string_view data) { return write_all(file_.descriptor(), data); }

Result<> FileWriter::flush_to_disk() {
    if (::fsync(file_.descriptor()) != 0) return file_failure();
    return {};
}

Result<> make_executable(const fs::path& path) {
    constexpr auto everybody = fs::perms::owner_exec | fs::perms::group_exec | fs::perms::others_exec;
    std::error_code error;
    // Added to the present rights; replacing them would take away reading and writing.
    fs::permissions(path, everybody, fs::perm_options::add, error);
    if (error) return fail(error.message());
    return {};
}

std::optional<std::uint64_t> available_disk_space(const fs::path& path) {
    // Made absolute so that the climb ends at the root, which is its own parent. With only /data
    // present, /data/new/deep is measured at /data.
    fs::path place = fs::absolute(path);
    std::error_code error;
    while (!fs::exists(place, error) && place != place.parent_path()) place = place.parent_path();
    const fs::space_info space = fs::space(place, error);
    if (error) return {};
    return space.available;
}

}
