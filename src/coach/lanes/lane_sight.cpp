/*
 * Turns the JSON of one minimap frame into counts and three-way answers about the lane and the
 * ground ahead of the player. The readers of counts, waves and zones first check that the
 * observation is fresh, and for waves and zones also its schema and frame id; where that fails
 * they give nullopt or unknown rather than no. The check of the icon's place has no unknown and
 * answers false in doubt.
 */
#include "coach/lanes/lane_sight.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

std::optional<double> amount(const Json& record, Keys keys) {
    const Json* found = first_member(record, keys);
    const auto number = found ? found->as_f64() : std::nullopt;
    return number && *number >= 0 ? number : std::nullopt;
}

// One side's minions and their health, each a part of a whole one
struct Wave {
    double count = 0, health = 0, weak_share = 0;
};
std::optional<Wave> read_wave(const Json& side) {
    const auto count = amount(side, {"count"}), health = amount(side, {"hpRatioSum"});
    // Health sums can be compared when they cover the whole wave: 6 minions with 5 valid readings
    // are dropped, as the sum would be too low. A sum above the count can't be right either, since
    // one minion adds at most 1.
    if (!count || *count == 0 || amount(side, {"validHpCount"}) != count || !health || *health > *count) return {};
    return Wave{*count, *health, amount(side, {"lowHpShare"}).value_or(0)};
}

bool trend_shows_ally_losing(const Json& trend) {
    const double samples = amount(trend, {"sampleCount"}).value_or(0), span = amount(trend, {"spanMs"}).value_or(0);
    const auto ally = trend["allyHpRatioSumDelta"].as_f64(), enemy = trend["enemyHpRatioSumDelta"].as_f64();
    // Own health must have fallen by a whole minion and by over half a minion more than the
    // enemy's. With -1.5 against -0.8 the test is -1.5 < -1.3, so the wave is losing; against -1.2
    // it is -1.5 < -1.7, and it isn't.
    return trend["available"].as_bool() == true && samples >= 3 && span >= 2000 && span <= 5000 && ally && enemy &&
           *ally <= -1 && *ally < *enemy - 0.5;
}

// Where a zone of the minimap's picture lies on the map
std::optional<MapPoint> zone_centre(const Json& zone) {
    const Json& centre = zone["center_norm"];
    const double x = centre[0].as_f64().value_or(-1), y = centre[1].as_f64().value_or(-1);
    // Missing coordinates became -1 and fail here. The picture's y grows downwards and the map's
    // upwards, so a centre of (0.25, 0.25) lands at a quarter of the width and three quarters of
    // the height.
    if (centre.size() != 2 || !(x >= 0 && x <= 1 && y >= 0 && y <= 1)) return {};
    return MapPoint{x * map_extent, (1 - y) * map_extent};
}

}

std::optional<MinionCounts> lane_minion_counts(const StatusScene& scene, std::string_view lane) {
    if (lane.empty() || evidence::minimap_camera_view_evidence(scene.visual) != lane) return {};
    const Json* lanes = first_member(scene.visual, {"lane_minion_counts", "lanePressure"});
    const Json* counts = lanes ? lanes->find(lane) : nullptr;
    if (!counts || !scene.is_fresh(*counts) ||
        amount(*counts, {"confidence", "minion_count_confidence"}).value_or(0) < evidence::surely_seen)
        return {};
    const auto allies = amount(*counts, {"ally_minions", "allyMinions", "ally"});
    const auto enemies = amount(*counts, {"enemy_minions", "enemyMinions", "enemy"});
    return allies && enemies ? std::optional(MinionCounts{*allies, *enemies}) : std::nullopt;
}

Answer lane_wave_evidence(const Json& visual_evidence, std::string_view lane, std::string_view source_frame_id,
                          std::uint64_t now_ms) {
    const auto frame = evidence::fresh_evidence_frame(visual_evidence, now_ms);
    const Json& seen = visual_evidence["laneWaveObservation"];
    if (!frame || frame->id != source_frame_id || seen["schemaVersion"].as_text() != "lane_wave_observation_v1" ||
        json_first_string(seen, {"sourceFrameId"}) != frame->id ||
        !evidence::evidence_entry_is_fresh(seen, *frame, now_ms) || seen["cameraLane"].as_text() != lane)
        return Answer::unknown;

    const Json& waves = seen["lanes"][lane];
    const auto ally = read_wave(waves["ally"]), enemy = read_wave(waves["enemy"]);
    if (!ally || !enemy) return Answer::unknown;
    const bool is_even = ally->count < enemy->count || enemy->health <= ally->health + 0.25;
    const bool is_weak = !is_even && (trend_shows_ally_losing(waves["trend"]) || ally->weak_share >= 0.5);
    return is_weak ? Answer::no : Answer::yes;
}

bool wave_hp_mass_confirms(const Json& visual_evidence, std::string_view lane, std::string_view source_frame_id,
                           std::uint64_t now_ms) {
    // A wave that can't be judged gives false, just as a weak one does.
    return lane_wave_evidence(visual_evidence, lane, source_frame_id, now_ms) == Answer::yes;
}

Answer forward_dark_zone(const StatusScene& scene) {
    const Json& seen = scene.visual["visionZones"];
    if (seen["schemaVersion"].as_text() != "vision_zones_observation_v1" ||
        seen["coordinateSpace"].as_text() != "minimap_crop_normalized_top_left" ||
        seen["qualityAccepted"].as_bool() != true || json_first_string(seen, {"sourceFrameId"}) != scene.frame.id ||
        !scene.is_fresh(seen))
        return Answer::unknown;

    // The sum of x and y grows along the diagonal from the order base to the other one, so it
    // tells which place is further ahead. A zone with the sum 14500 lies ahead of an order player
    // at 14000, and behind a player of the other team there.
    const double own = scene.own.at.x + scene.own.at.y;
    bool is_decided = false, is_doubtful = false;
    for (const Json& zone : seen["zones"].items()) {
        const auto at = zone_centre(zone);
        if (!at || distance(*at, scene.own.at) > near_distance) continue;
        const double along = at->x + at->y;
        if (scene.self->team == Team::order ? along < own : along > own) continue;
        const std::string_view status = text_of(zone["status"]);
        const bool is_sure = zone["stable"].as_bool() == true && one_of(status, {"visible", "covered", "dark"});
        if (is_sure && status == "dark") return Answer::yes;
        (is_sure ? is_decided : is_doubtful) = true;
    }
    return is_decided && !is_doubtful ? Answer::no : Answer::unknown;
}

bool is_off_lane(const Json& icon) {
    const Json& place = icon["semantic"];
    for (const char* doubt : {"ambiguous", "boundary_ambiguous", "boundaryAmbiguous"})
        if (place[doubt].as_bool() == true) return false;
    return std::ranges::any_of(std::array{"zone_role", "zoneRole", "segment_code", "segmentCode"}, [&](auto key) {
        const std::string name = ascii_lower(text_of(place[key]));
        return std::ranges::any_of(std::array{"river", "jungle", "dragon_pit", "baron_pit"},
                                   [&](const char* part) { return name.contains(part); });
    });
}

}
