/*
 * Gathers one moment of a match for the tracker: who plays, and which icons the minimap showed a
 * short while ago. The match is checked first, then its players are listed, then the evidence is
 * read, either as a whole or as a receipt that vouches for allies alone. The lookups at the end
 * search the icons gathered here. The result refers to the match and the evidence instead of
 * owning them, so both must outlive it.
 */
#include "coach/facts/champion_tracker/tracked_match.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/minimap_receipt.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_players = 2 * team_size;

// The order of the tests matters: the times are unsigned, so a later then_ms would wrap around to
// a huge age. At 10000, a time of 8500 is still recent and 8499 isn't.
bool is_recent(std::uint64_t then_ms, std::uint64_t now_ms) {
    constexpr std::uint64_t fresh_for_ms = 1500;
    return then_ms <= now_ms && now_ms - then_ms <= fresh_for_ms;
}

// A player whose state isn't told stays unknown and doesn't pass for alive.
ChampionLife life_of(const LivePlayer& player) {
    return !player.dead ? ChampionLife::unknown : *player.dead ? ChampionLife::dead : ChampionLife::alive;
}

// A player is kept if looking up his team and champion leads back to the very same record, so the
// key and team can stand for him later. The pointers lead into the match's own list.
std::vector<TrackedPlayer> players_of(const TrackedMatch& match) {
    std::vector<TrackedPlayer> players;
    for (const LivePlayer& player : match.told.players)
        if (player.team != Team::unknown && match.told.player(player.team, player.champion) == &player)
            players.push_back({.told = &player,
                               .key = player.champion,
                               .team = team_label(player.team),
                               .relation = &player == match.told.me()   ? "self"
                                           : match.told.is_ally(player) ? "ally"
                                                                        : "enemy",
                               .life = life_of(player)});
    return players;
}

// Usable evidence is taken whole. Otherwise a receipt will do, if it is of this game and not from
// the future, but then visible stays null. Usable evidence without a time doesn't fall back on a
// receipt.
void read_evidence(TrackedMatch& match, const TrackerMoment& moment) {
    const Json& evidence = moment.evidence;
    std::optional<std::uint64_t> seen_ms;
    if (evidence["availability"]["usable"].as_bool() == true) {
        seen_ms = evidence["observedAtMs"].as_u64();
        if (seen_ms && is_recent(*seen_ms, moment.now_ms)) match.visible = &evidence;
    } else if (const auto receipt = evidence::parse_minimap_position_receipt(evidence);
               receipt && receipt->game_id == moment.game_id && receipt->observed_at_ms <= moment.now_ms) {
        seen_ms = receipt->captured_at_ms;
        match.allies_only = true;
    }
    // With nothing recent there are no icons, and seen_at stays at the game time it was given.
    if (!seen_ms || !is_recent(*seen_ms, moment.now_ms)) return;
    // Clock time becomes game time: at 600 seconds, icons seen 500 ms ago were there at 599.5.
    match.seen_at = match.game_time - static_cast<double>(moment.now_ms - *seen_ms) / 1000;
    const Json* positions = evidence::minimap_positions_array(evidence);
    if (!positions) return;
    // Icons without a usable position are kept too, with an empty place, so whoever reads them
    // must check it first.
    for (const Json& entry : positions->items())
        match.icons.push_back(
            {&entry, tracked_champion_key(entry), text_of(entry["team"]), evidence::usable_minimap_position(entry)});
}

}

// An age of 0 doesn't prove that something was seen, as it is also the answer when no icons could
// be read.
double TrackedMatch::seen_age() const { return std::max(game_time - seen_at, 0.0); }

std::optional<TrackedMatch> read_tracked_match(const TrackerMoment& moment, double game_time) {
    constexpr double fastest = 2000;
    const LiveMatch& told = moment.match;
    if (told.players.size() > most_players || !told.me() || told.own_team == Team::unknown) return {};
    TrackedMatch match{.told = told,
                       .game_time = game_time,
                       .now_ms = moment.now_ms,
                       .self_key = told.me()->champion,
                       .self_team = team_label(told.own_team),
                       .seen_at = game_time};
    // A speed of 0 or beyond the limit is left unset, so that nobody reckons with it.
    if (told.own.move_speed > 0 && told.own.move_speed <= fastest) match.self_speed = told.own.move_speed;
    match.players = players_of(match);
    read_evidence(match, moment);
    return match;
}

// The team is given by its label, while icons say "ally" or "enemy", hence side_of. An empty
// answer for an enemy may just mean that the icons vouch for allies alone.
std::vector<MapPoint> champion_positions(const TrackedMatch& match, std::string_view key, std::string_view team) {
    std::vector<MapPoint> found;
    if (match.allies_only && team != match.self_team) return found;
    for (const MinimapIcon& icon : match.icons)
        if (icon.at && icon.key == key && icon.team == match.side_of(team)) found.push_back(*icon.at);
    return found;
}

// Icons without a key are passed over, and so is the champion asked about. A peer whose icon was
// recognised twice nearby is listed twice.
std::vector<std::string> anchor_peer_keys(const TrackedMatch& match, MapPoint at, std::string_view key,
                                          std::string_view team) {
    constexpr double together = 1200;
    std::vector<std::string> peers;
    for (const MinimapIcon& icon : match.icons)
        if (icon.at && !icon.key.empty() && icon.key != key && icon.team == match.side_of(team) &&
            distance(*icon.at, at) <= together)
            peers.push_back(icon.key);
    return peers;
}

}
