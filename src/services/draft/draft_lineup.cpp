/*
 * Works out from a champ select session which champions each side has and who plays in which lane.
 * summarize_draft_lineup starts from the pick actions and mends their cells by the team lists,
 * except at the end of a custom game, where complete team lists replace the actions.
 * draft_team_context joins the cells of that summary with the assigned positions, while
 * draft_team_lanes reads the team lists alone. Champions are compared as texts throughout, so both
 * sides of a comparison must name them in the same form.
 */
#include "services/draft/draft_lineup.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/roles.hpp"
#include "services/draft/draft_champions.hpp"
#include "services/draft/draft_roles.hpp"

namespace tarnivel::draft {

namespace {

using CellMap = std::map<std::int64_t, std::string>;
// Ten players sit in cells 0 to 9.
constexpr std::int64_t last_cell = 9;

// Duplicates are kept, so two maps give the same list exactly when they hold the same champions
// equally often, whatever their cells.
std::vector<std::string> sorted_champions(const CellMap& cells) {
    std::vector<std::string> champions;
    for (const auto& [cell, champion] : cells) champions.push_back(champion);
    std::ranges::sort(champions);
    return champions;
}

// The client moves champions between cells when players swap, and the actions don't follow.
void repair_cells(CellMap& cells, const Json& team) {
    if (team.empty()) return;
    const std::vector<std::string> champions = sorted_champions(cells);
    CellMap repaired;
    for (const Json& member : team.items()) {
        const auto cell = member["cellId"].as_i64();
        // Only cells that already have a pick are repaired, so the result can't have more cells
        // than before.
        if (!cell || !cells.contains(*cell)) continue;
        // The text has to take the form that the actions use, or the comparison below would fail.
        // For a member with key "Garen" and id 86, "86" is taken if the actions say so; otherwise
        // the member's own key is tried.
        auto champion = ban_champion_text(member["championId"]);
        if (!champion || !std::ranges::binary_search(champions, *champion))
            champion = team_member_champion_text(member);
        if (champion) repaired[*cell] = *std::move(champion);
    }
    // With the same champions the team list decides the cells: 86 in cell 0 and 103 in cell 1 may
    // become the reverse. As many champions but different ones mean that the sources contradict
    // each other, so all cells are dropped and no lanes are derived from them. With fewer, the
    // team list is incomplete and the actions stand.
    if (sorted_champions(repaired) == champions)
        cells = std::move(repaired);
    else if (repaired.size() == cells.size())
        cells.clear();
}

// Also true when there is no pick action at all. An action still in progress counts as open even
// if it is marked completed.
bool picks_are_over(const Json& session) {
    return std::ranges::all_of(lcu::draft_actions(session), [](const lcu::DraftAction& each) {
        const Json& action = each.action;
        return lcu::draft_action_type(action) != "PICK" ||
               (action["completed"].as_bool() == true && action["isInProgress"].as_bool() != true);
    });
}

// Nothing unless all five are there, each with a cell and a champion of his own.
std::optional<CellMap> complete_side(const Json& team, std::set<std::int64_t>& taken_cells) {
    if (team.size() != team_size) return {};
    CellMap cells;
    std::set<std::int64_t> champions;
    for (const Json& member : team.items()) {
        const auto cell = member["cellId"].as_i64();
        const auto champion = positive(member["championId"].as_i64());
        if (!cell || *cell < 0 || *cell > last_cell || !champion) return {};
        // taken_cells is shared by both sides, so no cell can belong to both. The champions are
        // counted for each side alone, as both teams may field the same one.
        if (!taken_cells.insert(*cell).second || !champions.insert(*champion).second) return {};
        cells[*cell] = std::to_string(*champion);
    }
    return cells;
}

std::vector<std::string> in_cell_order(const CellMap& cells) {
    std::vector<std::string> champions;
    for (const auto& [cell, champion] : cells) champions.push_back(champion);
    return champions;
}

// At the end of a custom game's draft the teams are right and the actions may not be.
std::optional<DraftLineupSummary> final_custom_lineup(const Json& session) {
    if (session["isCustomGame"].as_bool() != true || !picks_are_over(session) ||
        !one_of(session["timer"]["phase"], {"GAME_STARTING", "FINALIZATION"}))
        return {};
    std::set<std::int64_t> taken_cells;
    auto allies = complete_side(ally_team(session), taken_cells);
    auto enemies = complete_side(enemy_team(session), taken_cells);
    const auto own_cell = session["localPlayerCellId"].as_i64();
    // The player's own cell must be on the allied side; otherwise the lists don't fit the session
    // and the actions are used after all.
    if (!allies || !enemies || !own_cell || !allies->contains(*own_cell)) return {};
    // Braced initialisers are evaluated in order, so the lists are built from the maps before
    // these are moved away.
    return DraftLineupSummary{.ally_picks = in_cell_order(*allies),
                              .enemy_picks = in_cell_order(*enemies),
                              .ally_picks_by_cell = *std::move(allies),
                              .enemy_picks_by_cell = *std::move(enemies),
                              .pick_actions_seen = true};
}

std::optional<std::string_view> assigned_role(const Json& member) {
    return normalize_draft_role(text_of(member["assignedPosition"]));
}

// The member gives only the role; the champion comes from the cells, so one who isn't in them gets
// no lane. If two members share a role, the later one wins.
RoleMap roles_by_cell(const Json& team, const CellMap& cells) {
    RoleMap roles;
    for (const Json& member : team.items()) {
        const auto cell = member["cellId"].as_i64();
        const auto champion = cell ? cells.find(*cell) : cells.end();
        const auto role = assigned_role(member);
        if (champion != cells.end() && role) roles[std::string(*role)] = champion->second;
    }
    return roles;
}

// A member without a usable champion is skipped, while one without a position still counts among
// the champions. The role takes a copy of the text before the list takes the text itself.
TeamLanes lanes_of_team(const Json& team) {
    TeamLanes lanes;
    for (const Json& member : team.items()) {
        auto champion = team_member_champion_text(member);
        if (!champion) continue;
        if (const auto role = assigned_role(member)) lanes.roles[std::string(*role)] = *champion;
        lanes.champions.push_back(*std::move(champion));
    }
    return lanes;
}

}

Json json_of(const RoleMap& roles) {
    Json object = Json::object();
    for (const auto& [role, champion] : roles) object.set(role, champion);
    return object;
}

bool DraftTeams::are_complete() const {
    return allies.champions.size() == team_size && enemies.champions.size() == team_size;
}

const Json& ally_team(const Json& session) { return session["myTeam"]; }

// enemyTeam is used if theirTeam is no array, or is empty while enemyTeam isn't. If both are empty
// lists, theirTeam is returned.
const Json& enemy_team(const Json& session) {
    const Json& theirs = session["theirTeam"];
    const Json& enemies = session["enemyTeam"];
    const bool only_enemies = enemies.is_array() && (!theirs.is_array() || (theirs.empty() && !enemies.empty()));
    return only_enemies ? enemies : theirs;
}

// The repair touches the maps by cell alone; the plain lists of picks stay as the summary gave
// them.
DraftLineupSummary summarize_draft_lineup(const Json& session) {
    if (auto final = final_custom_lineup(session)) return *std::move(final);
    DraftLineupSummary summary = lcu::champ_select_draft_summary(session);
    if (summary.pick_actions_seen) {
        repair_cells(summary.ally_picks_by_cell, ally_team(session));
        repair_cells(summary.enemy_picks_by_cell, enemy_team(session));
    }
    return summary;
}

DraftTeams draft_team_context(const Json& session) {
    DraftLineupSummary summary = summarize_draft_lineup(session);
    RoleMap ally_roles = roles_by_cell(ally_team(session), summary.ally_picks_by_cell);
    RoleMap enemy_roles = roles_by_cell(enemy_team(session), summary.enemy_picks_by_cell);
    return {{std::move(summary.ally_picks), std::move(ally_roles)},
            {std::move(summary.enemy_picks), std::move(enemy_roles)}};
}

DraftTeams draft_team_lanes(const Json& session) {
    return {lanes_of_team(ally_team(session)), lanes_of_team(enemy_team(session))};
}

// Without an assigned position the order of known_match_roles decides, not that of the cells: the
// first role held by an ally with a champion is taken. If there is none, the answer is mid, so
// callers get a role in any case.
std::string_view requested_draft_role(const Json& session) {
    if (const auto assigned = local_player_assigned_position(session)) return *assigned;
    const RoleMap roles = lanes_of_team(ally_team(session)).roles;
    for (const MatchRole role : known_match_roles)
        if (roles.contains(match_role_label(role))) return match_role_label(role);
    return match_role_label(MatchRole::mid);
}

// Drops a lane whose name is no known role or whose champion isn't among the team's picks, for
// instance one that still names a champion swapped out since.
void retain_lanes_of_picks(TeamLanes& team) {
    std::erase_if(team.roles, [&](const auto& lane) {
        return !normalize_draft_role(lane.first) ||
               std::ranges::find(team.champions, lane.second) == team.champions.end();
    });
}

}
