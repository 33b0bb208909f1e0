#pragma once
#include "coach/lanes/status_scene.hpp"

// What one frame shows of the lane around the player: its minions, and places that nobody sees.
namespace tarnivel::coach {

// Own minions less the enemy's, while the camera shows the player's lane
struct MinionCounts {
    double allies = 0, enemies = 0;
};
std::optional<MinionCounts> lane_minion_counts(const StatusScene& scene, std::string_view lane);

// No when the own wave is clearly the weaker one
Answer lane_wave_evidence(const Json& visual_evidence, std::string_view lane, std::string_view source_frame_id,
                          std::uint64_t now_ms);

// Whether a place near the player lies in the dark, towards the enemy
Answer forward_dark_zone(const StatusScene& scene);

// By the part of the map that the player's icon lies in
bool is_off_lane(const Json& icon);

}
