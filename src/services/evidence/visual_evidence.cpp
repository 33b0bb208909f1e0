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

}

std::optional<std::uint64_t> evidence_observed_at_ms(const Json& evidence) {
    return first_u64(evidence, {"observedAtMs", "observed_at_ms"});
}

std::optional<std::string_view> fresh_evidence_hp_ratio(const Json& evidence, std::uint64_t now_ms) {
    const auto observed = evidence_observed_at_ms(evidence);
    if (evidence["availability"]["usable"] != Json(true) || !observed) return {};

    const std::uint64_t span =
        std::min(first_u64(evidence, {"freshForMs", "fresh_for_ms"}).value_or(usual_span_ms), longest_span_ms);
    const std::uint64_t ahead = ms_since(now_ms, *observed);
    const std::uint64_t age = ms_since(*observed, now_ms);
    if (span == 0 || ahead > clock_tolerance_ms || age > span) return {};

    const std::string_view frame = first_nonempty_text(evidence, {"sourceFrameId", "source_frame_id"});
    return frame.empty() ? std::nullopt : std::optional(frame);
}

}
