/*
 * Carries the last game time that was heard forward by the time since then: 600 s heard 2,000 ms
 * ago gives 602, and after more than 15,000 ms there is no answer.
 */
#include "services/bridge/match_clock.hpp"
#include "base/core/monotonic.hpp"
#include "services/bridge/bridge_inner.hpp"

namespace tarnivel::bridge {

std::optional<double> match_clock(const BridgeState& state) {
    constexpr double longest_silence_ms = 15'000;
    const std::uint64_t now = monotonic_ms(state.clock());
    const auto inner = state.inner.lock();
    const LiveGameSessionTracker& session = inner->live_game_session;
    if (!session.last_game_time || !session.last_progress_at) return {};
    // Progress stamped later than now counts as no time passed, where a bare unsigned subtraction
    // would wrap.
    const auto since = static_cast<double>(now - std::min(now, *session.last_progress_at));
    return since <= longest_silence_ms ? std::optional(*session.last_game_time + since / 1000) : std::nullopt;
}

}
