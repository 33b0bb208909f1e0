/*
 * Works out when the players of a match can reach an objective's pit, and from that who is there
 * when the fight begins and before it ends. whereabouts_of has to come first, since it fills the
 * minimap places that the estimates look up by roster index. objective_arrivals then makes one row
 * for every player with a known team, finds the start of the fight, and counts allies before
 * enemies. The careful and the generous way share this path and differ in how they treat missing
 * players, margins, teleports and the way from home. The last functions turn rows and model into
 * JSON.
 */
#include "coach/facts/arrivals.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/text.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/map_places.hpp"
#include "base/game/roster_details.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

constexpr double from_home = 28;  // straight to a pit, with boots
// Half of the junglers of three matches were over 5,000 from where they had been half a minute before.
constexpr double missing_after = 30;
// Up to this age, in seconds, a place on the minimap can speak for an ally, and a tracked one
// isn't called old.
constexpr double seen_place_holds = 5;
constexpr double grown_up = 840;  // teams need less time for a dragon from then on

// The pointer leads into the map itself, so it holds only as long as that entry does. Null means
// that nothing is remembered of this champion.
template <class T>
const T* known(const SightingsMemory::ByChampion<T>& map, const std::string& champion) {
    const auto found = map.find(champion);
    return found == map.end() ? nullptr : &found->second;
}

std::optional<std::size_t> place_of(const LivePlayer* player) {
    return player ? std::optional(player->place) : std::nullopt;
}

// Names are matched by how they begin, so whatever follows the kind doesn't matter. What matches
// none of them is timed like a dragon: 35 seconds before grown_up, 25 from then on.
double seconds_to_take(std::string_view objective, double game_time) {
    if (objective.starts_with("elder") || objective.starts_with("herald")) return 30;
    if (objective.starts_with("baron")) return 35;
    if (objective.starts_with("grubs") || objective.starts_with("voidgrubs")) return 25;
    return game_time < grown_up ? 35 : 25;
}

// Refines the time once the number of allies is known. At 600 seconds a dragon takes three allies
// 35 seconds, but four of them 25. An elder doesn't begin with "dragon" and keeps its 30.
double take_seconds(std::string_view objective, double game_time, std::size_t allies) {
    const bool is_slow = game_time < grown_up && (allies == 2 || allies == 3);
    return objective.starts_with("dragon") && !is_slow ? 25 : seconds_to_take(objective, game_time);
}

// Makes the rows for one objective. What is the same for all players, such as the pit and the
// standing turrets, is looked up once when it is built. It keeps a reference to the whereabouts,
// which must outlive it.
class Estimate {
public:
    Estimate(const Whereabouts& match, std::string_view objective, Arrivals which)
        : match_(match),
          which_(which),
          pit_(objective_pit_position(objective)),
          shows_waves_(evidence::evidence_hp_ratio_fresh(match.evidence, match.now_ms)),
          turrets_(standing_turrets(match.match)) {}

    std::vector<ArrivalRow> rows() const {
        std::vector<ArrivalRow> rows;
        // Somebody without a known team could be counted for neither side. As he is skipped, a
        // place among the rows isn't a roster index; ArrivalModel::row_of searches for that
        // reason.
        for (const LivePlayer& player : match_.match.players)
            if (player.team != Team::unknown) rows.push_back(row_of(player));
        return rows;
    }
    bool has_pit() const { return pit_.has_value(); }

private:
    ArrivalRow row_of(const LivePlayer& player) const {
        ArrivalRow row = arrival_row(player, match_.match);
        if (row.is_dead) {
            add_dead(row, player);
        } else {
            // Must be set before the next two steps, which read it without asking whether it is
            // there. A dead player keeps the row's default of 0.
            row.clear_delay = clear_delay(player);
            row.is_ally ? add_ally(row, player) : add_enemy(row, player);
            if (row.has_teleport && (!row.is_ally || is_generous()))
                row.teleport_arrival = *row.clear_delay + teleport_seconds;
        }
        // This asks whether it is known if he lives, not whether he does. Unknown has gone through
        // the branch for the living, so the times found there are taken back, while place and
        // source stay in the row.
        if (!player.dead) {
            row.unknowns.emplace_back("alive_state_unavailable");
            row.arrival = row.teleport_arrival = {};
        }
        return row;
    }

