#pragma once
#include <cstdint>
#include <optional>
#include "base/core/clock.hpp"

namespace tarnivel::sidecar {

// Failed starts are tried again later and later, and after some nothing more happens until somebody begins anew.
struct StartupRetry {
    std::optional<TimePoint> next_attempt_at;
    std::uint32_t failures = 0;
};
inline constexpr std::uint32_t max_restarts = 5;

enum class StartFailure { failed, missing_executable };
bool startup_attempt_allowed(const StartupRetry& retry, TimePoint now);
void record_startup_failure(StartupRetry& retry, TimePoint now, StartFailure failure);

}
