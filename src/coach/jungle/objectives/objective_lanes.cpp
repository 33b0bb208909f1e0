/*
 * Judges the lanes next to a monster from live evidence, helped by a short memory of what the
 * camera saw there. update_objective_lanes records the verdict for the lane in view, and
 * classify_objective_lanes then combines that memory with the present evidence. The memory belongs
 * to one key and is ignored under another. A recent look can fill in where the live evidence is
 * silent, but it doesn't override a live verdict.
 */
#include "coach/jungle/objectives/objective_lanes.hpp"
#include <algorithm>
#include "base/game/lane_roles.hpp"
#include "coach/jungle/objectives/objective.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t remembered_ms = 5000;
constexpr std::string_view nothing_sure = "seen_unknown";

// The first test that holds wins, so support hides an even lane and both hide a block.
std::string_view live_verdict(const LaneGankEvidence& lane) {
    if (objective_support_ready(lane)) return "supported";
    if (objective_even_or_better_verified(lane)) return "neutral";
    return objective_risk_blocked(lane) ? "blocked" : nothing_sure;
}

// Whether those who play the lane are still as fit as when the camera saw them
bool support_is_confirmed(const LaneGankEvidence& lane) {
    // A remembered good verdict needs all of this now: nobody dead or at home, health and resource
    // ready, and a map progress that is at least even.
    const AllyLaneUnits& allies = lane.teammates;
    return allies.any_dead == false && !lane.teammates_seen.at_home && allies.health_ready() &&
           allies.resource_ready() && lane.ally_map_progress && lane.ally_even_or_better_by_map;
}

const SeenLane* seen_lane(const ObjectiveLaneMemory& memory, std::string_view lane) {
    const auto found = std::ranges::find(memory.seen, lane, &SeenLane::lane);
    return found == memory.seen.end() ? nullptr : &*found;
}

std::string_view lane_verdict(const LaneGankEvidence& lane, const SeenLane* seen, std::uint64_t now_ms) {
    const std::string_view live = live_verdict(lane);
    if (live != nothing_sure || !seen) return live;
    // A time that is still to come is the mistake of a clock.
    const bool is_recent = seen->seen_at_ms <= now_ms && now_ms - seen->seen_at_ms <= remembered_ms;
    // A remembered block is enough by itself, but "supported" or "neutral" needs the allies
    // confirmed as fit now. A look at 10000 still counts at 15000 and no longer at 15001.
    return is_recent && (seen->status == "blocked" || support_is_confirmed(lane)) ? seen->status : nothing_sure;
}

// Asks for less than a verdict: one known fact about the lane is enough. Counted minions say
// something about this lane only while the camera is on it.
bool has_any_evidence(const LaneGankEvidence& lane) {
    const AllyLaneUnits& allies = lane.teammates;
    return lane.enemy_alive_known || allies.any_dead || lane.teammates_seen.located || allies.health ||
           allies.resource || lane.ally_map_progress || (lane.minions_are_counted() && lane.camera_lane_matches);
}

}

void update_objective_lanes(ObjectiveLaneMemory& memory, std::string_view objective_key, std::string_view camera_lane,
                            const LaneGanks& lanes, std::uint64_t observed_at_ms) {
    if (trim(objective_key).empty()) {
        memory = {};
        return;
    }
    // The whole key is compared, so moving from "dragon:300" to "dragon:600" forgets the lanes
    // seen for the earlier spawn.
    if (memory.objective_key != objective_key) memory = {std::string(objective_key), {}};
    const auto lane = normalize_lane(camera_lane);
    // A camera elsewhere leaves the memory alone, so a look away doesn't erase what was seen.
    if (!lane || !one_of(*lane, objective_side(objective_key).lanes)) return;
    // Removing the old entry first keeps one entry per lane, with the latest look and its time.
    std::erase_if(memory.seen, [&](const SeenLane& seen) { return seen.lane == *lane; });
    // An unsure verdict is stored too, because the lane then counts as looked at and leaves the
    // remaining ones.
    memory.seen.push_back({*lane, live_verdict(lane_evidence_for(lanes, *lane)), observed_at_ms});
}

ObjectiveLaneCoverage classify_objective_lanes(std::string_view objective_key, const ObjectiveLaneMemory& memory,
                                               const LaneGanks& lanes, std::uint64_t now_ms) {
    ObjectiveLaneCoverage coverage;
    coverage.tracks_camera = !memory.objective_key.empty() && memory.objective_key == objective_key;
    for (const std::string_view name : objective_side(objective_key).lanes) {
        const LaneGankEvidence& lane = lane_evidence_for(lanes, name);
        const SeenLane* seen = coverage.tracks_camera ? seen_lane(memory, name) : nullptr;
        coverage.relevant.push_back(name);
        // "Verified" means that the camera was there, not that the lane is good. The remembered
        // status listed here may be old and can differ from the verdict below. Without tracking,
        // both the verified and the remaining list stay empty.
        if (seen) {
            coverage.verified.push_back(name);
            coverage.verified_states.push_back(fmt::format("{}:{}", name, seen->status));
        } else if (coverage.tracks_camera) {
            coverage.remaining.push_back(name);
        }

        const std::string_view verdict = lane_verdict(lane, seen, now_ms);
        // Each lane lands in exactly one of the four groups, so their sizes add up to laneCount.
        auto& group = verdict == "supported" ? coverage.supported
                      : verdict == "neutral" ? coverage.neutral
                      : verdict == "blocked" ? coverage.blocked
                                             : coverage.unknown;
        group.push_back(name);
        // Adds at most one per lane. A lane without a verdict counts as known if there is some
        // evidence or if the camera looked and found nothing sure, so knownCount can be larger
        // than the supported, neutral and blocked lanes together.
        coverage.known_count +=
            verdict != nothing_sure || has_any_evidence(lane) || (seen && seen->status == nothing_sure);
    }
    return coverage;
}

Json objective_lane_coverage_json(const ObjectiveLaneCoverage& coverage) {
    return Json::object({{"supportedCount", coverage.supported.size()},
                         {"neutralCount", coverage.neutral.size()},
                         {"blockedCount", coverage.blocked.size()},
                         {"knownCount", coverage.known_count},
                         {"laneCount", coverage.relevant.size()},
                         {"relevantLanes", coverage.relevant},
                         {"supportedLanes", coverage.supported},
                         {"neutralLanes", coverage.neutral},
                         {"blockedLanes", coverage.blocked},
                         {"unknownLanes", coverage.unknown},
                         {"verificationTrackingActive", coverage.tracks_camera},
                         {"verifiedLanes", coverage.verified},
                         {"remainingLanes", coverage.remaining},
                         {"verifiedLaneStates", coverage.verified_states}});
}

}
