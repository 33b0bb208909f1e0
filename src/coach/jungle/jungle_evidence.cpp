/*
 * Gathers what is known of the jungle into JSON records. visual_lane_model reduces the camera's
 * evidence to one model, and jungle_runtime_evidence reads the same member names from the visual
 * model in its sources. The runtime record starts from what others reported, and later steps
 * mostly fill gaps, so the earlier source wins. Many members are written in both camel and snake
 * case for readers of either. Both functions return null when they have nothing to tell.
 */
#include "coach/jungle/jungle_evidence.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "coach/facts/position_reports.hpp"
#include "coach/jungle/jungler_reports.hpp"

namespace tarnivel::coach {

namespace {

// A list of health bars becomes one value for each, since nobody knows whose they are: "ally_1", "enemy_1", …
Json health_by_lane(const Json& bars, std::string_view camera_lane) {
    Json health = Json::object();
    int allies = 0, enemies = 0;
    // Bars without a ratio or with another team are skipped before counting, so the numbers have
    // no gaps: ally, unknown, ally gives ally_1 and ally_2. The numbers follow the order of the
    // list and don't identify a champion.
    for (const Json& bar : bars.items()) {
        const auto ratio = json_first_number({bar["hp_ratio"], bar["health_pct"], bar["healthPct"]});
        const std::string team = ascii_lower(text_of(bar["team"]));
        if (!ratio || !one_of(team, {"ally", "enemy"})) continue;
        health.set(fmt::format("{}_{}", team, team == "ally" ? ++allies : ++enemies), to_thousandths(*ratio));
    }
    // No usable bar gives null instead of a lane with nothing in it, so the caller leaves the
    // estimates out.
    return health.empty() ? Json() : Json::object({{camera_lane, std::move(health)}});
}

Json camera_inspection(std::string_view lane, std::string_view source) {
    return Json::object({{"currentLane", lane}, {"source", source}});
}

// A null isn't written, since it would occupy the key and keep a later source from filling it.
void add_if_missing(Json& record, std::string_view key, const Json* value) {
    if (value && !value->is_null()) set_if_missing(record, key, *value);
}

void add_window(Json& record, const LaneWindowRecord& window) {
    const auto add = [&](std::string_view camel, std::string_view snake, const Json& value) {
        set_if_missing(record, camel, value);
        set_if_missing(record, snake, value);
    };
    add("minimapHeroPositionState", "minimap_hero_position_state", river_presence_evidence_json(window));
    add("selfPosition", "self_position", self_nearby_evidence_json(window));
    // The rescue window is built from the ally's alert, so it exists only with one.
    if (window.ally_alert)
        add("lowHpRescueWindow", "low_hp_rescue_window",
            low_hp_rescue_window_json(*window.ally_alert, window.strong_proximity_source));
}

Json lane_pressure_state(const Json& lane_pressure) {
    Json lanes = Json::array();
    // Only the names of the lanes are passed on, not their counts.
    for (const auto& [lane, counts] : lane_pressure.members()) lanes.push(lane);
    return Json::object({{"available", true}, {"source", "ostrel_lane_pressure"}, {"lanes", std::move(lanes)}});
}

}

Json visual_lane_model(const Json& visual_evidence, std::string_view camera_lane, std::string_view camera_source) {
    Json model = Json::object();
    const auto add = [&](std::string_view snake, std::string_view camel) {
        if (const Json* found = first_object_field(visual_evidence, {snake, camel}))
            set_both(model, camel, snake, *found);
    };
    add("lane_minion_counts", "laneMinionCounts");
    add("teammate_hud", "teammateHud");
    add("champion_state", "championState");
    if (!camera_lane.empty()) model.set("camera_lane_inspection", camera_inspection(camera_lane, camera_source));

    // An object is taken over as it is. A list has to be filed under the lane on camera, so
    // without that lane it is dropped.
    const Json* bars = first_member(visual_evidence, {"hero_health_estimates", "heroHealthEstimates"});
    const Json health = !bars                                      ? Json()
                        : bars->is_object()                        ? *bars
                        : bars->is_array() && !camera_lane.empty() ? health_by_lane(*bars, camera_lane)
                                                                   : Json();
    if (!health.is_null()) set_both(model, "heroHealthEstimates", "hero_health_estimates", health);
    return model.empty() ? Json() : model;
}

Json jungle_runtime_evidence(const JungleEvidenceSources& sources) {
    const auto told = [&](Keys names) { return &runtime_evidence_object(sources.live_context, names); };
    // The reported record is the base; what is added below with set_if_missing or add_if_missing
    // leaves its members alone.
    Json record = short_members(told({"jungleRuntimeEvidence", "jungle_runtime_evidence"}));
    // Each group lists spellings of one report, and the value is stored under the first: a
    // campTimerState comes out as campRespawnState. A member already in the base record stays.
    for (const Keys& names :
         {Keys{"minimapHeroPositionState", "minimap_hero_position_state"},
          Keys{"laneChampionPositionState", "lane_champion_position_state"},
          Keys{"campRespawnState", "camp_respawn_state", "campTimerState", "camp_timer_state"},
          Keys{"pathCostEstimate", "path_cost_estimate", "routeCostEstimate", "route_cost_estimate"},
          Keys{"selfPosition", "self_position"}})
        if (const Json* value = told(names); is_short_report(*value)) add_if_missing(record, *names.begin(), value);

    // The target lane is this tick's own choice, so it is set outright and not just where it is
    // missing.
    if (!sources.target_lane.empty()) set_both(record, "targetLane", "target_lane", sources.target_lane);
    // Comes after the reports above, so a reported minimapHeroPositionState or selfPosition keeps
    // its place before the one derived from the window.
    if (sources.window) add_window(record, *sources.window);
    if (!sources.camera_lane.empty())
        for (const char* key : {"cameraLaneInspection", "camera_lane_inspection"})
            set_if_missing(record, key, camera_inspection(sources.camera_lane, sources.camera_source));
    add_if_missing(record, "enemyJunglerLastSeen", &reported_enemy_jungler(sources.live_context));
    if (sources.lane_pressure.is_object())
        set_if_missing(record, "lanePressureState", lane_pressure_state(sources.lane_pressure));
    add_if_missing(record, "laneMinionCountModelWhenCameraOnLane",
                   first_object_field(sources.visual_model, {"lane_minion_counts", "laneMinionCounts"}));
    add_if_missing(record, "heroHealthEstimateModelWhenCameraOnLane",
                   first_object_field(sources.visual_model, {"hero_health_estimates", "heroHealthEstimates"}));
    add_if_missing(record, "championState", &sources.champions);
    // Has to be asked before the policy and version are added, because after them the record is
    // never empty.
    if (record.empty()) return {};

    // These members are set outright, so a reported record can't bring its own policy, version or
    // availability.
    record.set("policy", Json::object({{"minimap_position_is_primary_lane_read", true},
                                       {"minion_count_requires_camera_target_lane", true},
                                       {"hero_health_estimate_soft_only", true},
                                       {"do_not_claim_wave_or_health_without_camera_match", true},
                                       {"stale_cache_rejected_by_native", true}}));
    record.set("schemaVersion", "native_jungle_runtime_evidence_v1");
    record.set("available", true);
    return record;
}

}
