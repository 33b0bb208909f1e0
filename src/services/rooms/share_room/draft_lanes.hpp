#pragma once
#include <map>
#include <string>
#include <vector>
#include "base/core/json.hpp"

// Which champion plays where in a draft that is still going on: {"TOP": "Garen", ...}
namespace tarnivel::rooms {

struct DraftSide {
    std::string_view name, corrections;  // "ally", "myLaneAssignments"
    const Json& team;                    // as the client has it
};

// The match's own context comes before the positions that the client has assigned.
Json draft_lanes(const Json& match_context, const DraftSide& side);
Json draft_lanes_by_cell(const Json& team, const std::map<std::int64_t, std::string>& champions);

// The same with what the player has put right, and who is there
struct VisibleLineup {
    Json picks = Json::array(), lanes;
};
VisibleLineup visible_lineup(const Json& match_context, const DraftSide& side, const Json& lane_correction);

// Where each visible champion is likely to play, the likeliest first
Json draft_role_options(const Json& match_context, const DraftSide& side, const std::vector<std::string>& picks);

}
