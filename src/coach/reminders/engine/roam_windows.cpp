/*
 * Works out for three enemy positions whether a roam is under way, but only for those that an
 * enabled rule asks about. Each has a tracker in the condition memory that lasts from pass to
 * pass. roam_window checks whether the enemy can be judged at all, brings together the minimap's
 * time and the last sighting, and hands them to follow_roamer. Where these checks end in unknown
 * the tracker keeps its history; where they end in no it is wiped.
 */
#include "coach/reminders/engine/roam_windows.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/battlefield_conditions.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/positions.hpp"
#include "coach/reminders/conditions/roam_scene.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

bool is_watched(std::string_view position, const Json& rules) {
    const auto asks = [&](const Json& condition) {
        return condition_kind(condition) == ConditionKind::enemy_role_unseen && text_of(condition["mode"]) == "roam" &&
               text_of(condition["position"]) == position;
    };
    return std::ranges::any_of(rules.items(), [&](const Json& rule) {
        return rule["enabled"].as_bool() == true && std::ranges::any_of(rule["conditions"].items(), asks);
    });
}

// The moment that the minimap shows; none when that is too long ago.
std::optional<double> minimap_frame_time(const ConditionContext& context) {
    // A frame from after the game time doesn't count either: at 600 seconds, times from 597 to 600
    // do.
    constexpr double longest_age = 3;
    const auto time = context.reading("minimapFrameTime").as_f64();
    const bool is_current =
        time && *time <= context.player.game_time && context.player.game_time - *time <= longest_age;
    return is_current ? time : std::nullopt;
}

// Where the enemy was seen last, when that is on this frame. Who is in his base is on no way to anybody.
std::optional<RoamTracker::Spot> spot_on_frame(const Roamer& roamer, const ConditionContext& context) {
    // With a frame at 600.0, a sighting at 599.95 belongs to it, and one at 599.8 is too old.
    constexpr double same_frame = 0.1;
    const auto at = map_point_of(roamer.person["sighted"]);
    const bool counts = at && is_known_place(*at) && std::abs(roamer.seen_at - roamer.frame_time) <= same_frame &&
                        roamer.seen_at <= context.player.game_time &&
                        !in_team_base_area(team_label(roamer.player.team), *at);
    return counts ? std::optional(RoamTracker::Spot{roamer.seen_at, *at}) : std::nullopt;
}

Truth roam_window(RoamTracker& tracker, std::string_view position, const RoamScene& scene) {
    constexpr double lanes_begin = 90;
    const ConditionContext& context = scene.context;
    const LivePlayer* enemy = find_enemy_at(position, context);
    // The player's own death, or not knowing of it, comes before the enemy's: the answer is
    // unknown and the tracker stays, even if the enemy is dead too.
    if (enemy && context.player.me.dead != false) return Truth::unknown;
    if (!enemy || enemy->dead != false || context.player.game_time < lanes_begin) {
        tracker = {};
        return Truth::no;
    }
    const auto frame_time = minimap_frame_time(context);
    const Json& person = enemy_on_battlefield(scene.battlefield, enemy);
    if (!frame_time || person.is_null()) return Truth::unknown;

    // Another champion at this position mustn't inherit the sightings of the one before.
    if (tracker.champion != enemy->champion) tracker = {};
    tracker.champion = enemy->champion;
    const auto age = person["sighted"]["ageS"].as_f64();
    // The age becomes a moment of the game: a battlefield time of 600 and an age of 2.5 give
    // 597.5. Without an age the 0 is only a filler, and no spot is looked for.
    Roamer roamer{.position = position,
                  .player = *enemy,
                  .person = person,
                  .seen_at = age ? number_of(scene.battlefield, "gameTime") - *age : 0,
                  .frame_time = *frame_time};
    if (age) roamer.seen = spot_on_frame(roamer, context);
    return follow_roamer(tracker, roamer, scene);
}

}

Json roam_windows(ConditionMemory& memory, const ConditionContext& context) {
    std::optional<RoamScene> scene;
    Json windows;
    for (const std::string_view position : {"MID", "TOP", "SUPPORT"}) {
        if (!is_watched(position, context.pass.rules)) {
            // A position that is asked about again later starts with an empty tracker.
            memory.roams.erase(std::string(position));
            continue;
        }
        // Built at the first watched position and shared with the others. With none watched,
        // windows stays null.
        if (!scene) scene.emplace(context);
        RoamTracker& tracker = memory.roams[std::string(position)];
        const Truth comes = roam_window(tracker, position, *scene);
        windows.set(position, comes == Truth::unknown ? Json() : Json(comes == Truth::yes));
        if (comes == Truth::yes) windows.member("cues").set(position, tracker.cue);
    }
    return windows;
}

}
