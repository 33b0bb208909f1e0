/*
 * Rewrites one minimap icon from the sidecar into a single uniform entry. Members that may arrive
 * in snake case or camel case are looked up under both spellings and stored under one. The
 * champion is settled first, since the team lookup and the ambiguity flag depend on it; the
 * position follows, and only then is it decided whether the icon is worth keeping.
 */
#include "services/sidecar/minimap_champions.hpp"
#include "base/core/json_spellings.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

std::string_view lane_region(const Json& icon) {
    // The icon's own region wins; the codes in its semantic part are read only when that is empty.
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
    // An ambiguous icon is never looked up, so it gets the team "unknown" even if its champion key
    // is in the map. The key itself is still written to the entry.
    const auto team = is_ambiguous ? teams.end() : teams.find(champion.key);

    const Json own_valid = present_or(icon, {"xy_valid", "xyValid"}, {});
    // Icons without a coordinate object get one built from their flat x and y, so the code below
    // reads one shape.
    const Json at = present_or(icon, {"game_coord", "gameCoord"},
                               Json::object({{"x", icon["x"]}, {"y", icon["y"]}, {"xy_valid", own_valid}}));
    // An icon without a champion stays if its fields conflict or if both coordinates are numbers.
    // With x 7000 and y 7100 it is kept as "unknown"; with x alone it is dropped.
    if (champion.key.empty() && !champion.conflict && !(at["x"].is_number() && at["y"].is_number())) return {};

    Json entry = Json::object({
        {"id", trim(text_of(icon["id"]))},
        {"champion", champion.key},
        {"champion_key", champion.key},
        {"team", team == teams.end() ? "unknown" : team->second},
        {"confidence", rounded_number_value(icon["confidence"].as_f64(), 3)},
        {"class_id", present_or(icon, {"class_id", "classId"}, {})},
        {"lane_region", lane_region(icon)},
        {"semantic", icon["semantic"]},
        {"game_coord", at},
        {"x", present_or(icon, {"x"}, at["x"])},
        {"y", present_or(icon, {"y"}, at["y"])},
        {"xy_valid", present_or(icon, {"xy_valid", "xyValid"}, at["xy_valid"])},
        {"minimap_point", number_pair_of(present_or(icon, {"minimap_point", "minimapPoint"}, {}))},
        {"screen_anchor", number_pair_of(present_or(icon, {"screen_anchor", "screenAnchor"}, {}))},
        {"bbox_minimap", present_or(icon, {"bbox_minimap", "bboxMinimap"}, {})},
        {"bbox_screen", present_or(icon, {"bbox_screen", "bboxScreen"}, {})},
        {"source", present_or(icon, {"source"}, "minimap_yolo_sidecar")},
        {"classificationScope", icon["classificationScope"]},
        {"detectionConfidence", icon["detectionConfidence"]},
        {"appearanceChampionKey", icon["appearanceChampionKey"]},
        {"matchContextId", icon["matchContextId"]},
        {"transformContextPresent", present_or(icon, {"transformContextPresent"}, false)},
        {"appearanceOnly", present_or(icon, {"appearanceOnly"}, false)},
        {"identityAmbiguous", is_ambiguous},
        {"identityReason", champion.conflict ? Json("conflicting_champion_fields") : icon["identityReason"]},
    });
    evidence::copy_position_recovery(entry, icon);
    return entry;
}

}
