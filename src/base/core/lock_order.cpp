#include "base/core/lock_order.hpp"

#ifdef TN_DEBUG_CHECKS
#include <fmt/format.h>
#include <algorithm>
#include <vector>
#include "base/core/failures.hpp"

namespace tarnivel {

namespace {

struct Entry {
    const void* lock;
    int rank;
};
thread_local std::vector<Entry> held_by_this_thread;

}

HeldLock::HeldLock(const void* lock, int rank) : lock_(lock) {
    for (const Entry& held : held_by_this_thread) {
        if (held.lock == lock) panic("a thread takes a lock that it holds already");
        if (rank != 0 && held.rank >= rank)
            panic(fmt::format("a lock of rank {} is taken while one of rank {} is held", rank, held.rank));
    }
    held_by_this_thread.push_back({lock, rank});
}

HeldLock::~HeldLock() {
    if (lock_ != nullptr) std::erase_if(held_by_this_thread, [&](const Entry& held) { return held.lock == lock_; });
}

}
#endif
