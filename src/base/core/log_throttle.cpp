/*
 * Decides under a lock whether a message passes; a held-back one leaves last_ alone, so steady
 * calls still get one through.
 */
#include "base/core/log_throttle.hpp"
#include <utility>

namespace tarnivel {

std::optional<std::uint64_t> LogThrottle::pass(TimePoint now) {
    std::lock_guard lock(mutex_);
    if (last_ && now - *last_ < period_) {
        ++held_back_;
        return {};
    }
    last_ = now;
    return std::exchange(held_back_, 0);
}

}
