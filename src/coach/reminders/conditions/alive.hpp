#pragma once
#include <optional>
#include "base/core/json.hpp"
#include "coach/reminders/conditions/life_history.hpp"
#include "coach/reminders/conditions/truth.hpp"

// Conditions on who is alive and who returns soon.
namespace tarnivel::coach {

// The local player among all players; none for one who only watches
const Json* own_team_entry(const Json& snapshot);

// Nothing while the game's word isn't to be trusted
std::optional<bool> is_dead(const Json& player);

struct AliveCounts {
    int mine = 0, theirs = 0;
};
// Only of two full teams in which nobody's state is in doubt
std::optional<AliveCounts> alive_counts(const Json& snapshot);

// Of the kinds "alive_advantage", "alive_diff", "alive_lead_ending", "life_state" and "respawn_within"; the evidence
// tells whose lane is whose.
struct AliveAnswer {
    Truth truth = Truth::unknown;
    const Json* player = nullptr;  // of those it holds for, the one who returns first
};
AliveAnswer evaluate_alive_condition(const Json& condition, const Json& snapshot, const Json& evidence,
                                     const LifeHistory& history = {});

}
