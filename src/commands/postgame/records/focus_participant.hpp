#pragma once
#include <cstdint>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel::commands {

// The reviewed player's number in the match, from 1 to 10. Fails with "focus_missing" where a payload marks nobody or
// several, and with "focus_mismatch" where its timeline was made for another.
Result<std::int64_t> focus_participant(const Json& payload);

}
