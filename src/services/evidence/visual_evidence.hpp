#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// What was seen on the screen, as one record with a time, a life span and the frame that it was seen in.
namespace tarnivel::evidence {

// The frame that the record comes from, while the record can be used.
std::optional<std::string_view> fresh_evidence_hp_ratio(const Json& evidence, std::uint64_t now_ms);
inline bool evidence_hp_ratio_fresh(const Json& evidence, std::uint64_t now_ms) {
    return fresh_evidence_hp_ratio(evidence, now_ms).has_value();
}

std::optional<std::uint64_t> evidence_observed_at_ms(const Json& evidence);

}
