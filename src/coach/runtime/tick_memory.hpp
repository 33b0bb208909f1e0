#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "coach/advice/lineup_overview.hpp"
#include "coach/advice/mainline_memory.hpp"
#include "coach/backend/mainline_requests.hpp"
#include "coach/backend/strategic_gate.hpp"

namespace tarnivel::coach {

// Why there is no plan, as the log was told last
struct RefusedPlan {
    std::string key;
    std::uint64_t logged_at_ms = 0;
};

// What the tick itself remembers of a match
struct TickMemory {
    bool in_game_session_active = false;  // a tick of this match has run its stages
    std::uint64_t seen_session_generation = 0;
    std::uint64_t heartbeat_at_ms = 0;
    bool watches_enemy_jungler = false;  // one of the player's reminders does

    RequestRecorder tips;
    StrategicGate strategies;
    std::uint64_t last_mainline_request_ms = 0;
    std::uint32_t mainline_requests = 0;
    std::uint64_t accepted_plans = 0;  // since the program started
    void apply(const MemoryUpdate& update);

    MainlineMemory mainline;
    LineupDelivery lineup;
    MatchTurns turns;
    RefusedPlan refused_plan;
};

}
