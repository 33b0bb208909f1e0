#include "coach/facts/champion_tracker/tracked_match.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/minimap_receipt.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_players = 2 * team_size;

bool is_recent(std::uint64_t then_ms, std::uint64_t now_ms) {
    constexpr std::uint64_t fresh_for_ms = 1500;
    return then_ms <= now_ms && now_ms - then_ms <= fresh_for_ms;
}

const Json* find_active_player(const Json& snapshot) {
    const auto names = player_identity_names(snapshot["activePlayer"]);
    const Json* found = nullptr;
    for (const Json& player : snapshot_all_players(snapshot)) {
        if (!shares_player_name(player, names)) continue;
        if (found) return nullptr;
        found = &player;
    }
    return found;
}

std::vector<TrackedPlayer> players_of(const TrackedMatch& match) {
    std::vector<TrackedPlayer> players;
    for (const Json& record : snapshot_all_players(match.snapshot)) {
        TrackedPlayer player{.record = &record,
                             .key = tracked_champion_key(record),
                             .team = text_of(record["team"]),
                             .life = champion_dead_state(record)};
        player.relation = player.team != match.self_team ? "enemy" : player.key == match.self_key ? "self" : "ally";
        if (!player.key.empty() && is_side(player.team)) players.push_back(std::move(player));
    }
    const auto everybody = players;
    std::erase_if(players, [&](const TrackedPlayer& player) {
        return std::ranges::count_if(everybody, [&](const TrackedPlayer& other) {
                   return other.key == player.key && other.team == player.team;
               }) > 1;
    });
    return players;
}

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
    if (!seen_ms || !is_recent(*seen_ms, moment.now_ms)) return;
    match.seen_at = match.game_time - static_cast<double>(moment.now_ms - *seen_ms) / 1000;
    const Json* positions = evidence::minimap_positions_array(evidence);
    if (!positions) return;
    for (const Json& entry : positions->items())
        match.icons.push_back(
            {&entry, tracked_champion_key(entry), text_of(entry["team"]), evidence::usable_minimap_position(entry)});
}

}

ChampionLife champion_dead_state(const Json& player) {
    const auto dead = player["isDead"].as_bool();
    if (!dead || player["observed"]["isDead"].as_bool() == false) return ChampionLife::unknown;
    return *dead ? ChampionLife::dead : ChampionLife::alive;
}

std::vector<std::string> player_identity_names(const Json& player) {
    std::vector<std::string> names;
    for (const char* key : {"summonerName", "riotId", "riotIdGameName"})
        if (const std::string_view name = text_of(player[key]); !name.empty()) names.push_back(to_lower(name));
    return names;
}

double TrackedMatch::seen_age() const { return std::max(game_time - seen_at, 0.0); }

std::optional<TrackedMatch> read_tracked_match(const TrackerMoment& moment, double game_time) {
    constexpr double fastest = 2000;
    if (snapshot_all_players(moment.snapshot).size() > most_players) return {};
    const Json* self = find_active_player(moment.snapshot);
    if (!self || !is_side(text_of((*self)["team"]))) return {};
    TrackedMatch match{.snapshot = moment.snapshot,
                       .game_time = game_time,
                       .now_ms = moment.now_ms,
                       .self_key = tracked_champion_key(*self),
                       .self_team = text_of((*self)["team"]),
                       .seen_at = game_time};
    const auto speed = moment.snapshot["activePlayer"]["championStats"]["moveSpeed"].as_f64();
    if (speed && *speed > 0 && *speed <= fastest) match.self_speed = speed;
    match.players = players_of(match);
    read_evidence(match, moment);
    return match;
}

std::vector<MapPoint> champion_positions(const TrackedMatch& match, std::string_view key, std::string_view team) {
    std::vector<MapPoint> found;
    if (match.allies_only && team != match.self_team) return found;
    for (const MinimapIcon& icon : match.icons)
        if (icon.at && icon.key == key && icon.team == match.side_of(team)) found.push_back(*icon.at);
    return found;
}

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
