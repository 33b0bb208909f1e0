/*
 * Lowers the process's file size limit for as long as an object lives, then puts back the limit
 * and the signal handling.
 */
#pragma once
#include <sys/resource.h>
#include <csignal>

namespace tarnivel::test {

// No file grows beyond this size while it lives.
class FullDisk {
public:
    // Unless ignored, SIGXFSZ would kill the process; now the write fails with an error instead.
    explicit FullDisk(rlim_t size = 0) : signal_(std::signal(SIGXFSZ, SIG_IGN)) {
        ::getrlimit(RLIMIT_FSIZE, &before_);
        // The hard limit stays, as an unprivileged process couldn't raise it again afterwards.
        const rlimit full{size, before_.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() {
        ::setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, signal_);
    }
    FullDisk(const FullDisk&) = delete;

private:
    void (*signal_)(int);
    rlimit before_{};
};

}