    bool is_generous() const { return which_ == Arrivals::generous; }
    // Seconds on foot, with the straight way made longer by the detour: 3,000 units at a speed of
    // 345 take 3,000 * 1.15 / 345 = 10 seconds. Callers must have checked that there is a pit.
    double walk(MapPoint from, double speed) const { return distance(from, *pit_) * detour / speed; }

    void add_dead(ArrivalRow& row, const LivePlayer& player) const {
        row.source = "official_respawn";
        row.respawn = player.respawns_in;
        if (!row.respawn) row.unknowns.emplace_back("respawn_timer_invalid_or_missing");
        if (!row.respawn) return;
        // Needs no pit, as a teleport takes the same time to any place. That of an ally is a mere
        // possibility, so the careful way leaves it out; that of an enemy is reckoned with in
        // both.
        if (row.has_teleport && (!row.is_ally || is_generous())) row.teleport_arrival = *row.respawn + teleport_seconds;
        // With 10 seconds left to respawn, the generous way says 38 for any objective, even one
        // without a known pit. The careful way walks from the team's fountain and so needs the
        // pit.
        if (is_generous())
            row.arrival = *row.respawn + from_home;
        else if (pit_)
            row.arrival = *row.respawn + walk(team_fountain(team_label(player.team)),
                                              row.is_ally ? assumed_move_speed(player) : enemy_move_speed);
    }

    // Which of what is known is the latest: where he was seen, or that he is back from death
    void add_enemy(ArrivalRow& row, const LivePlayer& player) const {
        // Three sources compete, and the smallest age wins: this frame, the remembered sighting,
        // and the return from death. The comparisons are strict, so of two equally old ones the
        // earlier in this order stays. The index relies on whereabouts_of having filled the list
        // for all players.
        std::optional<SeenPlace> last = match_.seen[row.index];
        if (const auto* memory = known(match_.memory.enemies, row.champion)) {
            const double age = match_.game_time - memory->game_time;
            if (age >= 0 && (!last || age < last->age)) last = SeenPlace{memory->at, age};
        }
        row.source = "enemy_last_sighting";
        // Whoever came back to life after he was last seen has started again from the fountain, so
        // the older place would mislead. The generous way goes by sightings alone.
        if (const auto* revived = known(match_.memory.revived_enemies, row.champion); revived && !is_generous()) {
            const double age = match_.game_time - *revived;
            if (age >= 0 && (!last || age < last->age)) {
                last = SeenPlace{team_fountain(team_label(player.team)), age};
                row.source = "enemy_respawn_fountain";
            }
        }
        row.is_missing = !last || last->age > missing_after;
        if (!last) {
            row.source = "enemy_never_seen";
            // He may be standing at the pit already, so he gets the earliest time there is. Since
            // he is also missing, count_enemies takes him as possible but not as certain.
            row.arrival = row.clear_delay;
            return;
        }
        // A fountain place that has grown old keeps its own source, although he counts as missing
        // all the same.
        if (row.is_missing && row.source == "enemy_last_sighting") row.source = "enemy_missing";
        row.at = last->at;
        row.sighting_age = last->age;
        if (row.is_missing && is_generous())
            row.arrival = row.clear_delay;
        else if (pit_)
            row.arrival = std::max(walk(last->at, enemy_move_speed) - last->age, 0.0) + *row.clear_delay;
    }

