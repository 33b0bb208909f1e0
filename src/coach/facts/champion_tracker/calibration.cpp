/*
 * Reads the tracker's calibration document and applies it: which evidence may be relied on for
 * self, ally or enemy, and how an old estimate changes with time. An old estimate is brought up to
 * the present by retained_estimate, which takes its place and motion from retained_motion;
 * estimate_admitted then holds its age, group and motion against the measured tables. Nothing but
 * the document itself is kept between calls.
 */
#include "coach/facts/champion_tracker/calibration.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::coach {

namespace {

// The key is built from the enum's number, so retained, which is 3, is looked up under "R3";
// renumbering the enum would attach the document's switches to other sources. Anything but a plain
// true counts as off.
bool is_enabled(const Json& calibration, EstimateSource source, std::string_view relation) {
    const std::string group = "R" + std::to_string(static_cast<int>(source));
    return calibration["enabled"][group][relation].as_bool() == true;
}

std::vector<MapPoint> peer_positions(const TrackedMatch& match, std::span<const std::string> peers) {
    std::vector<MapPoint> found;
    for (const MinimapIcon& icon : match.icons)
        if (icon.at && icon.team == "ally" && std::ranges::find(peers, icon.key) != peers.end())
            found.push_back(*icon.at);
    return found;
}

// Needs at least one point, since it divides by their count; retained_motion checks that before it
// calls this.
MapPoint middle_of(const std::vector<MapPoint>& points) {
    MapPoint sum;
    for (const MapPoint point : points) sum = {sum.x + point.x, sum.y + point.y};
    const auto count = static_cast<double>(points.size());
    return {sum.x / count, sum.y / count};
}

// How long an estimate that was carried on may be relied on; 0 when it may not be.
double admitted_seconds(const Json& calibration, const TrackedChampionEstimate& estimate) {
    const std::string group = estimate.group.value_or("");
    const double seconds = calibration["r3_retention_sec"][estimate.relation].as_f64().value_or(0);
    // With a table by group the shorter time wins: 20 seconds for the relation and 12 for the
    // group give 12. A group without a number there gives 0, which makes estimate_admitted refuse
    // the estimate.
    const Json* by_group = calibration.find("r3_retention_by_group_sec");
    return by_group ? std::min(seconds, (*by_group)[estimate.relation][group].as_f64().value_or(0)) : seconds;
}

bool moves_as_measured(const Json& calibration, const TrackedChampionEstimate& estimate) {
    const Json* motions = calibration.find("r3_motion_by_group");
    // Without a table any motion will do. With one, the estimate must have moved exactly as was
    // measured for its relation and group, because the retention times hold for that motion.
    if (!motions) return true;
    const Json& motion = (*motions)[estimate.relation][estimate.group.value_or("")];
    return one_of(motion, {"follow_peers", "stationary"}) && motion.as_text() == estimate.motion;
}

}

const Json& tracker_calibration() {
    static const Json calibration = json_resource("game/champion_tracker.json");
    return calibration;
}

double tracker_calibration_number(const Json& calibration, std::string_view key, double otherwise) {
    return calibration[key].as_f64().value_or(otherwise);
}

double event_radius(const Json& calibration) { return tracker_calibration_number(calibration, "event_radius", 800); }
double retention_seconds(const Json& calibration) {
    return tracker_calibration_number(calibration, "retention_sec", 30);
}
double tracked_move_speed(const Json& calibration, const TrackedMatch& match, std::string_view relation) {
    if (relation == "self" && match.self_speed) return *match.self_speed;
    return tracker_calibration_number(calibration, "typical_move_speed", 350);
}

bool estimate_admitted(const Json& calibration, const TrackedChampionEstimate& estimate) {
    if (!is_enabled(calibration, estimate.source, estimate.relation)) return false;
    // What was carried on also needs the switch of the evidence it began as; an origin on the
    // minimap is exempt from this second check.
    if (estimate.origin != EstimateSource::minimap && !is_enabled(calibration, estimate.origin, estimate.relation))
        return false;
    if (estimate.source != EstimateSource::retained) return true;
    // Written as a negation so that an age that is not a number is refused along with 0.
    if (estimate.relation == "enemy" || !(estimate.age > 0)) return false;
    const Json* origins = calibration.find("r3_allowed_origins");
    // No list lets every origin pass, while an empty list refuses them all.
    if (origins &&
        std::ranges::find(origins->items(), Json(static_cast<int>(estimate.origin))) == origins->items().end())
        return false;
    const double seconds = admitted_seconds(calibration, estimate);
    return seconds > 0 && estimate.age <= seconds && moves_as_measured(calibration, estimate);
}

RetainedMotion retained_motion(const Json& calibration, const TrackedChampionEstimate& base,
                               std::span<const std::string> peers, const TrackedMatch& match,
                               WithoutMotionTable otherwise) {
    RetainedMotion result{.group = peers.empty() ? "alone" : "grouped", .at = base.at};
    const Json* motions = calibration.find("r3_motion_by_group");
    if (motions) {
        const Json& motion = (*motions)[base.relation][result.group];
        // An entry that is neither of the two leaves the motion unset: the place stays as it was,
        // and moves_as_measured will refuse the estimate.
        if (one_of(motion, {"follow_peers", "stationary"})) result.motion = motion.as_text();
    } else {
        const bool follows =
            otherwise == WithoutMotionTable::follow_peers || is_enabled(calibration, EstimateSource::minimap, "ally");
        result.motion = follows ? "follow_peers" : "stationary";
    }
    if (result.motion != "follow_peers" || base.relation == "enemy") return result;
    // Only peers whose icons are on the minimap now count. If none is, the place stays that of the
    // base although the motion still says "follow_peers".
    if (const auto around = peer_positions(match, peers); !around.empty()) result.at = middle_of(around);
    return result;
}

TrackedChampionEstimate retained_estimate(const Json& calibration, const TrackedChampionEstimate& base,
                                          std::span<const std::string> peers, const TrackedMatch& match,
                                          WithoutMotionTable otherwise) {
    RetainedMotion now = retained_motion(calibration, base, peers, match, otherwise);
    TrackedChampionEstimate estimate = base;
    // Age and radius are worked out from the base's own time, so a base of radius 250 seen 4
    // seconds ago at speed 350 gives 4 * 350 + 250 = 1650. The copy keeps observed_at,
    // last_observed_at and origin; callers should pass the original base again next time, or the
    // radius would grow twice.
    estimate.age = std::max(match.game_time - base.observed_at, 0.0);
    estimate.radius = estimate.age * tracked_move_speed(calibration, match, base.relation) + base.radius;
    estimate.at = now.at;
    estimate.group = std::move(now.group);
    estimate.motion = std::move(now.motion);
    estimate.observed_now = false;
    estimate.source = EstimateSource::retained;
    return estimate;
}

}
