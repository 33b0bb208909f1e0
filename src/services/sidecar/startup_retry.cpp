/*
 * Spaces out attempts after failed starts and refuses more once max_restarts failures are
 * recorded.
 */
#include "services/sidecar/startup_retry.hpp"
#include <algorithm>

namespace tarnivel::sidecar {

bool startup_attempt_allowed(const StartupRetry& retry, TimePoint now) {
    return retry.failures < max_restarts && (!retry.next_attempt_at || now >= *retry.next_attempt_at);
}

void record_startup_failure(StartupRetry& retry, TimePoint now, StartFailure failure) {
    const std::uint32_t doublings = std::min(retry.failures, 4u);
    // Counted before this failure is added: 5, 10, 20, 40 s, then 80 cut to 60.
    const Duration delay =
        failure == StartFailure::missing_executable ? 30s : std::min<Duration>(5s * (1 << doublings), 60s);
    if (retry.failures < max_restarts) ++retry.failures;  // beyond it nothing is tried anyway
    retry.next_attempt_at = now + delay;
}

}
