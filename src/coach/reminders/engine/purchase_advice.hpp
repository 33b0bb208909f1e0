#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include "base/core/json.hpp"

// Tells the player when his gold first covers the next item of his build plan.
namespace tarnivel::coach {

struct ReminderEngineState;

// Of one match; by item
struct PurchaseMemory {
    Json reading;  // the plan's last word, "native_build_purchase_context_v1"; null when it was for somebody else
    std::map<std::uint64_t, bool> was_affordable;
    std::set<std::uint64_t> noticed;
};

std::optional<Json> purchase_advice_notice(ReminderEngineState& state, const Json& reading, std::uint64_t now_ms,
                                           bool is_english);

// Whether the item is still the next one, and still affordable
bool purchase_notice_current(const Json& notice, const Json& reading);

}
