/*
 * Judges single minimap icons and reads the camera's lane. The position functions build on each
 * other: point_in checks the coordinates, minimap_evidence_from_entry chooses where to read them,
 * entry_minimap_point adds a sure identity, usable_minimap_position shuts out estimates, and
 * official_roster_binding asks for a bound player and the same frame. A condition added low in
 * this chain therefore reaches all the steps above it. Nothing is stored, and unusable input gives
 * an empty result.
 */
#include "services/evidence/minimap_evidence.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::evidence {

namespace {

// One key with exactly this answer is enough. A missing flag is neither true nor false, so it
// never counts as an objection.
bool says(const Json& record, Keys keys, bool answer) {
    return std::ranges::any_of(keys, [&](std::string_view key) { return record[key].as_bool() == answer; });
}

// An explicit "not valid" on either the icon or the object with the coordinates rejects the point.
std::optional<MapPoint> point_in(const Json& entry, const Json& holder) {
    if (says(entry, {"xy_valid", "xyValid"}, false) || says(holder, {"xy_valid", "xyValid"}, false)) return {};
    const auto x = holder["x"].as_f64(), y = holder["y"].as_f64();
    // A missing coordinate becomes -1, which puts the point off the map, so half a point is never
    // returned.
    const MapPoint point{x.value_or(-1), y.value_or(-1)};
    return is_on_map(point) ? std::optional(point) : std::nullopt;
}

}

std::optional<PixelBox> parse_minimap_box(const Json& value) {
    double edges[4];
    if (value.size() != 4) return {};
    for (std::size_t i = 0; i < 4; ++i) {
        edges[i] = value[i].as_f64().value_or(-1);
        // Written as a negation so that NaN fails too, along with negative edges and, through the
        // -1, entries that aren't numbers.
        if (!(edges[i] >= 0)) return {};
    }
    const PixelBox box{edges[0], edges[1], edges[2], edges[3]};
    // [10, 20, 30, 50] is a box of 20 by 30; [10, 20, 10, 50] has no width and gives none, as do
    // swapped corners.
    return box.width() > 0 && box.height() > 0 ? std::optional(box) : std::nullopt;
}

NamedChampion champion_field_text(const Json& entry) {
    const Keys fields = {"champion",        "championKey", "champion_key", "championName",
                         "rawChampionName", "class_name",  "className"};
    std::string key = resolve_champion_key(entry, fields);
    // Asked only when no key came out, to tell fields that contradict each other from fields that
    // name nobody.
    const bool conflict = key.empty() && resolve_champion_id(entry, fields).conflict;
    return {std::move(key), conflict};
}

// The way and the kind of confidence are accepted only as a pair: "window_box" together with
// "track_continuity" copies nothing and leaves the target as it was.
void copy_position_recovery(Json& target, const Json& entry) {
    constexpr std::pair<std::string_view, std::string_view> known[] = {
        {"exposed_portrait_match", "visible_portrait_correlation"},
        {"roster_rank_confirmed", "roster_relative_share"},
        {"track_continued", "track_continuity"},
        {"window_box", "window_track"},
        {"window_interpolated", "window_interpolation"},
        {"stacked_under_portrait", "stacked_inference"},
        {"fountain_inferred", "fountain_inference"}};
    const std::pair way(text_of(entry["positionRecovery"]), text_of(entry["confidenceKind"]));
    if (std::ranges::find(known, way) == std::end(known)) return;
    target.set("positionRecovery", way.first);
    target.set("confidenceKind", way.second);
    // For these two ways the target's detectionConfidence is set to null, replacing a value it may
    // already have.
    if (one_of(way.first, {"window_box", "exposed_portrait_match"})) target.set("detectionConfidence", Json());
}

bool visual_identity_ambiguous(const Json& entry) {
    return says(entry, {"identityAmbiguous", "identity_ambiguous", "appearanceOnly", "appearance_only"}, true);
}

// The confidence must lie above 0 and go no higher than 1. A missing one counts as 0 and fails,
// and so does 85, which is not read as a percentage.
bool minimap_entry_confident(const Json& entry) {
    const double confidence = entry["confidence"].as_f64().value_or(0);
    return !visual_identity_ambiguous(entry) && confidence > 0 && confidence <= 1;
}

// Reads the coordinate object alone and never falls back to x and y of the icon itself.
std::optional<MapPoint> entry_game_coord(const Json& entry) {
    const Json* point = first_member(entry, {"game_coord", "gameCoord"});
    return point ? point_in(entry, *point) : std::nullopt;
}

