/*
 * Decides whether the camera shows exactly the living enemies expected in a lane, with a sure
 * health for each, and gives the highest of those healths. The observation must first prove its
 * view: the camera's frame and the icons have to come from the same minimap. The icons in that
 * view are then matched one to one with the expected enemies, and the health estimates are counted
 * against them. Any doubt on the way gives false or no value rather than a guess.
 */
#include "coach/context/camera_health.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

using evidence::PixelBox;

constexpr double camera_margin = 2;  // pixels; icons at the edge of the view count as in it

// The camera's frame on the minimap, and the minimap's size
struct CameraView {
    PixelBox camera;
    double width = 0, height = 0;

    bool shows(double x, double y) const {
        return x >= camera.x1 - camera_margin && x <= camera.x2 + camera_margin && y >= camera.y1 - camera_margin &&
               y <= camera.y2 + camera_margin;
    }
    // True as soon as the icon overlaps the widened frame, even if its centre lies outside.
    bool shows(const PixelBox& icon) const {
        return icon.x1 < camera.x2 + camera_margin && icon.x2 > camera.x1 - camera_margin &&
               icon.y1 < camera.y2 + camera_margin && icon.y2 > camera.y1 - camera_margin;
    }
};

// An enemy who should be in the lane
struct Expected {
    // All the names an enemy may go by; an icon matches when its key equals one of them.
    std::vector<std::string> names;
    bool seen = false;
};

// The first of the keys that is present wins. If none is, the first key is looked up anyway, so
// the caller still gets a value to test. Keys must not be empty.
const Json& either(const Json& record, Keys keys) {
    const Json* found = first_member(record, keys);
    return found ? *found : record[*keys.begin()];
}

std::optional<CameraView> detected_view(const Json& observation) {
    const Json& view = either(observation, {"camera_view", "cameraView"});
    if (view["source"].as_text() != "minimap_camera_box" || view["status"].as_text() != "detected") return {};
    const auto camera = evidence::parse_minimap_box(view["camera_box_on_minimap"]);
    const auto screen = evidence::parse_minimap_box(view["minimap_box_on_screen"]);
    // The camera's box is measured within the minimap, so it has to fit its width and height: an
    // x2 of 210 on a map 200 wide is refused.
    if (!camera || !screen || camera->x2 > screen->width() || camera->y2 > screen->height()) return {};

    // The icons must have been read from the very minimap that the camera's frame was found on.
    const Json& minimap = observation["minimap"];
    const Json& error = minimap["error"];
    if (minimap["enabled"].as_bool() != true || minimap["source"].as_text() != "minimap_yolo_sidecar" ||
        evidence::parse_minimap_box(minimap["box"]) != screen || !(error.is_null() || error.as_text() == ""))
        return {};
    return CameraView{*camera, screen->width(), screen->height()};
}

// Empty when somebody isn't known, or nobody lives.
std::vector<Expected> expected_enemies(const Json& lane_state, std::string_view lane) {
    std::vector<Expected> expected;
    for (std::string_view role : lane_role_codes(lane)) {
        const Json& enemy = lane_state["enemy"][role];
        if (enemy["dead"].as_bool() == true) continue;
        std::vector<std::string> names = champion_identity_from_json(enemy);
        // One unnamed living enemy empties the whole list, which camera_health takes as a refusal;
        // a shorter list would pass for a complete one.
        if (names.empty()) return {};
        expected.push_back({std::move(names)});
    }
    return expected;
}

Expected* find_expected(std::vector<Expected>& expected, const std::string& champion) {
    const auto found = std::ranges::find_if(
        expected, [&](const Expected& enemy) { return std::ranges::find(enemy.names, champion) != enemy.names.end(); });
    return found == expected.end() ? nullptr : &*found;
}

