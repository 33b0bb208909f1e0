#include "base/core/own_files.hpp"
#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <array>
#include <cerrno>
#include <climits>
#include "base/core/session_user.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

constexpr int most_links = 40;  // as many as the system follows

// A negative number where there is a link on the way, or none of the folder.
int open_without_links(const fs::path& folder) {
    constexpr int flags = O_PATH | O_DIRECTORY | O_CLOEXEC;
    const open_how how{.flags = flags, .mode = 0, .resolve = RESOLVE_NO_SYMLINKS};
    const fs::path inside = folder / ".";  // some disks are only there once somebody looks into them
    const auto opened = static_cast<int>(::syscall(SYS_openat2, AT_FDCWD, inside.c_str(), &how, sizeof how));
    // A system from before 2020 can't tell, and some containers of that age forbid what they don't know.
    const bool is_unknown = opened < 0 && (errno == ENOSYS || errno == EPERM);
    return is_unknown ? ::open(inside.c_str(), flags) : opened;
}

// The same way, with where it leads in place of its first link
Result<fs::path> follow_first_link(const fs::path& folder) {
    fs::path way;
    for (auto part = folder.begin(); part != folder.end(); ++part) {
        if (part->empty()) continue;
        const OpenFile next(::open((way / *part).c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
        struct stat found {};
        if (next.descriptor() < 0 || ::fstat(next.descriptor(), &found) != 0) return file_failure();
        if (!S_ISLNK(found.st_mode)) {
            way /= *part;
            continue;
        }
        if (!is_player(found.st_uid)) return fail("foreign_link");
        std::array<char, PATH_MAX> target{};
        const ssize_t size = ::readlinkat(next.descriptor(), "", target.data(), target.size());
        if (size < 0) return file_failure();
        way /= std::string_view(target.data(), static_cast<std::size_t>(size));
        while (++part != folder.end()) way /= *part;
        return way;
    }
    return way;  // it has gone meanwhile
}

}

Result<OpenFile> open_own_folder(const fs::path& folder) {
    fs::path way = folder.empty() ? fs::path(".") : folder;
    for (int links = 0; links <= most_links; ++links) {
        OpenFile opened(open_without_links(way));
        if (opened.descriptor() >= 0) return opened;
        if (errno != ELOOP) return file_failure();
        way = TRY(follow_first_link(way));
    }
    errno = ELOOP;
    return file_failure();
}

Result<OpenFile> open_in(const OpenFile& folder, const fs::path& name, int flags, unsigned mode) {
    OpenFile opened(::openat(folder.descriptor(), name.c_str(), flags | O_CLOEXEC | O_NOFOLLOW, mode));
    if (opened.descriptor() < 0) return file_failure();
    return opened;
}

Result<OpenFile> open_for_appending(const fs::path& path) {
    const auto open = [&]() -> Result<OpenFile> {
        const OpenFile folder = TRY(open_own_folder(path.parent_path()));
        return open_in(folder, path.filename(), O_WRONLY | O_APPEND | O_CREAT, 0600);
    };
    auto file = open();
    if (file || file.error().cause() != "not_found") return file;
    std::error_code error;
    fs::create_directories(path.parent_path(), error);
    if (error) return fail(error.message());
    return open();
}

fs::path path_to(const OpenFile& file) { return fs::path("/proc/self/fd") / std::to_string(file.descriptor()); }

}
