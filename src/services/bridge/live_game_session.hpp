#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"

namespace tarnivel::bridge {

struct LiveGameSessionView {
    enum class State { idle, active, pending, ended };
    State state = State::idle;
    GamePhase end_phase{};  // when ended
    std::string reason;     // when ended; "unknown" when none is stored
    std::optional<GamePhase> last_end_phase;
    std::uint64_t ended_count = 0;
};

// Whether a game is really being played, from witnesses that often disagree: the client's phase, its game id, and the
// game's own clock and roster. Time-outs are applied by every call, with the monotonic milliseconds passed in.
struct LiveGameSessionTracker {
    std::optional<std::uint64_t> pending_since;
    std::optional<std::uint64_t> last_progress_at;
    std::optional<std::int64_t> game_id;
    std::optional<double> last_game_time;
    std::optional<std::string_view> end_reason;
    GamePhase phase{};
    std::optional<std::string> roster;
    std::optional<GamePhase> end_phase;
    std::uint64_t ended_count = 0;
    bool active = false;
    bool ended = false;
    bool live_confirmed = false;
    bool saw_pregame = false;
    std::uint8_t failure_count = 0;
};

LiveGameSessionView observe_live_game_session(LiveGameSessionTracker& tracker, GamePhase phase,
                                              std::optional<std::int64_t> game_id, std::uint64_t now);
LiveGameSessionView observe_live_client_failure(LiveGameSessionTracker& tracker, std::uint64_t now);
LiveGameSessionView observe_live_client_snapshot(LiveGameSessionTracker& tracker, bool time_valid, double game_time,
                                                 std::optional<std::string> roster, std::uint64_t now);

}
