#include "coach/lanes/map_threats.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/lanes/jungler_threat.hpp"
#include "coach/lanes/player_condition.hpp"

namespace tarnivel::coach {

namespace {

bool is_near(const StatusPosition& a, const StatusPosition& b) {
    return position_distance_bound(a, b) <= near_distance;
}

bool share_a_name(const RosterPlayer& a, const RosterPlayer& b) {
    return std::ranges::any_of(a.names, [&](const std::string& name) { return b.is_called(name); });
}

// A player's icon that was seen in the bottom lane, in his own role
const StatusPosition* seen_at_bottom(const Json* player, MatchRole role, const StatusScene& scene) {
    const StatusPosition* position = player ? scene.position_of(player) : nullptr;
    const bool is_seen = position && !position->is_estimated() && position->role() == role &&
                         evidence::evidence_lane_region(*position->icon) == "bot";
    return is_seen ? position : nullptr;
}

}

EnemyRoster see_enemies(const StatusScene& scene) {
    std::vector<const RosterPlayer*> enemies;
    EnemyRoster roster{.is_distinct = true};
    for (const RosterPlayer& player : scene.roster) {
        const std::string_view team = json_first_string(player.record, {"team"});
        if (!is_side(team) || team == scene.team) continue;
        roster.players.push_back(&player.record);
        const auto dead = player.record["isDead"].as_bool();
        if (dead != true && (!dead || !scene.position_of(&player.record))) ++roster.unlocated;
        if (player.names.empty() ||
            std::ranges::any_of(enemies, [&](const RosterPlayer* other) { return share_a_name(player, *other); }))
            roster.is_distinct = false;
        enemies.push_back(&player);
    }
    roster.is_distinct &= enemies.size() == team_size;
    return roster;
}

EnemyJungler enemy_jungler_state(const StatusScene& scene) {
    const Json* jungler = only_player(scene.lanes, OfTeam::other, MatchRole::jungle);
    if (!jungler) return EnemyJungler::unknown;
    if ((*jungler)["isDead"].as_bool() == true) return EnemyJungler::dead;
    const StatusPosition* position = scene.position_of(jungler);
    if (!position) return EnemyJungler::unknown;
    return is_near(*position, scene.own) ? EnemyJungler::near : EnemyJungler::far;
}

bool fresh_enemy_jungler_sighting_near(const Json& tracking, const StatusScene& scene, double game_time) {
    if (!is_current_tracking(tracking, game_time, scene.tick.now_ms)) return false;
    const std::string champion =
        normalize_champion_key(json_first_string(tracking, {"enemyChampion", "enemy_champion"}));
    const RosterPlayer* jungler = scene.player_called(champion);
    if (!jungler || text_of(jungler->record["team"]) == scene.team ||
        scene.role_of(&jungler->record) != MatchRole::jungle)
        return false;
    const StatusPosition* position = scene.position_of(&jungler->record);
    return position && is_near(*position, scene.own);
}

bool enemy_jungler_near_self(const Json& tracking, const StatusScene& scene, double game_time) {
    const auto jungler = std::ranges::find_if(
        scene.positions, [](const StatusPosition& each) { return !each.is_ally && each.role() == MatchRole::jungle; });
    if (jungler != scene.positions.end()) return is_near(*jungler, scene.own);
    const auto projection = read_enemy_jungler_projection(tracking, game_time, scene.tick.now_ms);
    return projection && projection->confidence >= sure_side && side_threatens(projection->side, scene.own.at, "");
}

bool remote_fight_needs_support(const StatusScene& scene) {
    return std::ranges::any_of(scene.positions, [&](const StatusPosition& ally) {
        if (!ally.is_ally || ally.player == scene.self || is_near(ally, scene.own)) return false;
        std::size_t allies = 0, enemies = 0;
        for (const StatusPosition& each : scene.positions)
            if (is_near(each, ally)) ++(each.is_ally ? allies : enemies);
        return allies > 1 && enemies > 1;
    });
}

bool unidentified_marker_near(const StatusScene& scene) {
    return std::ranges::any_of(scene.icons->items(), [&](const Json& icon) {
        if (std::ranges::find(scene.positions, &icon, &StatusPosition::icon) != scene.positions.end()) return false;
        const auto at = evidence::entry_game_coord(icon);
        return !at || distance(*at, scene.own.at) <= near_distance;
    });
}

std::optional<MapPoint> objective_pit(std::string_view objective_key) {
    const std::string objective = ascii_lower(objective_key.substr(0, objective_key.find(':')));
    if (one_of(objective, {"dragon", "elder"})) return MapPoint{9945, 4312};
    if (one_of(objective, {"baron", "grubs", "herald", "voidgrubs", "void_grubs"})) return MapPoint{4949, 10459};
    return {};
}

bool enemy_laner_respawning_soon(MatchRole role, const std::vector<LanePlayer>& players) {
    constexpr double soon = 5;
    return std::ranges::any_of(enemy_laners_for_role(role, players), [](const Json* laner) {
        const double left = (*laner)["respawnTimer"].as_f64().value_or(0);
        return (*laner)["isDead"].as_bool() == true && left > 0 && left <= soon;
    });
}

std::vector<std::uint64_t> enemy_laner_levels(MatchRole role, const std::vector<LanePlayer>& players) {
    std::vector<std::uint64_t> levels;
    for (const Json* laner : enemy_laners_for_role(role, players)) {
        const auto level = player_level(*laner);
        if (!level) return {};
        levels.push_back(*level);
    }
    return levels;
}

std::optional<double> attack_reach(const Json& snapshot) {
    constexpr double step = 200, shortest = 300, longest = 900;
    const double range = snapshot["activePlayer"]["championStats"]["attackRange"].as_f64().value_or(0);
    return range > 0 ? std::optional(std::clamp(range + step, shortest, longest)) : std::nullopt;
}

std::optional<BottomLaneContact> bottom_lane_contact(const StatusScene& scene) {
    constexpr double farthest = 1200;
    const MatchRole role = scene.tick.role;
    if (!one_of(role, {MatchRole::adc, MatchRole::support}) || !seen_at_bottom(scene.self, role, scene)) return {};
    const Json* players[4];
    std::size_t count = 0;
    for (const OfTeam team : {OfTeam::same, OfTeam::other})
        for (const MatchRole each : {MatchRole::adc, MatchRole::support}) {
            players[count] = only_player(scene.lanes, team, each);
            if (!players[count++]) return {};
        }
    const StatusPosition* enemy_adc = seen_at_bottom(players[2], MatchRole::adc, scene);
    const StatusPosition* enemy_support = seen_at_bottom(players[3], MatchRole::support, scene);
    const auto reach = attack_reach(scene.tick.snapshot);
    for (const Json* enemy : {players[2], players[3]})
        if ((*enemy)["isDead"].as_bool() != false) return {};
    if (!enemy_adc || !enemy_support || !reach) return {};

    BottomLaneContact contact{.enemy_adc_distance = position_distance_bound(scene.own, *enemy_adc),
                              .enemy_support_distance = position_distance_bound(scene.own, *enemy_support),
                              .reach = *reach};
    const auto [nearer, further] = std::minmax(contact.enemy_adc_distance, contact.enemy_support_distance);
    if (further > farthest || nearer > *reach) return {};
    const StatusPosition* partner = scene.position_of(players[role == MatchRole::adc ? 1 : 0]);
    if (partner && !partner->is_estimated()) contact.partner_distance = position_distance_bound(scene.own, *partner);
    for (std::size_t i = 0; i < std::size(players); ++i)
        contact.champion_keys[i] = champion_name_from_json(*players[i]);
    return contact;
}

}
