#pragma once
#include <span>
#include <string>
#include <string_view>
#include "coach/facts/champion_tracker/estimate.hpp"
#include "coach/facts/champion_tracker/tracked_match.hpp"

// Not every kind of evidence is accurate enough for every champion. Which one may be relied on, and for how long, was
// measured in recorded matches and stands in a document.
namespace tarnivel::coach {

const Json& tracker_calibration();
double tracker_calibration_number(const Json& calibration, std::string_view key, double otherwise);

// How far somebody may be from the place where an event puts him
double event_radius(const Json& calibration);
double retention_seconds(const Json& calibration);
double tracked_move_speed(const Json& calibration, const TrackedMatch& match, std::string_view relation);

// Whether an estimate may be relied on outside the tracker
bool estimate_admitted(const Json& calibration, const TrackedChampionEstimate& estimate);

// Where somebody is thought to go while he isn't seen: nowhere, or along with those who were around him.
struct RetainedMotion {
    std::string group;  // "alone" or "grouped"
    MapPoint at;
    std::optional<std::string> motion;  // "stationary" or "follow_peers"
};
enum class WithoutMotionTable : bool { follow_peers, follow_peers_if_allies_are_admitted };
RetainedMotion retained_motion(const Json& calibration, const TrackedChampionEstimate& base,
                               std::span<const std::string> peers, const TrackedMatch& match,
                               WithoutMotionTable otherwise);

// An earlier estimate as it looks now
TrackedChampionEstimate retained_estimate(const Json& calibration, const TrackedChampionEstimate& base,
                                          std::span<const std::string> peers, const TrackedMatch& match,
                                          WithoutMotionTable otherwise);

}