    // Chooses between the icon in this frame and an estimate from the remembered track. The two
    // ways use different estimates of that track.
    void add_ally(ArrivalRow& row, const LivePlayer& player) const {
        const ObservedTrack* track = known(match_.memory.allies, row.champion);
        const auto estimate = !track          ? std::nullopt
                              : is_generous() ? tracked_position_estimate(*track, match_.game_time)
                                              : arrival_position_estimate(*track, match_.game_time);
        const auto& seen = match_.seen[row.index];
        const bool is_seen = seen && seen->age <= seen_place_holds;
        // The icon must be recent and also newer than the estimate. At the same age the estimate
        // wins.
        if (is_seen && !(estimate && estimate->age <= seen->age)) {
            row.source = "minimap_observed";
            row.at = seen->at;
            row.sighting_age = seen->age;
        } else if (estimate) {
            row.source = estimate->age > seen_place_holds ? "ally_last_observed_memory"
                         : estimate->is_estimated         ? "ally_motion_estimate"
                                                          : "ally_observed_memory";
            row.at = estimate->at;
            row.sighting_age = estimate->age;
        } else {
            add_lost_ally(row, track);
        }
        // A lost ally has no place and so gets no arrival, which later puts him among the unsure
        // ones.
        if (row.at && pit_) row.arrival = *row.clear_delay + walk(*row.at, assumed_move_speed(player));
    }

    void add_lost_ally(ArrivalRow& row, const ObservedTrack* track) const {
        constexpr double longest_memory = 60;
        row.is_missing = true;
        row.unknowns.emplace_back("ally_position_unavailable");
        // Without a track the age becomes -1, and the check below turns it away together with
        // times after now and with NaN.
        const double age = track ? match_.game_time - track->last.time : -1;
        if (!(age >= 0)) return;
        row.sighting_age = age;
        if (age > longest_memory && !is_generous()) row.source = "ally_memory_expired";
    }

    // Many enemy minions under the own turret aren't left alone.
    double clear_delay(const LivePlayer& player) const {
        // Applies to a player of either team, always with his own lane and his own turrets. It
        // takes both signs, at least six enemy dots and a wave that stands at his turret; five
        // dots still give no delay.
        constexpr double delay = 15;
        constexpr int many = 5;
        const auto lane = role_lane_word(player.role);
        if (!shows_waves_ || !lane) return 0;
        const LaneOfTeam of_player{*lane, team_label(player.team)};
        const bool is_crashing =
            wave_sample(match_.evidence, of_player)["enemy_dots"].as_f64().value_or(0) > many &&
            lane_wave_reading(match_.evidence, of_player, turrets_).at == LaneWaveReading::At::ally_turret;
        return is_crashing ? delay : 0;
    }

    const Whereabouts& match_;
    const Arrivals which_;
    const std::optional<MapPoint> pit_;
    const bool shows_waves_;
    const std::optional<StandingTurrets> turrets_;
};

// A time that isn't known is by no limit.
bool is_by(const std::optional<double>& time, double limit) { return time && *time <= limit; }

// Tells who comes from who only might. Say the fight begins in 20 seconds, so the deadline is 25,
// and an ally seen 4 seconds ago arrives in 22. His margin is 1.15 * 4 + 2 = 6.6: with it he is
// late at 28.6, without it early at 15.4, so the careful way calls him unsure.
void count_allies(ArrivalModel& model, Arrivals which) {
    constexpr double slack = 5;  // one may come a little late
    const double deadline = model.begins + slack;
    for (const ArrivalRow& row : model.rows) {
        if (!row.is_ally) continue;
        const bool is_generous = which == Arrivals::generous;
        const double margin = is_generous ? 0 : row.margin();
        // Without an arrival the generous way still counts him, except when he is dead and the
        // deadline is too short even for the way from home.
        const bool comes =
            row.arrival ? *row.arrival + margin <= deadline : is_generous && (!row.is_dead || deadline >= from_home);
        if (comes) model.allies.push_back(row.index);
        // Contains everybody who comes on foot as well, so it is never the shorter list.
        if (comes || is_by(row.teleport_arrival, deadline)) model.allies_by_teleport.push_back(row.index);
        // The generous way can count an ally without an arrival as coming and list him here too;
        // the lists may overlap.
        if (!row.arrival || (!comes && margin > 0 && *row.arrival - margin <= deadline))
            model.unsure_allies.push_back(row.index);
    }
}

