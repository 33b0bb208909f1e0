#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/text.hpp"
#include "base/game/live_match.hpp"

// A great monster is called "dragon:300": what it is, and the second of the match in which it appears. The second may
// be missing.
namespace tarnivel::coach {

// What depends on where a monster lives: at the lower river, the upper one, or elsewhere
struct ObjectiveSide {
    std::string_view band;  // of the map: "lower", "upper" or "mid"
    Words lanes;            // those next to it
    std::string_view lane_evidence;
    Words alternatives;           // what else the jungler can do, for the player
    std::string_view copy_group;  // of the wordings for what isn't known yet
};
const ObjectiveSide& objective_side(std::string_view key);
std::string_view objective_name(std::string_view key);  // "dragon"
std::optional<double> objective_key_spawn_time(std::string_view key);

// How dangerous an enemy is there, by how the two parts of the map lie: "high", "medium", "low" or "unknown"
std::string_view relation_threat_level(std::string_view relation);

// The moment in which a monster is weighed
struct ObjectiveView {
    const LiveMatch& match;
    const Json& visual_evidence;  // with the icons on the minimap; null without any
    const Json& champions;        // "live_champion_state_v1" with what else is known of the match
    std::string_view key;
    double game_time = 0;
    std::uint64_t now_ms = 0;
};

// Codes for what speaks for a monster, what isn't known, and what speaks against it
struct ObjectiveReasons {
    std::vector<std::string> stable, missing, risks;
};

}
