#pragma once
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

// What the sidecar must know of the match whose health bars it reads.
namespace tarnivel::sidecar {

// The player alone in the practice tool
struct PracticeSession {
    bool active = false;
    std::uint64_t last_progress_ms = 0, started_ms = 0;
    std::int64_t game_id = 0;
    double game_time = 0;
};

struct MatchState {
    bool classic_queue = false;  // a ranked or normal match on the usual map
    bool on_rift = false;
    PracticeSession practice;
};

// What the League client says of the running game
struct WatchedGame {
    bool in_game = false;
    std::int64_t game_id = 0;  // 0 when it isn't known
    std::optional<std::int64_t> queue_id;
};
std::optional<std::int64_t> queue_id_of(const Json& gameflow_session);

bool is_classic_queue(std::optional<std::int64_t> queue_id);  // a ranked or normal match on the usual map

void update_match_state(MatchState& state, const Json& snapshot, const WatchedGame& game, std::uint64_t now_ms);

}
