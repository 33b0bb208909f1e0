/*
 * Gives the lane opponent's health as read from the screen, provided that the camera shows just
 * him and the player. The checks build on each other: a shared lane, a camera over that lane, a
 * consistent minimap, two icons in view, and finally two matching health bars. see_map stores the
 * boxes that the later checks measure against, so it has to run before them. A doubt at any step
 * ends in no result, not in a guess.
 */
#include "coach/lanes/camera_duel.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/laning.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

using evidence::PixelBox;

// The side of the map in game units, by which on_map scales positions to minimap pixels.
constexpr double map_size = 14820;

struct Pixel {
    double x = 0, y = 0;
};
// Accepts exactly two numbers, neither of them negative.
std::optional<Pixel> pixel_of(const Json& value) {
    const auto x = value[0].as_f64(), y = value[1].as_f64();
    return value.size() == 2 && x && y && *x >= 0 && *y >= 0 ? std::optional(Pixel{*x, *y}) : std::nullopt;
}

// A negative amount shrinks the box.
PixelBox grown(const PixelBox& box, double by) { return {box.x1 - by, box.y1 - by, box.x2 + by, box.y2 + by}; }
bool holds(const PixelBox& box, const Pixel& at) {
    return at.x >= box.x1 && at.x <= box.x2 && at.y >= box.y1 && at.y <= box.y2;
}
bool holds(const PixelBox& box, const PixelBox& other) {
    return other.x1 >= box.x1 && other.y1 >= box.y1 && other.x2 <= box.x2 && other.y2 <= box.y2;
}
// Boxes that merely touch don't overlap, whereas a point on the edge is held by the box.
bool overlap(const PixelBox& a, const PixelBox& b) { return a.x1 < b.x2 && b.x1 < a.x2 && a.y1 < b.y2 && b.y1 < a.y2; }

bool is_blank(const Json& value) { return value.is_null() || value == Json(""); }

// A negative number is passed over like a missing one, and the next key is tried.
std::optional<double> amount(const Json& value, Keys keys) {
    for (const std::string_view key : keys)
        if (const auto number = value[key].as_f64(); number && *number >= 0) return number;
    return {};
}

class DuelInView {
public:
    DuelInView(const StatusScene& scene, const StatusPosition& opponent)
        : scene_(scene), opponent_(opponent), view_(first_present_key(scene.visual, {"camera_view", "cameraView"})) {}

    // The order of the conditions matters: only_two_in_view reads the boxes that see_map sets, and
    // && stops at the first failure.
    std::optional<CameraDuel> judge(std::optional<double> own_hp_ratio) {
        const auto lane = shared_lane();
        if (!lane || !sees_lane(*lane) || !see_map() || !only_two_in_view()) return {};
        const auto health = opponent_health(own_hp_ratio);
        if (!health) return {};
        return CameraDuel{
            fmt::format("camera_duel_health_v1:{}:{}:{}", scene_.frame.id, *lane, opponent_.player->champion), *health};
    }

private:
    // Both in the player's own lane, and the opponent plays there
    std::optional<std::string_view> shared_lane() const {
        // Written as a negated range so that a time that isn't a number is refused, too.
        const MatchRole role = scene_.tick.role;
        const double time = scene_.tick.game_time;
        if (!one_of(role, {MatchRole::top, MatchRole::mid}) || !(time >= 0 && time < laning_ends) ||
            opponent_.role() != role || opponent_.player->role != role)
            return {};
        // Two icons outside the lanes would compare as equal with no lane, so a lane has to be
        // found first.
        const auto lane = evidence::evidence_lane_region(*scene_.own.icon);
        return lane && evidence::evidence_lane_region(*opponent_.icon) == lane ? lane : std::nullopt;
    }

