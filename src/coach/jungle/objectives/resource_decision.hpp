#pragma once
#include "coach/jungle/objectives/objective_lanes.hpp"
#include "coach/jungle/objectives/objective_presence.hpp"

namespace tarnivel::coach {

enum class ObjectiveVerdict : std::uint8_t { risk, commit, skip, verify };

// Whether the jungler can take the next great monster, and all that this rests on
struct ObjectiveResourceDecision {
    std::optional<int> allies_alive, enemies_alive;
    ObjectiveReasons reasons;
    ObjectivePresence presence;
    Json enemy_jungle, team_power, jungle_power;
    bool not_spawned = false;
    bool outnumbered_by_two = false;
    bool enemy_jungler_on_objective_side = false;
    ObjectiveVerdict verdict = ObjectiveVerdict::verify;
};

// The enemy jungler as he stands to the monster
ObjectiveResourceDecision decide_objective_resource(const ObjectiveView& view, const ObjectiveLaneCoverage& lanes,
                                                    Json enemy_jungle);

}
