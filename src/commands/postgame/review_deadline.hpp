#pragma once
#include <optional>
#include "base/core/clock.hpp"

namespace tarnivel::commands {

inline constexpr Duration review_request_timeout = 11min;

// Until when a deep review may be tried again; others have no common limit.
inline std::optional<TimePoint> deep_review_deadline(bool is_deep, const Clock& clock) {
    return is_deep ? std::optional(clock.now() + review_request_timeout) : std::nullopt;
}

}
