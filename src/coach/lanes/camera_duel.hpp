#pragma once
#include <optional>
#include <string>
#include "coach/lanes/status_scene.hpp"

namespace tarnivel::coach {

// The lane opponent's health by the bars on the screen, which tell no name. In the first minutes the camera mostly
// shows just the two of the top or middle lane; when map, camera and bars all agree on that, the enemy's bar is his.
struct CameraDuel {
    std::string evidence_id;
    double opponent_hp_ratio = 0;
};
std::optional<CameraDuel> camera_duel(const StatusScene& scene, const StatusPosition& opponent,
                                      std::optional<double> own_hp_ratio);

}