std::optional<MapPoint> minimap_evidence_from_entry(const Json& entry) {
    const Json* point = first_member(entry, {"game_coord", "gameCoord"});
    // Once there is a coordinate object it decides: if its point is invalid, the icon's own x and
    // y aren't tried.
    if (point && point->is_object()) return point_in(entry, *point);
    const Json* space = first_member(entry, {"coordinateSpace", "coordinate_space"});
    const auto name = space ? space->as_text() : std::nullopt;
    // Bare x and y on the icon count only when it names one of these two coordinate spaces;
    // without a name they might be in other units.
    const bool on_this_map = name == "riot_world_0_14820_bottom_left" || name == "lol_map_0_14820";
    return on_this_map ? point_in(entry, entry) : std::nullopt;
}

std::optional<MapPoint> entry_minimap_point(const Json& entry) {
    return minimap_entry_confident(entry) ? minimap_evidence_from_entry(entry) : std::nullopt;
}

std::optional<MapPoint> usable_minimap_position(const Json& entry) {
    // Only an explicit true marks an estimate; an icon without the flag passes as seen.
    return entry["estimated"].as_bool() == true ? std::nullopt : entry_minimap_point(entry);
}

bool is_bound_to_roster(const Json& entry) {
    const Json* authority = first_member(entry, {"bindingAuthority", "binding_authority"});
    // This is the text that the Binder writes on success, so both places must keep the same
    // spelling.
    return authority && authority->as_text() == "official_roster_unique_token";
}

std::optional<MapPoint> official_roster_binding(const Json& entry, const Json& frame) {
    // An icon that doesn't name the value passes, but one that does needs the same value in the
    // frame: 7 against 8 fails, and so does 7 against a frame that has none.
    const auto agrees = [&](Keys keys) {
        const Json* own = first_member(entry, keys);
        const Json* known = first_member(frame, keys);
        return !own || (known && *own == *known);
    };
    if (!is_bound_to_roster(entry) || !agrees({"sourceFrameId", "source_frame_id"}) ||
        !agrees({"observedAtMs", "observed_at_ms"}))
        return {};
    return usable_minimap_position(entry);
}

const Json* minimap_positions_array(const Json& evidence) {
    const Json* found = nullptr;
    for (const Json* list : {&evidence["minimap_positions"], &evidence["map_position_evidence"]["positions"],
                             &evidence["mapPositionEvidence"]["positions"]}) {
        if (!list->is_array()) continue;
        // Two lists that differ give no result at all, since nothing here tells which one is
        // right. Places without an array are skipped.
        if (found && *found != *list) return nullptr;
        found = list;
    }
    return found;
}

// Looks in the camera itself, then in its semantic part, then in its view, and stops at the first
// lane. Within one part the first non-empty field decides; if that text is no lane, the search
// moves on to the next part.
std::optional<std::string_view> camera_current_lane(const Json& camera) {
    auto lane_of = [](const Json* part) -> std::optional<std::string_view> {
        if (!part) return {};
        return normalize_lane(first_nonempty_text(*part, {"currentLane", "current_lane", "cameraLane", "camera_lane",
                                                          "lane", "laneCode", "lane_code", "laneTag", "lane_tag"}));
    };
    auto lane = normalize_lane(first_nonempty_text(
        camera, {"currentLane", "current_lane", "cameraLane", "camera_lane", "lane", "laneRegion", "lane_region"}));
    if (!lane) lane = lane_of(first_object_field(camera, {"semantic", "cameraSemantic", "camera_semantic"}));
    if (!lane) lane = lane_of(first_object_field(camera, {"cameraView", "camera_view"}));
    return lane;
}

std::optional<std::string_view> evidence_lane_region(const Json& entry) {
    const Json* region = first_member(entry, {"lane_region", "laneRegion"});
    return region ? normalize_lane(text_of(*region)) : std::nullopt;
}

// The camera view goes first; if it gives no lane, the observation itself is read as if it were
// the camera.
std::optional<std::string_view> minimap_camera_view_evidence(const Json& observation) {
    const Json* view = first_object_field(observation, {"cameraView", "camera_view"});
    const auto lane = view ? camera_current_lane(*view) : std::nullopt;
    return lane ? lane : camera_current_lane(observation);
}

}
