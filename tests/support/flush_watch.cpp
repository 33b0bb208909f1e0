/*
 * Defines fsync and fdatasync for the whole program, notes the path of each file the first thread
 * flushes, and then lets the kernel do the flush.
 */
#include "support/flush_watch.hpp"
#include <sys/syscall.h>
#include <unistd.h>
#include <filesystem>
#include "base/core/async.hpp"

namespace tarnivel::test {

namespace {

// Built on first use, since a library may flush before this file's own statics would be ready.
Guarded<Json>& flushed() {
    static Guarded<Json> files(Json::array());
    return files;
}

int flush(long call, int file) {
    // On Linux only the first thread's id equals the process's.
    if (::gettid() == ::getpid()) {
        // With an error code a failed lookup gives an empty path; an exception would have to pass
        // through C callers.
        std::error_code unknown;
        const auto path = std::filesystem::read_symlink(fmt::format("/proc/self/fd/{}", file), unknown);
        flushed().lock()->push(path.string());
    }
    // Straight to the kernel: calling fsync() here would end up in this function again.
    return static_cast<int>(::syscall(call, file));
}

}

Json flushed_by_first_thread() { return flushed().copy(); }

}

// In the place of the system's own, also for the libraries that the program loads
extern "C" int fsync(int file) { return tarnivel::test::flush(SYS_fsync, file); }
extern "C" int fdatasync(int file) { return tarnivel::test::flush(SYS_fdatasync, file); }
