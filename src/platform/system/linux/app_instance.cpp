#include "platform/system/app_instance.hpp"
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include "base/core/env_flags.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/users.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

bool is_folder(const fs::path& path) {
    std::error_code error;
    return fs::is_directory(path, error);
}

// A folder that only the session's user can change: whoever could write there could keep the program from starting.
Result<fs::path> session_folder() {
    if (const fs::path folder = env_or("XDG_RUNTIME_DIR", ""); folder.is_absolute()) return folder;
    const uid_t user = session_user();
    if (const fs::path folder = "/run/user/" + std::to_string(user); is_folder(folder)) return folder;

    const fs::path folder = temporary_folder() / ("tarnivel-" + std::to_string(user));
    if (::mkdir(folder.c_str(), 0700) == 0 && ::geteuid() != user && ::chown(folder.c_str(), user, -1) != 0)
        return file_failure();
    struct stat found {};
    if (::lstat(folder.c_str(), &found) != 0) return file_failure();
    if (!S_ISDIR(found.st_mode) || found.st_uid != user || (found.st_mode & 077) != 0)
        return fail(folder.string() + " isn't a private folder of this user");
    return folder;
}

}

InstanceGuard create_instance_mutex(std::string_view name) {
    using enum InstanceGuard::Outcome;
    const auto folder = session_folder();
    if (!folder) return {.outcome = unavailable, .error = folder.error().text()};

    // Readable for all, so that copies with other rights can test the same lock. The sticky bit keeps it from clean-up.
    const fs::path path = *folder / replace_all(std::string(name), "\\", "-");
    auto file = std::make_shared<OpenFile>(::open(path.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 01644));
    // A guard that this user may not even look at belongs to a copy with higher rights.
    std::error_code error;
    if (file->descriptor() < 0 && errno == EACCES && fs::exists(path, error)) return {.outcome = already_running};
    if (file->descriptor() < 0) return {.outcome = unavailable, .error = file_failure().error().text()};

    // The lock goes with the open file: the system frees it when the process ends, however that happens.
    if (::flock(file->descriptor(), LOCK_EX | LOCK_NB) == 0) return {.outcome = acquired, .held = std::move(file)};
    if (errno == EWOULDBLOCK) return {.outcome = already_running};
    return {.outcome = unavailable, .error = file_failure().error().text()};
}

}
