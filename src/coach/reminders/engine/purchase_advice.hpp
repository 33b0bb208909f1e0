#pragma once
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

// Tells the player when his gold first covers the next item of his build plan.
namespace tarnivel::coach {

struct ReminderEngineState;

struct PurchaseMoment {
    std::uint64_t now_ms = 0;
    bool is_english = false;
    bool may_shop = true;  // else it waits
};
std::optional<Json> purchase_advice_notice(ReminderEngineState& state, const Json& reading,
                                           const PurchaseMoment& moment);

// Whether the item is still the next one, and still affordable
bool purchase_notice_current(const Json& notice, const Json& reading);

}
