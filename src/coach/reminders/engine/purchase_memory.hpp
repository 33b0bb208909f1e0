#pragma once
#include <cstdint>
#include <map>
#include <set>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What purchase advice rests on and has said, of one match; by item
struct PurchaseMemory {
    Json reading;  // the plan's last word, "native_build_purchase_context_v1"; null when it was for somebody else
    std::map<std::uint64_t, bool> was_affordable;
    std::set<std::uint64_t> noticed;
};

}