// Enemies matter until the end of the fight, not just at its start, so begins and lasts must both
// be final here. Every certain enemy is also among the possible ones.
void count_enemies(ArrivalModel& model, Arrivals which) {
    const double end = model.begins + model.lasts;
    for (const ArrivalRow& row : model.rows) {
        if (row.is_ally) continue;
        const bool is_there = !row.is_missing && is_by(row.arrival, end);
        // An unknown arrival can't rule anybody out. The careful way goes further and keeps a
        // missing enemy possible even when his reckoned arrival is too late.
        const bool may_be = !row.arrival || is_by(row.arrival, end) || is_by(row.teleport_arrival, end) ||
                            (row.is_missing && which == Arrivals::careful);
        if (is_there) model.enemies.push_back(row.index);
        if (may_be) model.possible_enemies.push_back(row.index);
    }
}

// Sorts the sources into coarser classes. A new source that isn't added here becomes "unknown", as
// do enemies never seen and allies whose memory has expired.
std::string_view place_class(std::string_view source) {
    if (one_of(source, {"official_respawn", "enemy_respawn_fountain"})) return "respawn";
    if (source == "minimap_observed") return "current";
    if (source == "ally_motion_estimate") return "estimate";
    return one_of(source, {"ally_observed_memory", "ally_last_observed_memory", "enemy_last_sighting", "enemy_missing"})
               ? "memory"
               : "unknown";
}

template <class T>
Json list_json(const std::vector<T>& values) {
    Json list = Json::array();
    for (const T& value : values) list.push(value);
    return list;
}

}

// The moment is copied, but its references still lead to the caller's match, evidence and memory,
// which must live on.
Whereabouts whereabouts_of(Whereabouts moment) {
    moment.seen = places_on_minimap(moment.memory, moment.match, moment.game_time, moment.evidence, moment.now_ms);
    return moment;
}

ArrivalRow arrival_row(const LivePlayer& player, const LiveMatch& match) {
    // Comparing with true makes an unknown death or spell a plain false. Estimate::row_of looks at
    // the player again to tell unknown from alive.
    return {.index = player.place,
            .role = std::string(player.role == MatchRole::unknown ? "" : match_role_label(player.role)),
            .champion = player.champion,
            .is_ally = match.is_ally(player),
            .is_dead = player.dead == true,
            .has_teleport = player.has_spell(SummonerSpell::teleport) == true};
}

// Grows with the age of the sighting, as he may have walked the wrong way since: 10 seconds give
// 13.5. Enemies, the dead and allies without a sighting have none.
double ArrivalRow::margin() const { return is_ally && !is_dead && sighting_age ? detour * *sighting_age + 2 : 0; }

// The index is that among all players. Null when he has no row; otherwise the pointer holds until
// the rows change.
const ArrivalRow* ArrivalModel::row_of(std::size_t index) const {
    const auto found = std::ranges::find(rows, index, &ArrivalRow::index);
    return found == rows.end() ? nullptr : &*found;
}

