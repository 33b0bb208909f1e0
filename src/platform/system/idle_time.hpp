#pragma once
#include <cstdint>
#include <optional>

namespace tarnivel {

// For how long the user has touched neither keyboard nor mouse; nothing when that can't be told.
std::optional<std::uint64_t> system_idle_ms();

}
