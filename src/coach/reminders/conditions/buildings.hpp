#pragma once
#include <map>
#include <set>
#include <string_view>
#include <vector>
#include "base/game/lane_paths.hpp"
#include "base/game/structures.hpp"
#include "coach/reminders/conditions/condition_context.hpp"

// Which turrets and inhibitors still stand, by what the game has told of the match.
namespace tarnivel::coach {

enum class BuildingState : std::uint8_t { destroyed, standing, unknown };

struct Buildings {
    struct Building {
        StructurePoint point;
        BuildingState state = BuildingState::standing;
    };
    std::vector<Building> all;
    bool is_known = false;  // false when something fell of which nobody can say what it was
    // The game doesn't say which of the two turrets at a nexus is gone, only how many are.
    std::map<std::string_view, std::set<std::string_view>> fallen_nexus_turrets;  // by team; the game's names
};
Buildings buildings_of(const LiveMatch& match);

Truth near_team_structure(const Buildings& buildings, std::string_view team, MapPoint point);
bool in_team_base_area(std::string_view team, MapPoint point);
Truth base_structure_down(const Buildings& buildings, std::string_view team);  // one of the turrets before the base

// Whether the side that the condition names has taken a building just now
Truth evaluate_recent_structure_kill(const Json& condition, const ConditionContext& context);

// How many turrets of a side have fallen, or whether an inhibitor is down
ConditionAnswer evaluate_structure_state(const Json& condition, const ConditionContext& context);

}
