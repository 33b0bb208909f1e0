/*
 * Estimates who can be at a point of the map within a number of seconds. point_reach checks its
 * input, has ReachRows make a row for each player whose team is known, and sorts the rows by
 * arrival time. Allies and enemies are treated differently: an ally without a usable arrival is
 * listed as unsure, while an enemy of whom too little is known still counts as possible.
 */
#include <algorithm>
#include <cmath>
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/roster_details.hpp"
#include "coach/facts/arrivals.hpp"

namespace tarnivel::coach {

namespace {

// For so many seconds a sighting stands for where somebody is now. An older one of an enemy still
// gives an arrival, but he counts as missing.
constexpr double enemy_place_holds = 2, ally_place_holds = 5;

// Holds the whereabouts by reference, so they must outlive it.
class ReachRows {
public:
    ReachRows(const Whereabouts& match, MapPoint at) : match_(match), at_(at) {}

    ArrivalRow row_of(const LivePlayer& player) const {
        ArrivalRow row = arrival_row(player, match_.match);
        if (!row.is_dead) {
            row.clear_delay.reset();
            row.unknowns.emplace_back("wave_clear_delay_unavailable");
        }
        // Only when the spells are unknown; a player known to have no Teleport gets no such mark.
        if (!player.has_spell(SummonerSpell::teleport)) row.unknowns.emplace_back("summoner_spells_unavailable");
        if (!player.dead)
            row.unknowns.emplace_back("alive_state_unavailable");
        else if (*player.dead)
            add_dead(row, player);
        else
            row.is_ally ? add_ally(row, player) : add_enemy(row);
        // For the living only. The dead get theirs in add_dead, where the wait for the respawn is
        // added.
        if (row.has_teleport && player.dead == false) row.teleport_arrival = teleport_seconds;
        // An ally's speed depends on his items, so without them the arrival is taken back, even
        // that of a dead one. His place stays in the row.
        if (row.is_ally && !player.items) {
            row.unknowns.emplace_back("ally_inventory_speed_unknown");
            row.arrival.reset();
        }
        return row;
    }

private:
    double walk(MapPoint from, double speed) const { return distance(from, at_) * detour / speed; }

    // Waits for the respawn and then walks from the fountain: 12 seconds dead and 20 on the way
    // make 32. Without a timer there is no arrival.
    void add_dead(ArrivalRow& row, const LivePlayer& player) const {
        row.source = "official_respawn";
        row.respawn = player.respawns_in;
        if (!row.respawn) {
            row.unknowns.emplace_back("respawn_timer_invalid_or_missing");
            return;
        }
        const double speed = row.is_ally ? assumed_move_speed(player) : enemy_move_speed;
        row.arrival = *row.respawn + walk(team_fountain(team_label(player.team)), speed);
        if (row.has_teleport) row.teleport_arrival = *row.respawn + teleport_seconds;
    }

    void add_ally(ArrivalRow& row, const LivePlayer& player) const {
        const auto track = match_.memory.allies.find(row.champion);
        const auto estimate = track == match_.memory.allies.end()
                                  ? std::nullopt
                                  : tracked_position_estimate(track->second, match_.game_time);
        const auto& seen = match_.seen[row.index];
        const bool is_seen = seen && seen->age <= ally_place_holds;
        // The minimap wins only if its sighting is recent enough and younger than the estimate; at
        // the same age the estimate stays.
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
        // He may have been on his way ever since he was seen: with a walk of 10 seconds, seen 4
        // seconds ago, he needs 6 more; seen 15 seconds ago, he may be there already.
        row.arrival = std::max(walk(last->at, enemy_move_speed) - last->age, 0.0);
    }

    const Whereabouts& match_;
    const MapPoint at_;
};

bool is_within(const std::optional<double>& time, double seconds) { return time && *time <= seconds; }

// Each enemy listed as arriving is listed as possible too. Missing knowledge only ever adds to the
// possible ones: no arrival, unknown spells or an unknown global trait.
void count_enemy(PointReach& reach, ArrivalRow& row, double seconds) {
    const auto is_global = champion_trait(row.champion, row.role, "global");
    if (!is_global) row.unknowns.emplace_back("global_trait_unknown");
    // A dead enemy without a timer is taken to be back in time.
    const bool lives_by_then = !row.is_dead || !row.respawn || *row.respawn <= seconds;
    const bool is_unsure_of_spells =
        std::ranges::find(row.unknowns, "summoner_spells_unavailable") != row.unknowns.end();
    const bool may_teleport = is_within(row.teleport_arrival, seconds) || (lives_by_then && is_unsure_of_spells);
    if (!row.is_missing && is_within(row.arrival, seconds)) reach.enemies.push_back(row.index);
    if (!row.arrival || *row.arrival <= seconds || may_teleport || (is_global.value_or(true) && lives_by_then))
        reach.possible_enemies.push_back(row.index);
}

}

// The pointer leads into rows and is good only until they change. Null for players without a row,
// such as those whose team is unknown.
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
    // Also turns away times that are infinite or not a number, with which the comparisons below
    // would mean nothing.
    if (!is_on_map(at) || !is_time(whereabouts.game_time) || !is_time(seconds)) return refuse("invalid_point_or_time");
    const LiveMatch& match = whereabouts.match;
    if (match.own_team == Team::unknown) return refuse("active_team_unavailable");
    if (match.players.empty()) return refuse("official_roster_unavailable");

    PointReach reach;
    const ReachRows rows(whereabouts, at);
    for (const LivePlayer& player : match.players) {
        if (player.team == Team::unknown) {
            reach.unknowns.emplace_back("player_team_unavailable");
            continue;
        }
        // The reference holds only for this turn of the loop, as the next row may move them all.
        ArrivalRow& row = reach.rows.emplace_back(rows.row_of(player));
        // An ally who would come too late is in neither list; only his row tells of him.
        if (!row.is_ally)
            count_enemy(reach, row, seconds);
        else if (!row.arrival)
            reach.unsure_allies.push_back(player.place);
        else if (*row.arrival <= seconds)
            reach.allies.push_back(player.place);
    }
    return reach;
}

}
