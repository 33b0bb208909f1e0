/*
 * Works out who the enemies are from the match and the lane assignments, and puts them in the
 * order of the scoreboard's rows. First the own team is settled, from the match itself or by
 * looking for the lanes' champions among the players; if that stays unclear, the roster is empty.
 * Then the players of the other team become entries, the lanes fill the gaps, and the entries are
 * ordered by role. Rows are later looked up by role and not by index, so gaps in the roster do no
 * harm.
 */
#include "services/overlays/scoreboard/scoreboard_roster.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/game/champion_aliases.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::overlays {

namespace {

using Roster = std::vector<ScoreboardRosterEntry>;

std::string_view position_of(const LivePlayer& player) {
    return player.role == MatchRole::unknown ? "" : match_role_label(player.role);
}

// A lane may be plain text or an object that names its champion under one of several keys. A name
// without a canonical key is kept as it is, trimmed; callers take an empty result for a lane with
// nobody in it.
std::string assigned_champion(const Json& lane) {
    const std::string_view name = trim(
        lane.is_text() ? text_of(lane)
                       : json_first_string(lane, {"championKey", "championName", "rawChampionName", "key", "name"}));
    return std::string(canonical_champion_key(name).value_or(name));
}

// The team that isn't on the enemies' rows. Unknown when all players are enemies; nothing when that can't be told.
std::optional<Team> own_team(const LiveMatch& match, const Json& enemy_lanes) {
    if (match.own_team != Team::unknown) return match.own_team;
    std::set<std::string> enemies;
    for (const MatchRole role : known_match_roles)
        enemies.insert(ascii_lower(assigned_champion(enemy_lanes[match_role_label(role)])));
    const auto is_assigned = [&](const LivePlayer& player) {
        // Lanes with nobody in them put an empty string into the set, so a player without a
        // champion has to be ruled out first or he would count as assigned.
        return !player.champion.empty() && enemies.contains(player.champion);
    };
    auto order = match.of(Team::order), chaos = match.of(Team::chaos);
    if (order.begin() == order.end() || chaos.begin() == chaos.end()) return Team::unknown;
    const bool is_order = std::ranges::any_of(order, is_assigned), is_chaos = std::ranges::any_of(chaos, is_assigned);
    // Both teams or neither have a champion from the lanes, so they decide nothing. If only ORDER
    // has one, ORDER is the enemy and CHAOS is returned.
    if (is_order == is_chaos) return {};
    return is_order ? Team::chaos : Team::order;
}

std::string champion_of(const LivePlayer& player) {
    const auto key = player.champion_id ? champion_key_by_id(*player.champion_id) : std::nullopt;
    return std::string(key.value_or(player.champion_name));
}

std::vector<std::string> aliases_of(const std::string& champion, std::string_view shown_name) {
    std::vector<std::string> aliases = champion_aliases(champion);
    if (!trim(shown_name).empty()) aliases.emplace_back(trim(shown_name));
    aliases.push_back(champion);
    sort_and_unite(aliases);
    return aliases;
}

// The pointer leads into the roster's own storage, so it must not be used after a push_back.
ScoreboardRosterEntry* entry_of(Roster& roster, std::string_view champion) {
    const auto found = std::ranges::find_if(
        roster, [&](const ScoreboardRosterEntry& entry) { return ascii_equal(entry.champion, champion); });
    return found == roster.end() ? nullptr : &*found;
}

Roster enemies_in_game(const LiveMatch& match, Team left_out) {
    Roster roster;
    for (const LivePlayer& player : match.players) {
        const std::string champion = champion_of(player);
        const bool is_enemy = left_out == Team::unknown || player.team == other_team(left_out);
        // One entry for each champion: the first player who has it stays, later ones are dropped.
        if (!is_enemy || champion.empty() || entry_of(roster, champion)) continue;
        roster.push_back({.champion = champion,
                          .position = position_of(player),
                          .aliases = aliases_of(champion, player.champion_name),
                          .has_flash = player.has_spell(SummonerSpell::flash)});
    }
    return roster;
}

// Fills in what the game doesn't tell. While it tells of nobody yet, the lanes alone make the roster.
void add_lanes(Roster& roster, const Json& enemy_lanes) {
    // Must be read before the loop: the first lane pushed would make the roster non-empty, and the
    // other lanes would then be refused.
    const bool has_players = !roster.empty();
    for (const MatchRole role : known_match_roles) {
        const std::string_view position = match_role_label(role);
        const std::string champion = assigned_champion(enemy_lanes[position]);
        if (champion.empty()) continue;
        if (ScoreboardRosterEntry* entry = entry_of(roster, champion)) {
            // A position that the game has told wins over the lanes.
            if (entry->position.empty()) entry->position = position;
        } else if (!has_players) {
            roster.push_back({.champion = champion, .position = position, .aliases = aliases_of(champion, {})});
        }
    }
}

}

Roster build_scoreboard_roster(const LiveMatch& match, const Json& enemy_lanes) {
    const auto left_out = own_team(match, enemy_lanes);
    if (!left_out) return {};
    Roster roster = enemies_in_game(match, *left_out);
    add_lanes(roster, enemy_lanes);

    Roster ordered;
    for (const MatchRole role : known_match_roles) {
        const auto found = std::ranges::find(roster, match_role_label(role), &ScoreboardRosterEntry::position);
        if (found == roster.end()) continue;
        ordered.push_back(std::move(*found));
        // The entry has been moved from and must go at once, or the last step would append its
        // empty shell.
        roster.erase(found);
    }
    // What remains has no known role, or shares one with an entry already taken, and keeps its
    // order.
    std::ranges::move(roster, std::back_inserter(ordered));
    return ordered;
}

// The pointer is valid only as long as the roster is unchanged. A row outside the known roles, a
// negative one included, makes at() throw.
const ScoreboardRosterEntry* enemy_in_row(const Roster& roster, int row) {
    const std::string_view role = match_role_label(known_match_roles.at(static_cast<std::size_t>(row)));
    const auto found = std::ranges::find(roster, role, &ScoreboardRosterEntry::position);
    return found == roster.end() ? nullptr : &*found;
}

}
