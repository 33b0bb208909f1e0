#pragma once
#include <cstdint>
#include <system_error>
#include "base/core/result.hpp"

namespace tarnivel {

// Few who tell of a failed write say that there was no room for it. This knows it of all that the thread has written
// since.
class FullDiskWatch {
public:
    FullDiskWatch() : before_(times_) {}
    bool was_full() const { return times_ != before_; }

    static void note() { ++times_; }

private:
    static thread_local std::uint64_t times_;
    const std::uint64_t before_;
};

// As file_failure(), for those who get an error code.
std::unexpected<Error> file_failure(std::error_code error);

}
