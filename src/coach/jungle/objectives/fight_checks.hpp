#pragma once
#include "coach/jungle/objectives/objective.hpp"

// What matters for the dragon and for the baron alone. Both name their reasons.
namespace tarnivel::coach {

// Both teams' living players, where the game tells, and what is known of the lanes
struct FightState {
    std::optional<int> allies_alive, enemies_alive;
    bool enemy_jungler_dead = false;
    bool entry_supported = false;  // a lane next to the monster can back the jungler
    bool lanes_blocked = false;

    bool leads_by(int players) const {
        return allies_alive && enemies_alive && *allies_alive >= *enemies_alive + players;
    }
};

// Whether the other team is dead, or so weakened that the dragon can be taken in a fight
bool evaluate_dragon_teamfight(const ObjectiveView& view, const FightState& state, ObjectiveReasons& reasons);

struct BaronApproach {
    bool is_risk = false;
    bool is_ready = false;  // the team holds the river in front of the pit
};
BaronApproach evaluate_baron_approach(const ObjectiveView& view, const FightState& state, ObjectiveReasons& reasons);

// None when neither the game nor the lanes tell.
std::optional<bool> is_enemy_role_dead(const ObjectiveView& view, std::string_view role);

}