    bool sees_lane(std::string_view lane) const {
        // A lane field that is missing doesn't object; one that names another lane does.
        const auto agrees = [&](const char* key) {
            const auto told = scene_.visual[key].as_text();
            return !told || ascii_equal(*told, lane);
        };
        return evidence::minimap_camera_view_evidence(scene_.visual) == lane && agrees("camera_lane") &&
               agrees("cameraLane") && text_of(view_["source"]) == "minimap_camera_box" &&
               text_of(view_["status"]) == "detected" && scene_.is_fresh(view_);
    }

    // Where the minimap lies on the screen, and the camera on the minimap
    bool see_map() {
        constexpr double smallest = 4;
        const Json& map = scene_.visual["minimap"];
        const auto on_screen = evidence::parse_minimap_box(view_["minimap_box_on_screen"]);
        const auto camera = evidence::parse_minimap_box(view_["camera_box_on_minimap"]);
        // The camera view and the minimap reader must report the same box. Otherwise the camera
        // and the icons would be measured on different maps.
        if (!on_screen || !camera || map["enabled"].as_bool() != true ||
            text_of(map["source"]) != "minimap_yolo_sidecar" || !is_blank(map["error"]) || !scene_.is_fresh(map) ||
            evidence::parse_minimap_box(map["box"]) != on_screen)
            return false;
        map_ = *on_screen;
        camera_ = *camera;
        // The camera's box is relative to the minimap's corner, so it is compared with the map's
        // width and height, not with its place on the screen.
        return camera_.x2 <= map_.width() && camera_.y2 <= map_.height() && camera_.width() > smallest &&
               camera_.height() > smallest;
    }

    // Game y grows upwards and pixel y downwards, hence the flip. On a map of 200 by 200 pixels
    // the point (3705, 11115) lies at (50, 50).
    Pixel on_map(const MapPoint& at) const {
        return {at.x / map_size * map_.width(), (1 - at.y / map_size) * map_.height()};
    }

    bool only_two_in_view() const {
        // The margin works against a false result on both sides: the two champions must stand 2
        // pixels inside the camera's edge, while other icons disturb up to 2 pixels outside it.
        constexpr double border = 2;
        const PixelBox inner = grown(camera_, -border);
        const auto icons = scene_.icons ? scene_.icons->items() : std::span<const Json>();
        if (!holds(inner, on_map(scene_.own.at)) || !holds(inner, on_map(opponent_.at)) || icons.empty()) return false;
        int in_view = 0;
        for (const Json& icon : icons) {
            const auto is_seen = looks_at(icon, grown(camera_, border));
            if (!is_seen) return false;
            in_view += *is_seen;
        }
        // Both champions have to be found among the icons; an empty surrounding alone isn't
        // enough.
        return in_view == 2;
    }

    // Nothing for an icon that could be anywhere, or that must not be there
    std::optional<bool> looks_at(const Json& icon, const PixelBox& outer) const {
        constexpr double same_place = 1.5;
        const auto at = evidence::entry_game_coord(icon);
        if (!at || at->x > map_size || at->y > map_size) return {};
        const Pixel place = on_map(*at);
        // If the icon also states its pixel position, it must lie within 1.5 pixels of the one
        // computed from its game coordinates.
        if (const Json& told = icon["minimap_point"]; !told.is_null()) {
            const auto point = pixel_of(told);
            if (!point || std::hypot(point->x - place.x, point->y - place.y) > same_place) return {};
        }
        std::optional<PixelBox> box;
        if (const Json& told = icon["bbox_minimap"]; !told.is_null()) {
            box = evidence::parse_minimap_box(told);
            if (!box) return {};
        }
        // An icon is out of view when its centre lies outside and its box, if known, doesn't reach
        // in either.
        if (!holds(outer, place) && !(box && overlap(outer, *box))) return false;
        // The two are recognised by address, so the icons of both positions must be elements of
        // the scene's own list, not copies. A known box must lie wholly within the camera.
        const bool is_one_of_them = &icon == scene_.own.icon || &icon == opponent_.icon;
        return is_one_of_them && (!box || holds(camera_, *box)) ? std::optional(true) : std::nullopt;
    }

