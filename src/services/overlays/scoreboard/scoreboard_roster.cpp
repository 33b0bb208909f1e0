#include "services/overlays/scoreboard/scoreboard_roster.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/game/champion_aliases.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_flash.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::overlays {

namespace {

using Roster = std::vector<ScoreboardRosterEntry>;

std::string_view position_of(const Json& player) { return normalize_role(text_of(player["position"])).value_or(""); }

std::string assigned_champion(const Json& lane) {
    const std::string_view name = trim(
        lane.is_text() ? text_of(lane)
                       : json_first_string(lane, {"championKey", "championName", "rawChampionName", "key", "name"}));
    return std::string(canonical_champion_key(name).value_or(name));
}

// The team that isn't on the enemies' rows. Empty when all players are enemies; nothing when that can't be told.
std::optional<std::string> own_team(const Json& snapshot, const Json& enemy_lanes) {
    if (const auto team = active_player_json(snapshot)["team"].as_text()) return std::string(*team);
    std::set<std::string> enemies;
    for (const MatchRole role : known_match_roles)
        enemies.insert(ascii_lower(assigned_champion(enemy_lanes[match_role_label(role)])));
    struct Team {
        bool plays = false, is_assigned = false;
    } order, chaos;
    for (const Json& player : snapshot["allPlayers"].items()) {
        const std::string_view name = text_of(player["team"]);
        if (name != "ORDER" && name != "CHAOS") continue;
        Team& team = name == "ORDER" ? order : chaos;
        const std::string champion = ascii_lower(champion_name_of_player(player));
        team.plays = true;
        team.is_assigned |= !champion.empty() && enemies.contains(champion);
    }
    if (!order.plays || !chaos.plays) return "";
    if (order.is_assigned == chaos.is_assigned) return {};
    return order.is_assigned ? "CHAOS" : "ORDER";
}

std::vector<std::string> aliases_of(const Json& player, const std::string& champion) {
    std::vector<std::string> aliases = champion_aliases(champion);
    for (const char* key : {"championName", "rawChampionName", "championKey"}) {
        const std::string_view name = trim(text_of(player[key])), plain = champion_key_from_localization_key(name);
        if (!name.empty()) aliases.emplace_back(name);
        if (!plain.empty()) aliases.emplace_back(plain);
    }
    aliases.push_back(champion);
    sort_and_unite(aliases);
    return aliases;
}

ScoreboardRosterEntry* entry_of(Roster& roster, std::string_view champion) {
    const auto found = std::ranges::find_if(
        roster, [&](const ScoreboardRosterEntry& entry) { return ascii_equal(entry.champion, champion); });
    return found == roster.end() ? nullptr : &*found;
}

Roster enemies_in_game(const Json& snapshot, std::string_view left_out) {
    Roster roster;
    for (const Json& player : snapshot["allPlayers"].items()) {
        const auto team = player["team"].as_text();
        const std::string champion(champion_name_of_player(player));
        if ((!left_out.empty() && (!team || *team == left_out)) || champion.empty() || entry_of(roster, champion))
            continue;
        roster.push_back({.champion = champion,
                          .position = position_of(player),
                          .aliases = aliases_of(player, champion),
                          .has_flash = player_has_flash(player)});
    }
    return roster;
}

// Fills in what the game doesn't tell. While it tells of nobody yet, the lanes alone make the roster.
void add_lanes(Roster& roster, const Json& enemy_lanes) {
    const bool has_players = !roster.empty();
    for (const MatchRole role : known_match_roles) {
        const std::string_view position = match_role_label(role);
        const std::string champion = assigned_champion(enemy_lanes[position]);
        if (champion.empty()) continue;
        if (ScoreboardRosterEntry* entry = entry_of(roster, champion)) {
            if (entry->position.empty()) entry->position = position;
        } else if (!has_players) {
            roster.push_back({.champion = champion, .position = position, .aliases = aliases_of({}, champion)});
        }
    }
}

}

Roster build_scoreboard_roster(const Json& snapshot, const Json& enemy_lanes) {
    const auto left_out = own_team(snapshot, enemy_lanes);
    if (!left_out) return {};
    Roster roster = enemies_in_game(snapshot, *left_out);
    add_lanes(roster, enemy_lanes);

    Roster ordered;
    for (const MatchRole role : known_match_roles) {
        const auto found = std::ranges::find(roster, match_role_label(role), &ScoreboardRosterEntry::position);
        if (found == roster.end()) continue;
        ordered.push_back(std::move(*found));
        roster.erase(found);
    }
    std::ranges::move(roster, std::back_inserter(ordered));
    return ordered;
}

const ScoreboardRosterEntry* enemy_in_row(const Roster& roster, int row) {
    const std::string_view role = match_role_label(known_match_roles.at(static_cast<std::size_t>(row)));
    const auto found = std::ranges::find(roster, role, &ScoreboardRosterEntry::position);
    return found == roster.end() ? nullptr : &*found;
}

}
