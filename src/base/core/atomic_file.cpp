#include "base/core/atomic_file.hpp"
#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <atomic>
#include <cerrno>
#include <system_error>
#include <utility>
#include "base/core/file_streams.hpp"

namespace tarnivel {

namespace {

Result<> make_folder_of(const fs::path& path) {
    std::error_code error;
    if (path.has_parent_path()) fs::create_directories(path.parent_path(), error);
    if (error) return fail(error.message());
    return {};
}

// The new content, complete and flushed, under a name beside the file; removed unless it took the file's place.
class TemporaryFile {
public:
    static Result<TemporaryFile> write(const fs::path& target, std::string_view content, const WriteOptions& options) {
        if (options.make_folders) TRY(make_folder_of(target));
        TemporaryFile file;
        const OpenFile open = TRY(file.create(target, options));
        TRY(write_all(open.descriptor(), content));
        if (::fsync(open.descriptor()) != 0) return file_failure();
        return file;
    }

    TemporaryFile(TemporaryFile&& other) noexcept : path_(std::exchange(other.path_, {})) {}
    ~TemporaryFile() {
        if (!path_.empty()) ::unlink(path_.c_str());
    }
    const fs::path& path() const { return path_; }
    void gone() { path_.clear(); }

private:
    TemporaryFile() = default;

    Result<OpenFile> create(const fs::path& target, const WriteOptions& options) {
        const fs::path folder = target.parent_path();
        const int mode = options.only_owner ? 0600 : 0644;
        if (!options.temporary_name.empty()) {
            const fs::path path = folder / options.temporary_name;
            ::unlink(path.c_str());  // left behind by a crash, and perhaps readable for others
            return create(path, mode);
        }
        static std::atomic<unsigned> count = 0;
        for (;;) {
            const std::string name = fmt::format("{}.{}-{}.tmp", target.filename().string(), ::getpid(), ++count);
            auto file = create(folder / name, mode);
            if (file || file.error().cause() != "already_exists") return file;
        }
    }

    Result<OpenFile> create(const fs::path& path, int mode) {
        const int descriptor = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        if (descriptor < 0) return file_failure();
        path_ = path;
        return OpenFile(descriptor);
    }

    fs::path path_;
};

Result<> flush_folder_of(const fs::path& path) {
    const fs::path folder = path.parent_path();
    return flush_to_disk(folder.empty() ? fs::path(".") : folder);
}

Result<OpenFile> open_for_appending(const fs::path& path) {
    const auto open = [&] { return ::open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600); };
    int descriptor = open();
    if (descriptor < 0 && errno == ENOENT) {
        TRY(make_folder_of(path));
        descriptor = open();
    }
    if (descriptor < 0) return file_failure();
    return OpenFile(descriptor);
}

// What didn't fit is taken back: on a full disk the next line would go on in the middle of this one.
Result<std::size_t> write_line(int descriptor, std::string_view line) {
    std::string whole;
    whole.reserve(line.size() + 1);
    whole.append(line).append("\n");
    std::size_t written = 0;
    off_t begin = 0;
    while (written < whole.size()) {
        const ssize_t more = ::write(descriptor, whole.data() + written, whole.size() - written);
        if (more < 0 && errno == EINTR) continue;
        if (more < 0) {
            auto failure = file_failure();
            struct stat now {};
            const bool is_last = ::fstat(descriptor, &now) == 0 && now.st_size == begin + off_t(written);
            if (written > 0 && is_last && ::ftruncate(descriptor, begin) != 0) return file_failure();
            return failure;
        }
        if (written == 0) begin = ::lseek(descriptor, 0, SEEK_CUR) - more;
        written += std::size_t(more);
    }
    return written;
}

}

Result<std::string> read_file(const fs::path& path, std::size_t limit) {
    FileReader file = TRY(FileReader::open(path));
    struct stat found {};
    if (::fstat(file.descriptor(), &found) != 0) return file_failure();
    // One byte more than expected tells in one read that nothing follows. Files under /proc say that they are empty.
    const std::size_t expected = found.st_size > 0 ? static_cast<std::size_t>(found.st_size) : 4096;
    std::string content(std::min(expected, limit) + 1, '\0');
    std::size_t used = 0;
    for (;;) {
        used += TRY(file.read(content.data() + used, content.size() - used));
        if (used < content.size()) break;
        if (used > limit) return fail("too_large");
        content.resize(std::min(content.size() * 2, limit) + 1);
    }
    content.resize(used);
    return content;
}

Result<Json> read_json(const fs::path& path) { return parse_json(TRY(read_file(path))); }

Result<> replace_file(const fs::path& path, std::string_view content, const WriteOptions& options) {
    TemporaryFile file = TRY(TemporaryFile::write(path, content, options));
    if (options.before_replacing) TRY(options.before_replacing());
    if (::rename(file.path().c_str(), path.c_str()) != 0) return file_failure();
    file.gone();
    return flush_folder_of(path);
}

Result<> replace_json(const fs::path& path, const Json& value, const WriteOptions& options) {
    return replace_file(path, value.to_pretty_text(), options);
}

Result<> create_file(const fs::path& path, std::string_view content, const WriteOptions& options) {
    const TemporaryFile file = TRY(TemporaryFile::write(path, content, options));
    if (::link(file.path().c_str(), path.c_str()) != 0) return file_failure();  // never replaces
    return flush_folder_of(path);
}

Result<> append_line(const fs::path& path, std::string_view line) {
    const OpenFile file = TRY(open_for_appending(path));
    TRY(write_line(file.descriptor(), line));
    return {};
}

Result<> flush_to_disk(const fs::path& path) {
    const int descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return file_failure();
    const OpenFile file(descriptor);
    // Some file systems can't flush a folder by itself.
    if (::fsync(descriptor) != 0 && errno != EINVAL) return file_failure();
    return {};
}

Result<LineFile> LineFile::open(const fs::path& path) {
    OpenFile file = TRY(open_for_appending(path));
    struct stat found {};
    if (::fstat(file.descriptor(), &found) != 0) return file_failure();
    return LineFile(std::move(file), static_cast<std::uint64_t>(found.st_size));
}

Result<> LineFile::append(std::string_view line) {
    size_ += TRY(write_line(file_.descriptor(), line));
    return {};
}

Result<> LineFile::flush() {
    if (::fsync(file_.descriptor()) != 0) return file_failure();
    return {};
}

bool lies_within(const fs::path& path, const fs::path& folder) {
    const auto plain = [](const fs::path& any) {
        const fs::path normal = fs::absolute(any).lexically_normal();
        return normal.has_filename() ? normal : normal.parent_path();  // without a final slash
    };
    const fs::path inner = plain(path), outer = plain(folder);
    return std::ranges::mismatch(outer, inner).in1 == outer.end();
}

}
