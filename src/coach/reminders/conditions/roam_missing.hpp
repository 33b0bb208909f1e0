#pragma once
#include "coach/reminders/conditions/roam_scene.hpp"
#include "coach/reminders/conditions/roam_tracker.hpp"

namespace tarnivel::coach {

// An enemy laner whom nobody sees any more
struct MissingRoamer {
    const Roamer& roamer;
    MapPoint last;                   // where he was seen last
    std::optional<MapPoint> before;  // and a little earlier
    double missing_for = 0;          // seconds
    bool left_companion = false;     // the player walks towards him, away from an ally
};

// Whether he is probably on his way to the player
RoamTracker::Decision roam_missing_decision(const MissingRoamer& missing, const RoamScene& scene);

}
