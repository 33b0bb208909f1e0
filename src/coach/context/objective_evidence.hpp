#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// How often the great monsters have been killed so far
struct ObjectiveCounters {
    std::int64_t dragon_kills = 0, ally_dragon_kills = 0, enemy_dragon_kills = 0;
    std::int64_t baron_kills = 0, herald_kills = 0, void_monster_kills = 0;
};

// What a request or decision is about
struct ObjectiveWindow {
    std::string_view kind;            // "objective", or anything else for other requests
    std::string_view id;              // fields joined by ":", the second is the objective's time in seconds
    std::string_view objective_name;  // in English or Chinese
    double game_time = 0;
};

// What the backend and the quests are told about neutral objectives.
Json build_objective_evidence_snapshot(const ObjectiveWindow& window, const ObjectiveCounters& counters);

}
