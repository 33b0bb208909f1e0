/*
 * Tells the players of a snapshot apart and looks them up by key or by a name from an event. The
 * constructor works out the keys once and keeps pointers to the records, so a lookup hands out the
 * snapshot's own entry. Two rosters can then be compared by key and side.
 */
#include "coach/facts/match_roster.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::coach {

namespace {

// As it stands, blanks around it included; none when it has nothing else
std::optional<std::string> name_under(const Json& player, const char* field) {
    const std::string_view name = text_of(player[field]);
    return trim(name).empty() ? std::nullopt : std::optional<std::string>(name);
}

}

// A game name without its tag isn't enough, since others may share it; the summoner name is tried
// instead.
std::optional<std::string> teamfight_player_key(const Json& player) {
    if (auto whole = name_under(player, "riotId")) return whole;
    const auto name = name_under(player, "riotIdGameName"), tag = name_under(player, "riotIdTagLine");
    return name && tag ? *name + "#" + *tag : name_under(player, "summonerName");
}

std::string_view MatchRoster::Player::team() const { return text_of((*record)["team"]); }

MatchRoster::MatchRoster(std::span<const Json> players) {
    players_.reserve(players.size());
    for (const Json& player : players) players_.push_back({&player, teamfight_player_key(player)});
}

const Json* MatchRoster::by_key(std::string_view key) const {
    const auto found = std::ranges::find_if(players_, [&](const Player& player) { return player.key == key; });
    return found == players_.end() ? nullptr : found->record;
}

const Json* MatchRoster::find_unique_player(std::string_view name) const {
    if (name.empty()) return nullptr;
    const Json* found = nullptr;
    for (const Player& player : players_) {
        const Json& record = *player.record;
        // One player may match in several fields and still counts once; a second matching player
        // makes the name ambiguous.
        if (player.key != name && record["riotId"].as_text() != name && record["summonerName"].as_text() != name &&
            record["riotIdGameName"].as_text() != name)
            continue;
        if (found) return nullptr;
        found = &record;
    }
    return found;
}

bool MatchRoster::is_complete_roster() const {
    // The set drops doubles and players without a key, so ten keys for ten players means that
    // everybody has one of his own.
    std::set<std::string_view> keys;
    for (const Player& player : players_)
        if (player.key) keys.insert(*player.key);
    return players_.size() == 2 * team_size && keys.size() == players_.size() &&
           std::ranges::count(players_, "ORDER", &Player::team) == team_size &&
           std::ranges::count(players_, "CHAOS", &Player::team) == team_size;
}

// Additional players don't matter, nor does the order; somebody who changed sides does.
bool MatchRoster::has_all_of(const MatchRoster& earlier) const {
    return std::ranges::all_of(earlier.players_, [&](const Player& before) {
        return std::ranges::any_of(
            players_, [&](const Player& now) { return now.key == before.key && now.team() == before.team(); });
    });
}

}
