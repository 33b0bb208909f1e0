/*
 * Keeps a list, for each thread, of the locks it holds, in debug builds only. The constructor
 * checks a new lock against the whole list before adding it, and the destructor takes it out
 * again.
 */
#include "base/core/lock_order.hpp"

#ifdef TN_DEBUG_CHECKS
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include <span>
#include "base/core/failures.hpp"

namespace tarnivel {

namespace {

struct Entry {
    const void* lock;
    int rank;
};

// Without a destructor, because objects that end after this thread's own values may still lock.
struct Held {
    std::array<Entry, 32> entries;
    std::size_t count;
};
thread_local constinit Held held{};

}

HeldLock::HeldLock(const void* lock, int rank) : lock_(lock) {
    for (const Entry& other : std::span(held.entries).first(held.count)) {
        if (other.lock == lock) panic("a thread takes a lock that it holds already");
        // Equal ranks panic too: a lock of rank 3 can't be taken while another of rank 3 is held.
        if (rank != 0 && other.rank >= rank)
            panic(fmt::format("a lock of rank {} is taken while one of rank {} is held", rank, other.rank));
    }
    if (held.count == held.entries.size()) panic("a thread holds too many locks");
    held.entries[held.count++] = {lock, rank};
}

HeldLock::~HeldLock() {
    const auto end = held.entries.begin() + static_cast<std::ptrdiff_t>(held.count);
    const auto own = std::find_if(held.entries.begin(), end, [&](const Entry& entry) { return entry.lock == lock_; });
    // Locks may be released in any order. The last entry fills the gap, so the list isn't sorted
    // by time or rank.
    if (own != end) *own = held.entries[--held.count];
}

}
#endif
