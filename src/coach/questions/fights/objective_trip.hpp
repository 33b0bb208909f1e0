#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"
#include "coach/questions/fights/fight_gates.hpp"
#include "coach/questions/fights/known_places.hpp"

namespace tarnivel::coach {

// One great monster that appears soon, and what it would be like to go there. Times are seconds from now.
struct ObjectiveTrip {
    struct Enemy {
        std::string_view role;
        std::optional<double> arrival, respawn;
        bool is_dead = false, comes = false;
    };

    std::string_view objective, role;                             // "grubs"; "MID"
    double spawns_in = 0, lasts = 0;                              // the fight, from when it appears
    double way = 0, arrival = 0;                                  // the player's way, and with what may be off about it
    std::size_t allies = 0;                                       // who come for sure, without him
    std::size_t sure_enemies = 0, most_enemies = 0, enemies = 0;  // the last ones by what they can do
    std::size_t enemies_near_player = 0;
    std::vector<Enemy> enemy_rows;
    Json reach_reasons;
    std::optional<std::int64_t> position_age;  // where the player is only remembered
    bool should_skip = false, can_push_first = false;
    std::string skip_reason;  // in Chinese
    TripSituation situation;

    bool is_lower() const { return objective == "dragon" || objective == "elder"; }
};

// Fails with the reason why it can't be told.
Result<ObjectiveTrip> objective_trip(const FightQuestion& question);
// Whether such a reason means that the player himself couldn't be placed
bool is_about_player(std::string_view reason);

}
