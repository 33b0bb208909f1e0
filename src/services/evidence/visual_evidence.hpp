#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// What was seen on the screen, as one record with a time, a life span and the frame that it was seen in.
namespace tarnivel::evidence {

// The frame that a record comes from
struct EvidenceFrame {
    std::string_view id;
    std::uint64_t observed_at_ms = 0, fresh_for_ms = 0;
};
// None when the record can't be used any more.
std::optional<EvidenceFrame> fresh_evidence_frame(const Json& evidence, std::uint64_t now_ms);
inline std::optional<std::string_view> fresh_evidence_hp_ratio(const Json& evidence, std::uint64_t now_ms) {
    const auto frame = fresh_evidence_frame(evidence, now_ms);
    return frame ? std::optional(frame->id) : std::nullopt;
}
inline bool evidence_hp_ratio_fresh(const Json& evidence, std::uint64_t now_ms) {
    return fresh_evidence_hp_ratio(evidence, now_ms).has_value();
}

std::optional<std::uint64_t> evidence_observed_at_ms(const Json& evidence);
std::uint64_t evidence_span_ms(const Json& evidence);  // for how long it holds from then on

std::optional<double> unit_fraction(const Json& value);  // a number from 0 to 1

// One thing within such a record, an icon or a health bar: it may have been seen earlier than the rest.
bool evidence_entry_is_fresh(const Json& entry, const EvidenceFrame& frame, std::uint64_t now_ms);

}
