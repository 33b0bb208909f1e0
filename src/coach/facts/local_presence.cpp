/*
 * Turns the icons of one recent minimap observation into who is near the player. sightings_in()
 * joins the icons to the roster, and the other helpers read that list. evaluate_local_presence()
 * measures from one point, either given or taken from the player's own icon, and fills the near
 * sets and the counts. observed_alive_state() starts from that answer and corrects it with tracked
 * estimates and their radii. present_allies is kept strict there, while the counts allow for those
 * who may be near.
 */
#include "coach/facts/local_presence.hpp"
#include <algorithm>
#include <limits>
#include "services/evidence/minimap_evidence.hpp"

namespace tarnivel::coach {

namespace {

constexpr double near_distance = 2200;
constexpr double anywhere = std::numeric_limits<double>::infinity();
// A wider estimate isn't taken as the player's position. Even at 800, an ally seen within 2200 -
// 800 = 1400 of it is still surely near.
constexpr double largest_self_radius = 800;
constexpr std::uint64_t fresh_for_ms = 1500;
constexpr std::size_t most_counted = 5;

enum Side { ally, enemy, unknown_side };

// One icon on the minimap
struct Sighting {
    std::string label;  // the champion, else something that tells the icon from others
    Side side;
    std::optional<MapPoint> at;
    const LivePlayer* player = nullptr;  // the only one that it can be
};

// An array under minimap_positions wins even when it is empty.
std::span<const Json> positions_of(const Json& observation) {
    const Json& positions = observation["minimap_positions"];
    return positions.is_array() ? positions.items() : observation["map_position_evidence"]["positions"].items();
}

std::vector<Sighting> sightings_in(const Json& observation, const LiveMatch& match) {
    std::vector<Sighting> sightings;
    for (const Json& entry : positions_of(observation)) {
        const auto team = entry["team"].as_text();
        Sighting seen{
            .label = evidence::champion_field_text(entry).key,
            .side = team == "ally"    ? ally
                    : team == "enemy" ? enemy
                                      : unknown_side,
            .at = evidence::minimap_entry_confident(entry) ? evidence::entry_game_coord(entry) : std::nullopt};
        // Without a champion the whole entry serves as the label, so that different unknown icons
        // stay apart in a set.
        if (seen.label.empty())
            seen.label = entry.to_text();
        else if (seen.side != unknown_side)
            seen.player = match.player(seen.side == ally ? match.own_team : other_team(match.own_team), seen.label);
        // The roster's spelling replaces the icon's, since labels are compared with
        // LivePlayer::champion later on.
        if (seen.player) seen.label = seen.player->champion;
        sightings.push_back(std::move(seen));
    }
    return sightings;
}

// Two located ally icons of the champion give no position, because nothing tells which one is the
// player.
std::optional<MapPoint> own_position(const std::vector<Sighting>& sightings, std::string_view champion) {
    std::optional<MapPoint> found;
    for (const Sighting& seen : sightings) {
        if (seen.side != ally || !seen.at || seen.label != champion) continue;
        if (found) return {};
        found = seen.at;
    }
    return found;
}

void add_near_players(LocalPresence& presence, const std::vector<Sighting>& sightings) {
    for (const Sighting& seen : sightings) {
        // An icon without a place can't be ruled out as far, so it goes on to mark the result
        // incomplete.
        const bool is_far = seen.at && distance(*seen.at, presence.at) > near_distance;
        if (is_far) continue;
        if (!seen.at || !seen.player) {
            presence.incomplete = true;
            continue;
        }
        (seen.side == ally ? presence.near_allies : presence.near_enemies).insert(seen.label);
        presence.near_players.insert(seen.player->place);
    }
}

// Everybody on one side that the minimap shows, by how much is known of them
struct Shown {
    ChampionKeys located, unlocated, unmatched;
};

// Matched icons count at whatever distance, because allies_not_shown() needs everybody who is
// visible. Unmatched ones count when near or, without a place, when their side is known.
Shown shown_on(Side side, const std::vector<Sighting>& sightings, MapPoint player) {
    Shown shown;
    for (const Sighting& seen : sightings) {
        if (seen.player) {
            if (seen.side == side) (seen.at ? shown.located : shown.unlocated).insert(seen.label);
            continue;
        }
        const bool counts = seen.at ? distance(*seen.at, player) <= near_distance : seen.side != unknown_side;
        // A near icon of unknown side counts for both sides, as it may belong to either.
        if (counts && (seen.side == side || seen.side == unknown_side)) shown.unmatched.insert(seen.label);
    }
    // A champion with several icons stays in the best known group alone, so that the sizes can be
    // added without counting it twice.
    std::erase_if(shown.unlocated, [&](auto& key) { return shown.located.contains(key); });
    std::erase_if(shown.unmatched,
                  [&](auto& key) { return shown.located.contains(key) || shown.unlocated.contains(key); });
    return shown;
}

// Counts those known to be alive; a player whose death state is unknown is left out here.
std::size_t allies_not_shown(const LiveMatch& match, const Shown& shown) {
    return static_cast<std::size_t>(std::ranges::count_if(match.players, [&](const LivePlayer& player) {
        return match.is_ally(player) && player.dead == false && !player.champion.empty() &&
               !shown.located.contains(player.champion) && !shown.unlocated.contains(player.champion);
    }));
}

bool seen_within(const std::vector<Sighting>& sightings, std::string_view champion, MapPoint from, double reach) {
    return std::ranges::any_of(sightings, [&](const Sighting& seen) {
        return seen.side == ally && seen.label == champion && seen.at && distance(*seen.at, from) <= reach;
    });
}

// Near even if the player stands at the far edge of where he may be
void keep_surely_near(ChampionKeys& allies, const TrackedChampionEstimate& self, const LiveMatch& match,
                      const std::vector<Sighting>& sightings, std::span<const TrackedChampionEstimate> tracks) {
    // The player may be off by self.radius, so the limit shrinks by as much: with a radius of 300
    // an ally must be seen within 1900 to be at most 2200 away in truth. With a radius of 0 the
    // earlier distance test was already exact.
    if (self.radius > 0)
        std::erase_if(allies,
                      [&](auto& key) { return !seen_within(sightings, key, self.at, near_distance - self.radius); });
    for (const LivePlayer& player : match.allies())
        if (player.dead == true) allies.erase(player.champion);
    allies.insert(self.champion_key);
    for (const TrackedChampionEstimate& track : tracks)
        if (track.team == self.team && track.champion_key != self.champion_key &&
            track.radius + distance(track.at, self.at) + self.radius <= near_distance)
            allies.insert(track.champion_key);
}

// The counterpart of keep_surely_near(): here the radii speak for nearness. With a self radius of
// 300 a sighting must be more than 2500 away, and an ally without a located icon isn't called far
// by the minimap.
ChampionKeys surely_far(const TrackedChampionEstimate& self, const LiveMatch& match,
                        const std::vector<Sighting>& sightings, std::span<const TrackedChampionEstimate> tracks) {
    ChampionKeys far;
    for (const TrackedChampionEstimate& track : tracks)
        if (track.team == self.team && track.champion_key != self.champion_key &&
            distance(track.at, self.at) - track.radius - self.radius > near_distance)
            far.insert(track.champion_key);
    for (const LivePlayer& player : match.allies())
        if (match.player(player.team, player.champion) == &player &&
            seen_within(sightings, player.champion, self.at, anywhere) &&
            !seen_within(sightings, player.champion, self.at, near_distance + self.radius))
            far.insert(player.champion);
    return far;
}

}

std::optional<LocalPresence> evaluate_local_presence(const LiveMatch& match, const Json& observation,
                                                     std::uint64_t now_ms, std::optional<MapPoint> position) {
    // The test for a time in the future must come before the subtraction, which would wrap around
    // in unsigned numbers. An observation of 10000 is used up to 11500 and refused from 11501 on.
    const auto observed = observation["observedAtMs"].as_u64();
    if (observation["availability"]["usable"].as_bool() != true || !observed || *observed > now_ms ||
        now_ms - *observed > fresh_for_ms)
        return {};
    const LivePlayer* me = match.me();
    if (!me || match.own_team == Team::unknown) return {};

    const std::vector<Sighting> sightings = sightings_in(observation, match);
    const auto at = position ? position : own_position(sightings, me->champion);
    if (!at) return {};

    LocalPresence presence{.at = *at, .observed_at_ms = *observed};
    add_near_players(presence, sightings);
    // A position read from the player's icon counts only if that icon was also matched with the
    // roster, as near_allies takes no others.
    if (!position && !presence.near_allies.contains(me->champion)) return {};

    const Shown allies = shown_on(ally, sightings, *at), enemies = shown_on(enemy, sightings, *at);
    // Unmatched icons may be the very allies who aren't shown, so the larger number is added and
    // not the sum. With 2 near, 1 unlocated, 1 unmatched and 2 not shown, that makes 2 + 1 + 2 =
    // 5.
    presence.ally_count =
        std::min(most_counted, allies.unlocated.size() + presence.near_allies.size() +
                                   std::max(allies.unmatched.size(), allies_not_shown(match, allies)));
    presence.enemy_count =
        std::min(most_counted, enemies.unlocated.size() + presence.near_enemies.size() + enemies.unmatched.size());
    presence.present_allies = presence.near_allies;
    return presence;
}

std::optional<LocalPresence> observed_alive_state(const LiveMatch& match, const Json& observation, std::uint64_t now_ms,
                                                  std::span<const TrackedChampionEstimate> tracks) {
    const LivePlayer* me = match.me();
    if (!me || me->dead == true) return {};
    auto is_self = [&](const TrackedChampionEstimate& track) {
        return track.relation == "self" && track.champion_key == me->champion && track.radius <= largest_self_radius;
    };
    // Unless exactly one estimate fits, the minimap alone decides. The search below relies on this
    // count.
    if (std::ranges::count_if(tracks, is_self) != 1) return evaluate_local_presence(match, observation, now_ms);
    const TrackedChampionEstimate& self = *std::ranges::find_if(tracks, is_self);
    auto presence = evaluate_local_presence(match, observation, now_ms, self.at);
    if (!presence) return {};
    presence->self_radius = self.radius;

    const std::vector<Sighting> sightings = sightings_in(observation, match);
    ChampionKeys& present = presence->present_allies;
    keep_surely_near(present, self, match, sightings, tracks);

    const ChampionKeys far = surely_far(self, match, sightings, tracks);
    // Whoever isn't known to be dead counts unless he is surely far: of five allies with one dead
    // and one far, three remain.
    const auto possible = std::ranges::count_if(match.players, [&](const LivePlayer& player) {
        // Minimap and tracks may disagree; a sign of nearness outweighs the far one.
        const bool is_far = far.contains(player.champion) && !present.contains(player.champion) &&
                            !presence->near_allies.contains(player.champion);
        return match.is_ally(player) && player.dead != true && !player.champion.empty() && !is_far;
    });
    presence->ally_count = std::min(most_counted, std::max(present.size(), static_cast<std::size_t>(possible)));
    return presence;
}

}
