#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/lcu/champ_select.hpp"

// Who plays what in a draft, settled from the actions and the teams that the League client tells: they don't always
// agree. Champions are texts (draft_champions.hpp).
namespace tarnivel::draft {

using RoleMap = std::map<std::string, std::string, std::less<>>;  // "TOP" … "SUPPORT"
Json json_of(const RoleMap& roles);

struct TeamLanes {
    std::vector<std::string> champions;
    RoleMap roles;
};
struct DraftTeams {
    TeamLanes allies, enemies;

    bool are_complete() const;  // five against five
};

using DraftLineupSummary = lcu::DraftPicksSummary;
DraftLineupSummary summarize_draft_lineup(const Json& session);
DraftTeams draft_team_context(const Json& session);  // by that summary
DraftTeams draft_team_lanes(const Json& session);    // by the teams' lists alone

const Json& ally_team(const Json& session);
const Json& enemy_team(const Json& session);  // of the two names that it has, the one with somebody in it

// The role that advice is about while the player hasn't chosen one.
std::string_view requested_draft_role(const Json& session);

// Leaves the lanes of those champions that are in the team.
void retain_lanes_of_picks(TeamLanes& team);

}
