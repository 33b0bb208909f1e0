#include "services/draft/analysis_request.hpp"
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/draft/public_draft_view.hpp"

namespace tarnivel::draft {

namespace {

constexpr std::size_t most_intents = 4;
constexpr std::string_view nobody = "None";

Json roles_or_null(const RoleMap& roles) { return roles.empty() ? Json() : json_of(roles); }

// What the others of the team mean to pick: the player had better not ban it.
Json ally_pick_intents(const Json& session) {
    const auto own_cell = draft_cell(session["localPlayerCellId"]);
    std::set<std::int64_t> champions;
    for (const Json& member : ally_team(session).items()) {
        const auto cell = draft_cell(member["cellId"]);
        const auto champion = draft_champion_id(member["championPickIntent"]);
        if (own_cell && cell && cell != own_cell && champion) champions.insert(*champion);
    }
    Json intents = Json::array();
    for (const std::int64_t champion : champions)
        if (intents.size() < most_intents) intents.push(champion);
    return intents;
}

Json context_of(const DraftRequestInput& input) {
    const std::size_t enemies = input.teams.enemies.champions.size();
    const auto& own = input.own_pick;
    return Json::object({{"bpDataSourceMode", input.in_match ? "official_in_game" : "classic_draft"},
                         {"enemyVisibleCount", enemies},
                         {"partialEnemyTeam", enemies < team_size},
                         {"bannedChampions", input.bans},
                         {"draftContext", input.public_view},
                         {"selectedChampion", own ? Json(own->champion) : Json()},
                         {"selectedRole", own ? Json(own->role) : Json()},
                         {"selectedAssessmentOnly", input.in_match},
                         {"firstPick", input.first_pick},
                         {"gamePhase", input.in_match ? "InProgress" : "ChampSelect"},
                         {"matchupPreview", input.matchup_preview},
                         {"deferLineupStrategy", !input.in_match}});
}

void add_draft_only(Json& body, Json& context, const DraftRequestInput& input) {
    if (input.queue) {
        context.set("queueId", *input.queue);
        body.set("clientCapabilities", Json::array({"bp_pool_v1"}));
        if (!input.pool.is_null()) {
            body.set("heroPool", input.pool);
            const PendingPick pick = draft_local_player_pick(input.session);
            if (pick.slot) context.set("pickSlot", *pick.slot);
            if (pick.champion) context.set("hoverChampionId", *pick.champion);
        }
    }
    if (input.public_view["action_type"].as_text() != "BAN") return;
    if (Json intents = ally_pick_intents(input.session); !intents.empty())
        context.set("allyPickIntents", std::move(intents));
}

}

Json build_draft_request_body(const DraftRequestInput& input) {
    const auto& enemy_roles = input.teams.enemies.roles;
    const auto enemy = enemy_roles.find(input.role);
    Json context = context_of(input);
    Json body = Json::object({{"locale", input.locale},
                              {"myTeam", input.teams.allies.champions},
                              {"enemyTeam", input.teams.enemies.champions},
                              {"bannedChampions", input.bans},
                              {"allyBans", input.bans},
                              {"enemyBans", Json::array()},
                              {"userRole", input.role},
                              {"myHero", input.own_pick ? std::string_view(input.own_pick->champion) : nobody},
                              {"enemyHero", enemy == enemy_roles.end() ? nobody : std::string_view(enemy->second)},
                              {"rank", "Platinum"},
                              {"myLaneAssignments", roles_or_null(input.teams.allies.roles)},
                              {"enemyLaneAssignments", roles_or_null(enemy_roles)},
                              {"stylePreference", input.style},
                              {"playerProfile", input.history ? *input.history : Json()}});
    if (!input.in_match) add_draft_only(body, context, input);
    body.set("context", std::move(context));
    return body;
}

}
