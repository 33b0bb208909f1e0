#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>
#include "base/core/json_fields.hpp"

// Champion-select documents in the several shapes that the League client has for them.
namespace tarnivel::lcu {

// The positive ids of a list, or of all lists in an object: sorted, each once. Entries may be objects with a
// championId.
std::vector<std::int64_t> champion_id_list(const Json& value);

// The team builder's session, bare or wrapped in messages, in the shape of a normal session; nothing when it holds no
// champion select.
std::optional<Json> team_builder_champ_select_session(const Json& payload);

// A champion's key, or its id in decimal, from the first of these fields; nothing when a team member or action names
// none. An action's own `id` counts the actions, and must not pass for a champion.
inline const Keys action_champion_ids = {"championId", "champion_id"};
std::optional<std::string> pick_champion_reference(const Json& entry, Keys ids);

// The actions of a draft, each with the place of its turn. A turn is a list of actions, or a single one.
struct DraftAction {
    const Json& action;
    std::size_t turn;
};
std::vector<DraftAction> draft_actions(const Json& session);

// Which cells a side has; and what an action does and for whom: "BAN", "PICK" or empty; "ALLY", "ENEMY" or "UNKNOWN".
struct DraftCells {
    std::set<std::int64_t> allies, enemies;
};
DraftCells draft_cells(const Json& session);
std::string_view draft_action_type(const Json& action);
std::string_view draft_action_side(const Json& action, const DraftCells& cells);

// Who has picked what, at most five on each side
struct DraftPicksSummary {
    std::vector<std::string> ally_picks, enemy_picks;
    std::map<std::int64_t, std::string> ally_picks_by_cell, enemy_picks_by_cell;
    bool pick_actions_seen = false;
};
DraftPicksSummary champ_select_draft_summary(const Json& session);

}
