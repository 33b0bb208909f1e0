/*
 * Answers questions about enemies and fights from one scene: who can't be placed, whether the
 * enemy's jungler is near, whether others fight far away, and whether the bottom lanes are in
 * contact. The scene's positions are the main source; tracking data names the jungler or fills in
 * when he has no position. How a missing fact counts differs between the functions, so look at
 * that before a result is put to a new use.
 */
#include "coach/lanes/map_threats.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/map_places.hpp"
#include "base/game/player_champion.hpp"
#include "coach/lanes/jungler_threat.hpp"
#include "coach/lanes/lane_players.hpp"
#include "coach/lanes/side_by_side.hpp"
#include "services/evidence/minimap_evidence.hpp"

namespace tarnivel::coach {

namespace {

bool is_near(const StatusPosition& a, const StatusPosition& b) {
    return position_distance_bound(a, b) <= near_distance;
}

// An empty name can't be told from others. The test looks from a to b alone, so the caller must
// try both orders.
bool may_be_mistaken(const LivePlayer& a, const LivePlayer& b) {
    return a.champion.empty() || a.is_champion(b.champion) || a.is_champion(b.shown_champion);
}

// A player's icon that was seen in the bottom lane, in his own role
const StatusPosition* seen_at_bottom(const LivePlayer* player, MatchRole role, const StatusScene& scene) {
    // A null player is allowed and gives null. Estimated positions are refused before the icon is
    // read.
    const StatusPosition* position = player ? scene.position_of(player) : nullptr;
    const bool is_seen = position && !position->is_estimated() && position->role() == role &&
                         evidence::evidence_lane_region(*position->icon) == "bot";
    return is_seen ? position : nullptr;
}

}

EnemyRoster see_enemies(const StatusScene& scene) {
    auto enemies = scene.match().enemies();
    EnemyRoster roster{.is_distinct = std::ranges::distance(enemies) == std::ptrdiff_t{team_size}};
    for (const LivePlayer& player : enemies) {
        // An enemy who isn't known to be dead counts as unlocated when he has no position. One
        // whose state is unknown counts even with a position.
        if (player.dead != true && (!player.dead || !scene.position_of(&player))) ++roster.unlocated;
        roster.is_distinct &= std::ranges::none_of(
            enemies, [&](const LivePlayer& other) { return &other != &player && may_be_mistaken(player, other); });
    }
    return roster;
}

EnemyJungler enemy_jungler_state(const StatusScene& scene) {
    const LivePlayer* jungler = scene.match().enemy_in(MatchRole::jungle);
    if (!jungler) return EnemyJungler::unknown;
    // Comes before the position, so that a dead jungler isn't reported as near or far by where he
    // was placed.
    if (jungler->dead == true) return EnemyJungler::dead;
    const StatusPosition* position = scene.position_of(jungler);
    if (!position) return EnemyJungler::unknown;
    return is_near(*position, scene.own) ? EnemyJungler::near : EnemyJungler::far;
}

bool fresh_enemy_jungler_sighting_near(const Json& tracking, const StatusScene& scene, double game_time) {
    if (!is_current_tracking(tracking, game_time, scene.tick.now_ms)) return false;
    const std::string champion =
        normalize_champion_key(json_first_string(tracking, {"enemyChampion", "enemy_champion"}));
    // The tracking supplies just a name here. The player it leads to must be the enemy's jungler,
    // and the distance comes from his position in the scene.
    const LivePlayer* jungler = scene.match().player(champion);
    if (!jungler || scene.match().is_ally(*jungler) || jungler->role != MatchRole::jungle) return false;
    const StatusPosition* position = scene.position_of(jungler);
    return position && is_near(*position, scene.own);
}

bool enemy_jungler_near_self(const Json& tracking, const StatusScene& scene, double game_time) {
    const auto jungler = std::ranges::find_if(
        scene.positions, [](const StatusPosition& each) { return !each.is_ally && each.role() == MatchRole::jungle; });
    // A position in the scene settles it even when it is far away; the projection is used only
    // without one, and must reach sure_side.
    if (jungler != scene.positions.end()) return is_near(*jungler, scene.own);
    const auto projection = read_enemy_jungler_projection(tracking, game_time, scene.tick.now_ms);
    return projection && projection->confidence >= sure_side && side_threatens(projection->side, scene.own.at, "");
}

bool remote_fight_needs_support(const StatusScene& scene) {
    return std::ranges::any_of(scene.positions, [&](const StatusPosition& ally) {
        if (!ally.is_ally || ally.player == scene.self || is_near(ally, scene.own)) return false;
        std::size_t allies = 0, enemies = 0;
        // The ally himself runs through this count too, hence more than one below: two against two
        // near him need support, two against one don't.
        for (const StatusPosition& each : scene.positions)
            if (is_near(each, ally)) ++(each.is_ally ? allies : enemies);
        return allies > 1 && enemies > 1;
    });
}

bool unidentified_marker_near(const StatusScene& scene) {
    return std::ranges::any_of(scene.icons->items(), [&](const Json& icon) {
        // Icons are matched by address, so the positions must point into this same list. One
        // without coordinates counts as near, since it can't be ruled out.
        if (std::ranges::find(scene.positions, &icon, &StatusPosition::icon) != scene.positions.end()) return false;
        const auto at = evidence::entry_game_coord(icon);
        return !at || distance(*at, scene.own.at) <= near_distance;
    });
}

std::optional<MapPoint> objective_pit(std::string_view objective_key) {
    // Cuts a key such as "dragon:2" to "dragon"; without a colon, substr gets npos and keeps the
    // whole key.
    const std::string objective = ascii_lower(objective_key.substr(0, objective_key.find(':')));
    if (objective == "void_grubs") return objective_pit_position("voidgrubs");
    const bool is_known = one_of(objective, {"dragon", "elder", "baron", "grubs", "herald", "voidgrubs"});
    return is_known ? objective_pit_position(objective) : std::nullopt;
}

bool enemy_laner_respawning_soon(MatchRole role, const LiveMatch& match) {
    constexpr double soon = 5;
    return std::ranges::any_of(enemy_laners_for_role(role, match), [](const LivePlayer* laner) {
        // Without a timer the value is 6 and fails, so the living don't count.
        return seconds_to_respawn(*laner).value_or(soon + 1) <= soon;
    });
}

std::vector<std::uint64_t> enemy_laner_levels(MatchRole role, const LiveMatch& match) {
    std::vector<std::uint64_t> levels;
    for (const LivePlayer* laner : enemy_laners_for_role(role, match)) {
        const auto level = known_level(*laner);
        // One unknown level drops them all, so the entries stay matched to the laners.
        if (!level) return {};
        levels.push_back(*level);
    }
    return levels;
}

std::optional<double> attack_reach(const LiveMatch& match) {
    constexpr double step = 200, shortest = 300, longest = 900;
    const double range = match.own.attack_range.value_or(0);
    // A range of 550 gives 750; one of 750 would give 950 and is cut to 900. A missing range
    // counts as 0 and gives none.
    return range > 0 ? std::optional(std::clamp(range + step, shortest, longest)) : std::nullopt;
}

std::optional<BottomLaneContact> bottom_lane_contact(const StatusScene& scene) {
    const MatchRole role = scene.tick.role;
    if (!one_of(role, {MatchRole::adc, MatchRole::support}) || !seen_at_bottom(scene.self, role, scene)) return {};
    const LiveMatch& match = scene.match();
    const LivePlayer* players[] = {match.ally_in(MatchRole::adc), match.ally_in(MatchRole::support),
                                   match.enemy_in(MatchRole::adc), match.enemy_in(MatchRole::support)};
    // The dead checks below read players[2] and players[3] without a test for null, so this must
    // come first.
    if (std::ranges::find(players, nullptr) != std::end(players)) return {};
    const StatusPosition* enemy_adc = seen_at_bottom(players[2], MatchRole::adc, scene);
    const StatusPosition* enemy_support = seen_at_bottom(players[3], MatchRole::support, scene);
    const auto reach = attack_reach(match);
    if (players[2]->dead != false || players[3]->dead != false) return {};
    if (!enemy_adc || !enemy_support || !reach) return {};

    BottomLaneContact contact{.enemy_adc_distance = position_distance_bound(scene.own, *enemy_adc),
                              .enemy_support_distance = position_distance_bound(scene.own, *enemy_support),
                              .reach = *reach};
    // Both enemies must be close by, and at least one of them within reach. The names refer to the
    // fields of contact and not to copies.
    const auto [nearer, further] = std::minmax(contact.enemy_adc_distance, contact.enemy_support_distance);
    if (further > side_by_side || nearer > *reach) return {};
    const StatusPosition* partner = scene.position_of(players[role == MatchRole::adc ? 1 : 0]);
    // A partner without a seen position doesn't end the contact; his distance just isn't filled
    // in.
    if (partner && !partner->is_estimated()) contact.partner_distance = position_distance_bound(scene.own, *partner);
    for (std::size_t i = 0; i < std::size(players); ++i) contact.champion_keys[i] = players[i]->champion;
    return contact;
}

}
