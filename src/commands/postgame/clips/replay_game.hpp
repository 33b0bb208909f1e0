#pragma once
#include "services/live_client/replay_api.hpp"

namespace tarnivel::commands {

// What a replay showed before it was filmed, and in which process of the game
struct ReplayState {
    std::uint32_t process = 0;
    Json playback, render;
    double length() const;  // of the replay in seconds; 0 when unknown
};

// The game while it plays the replay of one match
class ReplayGame {
public:
    ReplayGame(live_client::ReplayApi api, std::int64_t game_id) : api_(std::move(api)), game_id_(game_id) {}
    const live_client::ReplayApi& api() const { return api_; }

    // Nothing while it isn't open, still loads, or plays another match.
    Result<std::optional<ReplayState>> state(const Scope& scope) const;
    // Fails with "replay_target_process_missing" or "replay_target_changed".
    Result<> check_process(const Scope& scope, std::uint32_t process) const;

    // These ask again until the game has really done it, three times at most.
    Result<> stop_recording(const Scope& scope) const;                      // else "replay_recording_stop_failed"
    Result<> restore(const Scope& scope, const ReplayState& before) const;  // else "replay_state_restore_failed"

private:
    using Check = std::function<bool(const Json& expected, const Json& now)>;
    bool change(const Scope& scope, std::string_view path, const Json& body, const Check& is_done) const;

    live_client::ReplayApi api_;
    std::int64_t game_id_;
};

}
