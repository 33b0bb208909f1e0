#include "coach/facts/enemy_anchors.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_projection.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/map_places.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_names.hpp"
#include "base/game/structures.hpp"

namespace tarnivel::coach {

namespace {

using Source = EnemyAnchor::Source;

constexpr double history_lasts = 60, events_are_known_for = 120, anchors_last = 40;

constexpr std::string_view source_names[] = {"kill",   "assist", "dragon", "elder", "baron",
                                             "herald", "grubs",  "turret", "inhib", "respawn"};

struct Scene {
    MapPoint at;
    std::optional<Source> source;  // none: each enemy has his own part in it
    std::string_view lane = {};
    std::string victim = {};
};

class EventReader {
public:
    EventReader(EnemyAnchors& anchors, const Json& snapshot, std::string_view own_team, double game_time)
        : anchors_(anchors), players_(snapshot_all_players(snapshot)), own_team_(own_team), game_time_(game_time) {}

    void read(const Json& event) {
        constexpr double clocks_differ = 1;
        const auto time = event["EventTime"].as_f64();
        if (!event["EventName"].is_text() || !time || !(*time >= 0 && *time <= game_time_ + clocks_differ) ||
            game_time_ - *time > anchors_last)
            return;
        std::string key = fmt::format("{}:{}:{}", event["EventID"].to_text(), text_of(event["EventName"]), *time);
        if (!anchors_.seen_events.emplace(std::move(key), *time).second) return;
        const auto scene = scene_of(event, *time);
        if (!scene) return;
        place(event["KillerName"], Source::kill, *scene, *time);
        for (const Json& name : event["Assisters"].items()) place(name, Source::assist, *scene, *time);
    }

private:
    void place(const Json& name, Source part, const Scene& scene, double time) {
        const Json* player = find_player_by_name(text_of(name), players_);
        const std::string_view team = player ? text_of((*player)["team"]) : "";
        const std::string champion = is_side(team) && team != own_team_ ? player_champion_key(*player) : "";
        if (champion.empty()) return;
        const auto known = anchors_.latest.find(champion);
        if (known != anchors_.latest.end() && known->second.time > time) return;
        anchors_.latest.insert_or_assign(
            champion, EnemyAnchor{time, scene.at, scene.source.value_or(part), scene.lane, scene.victim});
    }

    std::optional<Scene> scene_of(const Json& event, double time) const {
        const std::string_view name = text_of(event["EventName"]);
        const auto at_pit = [](std::string_view objective, Source source) {
            return Scene{*objective_pit_position(objective), source};
        };
        if (name == "BaronKill") return at_pit("baron", Source::baron);
        if (name == "DragonKill")
            return at_pit("dragon",
                          ascii_equal(text_of(event["DragonType"]), "elder") ? Source::elder : Source::dragon);
        if (one_of(name, {"HeraldKill", "RiftHeraldKill"})) return at_pit("herald", Source::herald);
        if (one_of(name, {"HordeKill", "VoidgrubKill", "VoidMonsterKill"})) return at_pit("voidgrubs", Source::grubs);
        if (one_of(name, {"TurretKilled", "InhibKilled"})) return at_structure(event[name], name == "InhibKilled");
        return name == "ChampionKill" ? at_victim(text_of(event["VictimName"]), time) : std::nullopt;
    }

    std::optional<Scene> at_structure(const Json& name, bool is_inhibitor) const {
        const auto structure = parse_structure_name(text_of(name), is_inhibitor);
        if (!structure || structure->team != own_team_) return {};
        const auto places = team_lane_structure_points();
        const auto found = std::ranges::find_if(places, [&](const StructurePoint& place) {
            return place.team == structure->team && place.lane == structure->lane && place.tier == structure->tier;
        });
        if (found == places.end()) return {};
        return Scene{found->at, is_inhibitor ? Source::inhib : Source::turret,
                     normalize_lane(structure->lane).value_or("")};
    }

    std::optional<Scene> at_victim(std::string_view name, double time) const {
        constexpr double known_for = 5;
        const Json* victim = find_player_by_name(name, players_);
        if (!victim || text_of((*victim)["team"]) != own_team_) return {};
        std::string champion = player_champion_key(*victim);
        const auto history = anchors_.ally_history.find(champion);
        if (history == anchors_.ally_history.end()) return {};
        const auto samples = std::views::reverse(history->second);
        const auto last = std::ranges::find_if(samples, [&](const MapSample& sample) { return sample.time <= time; });
        if (last == samples.end() || time - last->time > known_for) return {};
        const auto lane = nearest_lane_projection(last->at);
        return Scene{last->at, {}, lane ? lane->lane : std::string_view(), std::move(champion)};
    }

    EnemyAnchors& anchors_;
    const std::span<const Json> players_;
    const std::string_view own_team_;
    const double game_time_;
};

void remember_allies(EnemyAnchors& anchors, const AllyTracks& allies, double game_time) {
    for (const auto& [champion, track] : allies)
        for (const auto& sample : {track.previous, std::optional(track.last)}) {
            if (!sample || sample->time > game_time) continue;
            auto& history = anchors.ally_history[champion];
            if (history.empty() || sample->time > history.back().time) history.push_back(*sample);
        }
    for (auto& [champion, history] : anchors.ally_history)
        while (!history.empty() && game_time - history.front().time > history_lasts) history.pop_front();
    std::erase_if(anchors.ally_history, [](const auto& known) { return known.second.empty(); });
}

}

int source_rank(Source source) {
    if (source <= Source::assist) return 1;
    if (source <= Source::grubs) return 2;
    return source == Source::respawn ? 4 : 3;
}

Json anchor_json(const EnemyAnchor& anchor) {
    return Json::object({{"time", anchor.time},
                         {"x", anchor.at.x},
                         {"y", anchor.at.y},
                         {"source", source_names[static_cast<std::size_t>(anchor.source)]},
                         {"lane", anchor.lane.empty() ? Json() : Json(anchor.lane)},
                         {"victim", anchor.victim.empty() ? Json() : Json(anchor.victim)}});
}

void update_enemy_anchors(EnemyAnchors& anchors, const Json& snapshot, std::string_view own_team, double game_time,
                          const AllyTracks& allies) {
    remember_allies(anchors, allies, game_time);
    std::erase_if(anchors.seen_events,
                  [&](const auto& event) { return game_time - event.second > events_are_known_for; });
    std::erase_if(anchors.latest, [&](const auto& known) {
        return known.second.time > game_time || game_time - known.second.time > anchors_last;
    });
    if (!is_side(own_team)) return;
    for (const Json& player : snapshot_all_players(snapshot))
        if (text_of(player["team"]) != own_team && player["isDead"].as_bool() == true)
            if (const auto known = anchors.latest.find(player_champion_key(player)); known != anchors.latest.end())
                anchors.latest.erase(known);
    EventReader reader(anchors, snapshot, own_team, game_time);
    for (const Json& event : snapshot_events(snapshot)) reader.read(event);
}

}
