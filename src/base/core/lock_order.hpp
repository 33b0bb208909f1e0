#pragma once
#include <utility>

namespace tarnivel {

// Stands beside a held lock. Debug builds panic, rather than hang, when a thread takes a lock that it holds already,
// or takes locks with a rank in another than ascending order. Rank 0: no place in an order. Release builds do nothing.
// (Orders that nobody ranked are watched by the thread sanitizer.)
class HeldLock {
public:
#ifdef TN_DEBUG_CHECKS
    HeldLock(const void* lock, int rank);
    HeldLock(HeldLock&& other) noexcept : lock_(std::exchange(other.lock_, nullptr)) {}
    ~HeldLock();

private:
    const void* lock_;
#else
    constexpr HeldLock(const void*, int) {}
#endif
};

}