// None when the position can't be used at all.
std::optional<bool> is_in_view(const Json& entry, const CameraView& view) {
    const Json& point = either(entry, {"minimap_point", "minimapPoint"});
    // A missing coordinate becomes -1 and so fails the range check below.
    const double x = point[0].as_f64().value_or(-1), y = point[1].as_f64().value_or(-1);
    if (!evidence::entry_game_coord(entry) || x < 0 || x > view.width || y < 0 || y > view.height) return {};
    const auto icon = evidence::parse_minimap_box(entry["bbox_minimap"]);
    return view.shows(x, y) || (icon && view.shows(*icon));
}

// Marks enemies as seen in the list it is given, so it needs a fresh one for each observation.
bool only_expected_in_view(const Json& positions, const CameraView& view, std::vector<Expected>& expected) {
    if (!positions.is_array()) return false;
    for (const Json& entry : positions.items()) {
        const auto in_view = is_in_view(entry, view);
        // Asked before the team, so an unusable position refuses the view even if it belongs to an
        // ally: it might lie within the frame.
        if (!in_view) return false;
        if (!*in_view || entry["team"].as_text() == "ally") continue;
        if (entry["team"].as_text() != "enemy" || !evidence::minimap_entry_confident(entry)) return false;
        Expected* enemy = find_expected(expected, icon_champion_key(entry));
        // A stranger in view or a second icon of the same enemy refuses the view.
        if (!enemy || enemy->seen) return false;
        enemy->seen = true;
    }
    return std::ranges::all_of(expected, &Expected::seen);
}

const Json& health_estimates(const Json& observation) {
    return either(observation, {"hero_health_estimates", "heroHealthEstimates"});
}

double health_of(const Json& estimate) {
    // No number gives -1, which has_sure_health rejects as below 0.
    return either(estimate, {"hp_ratio", "health_pct", "healthPct"}).as_f64().value_or(-1);
}

bool has_sure_health(const Json& estimate) {
    const double health = health_of(estimate);
    return estimate["confidence"].as_f64().value_or(0) >= evidence::surely_seen && health >= 0 && health <= 1;
}

// An estimate without a name still counts towards the total. With two enemies expected, one named
// and one unnamed estimate pass, while the same name twice, a stranger or a third estimate fails.
bool health_of_each(const Json& estimates, std::vector<Expected>& expected) {
    std::vector<std::string> named;
    std::size_t enemies = 0;
    for (const Json& estimate : estimates.items()) {
        const auto team = estimate["team"].as_text();
        if (team == "ally") continue;
        if (team != "enemy" || !has_sure_health(estimate)) return false;
        ++enemies;
        const std::string champion = icon_champion_key(estimate);
        if (champion.empty()) continue;
        if (!find_expected(expected, champion) || std::ranges::find(named, champion) != named.end()) return false;
        named.push_back(champion);
    }
    return enemies == expected.size();
}

}

bool camera_health(const Json& observation, const Json& lane_state, std::string_view lane) {
    if (evidence::minimap_camera_view_evidence(observation) != lane) return false;
    const auto view = detected_view(observation);
    std::vector<Expected> expected = expected_enemies(lane_state, lane);
    // The order guards the steps: the view is dereferenced only once it is known to exist, and an
    // empty list is refused before it could match zero icons.
    return view && !expected.empty() && only_expected_in_view(observation["minimap_positions"], *view, expected) &&
           health_of_each(health_estimates(observation), expected);
}

std::optional<double> camera_enemy_health(const Json& observation, const Json& lane_state, std::string_view lane) {
    if (!camera_health(observation, lane_state, lane)) return {};
    // The healthiest enemy counts: 0.35 and 0.8 give 0.8. The check above has ensured at least one
    // enemy estimate, all of them between 0 and 1, so the starting 0 doesn't stand for a missing
    // value.
    double most = 0;
    for (const Json& estimate : health_estimates(observation).items())
        if (estimate["team"].as_text() == "enemy") most = std::max(most, health_of(estimate));
    return most;
}

}
