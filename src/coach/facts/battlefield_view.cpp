#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/roster_details.hpp"
#include "coach/facts/battlefield.hpp"

namespace tarnivel::coach {

namespace {

Json dead_spot(const Json& player) {
    return Json::object({{"state", "dead"}, {"respawnS", player_respawn_seconds(player)}});
}
Json unknown_spot() { return Json::object({{"state", "unknown"}}); }

Json spot_at(MapPoint at, double age) {
    return Json::object({{"state", "seen"}, {"x", at.x}, {"y", at.y}, {"ageS", age}});
}
Json spot_at(const EnemyAnchor& anchor, double age) {
    Json spot = spot_at(anchor.at, age);
    spot.set("state", "anchored");
    spot.set("anchor", anchor_json(anchor));
    return spot;
}

class View {
public:
    View(const SightingsMemory& memory, double game_time) : memory_(memory), now_(game_time) {}

    Json enemy(const Json& player, const std::string& champion) const {
        const auto revived = memory_.revived_enemies.find(champion);
        return Json::object({{"key", champion},
                             {"speed", enemy_move_speed},
                             {"spot", enemy_spot(player, champion)},
                             {"sighted", sighted(champion)},
                             {"revivedAt", revived == memory_.revived_enemies.end() ? Json() : Json(revived->second)}});
    }

    Json ally(const Json& player, const std::string& champion) const {
        return Json::object({{"key", champion},
                             {"speed", assumed_move_speed(player)},
                             {"spot", ally_spot(player, champion)},
                             {"sighted", nullptr},
                             {"revivedAt", nullptr}});
    }

    Json own_place(const std::string& champion) const {
        const auto track = memory_.allies.find(champion);
        const auto at = track == memory_.allies.end() ? std::nullopt : tracked_position_estimate(track->second, now_);
        return at ? Json::array({at->at.x, at->at.y}) : Json();
    }

private:
    std::optional<double> age_of(double time, double longest) const {
        return now_ >= time && now_ - time <= longest ? std::optional(now_ - time) : std::nullopt;
    }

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
    Json enemy_spot(const Json& player, const std::string& champion) const {
        constexpr double sightings_last = 30, anchors_last = 40, respawns_last = 10;
        const auto dead = player["isDead"].as_bool();
        if (!dead) return unknown_spot();
        if (*dead) return dead_spot(player);

        struct Candidate {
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
                const EnemyAnchor home{revived->second, team_fountain(text_of(player["team"])),
                                       EnemyAnchor::Source::respawn};
                candidates.push_back({*age, source_rank(home.source), spot_at(home, *age)});
            }
        const auto best = std::ranges::min_element(
            candidates, {}, [](const Candidate& each) { return std::pair(each.age, each.rank); });
        return best == candidates.end() ? unknown_spot() : std::move(best->spot);
    }

    Json ally_spot(const Json& player, const std::string& champion) const {
        constexpr double longest_age = 20;
        const auto dead = player["isDead"].as_bool();
        if (dead == true) return dead_spot(player);
        const auto track = memory_.allies.find(champion);
        const auto at =
            dead && track != memory_.allies.end() ? arrival_position_estimate(track->second, now_) : std::nullopt;
        return at && at->age <= longest_age ? spot_at(at->at, at->age) : unknown_spot();
    }

    const SightingsMemory& memory_;
    const double now_;
};

}

Json battlefield_view(const SightingsMemory& memory, const Json& snapshot, const Json& player, double game_time) {
    const std::string_view team = text_of(player["team"]);
    if (!is_side(team) || !snapshot["allPlayers"].is_array()) return {};
    const auto players = snapshot_all_players(snapshot);
    const Json* self = find_player_entry(snapshot["activePlayer"], players);
    const View view(memory, game_time);

    Json own_place, own_index, enemies = Json::array(), allies = Json::array();
    for (std::size_t i = 0; i < players.size(); ++i) {
        const std::string champion = player_champion_key(players[i]);
        const std::string_view side = text_of(players[i]["team"]);
        if (champion.empty() || !is_side(side)) continue;
        if (&players[i] == self) {
            own_index = i;
            own_place = view.own_place(champion);
            continue;
        }
        Json person = side == team ? view.ally(players[i], champion) : view.enemy(players[i], champion);
        person.set("index", i);
        (side == team ? allies : enemies).push(std::move(person));
    }
    return Json::object({{"gameTime", game_time},
                         {"team", team},
                         {"meIndex", std::move(own_index)},
                         {"me", std::move(own_place)},
                         {"observationCurrent", memory.sees_the_map_at(game_time)},
                         {"enemies", std::move(enemies)},
                         {"allies", std::move(allies)}});
}

}
