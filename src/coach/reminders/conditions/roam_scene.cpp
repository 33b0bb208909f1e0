/*
 * Gathers what the roam checks share about the player's surroundings: his place, the players near
 * him and whether a building of his team covers him. The constructor counts the people once, so
 * that the checks for several enemies can reuse the numbers, while the building is looked up on
 * the first question. The free functions turn battlefield entries and lane positions into places
 * and distances, and give none or zero where the data doesn't suffice.
 */
#include "coach/reminders/conditions/roam_scene.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/champion_reach.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/lanes/travel.hpp"
#include "coach/reminders/conditions/battlefield_conditions.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/positions.hpp"

namespace tarnivel::coach {

namespace {

std::optional<MapPoint> own_place(const ConditionContext& context) {
    const auto at = self_map_position(context);
    return at && is_known_place(*at) ? at : std::nullopt;
}

}

RoamScene::RoamScene(const ConditionContext& given)
    : context(given),
      battlefield(battlefield_for_conditions(given)),
      self(own_place(given)),
      is_at_home(self && in_team_base_area(given.player.team, *self)) {
    // is_near() reads self, so the count has to come after the members are set. Without a known
    // place of the player both counts stay zero.
    auto count = [&](const Json& people) {
        return static_cast<int>(
            std::ranges::count_if(people.items(), [&](const Json& person) { return is_near(person); }));
    };
    allies_ = count(battlefield["allies"]);
    enemies_ = count(battlefield["enemies"]);
}

bool RoamScene::is_near(const Json& person) const {
    constexpr double recent = 4, near_distance = 2300;
    const auto at = recently_seen_at(person, recent);
    return self && at && distance(*at, *self) <= near_distance;
}

Truth RoamScene::near_own_structure() const {
    // The answer is kept for the life of the scene, also when it is "unknown".
    if (!near_structure_)
        near_structure_ =
            self ? near_team_structure(buildings_of(context.pass.match), context.player.team, *self) : Truth::unknown;
    return *near_structure_;
}

bool is_known_place(MapPoint point) { return is_on_map(point) && point.x >= 1 && point.y >= 1; }

std::optional<MapPoint> recently_seen_at(const Json& person, double seconds) {
    const Json& spot = person["spot"];  // an ally has no sightings, his icon is always there
    const Json& seen = person["sighted"].is_null() && text_of(spot["state"]) == "seen" ? spot : person["sighted"];
    const auto age = seen["ageS"].as_f64();
    const auto at = map_point_of(seen);
    // A sighting without an age is refused like one that is too old.
    return age && *age <= seconds && at && is_known_place(*at) ? at : std::nullopt;
}

bool roam_reach_threat(const LivePlayer& player, const Json& person) {
    constexpr std::uint64_t has_ultimate = 6;
    // An unknown level counts as 0, so he has no reach until level 6 is read.
    return player.level.value_or(0) >= has_ultimate &&
           (champion_reach(text_of(person["key"])) == ChampionReach::arrives ||
            champion_has_tag(player, "global") == true);
}

double lane_distance(std::string_view position, MapPoint point) {
    const auto lane = role_lane_word(position);
    const auto at = lane ? project_onto_lane_path(*lane, point) : std::nullopt;
    // Without a lane or a projection he counts as standing on his lane, so missing data can't make
    // him look as if he had left it.
    return at ? at->off : 0;
}

}
