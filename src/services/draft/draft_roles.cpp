/*
 * Finds the local player in his team by cell id and normalizes the position given there.
 */
#include "services/draft/draft_roles.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::draft {

std::optional<std::string_view> normalize_draft_role(std::string_view text) { return normalize_role(text); }

std::optional<std::string_view> local_player_assigned_position(const Json& session) {
    const auto cell = session["localPlayerCellId"].as_i64();
    // Without this check, a missing id would equal that of a player who has none either.
    if (!cell || *cell < 0) return {};
    for (const Json& player : session["myTeam"].items())
        if (player["cellId"].as_i64() == cell)
            return normalize_draft_role(player["assignedPosition"].as_text().value_or(""));
    return {};
}

}
