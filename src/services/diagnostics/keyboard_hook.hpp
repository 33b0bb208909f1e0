#pragma once
#include "services/diagnostics/hook_latency.hpp"

namespace tarnivel::diagnostics {

// Whether the keyboard is followed, and how long the program takes for a key. Without locks, so that no key waits.
class KeyboardHook {
public:
    explicit KeyboardHook(const Clock& clock) : clock_(clock) {}

    void record_keyboard_hook_installed();
    void record_keyboard_hook_install_failed(std::int32_t error);
    void record_keyboard_hook_thread_stopped() { runs_ = false; }
    void record_routing_latency(Duration duration) { routing_.record_hook_latency(duration, clock_); }

    Json snapshot() const;

private:
    enum class Install : std::uint8_t { not_attempted, succeeded, failed };

    const Clock& clock_;
    std::atomic<Install> install_ = Install::not_attempted;
    std::atomic<std::int64_t> installed_at_ms_ = 0;
    std::atomic<std::int32_t> error_ = 0;
    std::atomic<bool> runs_ = false;
    LatencyCounter routing_;
};

}
