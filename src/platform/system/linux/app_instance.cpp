#include "platform/system/app_instance.hpp"
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <climits>
#include <cstring>
#include "base/core/env_flags.hpp"
#include "base/core/own_files.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/users.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

using enum InstanceGuard::Outcome;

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

// File servers pass on to all machines only what locks a file that is open for writing.
Result<OpenFile> open_lock_file(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    return open_in(TRY(open_own_folder(folder)), "running.lock", O_RDWR | O_CREAT, 0600);
}

// The lock goes with the open file: the system frees it when the process ends, however that happens.
InstanceGuard lock(std::shared_ptr<OpenFile> file) {
    if (::flock(file->descriptor(), LOCK_EX | LOCK_NB) == 0) return {.outcome = acquired, .held = std::move(file)};
    if (errno == EWOULDBLOCK) return {.outcome = already_running};
    return {.outcome = unavailable, .error = file_failure().error().text()};
}

}

InstanceGuard create_instance_mutex(std::string_view name) {
    const auto folder = session_folder();
    if (!folder) return {.outcome = unavailable, .error = folder.error().text()};

    // Readable for all, so that copies with other rights can test the same lock. The sticky bit keeps it from clean-up.
    const fs::path path = *folder / replace_all(std::string(name), "\\", "-");
    OpenFile file(::open(path.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 01644));
    // A guard that this user may not even look at belongs to a copy with higher rights.
    std::error_code error;
    if (file.descriptor() < 0 && errno == EACCES && fs::exists(path, error)) return {.outcome = already_running};
    if (file.descriptor() < 0) return {.outcome = unavailable, .error = file_failure().error().text()};
    return lock(std::make_shared<OpenFile>(std::move(file)));
}

InstanceGuard lock_data_folder(const fs::path& folder) {
    auto file = open_lock_file(folder);
    if (!file) return {.outcome = unavailable, .error = file.error().text()};
    const auto held = std::make_shared<OpenFile>(*std::move(file));
    InstanceGuard guard = lock(held);
    std::string machine(HOST_NAME_MAX + 1, '\0');
    if (guard.outcome == already_running) {
        const ssize_t size = ::pread(held->descriptor(), machine.data(), machine.size(), 0);
        guard.machine = machine.substr(0, static_cast<std::size_t>(std::max<ssize_t>(size, 0)));
    } else if (guard.outcome == acquired && ::gethostname(machine.data(), machine.size()) == 0) {
        machine.resize(std::strlen(machine.c_str()));
        // Whoever can't read it hears only that there is another one.
        if (::ftruncate(held->descriptor(), 0) == 0 && write_all(held->descriptor(), machine))
            static_cast<void>(::fsync(held->descriptor()));
    }
    return guard;
}

}
