/*
 * Decides when a lesson may be requested and when a signal about it is worth sending. A request
 * passes opening_request_gate(), the lesson is then installed by set_teaching_queue(), and the two
 * signal functions return null until it has paragraphs. Both keep the newest signal in the state
 * but return it only when its key differs from the last one sent.
 */
#include "coach/advice/teaching_state.hpp"
#include <cmath>
#include "base/core/numbers.hpp"
#include "coach/facts/teaching_signal.hpp"

namespace tarnivel::coach {

bool TeachingState::signal_is_fresh(std::uint64_t now_ms) const {
    constexpr std::uint64_t holds_ms = 3000;
    // Inclusive: a signal refreshed at 10000 is fresh up to 13000. It also counts as fresh if the
    // clock reads earlier than the refresh.
    return now_ms <= signal_refreshed_at_ms + holds_ms;
}

bool opening_request_gate(TeachingState& state, std::uint64_t now_ms) {
    constexpr std::uint8_t most_attempts = 3;
    constexpr std::uint64_t between_ms = 10'000;
    if (state.request_pending || state.delivered_teaching_queue || state.request_attempts >= most_attempts ||
        pause_lasts(state.next_request_at_ms, now_ms, between_ms))
        return false;
    // The gate closes behind itself. Nothing here clears the flag, so the caller has to do so when
    // a request ends, or the remaining attempts are never allowed.
    state.request_pending = true;
    ++state.request_attempts;
    state.next_request_at_ms = now_ms + between_ms;
    return true;
}

void set_teaching_queue(TeachingState& state, Json teaching_queue, std::string session_key) {
    state.signal_queue = std::move(teaching_queue);
    // Forgetting the old signal and key makes the first signal for the new lesson go out, even if
    // it equals the last one for the old.
    state.last_signal = {};
    state.signal_key.clear();
    state.narration_session_key = std::move(session_key);
}

Json refresh_teaching_signal(TeachingState& state, const LiveMatch& match, double game_time, std::uint64_t now_ms) {
    constexpr double period = 5;  // seconds
    if (!state.has_paragraphs()) return {};
    Json signal = build_mainline_teaching_signal(match, game_time);
    if (signal.is_null()) return {};
    // Stored before the key is compared: a signal that is not returned still keeps
    // signal_is_fresh() true.
    state.last_signal = signal;
    state.signal_refreshed_at_ms = now_ms;

    std::string key;
    for (const char* part : {"level", "dead", "opponentDead", "opponentLevel", "opponentKeystone", "selfKeystone",
                             "selfSummonerSpells", "opponentSummonerSpells"})
        key += std::as_const(signal)[part].to_text() + "|";
    // The period number forces a repeat without any change: 62 s gives 12 and 65 s gives 13, so
    // the key differs.
    key += fmt::format("{}", std::floor(game_time / period));
    if (key == state.signal_key) return {};
    state.signal_key = std::move(key);
    return signal;
}

Json teaching_loading_signal(TeachingState& state, std::uint64_t now_ms) {
    constexpr std::uint64_t period_ms = 5000;
    if (!state.has_paragraphs()) return {};
    state.last_signal = Json::object({{"loading", true}});
    state.signal_refreshed_at_ms = now_ms;
    std::string key = fmt::format("loading:{}", now_ms / period_ms);
    if (key == state.signal_key) return {};
    state.signal_key = std::move(key);
    return state.last_signal;
}

}
