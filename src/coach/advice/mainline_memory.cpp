/*
 * Limits how often the opening is asked for and how often loading is signalled. The caller passes
 * the time in, and what was granted is written into the state it hands over.
 */
#include "coach/advice/mainline_memory.hpp"

namespace tarnivel::coach {

bool opening_request_gate(OpeningRequestGate& gate, std::uint64_t now_ms) {
    constexpr std::uint8_t most_attempts = 3;
    constexpr std::uint64_t between_ms = 10'000;
    // A refusal changes nothing. A request granted at 50'000 bars the next until 60'000, even if
    // in_flight is cleared sooner.
    if (gate.in_flight || !gate.result.is_null() || gate.attempts >= most_attempts || now_ms < gate.next_allowed_ms)
        return false;
    gate.in_flight = true;
    ++gate.attempts;
    gate.next_allowed_ms = now_ms + between_ms;
    return true;
}

Json teaching_loading_signal(TeachingState& state, std::uint64_t now_ms) {
    constexpr std::uint64_t period_ms = 5000;
    if (!state.active) return {};
    state.last_payload = Json::object({{"loading", true}});
    state.last_payload_at_ms = now_ms;
    // One key for each slot of 5 s: 10'000 and 14'999 both give "loading:2", so the second returns
    // null, though last_payload_at_ms has been renewed.
    std::string key = fmt::format("loading:{}", now_ms / period_ms);
    if (key == state.last_key) return {};
    state.last_key = std::move(key);
    return state.last_payload;
}

}
