#include "services/sidecar/minimap_champions.hpp"
#include "base/core/json_fields.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

// How the place of a hidden icon was found, and what its confidence then means. Nothing else is passed on.
constexpr std::pair<std::string_view, std::string_view> recoveries[] = {
    {"exposed_portrait_match", "visible_portrait_correlation"},
    {"roster_rank_confirmed", "roster_relative_share"},
    {"track_continued", "track_continuity"},
    {"window_box", "window_track"},
    {"window_interpolated", "window_interpolation"},
    {"stacked_under_portrait", "stacked_inference"},
    {"fountain_inferred", "fountain_inference"},
};

void add_position_recovery(Json& entry, const Json& icon) {
    const Json &recovery = icon["positionRecovery"], &kind = icon["confidenceKind"];
    if (std::ranges::find(recoveries, std::pair(text_of(recovery), text_of(kind))) == std::end(recoveries)) return;
    entry.set("positionRecovery", recovery);
    entry.set("confidenceKind", kind);
    if (one_of(recovery, {"window_box", "exposed_portrait_match"})) entry.set("detectionConfidence", Json());
}

Json first_of(const Json& record, Keys keys) {
    const Json* found = first_member(record, keys);
    return found ? *found : Json();
}

Json either(const Json& record, Keys keys, const Json& otherwise) {
    const Json* found = first_member(record, keys);
    return found ? *found : otherwise;
}

std::string_view lane_region(const Json& icon) {
    std::string_view region = first_nonempty_text(icon, {"lane_region", "laneRegion"});
    if (region.empty())
        region = first_nonempty_text(icon["semantic"], {"lane_code", "laneCode", "lane_tag", "laneTag"});
    return sidecar_lane_text(region);
}

}

Json minimap_champion_entry(const Json& icon, const ChampionTeams& teams) {
    if (icon["estimated"].as_bool() == true) return {};
    const auto champion = evidence::champion_field_text(icon);
    const bool is_ambiguous = champion.key.empty() || evidence::visual_identity_ambiguous(icon);
    const auto team = is_ambiguous ? teams.end() : teams.find(champion.key);

    const Json own_valid = first_of(icon, {"xy_valid", "xyValid"});
    const Json* told = first_member(icon, {"game_coord", "gameCoord"});
    const Json at = told ? *told : Json::object({{"x", icon["x"]}, {"y", icon["y"]}, {"xy_valid", own_valid}});
    if (champion.key.empty() && !champion.conflict && !(at["x"].is_number() && at["y"].is_number())) return {};

    Json entry = Json::object({
        {"id", trim(text_of(icon["id"]))},
        {"champion", champion.key},
        {"champion_key", champion.key},
        {"team", team == teams.end() ? "unknown" : team->second},
        {"confidence", rounded_number_value(icon["confidence"].as_f64(), 3)},
        {"class_id", first_of(icon, {"class_id", "classId"})},
        {"lane_region", lane_region(icon)},
        {"semantic", icon["semantic"]},
        {"game_coord", at},
        {"x", either(icon, {"x"}, at["x"])},
        {"y", either(icon, {"y"}, at["y"])},
        {"xy_valid", either(icon, {"xy_valid", "xyValid"}, at["xy_valid"])},
        {"minimap_point", number_pair_of(first_of(icon, {"minimap_point", "minimapPoint"}))},
        {"screen_anchor", number_pair_of(first_of(icon, {"screen_anchor", "screenAnchor"}))},
        {"bbox_minimap", first_of(icon, {"bbox_minimap", "bboxMinimap"})},
        {"bbox_screen", first_of(icon, {"bbox_screen", "bboxScreen"})},
        {"source", either(icon, {"source"}, "minimap_yolo_sidecar")},
        {"classificationScope", icon["classificationScope"]},
        {"detectionConfidence", icon["detectionConfidence"]},
        {"appearanceChampionKey", icon["appearanceChampionKey"]},
        {"matchContextId", icon["matchContextId"]},
        {"transformContextPresent", either(icon, {"transformContextPresent"}, false)},
        {"appearanceOnly", either(icon, {"appearanceOnly"}, false)},
        {"identityAmbiguous", is_ambiguous},
        {"identityReason", champion.conflict ? Json("conflicting_champion_fields") : icon["identityReason"]},
    });
    add_position_recovery(entry, icon);
    return entry;
}

}
