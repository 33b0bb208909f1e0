#pragma once
#include <atomic>
#include <cstdint>
#include "base/core/clock.hpp"
#include "base/core/failures.hpp"

namespace tarnivel {

// Has every failure that nobody expected written to the log with its place and backtrace. Once; later calls do nothing.
// The marker hears of all of them, before anything else: the next start asks how this run ended.
void install_panic_hook(FailureHook record_panic_marker = {});

// One failure a minute is logged and passed on; those between are counted.
class PanicLog {
public:
    PanicLog(Clock& clock, FailureHook record_panic_marker, FailureHook previous)
        : clock_(clock), record_panic_marker_(std::move(record_panic_marker)), previous_(std::move(previous)) {}
    void handle_panic(const Failure& failure);

private:
    Clock& clock_;
    FailureHook record_panic_marker_;
    FailureHook previous_;
    std::atomic<std::uint64_t> last_logged_ms_ = 0;  // none yet
    std::atomic<std::uint64_t> suppressed_ = 0;
};

}
