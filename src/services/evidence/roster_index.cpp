/*
 * Gathers claims about who plays which champion from the client's line-ups, the match context, the
 * champion state and the running game, then answers lookups from them. The constructor does all
 * the collecting, and each claim goes through add, which files it under its champion key; find
 * only reads and weighs them. Claims hold views, so the texts behind them must live as long as the
 * index.
 */
#include "services/evidence/roster_index.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::evidence {

namespace {

constexpr std::string_view client_lanes = "lcu_lane_assignments", running_game = "liveclientdata.allPlayers.position",
                           champion_state = "champion_state", match_context = "match_context", client_team = "lcu_team";
// Ranks the sources for roles alone, and is used only when the claims name different ones.
constexpr std::string_view best_first[] = {client_lanes, running_game, champion_state, match_context, client_team};

// The first key whose text normalizes to a role wins, so an unreadable role still leaves position
// and the rest to be tried. An empty result means that the role isn't known.
std::string_view role_of(const Json& player) {
    for (std::string_view key : {"role", "position", "assignedPosition", "selectedPosition", "teamPosition"})
        if (const auto role = normalize_role_text(text_of(player[key]))) return *role;
    return {};
}

}

// The order of these calls counts: find takes the team and source from a champion's first claim,
// unless a better source has to settle a dispute over roles.
RosterIndex::RosterIndex(const Json& client_context, const Json& lane_assignments, const LiveMatch& match) {
    for (std::string_view team : {"ally", "enemy"}) add_lanes(lane_assignments[team], team, champion_state);
    for (std::string_view key : {"myLaneAssignments", "allyLaneAssignments"})
        add_lanes(client_context[key], "ally", client_lanes);
    for (std::string_view key : {"enemyLaneAssignments", "theirLaneAssignments"})
        add_lanes(client_context[key], "enemy", client_lanes);
    for (std::string_view key : {"myTeam", "allyTeam"}) add_team(client_context[key], "ally", client_team);
    for (std::string_view key : {"enemyTeam", "theirTeam"}) add_team(client_context[key], "enemy", client_team);
    for (std::string_view team : {"ally", "enemy"})
        add_team(client_context["matchContext"]["teams"][team], team, match_context);
    add_running_game(match);
}

// A claim that repeats one already there, with the same team, role and source, is kept once.
void RosterIndex::add(std::string champion, const RosterClaim& claim) {
    if (champion.empty()) return;
    auto& claims = claims_[std::move(champion)];
    if (std::ranges::find(claims, claim) == claims.end()) claims.push_back(claim);
}

void RosterIndex::add_lanes(const Json& lanes, std::string_view team, std::string_view source) {
    for (const auto& [lane, player] : lanes.members())
        if (const auto role = normalize_role_text(lane)) add(lineup_champion_key(player), {team, *role, source});
}

void RosterIndex::add_team(const Json& players, std::string_view team, std::string_view source) {
    for (const Json& player : players.items()) add(lineup_champion_key(player), {team, role_of(player), source});
}

// Players who are neither ally nor enemy are left out, because a claim needs a team.
void RosterIndex::add_running_game(const LiveMatch& match) {
    for (const LivePlayer& player : match.players)
        if (match.is_ally(player) || match.is_enemy(player))
            add(player.champion,
                {match.is_ally(player) ? "ally" : "enemy",
                 player.role == MatchRole::unknown ? "" : match_role_label(player.role), running_game});
}

RosterIndex::Found RosterIndex::find(std::string_view champion) const {
    const auto known = claims_.find(champion);
    if (known == claims_.end()) return {};
    const std::vector<RosterClaim>& claims = known->second;
    const RosterClaim& first = claims.front();
    // A single claim for the other team is enough to give up, whatever the roles say, and the
    // returned claim is empty.
    if (std::ranges::any_of(claims, [&](const RosterClaim& claim) { return claim.team != first.team; }))
        return {Match::both_teams, {}};

    std::set<std::string_view> roles;
    for (const RosterClaim& claim : claims)
        if (!claim.role.empty()) roles.insert(claim.role);
    const RosterClaim without_role{first.team, "", first.source};
    if (roles.empty()) return {Match::one, without_role};
    // Claims without a role don't contradict the ones that have it.
    if (roles.size() == 1) return {Match::one, {first.team, *roles.begin(), first.source}};
    for (std::string_view source : best_first) {
        const auto tells = [&](const RosterClaim& claim) { return claim.source == source && !claim.role.empty(); };
        const auto best = std::ranges::find_if(claims, tells);
        if (best == claims.end()) continue;
        // The best source that knows a role has the last word, even against itself: if it names
        // two different roles, the champion stays without one and the weaker sources aren't asked.
        const bool agrees = std::ranges::all_of(
            claims, [&](const RosterClaim& claim) { return !tells(claim) || claim.role == best->role; });
        return {Match::one, agrees ? *best : without_role};
    }
    return {Match::one, without_role};
}

}
