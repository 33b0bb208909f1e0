/*
 * Turns a health bar on the screen into a place on the map, and tells whether a map point lies in
 * the camera's view. A champion's bar is picked out of the evidence first, and its anchor becomes
 * a fraction of the screen. That fraction is then carried over to the camera's box on the minimap,
 * and from there to map units. Both directions rely on the same two boxes, and without them the
 * projection gives no place and the view check says false. Nothing is kept between calls.
 */
#include "coach/facts/champion_tracker/screen_projection.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

double width_of(const Box& box) { return box[2] - box[0]; }
double height_of(const Box& box) { return box[3] - box[1]; }

// An id may be text or an unsigned number, so the text "7" and the number 7 name the same frame.
// What is neither becomes empty, and names_frame never lets an empty id match.
std::string evidence_id_text(const Json& id) {
    if (id.is_text()) return std::string(text_of(id));
    const auto number = id.as_u64();
    return number ? std::to_string(*number) : "";
}

bool names_frame(const Json& frame, const Json& other) {
    const std::string id = evidence_id_text(frame);
    return !id.empty() && id == evidence_id_text(other);
}

// Which health bar is a champion's
class HealthBars {
public:
    // The binding between the player and a hero counts only if it is marked as bound, names the
    // player's champion and comes from the same frame as the evidence. A binding of an earlier
    // frame could point at another bar.
    HealthBars(const Json& evidence, std::string_view champion_key, std::string_view self_key, const Json& role)
        : evidence_(evidence),
          binding_(evidence["selfIdentityBinding"]),
          key_(champion_key),
          is_self_(champion_key == self_key),
          takes_nearest_(text_of(role["self_identity"]) == "bound_or_zero") {
        is_bound_ = text_of(binding_["status"]) == "bound" &&
                    normalize_champion_key(text_of(binding_["selfChampionKey"])) == self_key &&
                    names_frame(binding_["sourceFrameId"], evidence["sourceFrameId"]);
    }

    // Two matching bars give none, since nothing here tells which of them is right. The pointer
    // leads into the evidence and not into this object, so it may outlive the temporary that
    // project_health_bar_anchor makes.
    const Json* find_only() const {
        const Json* found = nullptr;
        for (const Json& entry : evidence_["hero_health_estimates"].items()) {
            if (!health_bar_entry_matches(entry)) continue;
            if (found) return nullptr;
            found = &entry;
        }
        return found;
    }

private:
    // Missing confidence counts as 0. A teammate is known by his key alone, but for the player
    // himself the key isn't enough: there must be a valid binding, or the calibration must allow
    // the bar at distance 0. Such a bar may lack a key, but mustn't carry another champion's.
    bool health_bar_entry_matches(const Json& entry) const {
        if (text_of(entry["team"]) != "ally" || !(entry["confidence"].as_f64().value_or(0) >= evidence::surely_seen))
            return false;
        const std::string key = tracked_champion_key(entry);
        if (!is_self_) return key == key_;
        if (is_bound_ && (is_bound_entry(entry) || key == key_)) return true;
        return takes_nearest_ && entry["distance_to_self_px"].as_f64() == 0.0 && (key.empty() || key == key_);
    }
    // The hero's id is either the entry's own or the one in its level identity, which must then be
    // of the binding's frame. A null hero is turned away first, so that an entry without an id
    // can't match it.
    bool is_bound_entry(const Json& entry) const {
        const Json &hero = binding_["heroId"], &level = entry["level_identity"];
        if (hero.is_null()) return false;
        return entry["id"] == hero ||
               (level["heroId"] == hero && names_frame(level["sourceFrameId"], binding_["sourceFrameId"]));
    }

    const Json &evidence_, &binding_;
    std::string_view key_;
    bool is_self_, takes_nearest_, is_bound_ = false;
};

// The screen, the minimap on it, and what the minimap shows as the camera's frame
struct Camera {
    Box minimap, view;
};
std::optional<Camera> camera_of(const Json& evidence) {
    const Json* camera = first_member(evidence, {"cameraView", "camera_view"});
    if (!camera) return {};
    const auto minimap = evidence_box((*camera)["minimap_box_on_screen"]),
               view = evidence_box((*camera)["camera_box_on_minimap"]);
    // Later steps divide by the minimap's width and height, so both must be above zero. An empty
    // or inverted view is refused as well.
    const bool is_real = minimap && view && width_of(*minimap) > 0 && height_of(*minimap) > 0 && width_of(*view) > 0 &&
                         height_of(*view) > 0;
    return is_real ? std::optional(Camera{*minimap, *view}) : std::nullopt;
}

}

