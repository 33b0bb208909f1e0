/*
 * Turns a player's lane event into the correction that is kept, and lays such a correction over
 * the roles of both teams. Events are judged in the first step; the second ignores lanes and
 * champions that it can't read.
 */
#include "services/draft/lane_corrections.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/draft/draft_champions.hpp"
#include "services/draft/draft_roles.hpp"

namespace tarnivel::draft {

namespace {

// With TOP=A and MID=B, the correction TOP=B removes both entries and leaves TOP=B. A has no lane
// then, and MID is open.
void correct_roles(RoleMap& roles, const Json& assignments) {
    RoleMap corrected;
    for (const auto& [lane, champion] : assignments.members()) {
        const auto role = normalize_draft_role(lane);
        const auto text = ban_champion_text(champion);
        if (role && text) corrected[std::string(*role)] = *text;
    }
    const auto is_moved = [&](const auto& champion) {
        return std::ranges::any_of(corrected, [&](const auto& lane) { return lane.second == champion; });
    };
    // Has to come before the merge, which doesn't overwrite a lane that is already in the map.
    std::erase_if(roles, [&](const auto& lane) { return corrected.contains(lane.first) || is_moved(lane.second); });
    roles.merge(corrected);
}

}

std::optional<Json> apply_lane_corrections(const Json& event) {
    const std::string_view reason = event["reason"].as_text().value_or("");
    const bool back_to_automatic = reason == "auto_assign";
    // An event without a reason counts as a correction too.
    if (!back_to_automatic && !reason.empty() && reason != "manual_swap") return {};

    Json correction;
    for (const char* side : {"myLaneAssignments", "enemyLaneAssignments"}) {
        // "auto_assign" gives two empty sides, which replace the stored correction and move
        // nobody.
        const Json* assignments = back_to_automatic ? nullptr : event.find(side);
        correction.set(side, assignments ? *assignments : Json::object());
    }
    return correction;
}

void correct_lanes(DraftTeams& teams, const Json& correction) {
    correct_roles(teams.allies.roles, correction["myLaneAssignments"]);
    correct_roles(teams.enemies.roles, correction["enemyLaneAssignments"]);
}

}
