#pragma once
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

// Tells the player when his gold first covers the next item of his build plan.
namespace tarnivel::coach {

struct ReminderEngineState;

std::optional<Json> purchase_advice_notice(ReminderEngineState& state, const Json& reading, std::uint64_t now_ms,
                                           bool is_english);

// Whether the item is still the next one, and still affordable
bool purchase_notice_current(const Json& notice, const Json& reading);

}
