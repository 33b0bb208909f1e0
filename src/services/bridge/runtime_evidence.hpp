#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::bridge {

inline constexpr std::uint64_t evidence_lasts_ms = 10'000;

// Takes what pages, local clients and coach stages know of the running match out of their loosely shaped documents and
// keeps it. The kind says who reported; "realtime_tip" never carries a plan, and none of the coach's own cards replaces
// a fresh report of somebody else. True when anything was found.
bool ingest_runtime_evidence(BridgeState& state, const Json& payload, std::string_view kind);

// The stored record with its age, while it is young enough; else null.
Json fresh_runtime_evidence(const BridgeState& state, std::uint64_t max_age_ms = evidence_lasts_ms);
void clear_runtime_evidence(BridgeState& state);

// The first of two spellings that has a value, here or inside the usual wrappers ("data", "payload", ...).
const Json* find_value_deep(const Json& value, std::string_view key, std::string_view other_key);

}
