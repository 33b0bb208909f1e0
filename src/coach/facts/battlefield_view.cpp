/*
 * Describes where everybody is at one game time, as JSON with one entry for each enemy and each
 * ally other than the player. For an enemy the newest of sighting, anchor and respawn becomes his
 * spot; for an ally it is the estimate from his track. A spot is dead, unknown, seen or anchored,
 * and things that are too old lead to unknown instead of a stale place. All ages are reckoned from
 * the one time that View is built with.
 */
#include <algorithm>
#include "base/game/lane_paths.hpp"
#include "base/game/roster_details.hpp"
#include "coach/facts/battlefield.hpp"

namespace tarnivel::coach {

namespace {

Json dead_spot(const LivePlayer& player) { return Json::object({{"state", "dead"}, {"respawnS", player.respawns_in}}); }
Json unknown_spot() { return Json::object({{"state", "unknown"}}); }

Json spot_at(MapPoint at, double age) {
    return Json::object({{"state", "seen"}, {"x", at.x}, {"y", at.y}, {"ageS", age}});
}
// Built on the plain spot, so an anchored one has the same coordinates and age; the state is then
// overwritten.
Json spot_at(const EnemyAnchor& anchor, double age) {
    Json spot = spot_at(anchor.at, age);
    spot.set("state", "anchored");
    spot.set("anchor", anchor_json(anchor));
    return spot;
}

// Keeps a reference to the memory and is meant for one call of battlefield_view.
class View {
public:
    View(const SightingsMemory& memory, double game_time) : memory_(memory), now_(game_time) {}

    // The last sighting and the revival are told beside the spot, so they remain readable after
    // the spot itself has become unknown.
    Json enemy(const LivePlayer& player) const {
        const std::string& champion = player.champion;
        const auto revived = memory_.revived_enemies.find(champion);
        return Json::object({{"index", player.place},
                             {"key", champion},
                             {"speed", enemy_move_speed},
                             {"spot", enemy_spot(player)},
                             {"sighted", sighted(champion)},
                             {"revivedAt", revived == memory_.revived_enemies.end() ? Json() : Json(revived->second)}});
    }

    // Has the same keys as an enemy's entry, with null for what isn't told of allies, so readers
    // can treat both alike.
    Json ally(const LivePlayer& player) const {
        return Json::object({{"index", player.place},
                             {"key", player.champion},
                             {"speed", assumed_move_speed(player)},
                             {"spot", ally_spot(player)},
                             {"sighted", nullptr},
                             {"revivedAt", nullptr}});
    }

    // A bare pair of coordinates without an age, or null when there is no track or no estimate.
    Json own_place(const std::string& champion) const {
        const auto track = memory_.allies.find(champion);
        const auto at = track == memory_.allies.end() ? std::nullopt : tracked_position_estimate(track->second, now_);
        return at ? Json::array({at->at.x, at->at.y}) : Json();
    }

private:
    // Empty for a time after now and for one too long ago; the limit itself still counts. At 600
    // with a limit of 30, something from 575 is 25 seconds old, and something from 565 is dropped.
    std::optional<double> age_of(double time, double longest) const {
        return now_ >= time && now_ - time <= longest ? std::optional(now_ - time) : std::nullopt;
    }

    // Unlike the spot, this has no longest age, so the reader must judge by ageS. Null if he was
    // never seen or the sighting lies after now.
    Json sighted(const std::string& champion) const {
        const auto seen = memory_.enemies.find(champion);
        if (seen == memory_.enemies.end() || now_ < seen->second.game_time) return {};
        const Json sighting = sighting_json(seen->second);
        return Json::object({{"ageS", now_ - seen->second.game_time},
                             {"x", sighting["x"]},
                             {"y", sighting["y"]},
                             {"side", sighting["side"]},
                             {"dragon", sighting["objectiveDistances"]["dragon"]},
                             {"baron", sighting["objectiveDistances"]["baron"]}});
    }

    // The latest that is known of him; of two things at one time the one that says more of the place.
    Json enemy_spot(const LivePlayer& player) const {
        constexpr double sightings_last = 30, anchors_last = 40, respawns_last = 10;
        const std::string& champion = player.champion;
        // If it isn't known whether he lives, no place is claimed, however fresh the sighting.
        // Past the next line he is surely alive.
        if (!player.dead) return unknown_spot();
        if (*player.dead) return dead_spot(player);

        struct Candidate {
            // The spot is made together with its age and rank, so the choice below needn't know
            // where it came from.
            double age;
            int rank;
            Json spot;
        };
        std::vector<Candidate> candidates;
        if (const auto seen = memory_.enemies.find(champion); seen != memory_.enemies.end())
            if (const auto age = age_of(seen->second.game_time, sightings_last))
                candidates.push_back({*age, 0, spot_at(seen->second.at, *age)});
        if (const auto known = memory_.anchors.latest.find(champion); known != memory_.anchors.latest.end())
            if (const auto age = age_of(known->second.time, anchors_last))
                candidates.push_back({*age, source_rank(known->second.source), spot_at(known->second, *age)});
        if (const auto revived = memory_.revived_enemies.find(champion); revived != memory_.revived_enemies.end())
            if (const auto age = age_of(revived->second, respawns_last)) {
                // A revival is turned into an anchor at his team's fountain, so it gets its rank
                // and its form like the remembered anchors.
                const EnemyAnchor home{revived->second, team_fountain(team_label(player.team)),
                                       EnemyAnchor::Source::respawn};
                candidates.push_back({*age, source_rank(home.source), spot_at(home, *age)});
            }
        // Age decides first, and the rank matters just for equal ages, the lower one winning; a
        // plain sighting has rank 0. Seen 12 seconds ago and revived 8 seconds ago, he is placed
        // at the fountain.
        const auto best = std::ranges::min_element(
            candidates, {}, [](const Candidate& each) { return std::pair(each.age, each.rank); });
        // Without candidates the iterator is the end and mustn't be read. Moving the spot out is
        // fine, as the list ends here.
        return best == candidates.end() ? unknown_spot() : std::move(best->spot);
    }

    Json ally_spot(const LivePlayer& player) const {
        constexpr double longest_age = 20;
        if (player.dead == true) return dead_spot(player);
        const auto track = memory_.allies.find(player.champion);
        // This asks whether his state is known; the dead have been dealt with above. An unknown
        // state gives an unknown spot even if there is a track.
        const auto at = player.dead && track != memory_.allies.end() ? arrival_position_estimate(track->second, now_)
                                                                     : std::nullopt;
        return at && at->age <= longest_age ? spot_at(at->at, at->age) : unknown_spot();
    }

    const SightingsMemory& memory_;
    const double now_;
};

}

Json battlefield_view(const SightingsMemory& memory, const LiveMatch& match, double game_time) {
    if (match.own_team == Team::unknown) return {};
    const View view(memory, game_time);
    Json enemies = Json::array(), allies = Json::array();
    for (const LivePlayer& player : match.enemies())
        if (!player.champion.empty()) enemies.push(view.enemy(player));
    // The player himself is left out by address and told under "me" instead. Players without a
    // champion are skipped in both lists, since the champion is their key.
    for (const LivePlayer& player : match.allies())
        if (!player.champion.empty() && &player != match.me()) allies.push(view.ally(player));
    return Json::object({{"gameTime", game_time},
                         {"team", team_label(match.own_team)},
                         {"meIndex", match.own_place},
                         {"me", match.me() ? view.own_place(match.me()->champion) : Json()},
                         {"observationCurrent", memory.sees_the_map_at(game_time)},
                         {"enemies", std::move(enemies)},
                         {"allies", std::move(allies)}});
}

}
