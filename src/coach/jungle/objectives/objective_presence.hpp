#pragma once
#include "coach/jungle/objectives/objective.hpp"

namespace tarnivel::coach {

// Who is at the monster's pit. An enemy whose place isn't known may be there too.
struct ObjectivePresence {
    std::vector<std::string> ready_allies;  // champions; the player counts
    std::vector<std::string> nearby_enemies, unlocated_enemies;
    std::vector<std::string> missing;  // codes for what isn't known or isn't so
    bool enemy_aced = false, roster_complete = false;
    std::optional<bool> self_near, self_ready;

    std::size_t most_enemies() const { return nearby_enemies.size() + unlocated_enemies.size(); }
    bool is_self_set() const { return self_near == true && self_ready == true && roster_complete; }
    bool has_help() const { return enemy_aced || ready_allies.size() >= 2; }
    bool covers_enemies() const { return ready_allies.size() >= most_enemies(); }
    bool is_clear() const { return is_self_set() && has_help() && covers_enemies(); }
};
ObjectivePresence evaluate_objective_presence(const ObjectiveView& view);
Json objective_presence_json(const ObjectivePresence& presence);

}
