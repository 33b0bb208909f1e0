/*
 * Decides whether something seen on the screen is still recent enough to use. fresh_evidence_frame
 * judges a whole record and returns its frame, which evidence_entry_is_fresh takes as the measure
 * for a single entry without checking the frame's own age again.
 */
#include "services/evidence/visual_evidence.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::evidence {

namespace {

constexpr std::uint64_t usual_span_ms = 1200, longest_span_ms = 3000;
constexpr std::uint64_t clock_tolerance_ms = 250;  // the clocks of the two processes differ a little

std::optional<std::uint64_t> first_u64(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (auto number = value[key].as_u64()) return number;
    return {};
}

// Relies on ms_since giving 0 when the second time lies before the first. At now 10000 with a span
// of 1200, times from 8800 to 10250 pass.
bool is_within(std::uint64_t observed_at_ms, std::uint64_t span_ms, std::uint64_t now_ms) {
    return ms_since(now_ms, observed_at_ms) <= clock_tolerance_ms && ms_since(observed_at_ms, now_ms) <= span_ms;
}

}

std::optional<std::uint64_t> evidence_observed_at_ms(const Json& evidence) {
    return first_u64(evidence, {"observedAtMs", "observed_at_ms"});
}

// A record may name its own span up to the limit, so 5000 becomes 3000. A 0 stays 0, and
// fresh_evidence_frame then refuses the record.
std::uint64_t evidence_span_ms(const Json& evidence) {
    return std::min(first_u64(evidence, {"freshForMs", "fresh_for_ms"}).value_or(usual_span_ms), longest_span_ms);
}

std::optional<double> unit_fraction(const Json& value) {
    const auto number = value.as_f64();
    return number && *number >= 0 && *number <= 1 ? number : std::nullopt;
}

std::optional<EvidenceFrame> fresh_evidence_frame(const Json& evidence, std::uint64_t now_ms) {
    const auto observed = evidence_observed_at_ms(evidence);
    if (evidence["availability"]["usable"] != Json(true) || !observed) return {};
    const std::uint64_t span = evidence_span_ms(evidence);
    const std::string_view id = first_nonempty_text(evidence, {"sourceFrameId", "source_frame_id"});
    if (span == 0 || id.empty() || !is_within(*observed, span, now_ms)) return {};
    return EvidenceFrame{id, *observed, span};
}

// What an entry leaves out doesn't count against it: without an id, time or age it passes as part
// of the frame. In a frame of 1200 an entry's span of 3000 is cut to 1200, while 400 holds.
bool evidence_entry_is_fresh(const Json& entry, const EvidenceFrame& frame, std::uint64_t now_ms) {
    const std::uint64_t usual = frame.fresh_for_ms;
    const std::uint64_t span =
        std::min({first_u64(entry, {"freshForMs", "fresh_for_ms"}).value_or(usual), usual, longest_span_ms});
    const std::string_view id = first_nonempty_text(entry, {"sourceFrameId", "source_frame_id"});
    const auto observed = evidence_observed_at_ms(entry);
    const double age = entry["frame_age_ms"].as_f64().value_or(0);
    return span > 0 && (id.empty() || id == frame.id) && (!observed || is_within(*observed, span, now_ms)) &&
           age <= static_cast<double>(span);
}

}
