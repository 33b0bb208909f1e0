/*
 * Recognises that both teams are gathering at the pit of a great monster that is due, and turns
 * repeated sightings into one episode with a lasting id. Detection judges a single moment in game
 * seconds and stores nothing; tracking works in milliseconds and holds a sighting as a candidate
 * until it has settled. The tracker needs the empty results too, since they drop a candidate and
 * let an unseen episode run out.
 */
#include "coach/advice/fight_window.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/monster_kills.hpp"

namespace tarnivel::coach {

namespace {

// The time may lie in the past, which means that the monster can already be there.
struct DueMonster {
    std::string_view name;
    double appears_at = 0;  // in game seconds
};

// The great monster whose pit this is, unless it won't come again
std::optional<DueMonster> monster_near(MapPoint at, double game_time, const MonsterKills& kills) {
    constexpr MapPoint dragon_pit{9850, 4400}, baron_pit{5000, 10400};
    using namespace great_monsters;
    constexpr double near = 2200, early = 90;  // so long before it appears, the pit is the next monster's
    if (distance(at, dragon_pit) <= near)
        return DueMonster{"dragon", kills.dragon ? *kills.dragon + dragon.returns : dragon.appears};
    if (distance(at, baron_pit) > near) return {};
    // Asked from the last monster back to the first, because a time that is late enough for baron
    // also passes the test for herald.
    if (game_time >= baron.appears - early) return DueMonster{"baron", kills.next_baron()};
    // Once a herald has been killed the pit has nothing to offer until baron is near, hence
    // nothing instead of going on to the grubs.
    if (game_time >= herald.appears - early)
        return kills.heralds > 0 ? std::nullopt : std::optional(DueMonster{"herald", herald.appears});
    return kills.are_grubs_gone() ? std::nullopt : std::optional(DueMonster{"voidgrubs", grubs.appears});
}

// Both sides of the kill must be near, so one without a known killer doesn't count. At 1000
// seconds, kills from 992 to 1000 count. The game time is read unchecked and must be present.
std::size_t recent_kills_among(const std::set<std::size_t>& players, const LiveMatch& match) {
    constexpr double recent = 8;  // of 158 kills near an earlier one, 90 came so soon and only 17 more within 15 s
    const auto is_among = [&](std::optional<std::size_t> place) { return place && players.contains(*place); };
    return static_cast<std::size_t>(std::ranges::count_if(match.events, [&](const LiveEvent& event) {
        return event.kind == LiveEvent::Kind::champion_kill && *match.game_time >= event.time &&
               *match.game_time - event.time <= recent && is_among(event.killer) && is_among(event.victim);
    }));
}

}

std::optional<TeamfightEpisode> detect_objective_fight_window(const LiveMatch& match,
                                                              const std::optional<LocalPresence>& presence) {
    constexpr std::size_t enough_players = 3, kills_of_a_fight = 2;
    constexpr double soon = 90;
    const auto game_time = match.game_time;
    if (!presence || !game_time || (match.me() && match.me()->dead == true)) return {};
    const auto monster = monster_near(presence->at, *game_time, monster_kills(match));
    // Bounds only the wait: for a monster due at 1200, a fight counts from 1110 on, and also at
    // 1300, when the difference is negative.
    if (!monster || monster->appears_at - *game_time > soon) return {};
    if (presence->near_allies.size() < enough_players || presence->near_enemies.size() < enough_players) return {};

    const std::size_t kills = recent_kills_among(presence->near_players, match);
    // Two recent kills outweigh the timing. Without them, the monster's appearance divides the
    // wait before it from the gathering after it.
    return TeamfightEpisode{.trigger_type = kills >= kills_of_a_fight          ? "fight_started"
                                            : *game_time < monster->appears_at ? "prefight_objective"
                                                                               : "multi_member_convergence",
                            .area = std::string(monster->name),
                            .observed_at_ms = presence->observed_at_ms,
                            .game_time_sec = *game_time,
                            .local_kill_count = kills,
                            .ally_count = presence->near_allies.size(),
                            .enemy_count = presence->near_enemies.size()};
}

std::optional<TeamfightEpisode> track_objective_fight_episode(ObjectiveFightTracker& tracker,
                                                              std::string_view match_key,
                                                              std::optional<TeamfightEpisode> fight,
                                                              std::uint64_t now_ms) {
    constexpr std::uint64_t lasts_unseen_ms = 10'000, longest_gap_ms = 1'500, settles_ms = 3'000;
    // Resets the count of episodes as well, so a new match numbers its fights from 1.
    if (tracker.match_key != match_key) tracker = {.match_key = std::string(match_key)};
    const bool is_over = has_passed(tracker.updated_at_ms, now_ms, lasts_unseen_ms);
    // An empty sighting ends the candidate at once but spares the episode for 10 seconds, so a
    // fight that is out of view for 4 seconds keeps its id.
    if (!fight) {
        tracker.candidate.reset();
        if (is_over) tracker.episode.reset();
        return {};
    }
    if (tracker.episode) {
        // The id is carried over into the new sighting, which then replaces the old one, so counts
        // and trigger type stay current.
        if (!is_over && tracker.episode->area == fight->area) {
            fight->episode_id = tracker.episode->episode_id;
            tracker.updated_at_ms = now_ms;
            return tracker.episode = std::move(fight);
        }
        tracker.episode.reset();
        tracker.candidate.reset();
    }

    auto& candidate = tracker.candidate;
    // Another pit or a gap of more than 1.5 seconds between observations starts the settling time
    // anew.
    if (!candidate || candidate->area != fight->area ||
        ms_since(candidate->observed_at_ms, fight->observed_at_ms) > longest_gap_ms) {
        candidate = {fight->area, now_ms, fight->observed_at_ms};
        return {};
    }
    if (fight->observed_at_ms <= candidate->observed_at_ms) return {};  // nothing new was seen
    candidate->observed_at_ms = fight->observed_at_ms;
    // First seen at 10,000 ms, a fight is still nothing at 12,000 and becomes an episode at
    // 14,000, provided that no gap in between was too long.
    if (!has_passed(candidate->first_seen_ms, now_ms, settles_ms)) return {};

    ++tracker.episodes;
    tracker.updated_at_ms = now_ms;
    fight->episode_id =
        fmt::format("tf_{}_{}_{}", normalize_champion_key(match_key), tracker.episodes, fight->observed_at_ms);
    return tracker.episode = std::move(fight);
}

}
