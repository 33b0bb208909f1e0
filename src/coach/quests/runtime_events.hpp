#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

// Evidence that the game has no event of: it is judged from how the players stand right now.
namespace tarnivel::coach {

struct RuntimeFinding {
    std::string_view method_id, type;
    double game_time = 0;
    std::int64_t id = 0;     // seconds: once for each of them
    std::string_view label;  // follows the time
    std::int64_t points = 1;
};
Json build_runtime_event(const RuntimeFinding& finding, Json evidence);

// The player, or another of his team, against who plays the same role for the other side
struct Duel {
    const LivePlayer &own, &opponent;
    MatchRole role;

    // None where one of the two isn't known
    std::optional<std::int64_t> creep_lead() const;
    std::optional<std::int64_t> level_lead() const;
};
Json duel_evidence(const Duel& duel, std::string_view condition);

// From how many creeps on a method counts a lead
std::int64_t needed_creep_lead(const Json& method);

// What an evaluator that holds players against each other says on a tick
struct RoleMetricRecord {
    std::string_view status;  // "observing" without an opponent, else "active", "completed" or "failed"
    std::vector<Json> progress_events;
};

}