ArrivalModel objective_arrivals(const Whereabouts& whereabouts, std::string_view objective, double spawns_in,
                                Arrivals which) {
    const LiveMatch& match = whereabouts.match;
    // A first value, so that the early return below has one too. It is replaced once the allies
    // are counted.
    ArrivalModel model{.lasts = seconds_to_take(objective, whereabouts.game_time)};
    if (match.own_team == Team::unknown || match.players.empty()) {
        model.unknowns.emplace_back(match.own_team == Team::unknown ? "active_team_unavailable"
                                                                    : "official_roster_unavailable");
        return model;
    }
    const Estimate estimate(whereabouts, objective, which);
    if (!estimate.has_pit()) model.unknowns.emplace_back("objective_coordinates_unavailable");
    model.own_jungler = place_of(match.jungler(match.own_team));
    model.enemy_jungler = place_of(match.jungler(other_team(match.own_team)));
    model.rows = estimate.rows();

    // The last place of a missing enemy doesn't count as known. With no rows at all this is true
    // as well.
    model.is_scoreboard_only =
        std::ranges::none_of(model.rows, [](const ArrivalRow& row) { return row.at && !row.is_missing; });
    if (model.is_scoreboard_only) model.unknowns.emplace_back("minimap_positions_unavailable_scoreboard_only");
    // The careful way leaves such allies out, so its count may be too low; the generous one lets
    // them in, so its count may be too high.
    if (std::ranges::any_of(model.rows, [](const ArrivalRow& row) { return row.is_ally && !row.arrival; }))
        model.unknowns.emplace_back(which == Arrivals::careful ? "ally_arrival_count_is_lower_bound"
                                                               : "ally_arrival_count_is_upper_bound");

    // What is there already is begun by the own jungler.
    const ArrivalRow* jungler = model.own_jungler ? model.row_of(*model.own_jungler) : nullptr;
    // A time that is zero, negative, infinite or NaN tells no start, and the own jungler's arrival
    // takes its place. If that is missing too, begins stays 0 and the unknowns say so.
    if (spawns_in > 0 && std::isfinite(spawns_in))
        model.begins = spawns_in;
    else if (jungler && jungler->arrival)
        model.begins = *jungler->arrival;
    else
        model.unknowns.emplace_back("objective_start_time_unavailable");
    // The order matters: allies are counted against begins, their number decides how long the
    // fight lasts, and the enemies are counted against its end.
    count_allies(model, which);
    model.lasts = take_seconds(objective, whereabouts.game_time, model.allies.size());
    count_enemies(model, which);
    return model;
}

// Ages become game times again where a reader needs them: seen 12 seconds ago at 600 gives a
// lastSeenGameS of 588.
Json arrival_row_json(const ArrivalRow& row, double game_time) {
    return Json::object({{"rosterIndex", row.index},
                         {"role", row.role},
                         {"champion", row.champion},
                         {"ally", row.is_ally},
                         {"dead", row.is_dead},
                         {"respawnS", row.respawn},
                         {"arrivalS", row.arrival},
                         {"teleportArrivalS", row.teleport_arrival},
                         {"clearDelayS", row.clear_delay},
                         {"sightingAgeS", row.sighting_age},
                         {"missing", row.is_missing},
                         {"hasTeleport", row.has_teleport},
                         {"positionSource", row.source},
                         {"unknowns", list_json(row.unknowns)},
                         {"position", row.at ? Json::array({row.at->x, row.at->y}) : Json()},
                         {"positionClass", place_class(row.source)},
                         {"marginSec", row.margin()},
                         {"lastSeenGameS", row.sighting_age ? Json(game_time - *row.sighting_age) : Json()}});
}

// The index lists hold roster indices, to be matched with rosterIndex and not with positions in
// participants. The counts are the lengths of those lists.
Json arrival_model_json(const ArrivalModel& model, double game_time) {
    Json rows = Json::array();
    for (const ArrivalRow& row : model.rows) rows.push(arrival_row_json(row, game_time));
    return Json::object({{"t", model.begins},
                         {"d", model.lasts},
                         {"u", model.allies.size()},
                         {"uTeleport", model.allies_by_teleport.size()},
                         {"eDefinite", model.enemies.size()},
                         {"eMax", model.possible_enemies.size()},
                         {"participants", std::move(rows)},
                         {"allyIndices", list_json(model.allies)},
                         {"allyTeleportIndices", list_json(model.allies_by_teleport)},
                         {"enemyDefiniteIndices", list_json(model.enemies)},
                         {"enemyPossibleIndices", list_json(model.possible_enemies)},
                         {"allyUnknownIndices", list_json(model.unsure_allies)},
                         {"scoreboardOnly", model.is_scoreboard_only},
                         {"ownJunglerIndex", model.own_jungler},
                         {"enemyJunglerIndex", model.enemy_jungler},
                         {"unknowns", list_json(model.unknowns)}});
}

}
