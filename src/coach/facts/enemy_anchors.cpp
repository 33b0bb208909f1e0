/*
 * Finds out where enemies were from events that give their place away, and keeps the latest such
 * place for each enemy champion for 40 s. update_enemy_anchors first adds the allies' tracks to
 * their history, then drops what is too old and the anchors of the dead, and at last lets
 * EventReader go through the events. A kill is placed by where the fallen ally was last seen, so
 * his history must be up to date before the events are read.
 */
#include "coach/facts/enemy_anchors.hpp"
#include <algorithm>
#include <ranges>
#include "base/game/lane_paths.hpp"
#include "base/game/lane_projection.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/map_places.hpp"
#include "base/game/structures.hpp"

namespace tarnivel::coach {

namespace {

using Source = EnemyAnchor::Source;

// Events must be known for longer than anchors last. read refuses those older than 40 s, so a key
// kept for 120 s is still there whenever its event could come up again.
constexpr double history_lasts = 60, events_are_known_for = 120, anchors_last = 40;

// In the order of EnemyAnchor::Source, whose value is the index into it.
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
    EventReader(EnemyAnchors& anchors, const LiveMatch& match) : anchors_(anchors), match_(match) {}

    void read(const LiveEvent& event) {
        constexpr double clocks_differ = 1;
        // At 600 s this lets through events from 560 to 601.
        if (event.time > *match_.game_time + clocks_differ || *match_.game_time - event.time > anchors_last) return;
        std::string key = fmt::format("{}:{}:{}", event.id.value_or(0), static_cast<int>(event.kind), event.time);
        // The key goes in before the place is looked for, so an event that gives no scene isn't
        // tried again later.
        if (!anchors_.seen_events.emplace(std::move(key), event.time).second) return;
        const auto scene = scene_of(event);
        if (!scene) return;
        for (const LivePlayer& enemy : match_.enemies()) {
            if (event.killer == enemy.place)
                place(enemy, Source::kill, *scene, event.time);
            else if (event.has_part(enemy.place))
                place(enemy, Source::assist, *scene, event.time);
        }
    }

private:
    void place(const LivePlayer& enemy, Source part, const Scene& scene, double time) {
        if (enemy.champion.empty()) return;
        const auto known = anchors_.latest.find(enemy.champion);
        // Events needn't come in order of time: an older one never replaces a newer anchor, while
        // one of the same time does.
        if (known != anchors_.latest.end() && known->second.time > time) return;
        anchors_.latest.insert_or_assign(
            enemy.champion, EnemyAnchor{time, scene.at, scene.source.value_or(part), scene.lane, scene.victim});
    }

    std::optional<Scene> scene_of(const LiveEvent& event) const {
        using enum LiveEvent::Kind;
        // The pit's position is used without a check, so the names passed here have to be ones
        // that objective_pit_position knows.
        const auto at_pit = [](std::string_view objective, Source source) {
            return Scene{*objective_pit_position(objective), source};
        };
        switch (event.kind) {
            case baron_killed:
                return at_pit("baron", Source::baron);
            case dragon_killed:
                return at_pit("dragon", event.is_elder == true ? Source::elder : Source::dragon);
            case herald_killed:
                return at_pit("herald", Source::herald);
            case grub_killed:
                return at_pit("voidgrubs", Source::grubs);
            case turret_killed:
                return at_structure(event, Source::turret);
            case inhibitor_killed:
                return at_structure(event, Source::inhib);
            case champion_kill:
                return at_victim(event);
            default:
                return {};
        }
    }

    std::optional<Scene> at_structure(const LiveEvent& event, Source source) const {
        // Only our own buildings place an enemy; his own side's fall to us, not to him.
        if (!event.building || event.owner != match_.own_team) return {};
        const Structure& structure = *event.building;
        const auto places = team_lane_structure_points();
        const auto found = std::ranges::find_if(places, [&](const StructurePoint& place) {
            return place.team == structure.team && place.lane == structure.lane && place.tier == structure.tier;
        });
        if (found == places.end()) return {};
        return Scene{found->at, source, normalize_lane(structure.lane).value_or("")};
    }

    std::optional<Scene> at_victim(const LiveEvent& event) const {
        constexpr double known_for = 5;
        const LivePlayer* victim = match_.at(event.victim);
        if (!victim || !match_.is_ally(*victim)) return {};
        const auto history = anchors_.ally_history.find(victim->champion);
        if (history == anchors_.ally_history.end()) return {};
        const auto samples = std::views::reverse(history->second);
        // Going back from the newest, the first sample not later than the kill. With samples at
        // 293, 297 and 302 and a kill at 300 it is 297; with 293 alone, 7 s before, the place
        // stays unknown.
        const auto last =
            std::ranges::find_if(samples, [&](const MapSample& sample) { return sample.time <= event.time; });
        if (last == samples.end() || event.time - last->time > known_for) return {};
        const auto lane = nearest_lane_projection(last->at);
        return Scene{last->at, {}, lane ? lane->lane : std::string_view(), victim->champion};
    }

    EnemyAnchors& anchors_;
    const LiveMatch& match_;
};

void remember_allies(EnemyAnchors& anchors, const AllyTracks& allies, double game_time) {
    for (const auto& [champion, track] : allies)
        for (const auto& sample : {track.previous, std::optional(track.last)}) {
            if (!sample || sample->time > game_time) continue;
            auto& history = anchors.ally_history[champion];
            // Keeps the samples in strict order of time, which the trimming from the front and the
            // search from the back both need. A sample that comes again in a later update is
            // skipped.
            if (history.empty() || sample->time > history.back().time) history.push_back(*sample);
        }
    for (auto& [champion, history] : anchors.ally_history)
        while (!history.empty() && game_time - history.front().time > history_lasts) history.pop_front();
    std::erase_if(anchors.ally_history, [](const auto& known) { return known.second.empty(); });
}

}

int source_rank(Source source) {
    // The comparisons lean on the order of the enum: kill and assist give 1, dragon to grubs 2,
    // turret and inhib 3, respawn 4. A new source has to be put where its rank belongs.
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

void update_enemy_anchors(EnemyAnchors& anchors, const LiveMatch& match, const AllyTracks& allies) {
    const double game_time = *match.game_time;
    remember_allies(anchors, allies, game_time);
    std::erase_if(anchors.seen_events,
                  [&](const auto& event) { return game_time - event.second > events_are_known_for; });
    std::erase_if(anchors.latest, [&](const auto& known) {
        return known.second.time > game_time || game_time - known.second.time > anchors_last;
    });
    for (const LivePlayer& enemy : match.enemies())
        if (enemy.dead == true) anchors.latest.erase(enemy.champion);
    // Without our side no events are read and none are marked as seen, so they can still be used
    // once the team is known, if they are not too old by then.
    if (match.own_team == Team::unknown) return;
    EventReader reader(anchors, match);
    for (const LiveEvent& event : match.events) reader.read(event);
}

}
