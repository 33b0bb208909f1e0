#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/roster_details.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/facts/arrivals.hpp"

namespace tarnivel::coach {

namespace {

constexpr double enemy_place_holds = 2, ally_place_holds = 5;

// Whether it is known how fast somebody walks: each of his items must say what it is.
bool is_speed_known(const Json& player) {
    const Words boots = {"boots", "greaves", "treads", "shoes", "swiftness", "鞋", "之靴", "轻灵"};
    const auto is_known = [&](const Json& item) {
        if (!item.is_object()) return false;
        if (const Json* count = first_member(item, {"count"})) {
            if (!count->as_u64()) return false;
            if (*count->as_u64() == 0) return true;
        }
        if (json_first_integer(item, {"itemID", "itemId", "id"}).value_or(-1) >= 0) return true;
        return std::ranges::any_of(Keys{"displayName", "rawDisplayName", "name"}, [&](std::string_view key) {
            const std::string name = to_lower(text_of(item[key]));
            return std::ranges::any_of(boots, [&](std::string_view word) { return name.contains(word); });
        });
    };
    return player["items"].is_array() && std::ranges::all_of(player["items"].items(), is_known);
}

class ReachRows {
public:
    ReachRows(const Whereabouts& match, MapPoint at) : match_(match), at_(at), team_(text_of(match.player["team"])) {}

    ArrivalRow row_of(const Json& player, std::size_t index) const {
        const auto dead = player["isDead"].as_bool(), has_teleport = player_has_spell(player, "teleport");
        ArrivalRow row{.index = index,
                       .role = std::string(player_role(player)),
                       .champion = player_champion_key(player),
                       .is_ally = text_of(player["team"]) == team_,
                       .is_dead = dead == true,
                       .has_teleport = has_teleport == true};
        if (!row.is_dead) {
            row.clear_delay.reset();
            row.unknowns.emplace_back("wave_clear_delay_unavailable");
        }
        if (!has_teleport) row.unknowns.emplace_back("summoner_spells_unavailable");
        if (!dead)
            row.unknowns.emplace_back("alive_state_unavailable");
        else if (*dead)
            add_dead(row, player);
        else
            row.is_ally ? add_ally(row, player) : add_enemy(row);
        if (row.has_teleport && dead == false) row.teleport_arrival = teleport_seconds;
        if (row.is_ally && !is_speed_known(player)) {
            row.unknowns.emplace_back("ally_inventory_speed_unknown");
            row.arrival.reset();
        }
        return row;
    }

private:
    double walk(MapPoint from, double speed) const { return distance(from, at_) * detour / speed; }

    void add_dead(ArrivalRow& row, const Json& player) const {
        row.source = "official_respawn";
        row.respawn = player_respawn_seconds(player);
        if (!row.respawn) {
            row.unknowns.emplace_back("respawn_timer_invalid_or_missing");
            return;
        }
        const double speed = row.is_ally ? assumed_move_speed(player) : enemy_move_speed;
        row.arrival = *row.respawn + walk(team_fountain(text_of(player["team"])), speed);
        if (row.has_teleport) row.teleport_arrival = *row.respawn + teleport_seconds;
    }

    void add_ally(ArrivalRow& row, const Json& player) const {
        const auto track = match_.memory.allies.find(row.champion);
        const auto estimate = track == match_.memory.allies.end()
                                  ? std::nullopt
                                  : tracked_position_estimate(track->second, match_.game_time);
        const auto& seen = match_.seen[row.index];
        const bool is_seen = seen && seen->age <= ally_place_holds;
        if (estimate && !(is_seen && seen->age < estimate->age)) {
            row.source = estimate->is_estimated ? "ally_motion_estimate" : "ally_observed_memory";
            row.at = estimate->at;
            row.sighting_age = estimate->age;
        } else if (is_seen) {
            row.source = "minimap_observed";
            row.at = seen->at;
            row.sighting_age = seen->age;
        } else {
            row.is_missing = true;
            row.unknowns.emplace_back("ally_position_unavailable");
            return;
        }
        row.arrival = walk(*row.at, assumed_move_speed(player));
    }

    void add_enemy(ArrivalRow& row) const {
        std::optional<SeenPlace> last;
        if (const auto memory = match_.memory.enemies.find(row.champion); memory != match_.memory.enemies.end())
            if (const double age = match_.game_time - memory->second.game_time; age >= 0)
                last = SeenPlace{memory->second.at, age};
        const auto& seen = match_.seen[row.index];
        if (seen && seen->age <= enemy_place_holds && (!last || seen->age <= last->age)) last = seen;
        row.is_missing = !last || last->age > enemy_place_holds;
        row.source = last ? "enemy_last_sighting" : "enemy_never_seen";
        if (!last) return;
        row.at = last->at;
        row.sighting_age = last->age;
        row.arrival = std::max(walk(last->at, enemy_move_speed) - last->age, 0.0);
    }

    const Whereabouts& match_;
    const MapPoint at_;
    const std::string_view team_;
};

bool is_within(const std::optional<double>& time, double seconds) { return time && *time <= seconds; }

void count_enemy(PointReach& reach, ArrivalRow& row, double seconds) {
    const auto is_global = champion_trait(row.champion, row.role, "global");
    if (!is_global) row.unknowns.emplace_back("global_trait_unknown");
    const bool lives_by_then = !row.is_dead || !row.respawn || *row.respawn <= seconds;
    const bool is_unsure_of_spells =
        std::ranges::find(row.unknowns, "summoner_spells_unavailable") != row.unknowns.end();
    const bool may_teleport = is_within(row.teleport_arrival, seconds) || (lives_by_then && is_unsure_of_spells);
    if (!row.is_missing && is_within(row.arrival, seconds)) reach.enemies.push_back(row.index);
    if (!row.arrival || *row.arrival <= seconds || may_teleport || (is_global.value_or(true) && lives_by_then))
        reach.possible_enemies.push_back(row.index);
}

}

const ArrivalRow* PointReach::row_of(std::size_t index) const {
    const auto found = std::ranges::find(rows, index, &ArrivalRow::index);
    return found == rows.end() ? nullptr : &*found;
}

PointReach point_reach(const Whereabouts& whereabouts, MapPoint at, double seconds) {
    const auto refuse = [](std::string_view reason) {
        PointReach reach;
        reach.unknowns.push_back(reason);
        return reach;
    };
    const auto is_time = [](double time) { return std::isfinite(time) && time >= 0; };
    if (!is_on_map(at) || !is_time(whereabouts.game_time) || !is_time(seconds)) return refuse("invalid_point_or_time");
    if (!is_side(text_of(whereabouts.player["team"]))) return refuse("active_team_unavailable");
    if (!whereabouts.snapshot["allPlayers"].is_array()) return refuse("official_roster_unavailable");

    PointReach reach;
    const ReachRows rows(whereabouts, at);
    const auto players = snapshot_all_players(whereabouts.snapshot);
    for (std::size_t i = 0; i < players.size(); ++i) {
        if (!is_side(text_of(players[i]["team"]))) {
            reach.unknowns.emplace_back("player_team_unavailable");
            continue;
        }
        ArrivalRow& row = reach.rows.emplace_back(rows.row_of(players[i], i));
        if (!row.is_ally)
            count_enemy(reach, row, seconds);
        else if (!row.arrival)
            reach.unsure_allies.push_back(i);
        else if (*row.arrival <= seconds)
            reach.allies.push_back(i);
    }
    return reach;
}

}
