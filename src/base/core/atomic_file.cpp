#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <atomic>
#include <cerrno>
#include <system_error>
#include <utility>
#include "base/core/atomic_copy.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/full_disk.hpp"
#include "base/core/own_files.hpp"

namespace tarnivel {

namespace {

Result<> make_folder_of(const fs::path& path) {
    std::error_code error;
    if (path.has_parent_path()) fs::create_directories(path.parent_path(), error);
    if (error) return file_failure(error);
    return {};
}

// The new content, complete and flushed, under a name beside the file; removed unless it took the file's place.
class TemporaryFile {
public:
    using Fill = std::function<Result<>(int descriptor)>;
    static Result<TemporaryFile> write(const fs::path& target, const Fill& fill, const WriteOptions& options) {
        if (options.make_folders) TRY(make_folder_of(target));
        TemporaryFile file(TRY(open_own_folder(target.parent_path())), target.filename(), options.flushes);
        const OpenFile open = TRY(file.create(options));
        TRY(fill(open.descriptor()));
        if (options.flushes && ::fsync(open.descriptor()) != 0) return file_failure();
        return file;
    }

    TemporaryFile(TemporaryFile&& other) noexcept
        : folder_(std::move(other.folder_)),
          target_(std::move(other.target_)),
          name_(std::exchange(other.name_, {})),
          flushes_(other.flushes_) {}
    ~TemporaryFile() {
        if (!name_.empty()) ::unlinkat(folder_.descriptor(), name_.c_str(), 0);
    }

    Result<> replace_target() {
        const int folder = folder_.descriptor();
        // Who can't read what is there doesn't know what he would take away.
        if (::faccessat(folder, target_.c_str(), R_OK, AT_EACCESS) != 0 && errno == EACCES) return file_failure();
        if (::renameat(folder, name_.c_str(), folder, target_.c_str()) != 0) return file_failure();
        name_.clear();
        return flush_folder();
    }
    Result<> become_target() const {  // never replaces
        const int folder = folder_.descriptor();
        if (::linkat(folder, name_.c_str(), folder, target_.c_str(), 0) != 0) return file_failure();
        return flush_folder();
    }

private:
    TemporaryFile(OpenFile folder, const fs::path& target, bool flushes)
        : folder_(std::move(folder)), target_(target), flushes_(flushes) {}

    Result<OpenFile> create(const WriteOptions& options) {
        const int mode = options.only_owner ? 0600 : 0644;
        if (!options.temporary_name.empty()) {
            // Left behind by a crash, and perhaps readable for others
            ::unlinkat(folder_.descriptor(), options.temporary_name.c_str(), 0);
            return create(options.temporary_name, mode);
        }
        static std::atomic<unsigned> count = 0;
        for (;;) {
            auto file = create(fmt::format("{}.{}-{}.tmp", target_, ::getpid(), ++count), mode);
            if (file || file.error().cause() != "already_exists") return file;
        }
    }

    Result<OpenFile> create(std::string name, int mode) {
        OpenFile file = TRY(open_in(folder_, name, O_WRONLY | O_CREAT | O_EXCL, mode));
        name_ = std::move(name);
        return file;
    }

    Result<> flush_folder() const {
        if (!flushes_) return {};
        // Some file systems can't flush a folder by itself.
        const OpenFile readable = TRY(open_in(folder_, ".", O_RDONLY, 0));
        if (::fsync(readable.descriptor()) != 0 && errno != EINVAL) return file_failure();
        return {};
    }

    OpenFile folder_;
    std::string target_, name_;
    bool flushes_;
};

TemporaryFile::Fill with(std::string_view content) {
    return [content](int descriptor) { return write_all(descriptor, content); };
}

TemporaryFile::Fill with_content_of(const fs::path& source) {
    return [&source](int descriptor) -> Result<> {
        FileReader reader = TRY(FileReader::open(source));
        std::string part(1 << 18, '\0');
        while (const std::size_t count = TRY(reader.read(part.data(), part.size())))
            TRY(write_all(descriptor, std::string_view(part).substr(0, count)));
        return {};
    };
}

Result<> replace(const fs::path& path, const TemporaryFile::Fill& fill, const WriteOptions& options) {
    TemporaryFile file = TRY(TemporaryFile::write(path, fill, options));
    if (options.before_replacing) TRY(options.before_replacing());
    return file.replace_target();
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
    return replace(path, with(content), options);
}

Result<> replace_with_copy(const fs::path& path, const fs::path& source, const WriteOptions& options) {
    return replace(path, with_content_of(source), options);
}

Result<> replace_json(const fs::path& path, const Json& value, const WriteOptions& options) {
    return replace_file(path, value.to_pretty_text(), options);
}

Result<> create_file(const fs::path& path, std::string_view content, const WriteOptions& options) {
    return TRY(TemporaryFile::write(path, with(content), options))
    .become_target();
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