// Takes exactly four numbers, but doesn't check that left is before right or top above bottom.
// Callers that need a real area test the width and height themselves.
std::optional<Box> evidence_box(const Json& value) {
    Box box{};
    if (!value.is_array() || value.size() != box.size()) return {};
    for (std::size_t i = 0; i < box.size(); ++i) {
        const auto edge = value[i].as_f64();
        if (!edge) return {};
        box[i] = *edge;
    }
    return box;
}

std::optional<MapPoint> project_health_bar_anchor(const Json& evidence, std::string_view champion_key,
                                                  std::string_view self_key, const Json& calibration) {
    constexpr double usual_offset = 38, reference_width = 1296;
    const Json& role = calibration["screen_projection"][champion_key == self_key ? "self" : "ally"];
    const Json* bar = champion_key.empty() ? nullptr : HealthBars(evidence, champion_key, self_key, role).find_only();
    if (!bar) return {};
    const Json& anchor = (*bar)["screen_anchor"];
    const auto anchor_x = anchor[0].as_f64(), anchor_y = anchor[1].as_f64();
    const auto camera = camera_of(evidence);
    const auto roi = evidence_box(evidence["roi"]);
    if (anchor.size() != 2 || !anchor_x || !anchor_y || !camera || !roi || width_of(*roi) <= 0 || height_of(*roi) <= 0)
        return {};
    // The minimap lies in the lower right corner, so the whole screen ends where it does.
    const Box frame =
        text_of(role["camera_extent"]) == "full" ? Box{0, 0, camera->minimap[2], camera->minimap[3]} : *roi;
    if (width_of(frame) <= 0 || height_of(frame) <= 0) return {};

    // The role's own offset goes before the common one, and 38 is the last resort. It is scaled by
    // the width of the roi, even when the frame is the full screen: with a roi 1944 wide, 38
    // becomes 57 pixels.
    const double offset =
        role["offset"].as_f64().value_or(calibration["screen_offset"].as_f64().value_or(usual_offset));
    const double below = offset * width_of(*roi) / reference_width;  // from the health bar to the feet
    double down = (*anchor_y - frame[1] + below) / height_of(frame);
    // The slope stretches the height around the middle of the screen, which itself stays put: with
    // a slope of 0.5, 0.7 becomes 0.8 and 0.3 becomes 0.2. The clamp keeps the result within the
    // camera's box.
    down = std::clamp(down + (down - 0.5) * role["y_slope"].as_f64().value_or(0), 0.0, 1.0);
    const double right = std::clamp((*anchor_x - frame[0]) / width_of(frame), 0.0, 1.0);
    const Box& view = camera->view;
    // The view is measured in minimap pixels. If it spans 50 to 100 on a minimap 200 wide, the
    // middle of the screen is at 75, or 0.375 of the map's extent. Height is turned over, because
    // it grows downwards on the screen and upwards on the map.
    const MapPoint at{(view[0] + right * width_of(view)) / width_of(camera->minimap) * map_extent,
                      (1 - (view[1] + down * height_of(view)) / height_of(camera->minimap)) * map_extent};
    return is_on_map(at) ? std::optional(at) : std::nullopt;
}

// Goes the other way, from map units to minimap pixels: on a minimap 200 high, a point a quarter
// of the way up the map is at height 150. False may also mean that the camera is unknown or its
// box reaches beyond the minimap, so it doesn't prove that the place is out of view. The box's
// edges count as inside.
bool point_in_camera_view(const Json& evidence, MapPoint point) {
    const auto camera = camera_of(evidence);
    if (!camera) return false;
    const Box& view = camera->view;
    const double width = width_of(camera->minimap), height = height_of(camera->minimap);
    const double x = point.x / map_extent * width, y = (1 - point.y / map_extent) * height;
    return view[0] >= 0 && view[1] >= 0 && view[2] <= width && view[3] <= height && view[0] <= x && x <= view[2] &&
           view[1] <= y && y <= view[3];
}

}