    static const Json* bar_of(std::span<const Json> bars, std::string_view team) {
        const auto found = std::ranges::find_if(bars, [&](const Json& bar) { return text_of(bar["team"]) == team; });
        return found == bars.end() ? nullptr : &*found;
    }

    static bool names_player(const Json& bar, const LivePlayer& player) {
        return player.is_champion(icon_champion_key(bar));
    }

    std::optional<double> opponent_health(std::optional<double> own_hp_ratio) const {
        constexpr double own_tolerance = 0.12;
        const Json& list = first_present_key(scene_.visual, {"hero_health_estimates", "heroHealthEstimates"});
        const Json *own = bar_of(list.items(), "ally"), *enemy = bar_of(list.items(), "enemy");
        // With exactly two bars, finding one for each team rules out a second ally or enemy.
        if (list.size() != 2 || !own || !enemy || !names_player(*own, *scene_.self)) return {};
        // An enemy bar without a name is accepted, since the opponent is the one enemy icon in
        // view; a different name is refused.
        const bool names_enemy = !trim(text_of((*enemy)["champion"])).empty();
        if (names_enemy && !names_player(*enemy, *opponent_.player)) return {};

        std::array<double, 2> health{};
        for (const auto& [place, bar] : {std::pair(0, own), {1, enemy}}) {
            // The value is a ratio whichever key it comes from: 0.45 passes, while 45 is above 1
            // and is refused.
            const auto ratio = amount(*bar, {"hp_ratio", "hpRatio", "health_pct"});
            if (!scene_.is_fresh(*bar) || amount(*bar, {"confidence"}).value_or(0) < evidence::surely_seen || !ratio ||
                *ratio > 1)
                return {};
            health[static_cast<std::size_t>(place)] = *ratio;
        }
        // The player's known health tests the screen reading: 0.70 known against 0.85 read is off
        // by 0.15 and voids the enemy's value, too. Without a known value this test is skipped.
        if (own_hp_ratio && std::abs(*own_hp_ratio - health[0]) > own_tolerance) return {};
        return stand_apart(*own, *enemy) ? std::optional(health[1]) : std::nullopt;
    }

    // Each bar's place on the screen, and how far both say that they are from each other
    bool stand_apart(const Json& own, const Json& enemy) const {
        constexpr double tolerance = 5;
        const auto a = pixel_of(own["screen_anchor"]), b = pixel_of(enemy["screen_anchor"]);
        const auto is_left_of_map = [&](const std::optional<Pixel>& at) {
            return at && at->x <= map_.x2 && at->y <= map_.y2;
        };
        if (!is_left_of_map(a) || !is_left_of_map(b)) return false;
        const double apart = std::hypot(a->x - b->x, a->y - b->y);
        const auto own_distance = amount(own, {"distance_to_self_px"}),
                   enemy_distance = amount(enemy, {"distance_to_self_px"});
        // The player's bar must be the origin of the distances, and the enemy's stated distance
        // must fit the anchors. Anchors at (400, 300) and (700, 700) are 500 pixels apart, so 497
        // fits and 480 doesn't. A missing distance doesn't object.
        return apart > tolerance && own_distance.value_or(0) <= tolerance &&
               std::abs(enemy_distance.value_or(apart) - apart) <= tolerance;
    }

    // References to the caller's data, so the object mustn't outlive them; camera_duel uses it
    // within a single call.
    const StatusScene& scene_;
    const StatusPosition& opponent_;
    const Json& view_;
    // Set by see_map and meaningless before it: the first in screen pixels, the second in minimap
    // pixels.
    PixelBox map_, camera_;
};

}

std::optional<CameraDuel> camera_duel(const StatusScene& scene, const StatusPosition& opponent,
                                      std::optional<double> own_hp_ratio) {
    return DuelInView(scene, opponent).judge(own_hp_ratio);
}

}
