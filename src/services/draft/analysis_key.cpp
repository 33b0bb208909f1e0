#include "services/draft/analysis_key.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "services/draft/draft_champions.hpp"
#include "services/draft/draft_lineup.hpp"
#include "services/draft/lane_corrections.hpp"
#include "services/draft/public_draft_view.hpp"
#include "services/draft/selected_player.hpp"

namespace tarnivel::draft {

namespace {

std::string sorted_list(std::vector<std::string> texts) {
    std::ranges::sort(texts);
    return join(texts, ",");
}

std::string lane_list(const RoleMap& roles) {
    std::vector<std::string> lanes;
    for (const auto& [role, champion] : roles) lanes.push_back(fmt::format("{}={}", role, champion));
    return sorted_list(std::move(lanes));
}

std::string role_of(const DraftQuestion& question) {
    const std::string_view chosen = question.chosen_role ? trim(*question.chosen_role) : "";
    return std::string(chosen.empty() ? requested_draft_role(question.session) : chosen);
}

Json own_pick(const Json& session) {
    const auto pick = local_player_selected_context(session);
    return pick ? Json::array({pick->champion, pick->role}) : Json();
}

}

std::string strategy_request_fingerprint(const DraftQuestion& question, MatchupPreview preview) {
    const Json& session = question.session;
    DraftTeams teams = draft_team_context(session);
    correct_lanes(teams, question.lane_correction);
    retain_lanes_of_picks(teams.allies);
    retain_lanes_of_picks(teams.enemies);
    const bool only_assessed = session["selectedAssessmentOnly"].as_bool() == true;
    const Json matchups =
        preview == MatchupPreview::included ? draft_matchup_preview(session, question.lane_correction) : Json();
    return fmt::format("{}|{}|{}|{}|{}|{}|{}|{}|{}|profile:{}|selected:{}|ingame:{}|preview:{}",
                       sorted_list(teams.allies.champions), sorted_list(teams.enemies.champions),
                       sorted_list(draft_bans(session)), lane_list(teams.allies.roles), lane_list(teams.enemies.roles),
                       role_of(question), question.style,
                       question.lane_correction.is_null() ? "" : question.lane_correction.to_text(),
                       build_public_draft_view(session).to_text(), question.knows_history, own_pick(session).to_text(),
                       only_assessed, matchups.to_text());
}

Json draft_matchup_preview(const Json& session, const Json& lane_correction) {
    DraftTeams teams = draft_team_lanes(session);
    correct_lanes(teams, lane_correction);
    const auto team = ally_team(session).items();
    const auto own =
        std::ranges::find_if(team, [&](const Json& each) { return each["cellId"] == session["localPlayerCellId"]; });
    return Json::object({{"schemaVersion", "draft_matchup_preview_v1"},
                         {"localChampion", own == team.end() ? Json() : Json(team_member_champion_text(*own))},
                         {"myTeam", teams.allies.champions},
                         {"enemyTeam", teams.enemies.champions},
                         {"myRoles", json_of(teams.allies.roles)},
                         {"enemyRoles", json_of(teams.enemies.roles)}});
}

}
