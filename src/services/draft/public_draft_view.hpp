#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What others may know of a draft: the backend, and rooms that are shared with other devices.
namespace tarnivel::draft {

// Whose turn it is and for what: {phase, next_side, action_type, active_action_count, turn_index}.
Json build_public_draft_view(const Json& session);

// What the player is about to pick, by his place among his team's picks (1 to 5). Nothing once he has picked.
struct PendingPick {
    std::optional<std::int64_t> slot, champion;
    bool operator==(const PendingPick&) const = default;
};
PendingPick draft_local_player_pick(const Json& session);

Json public_draft_actions(const Json& session);  // what has been banned and picked, in its order

// Names an analysis by what was asked; the same for one request however it is previewed.
std::optional<std::string> public_draft_revision_hash(std::string_view request_key);

// A cell of a draft, or a champion's id; nothing for other numbers.
std::optional<std::int64_t> draft_cell(const Json& value);
std::optional<std::int64_t> draft_champion_id(const Json& value);

}
