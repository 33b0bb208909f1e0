#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"
#include "coach/facts/teamfight_state.hpp"

// What both teams bring to a fight, for the backend and for the panel about the lane opponent. What isn't sure is null
// or "unknown".
namespace tarnivel::coach {

// "teamfight_facts_v1": {fresh, equipment: {teams: {ally: {totalGold, players, completeRoster}, enemy}, difference,
// comparison, lane, …}, …}. A player has {champion, role, alive, inventoryGold, buffs, recentEquipmentChange,
// skillEstimates}.
Json build_teamfight_facts(const TeamfightFactsState& state, std::string_view game_id, std::string_view episode_id,
                           std::uint64_t now_ms);

// Without what changes with every snapshot, to tell whether anything of substance did
Json teamfight_facts_comparison_json(Json facts);

// "even", "slight_ahead", "ahead", "slight_behind" or "behind"
enum class GoldOf : bool { lane, team };
std::string_view gold_comparison_label(std::int64_t difference, GoldOf level);

// "coach_reference_v1", what the player is shown of his lane opponent and his own skill points; null when the last one
// is less than a second old, or nothing is known yet.
Json build_coach_reference(TeamfightFactsState& state, std::string_view game_id, std::string_view role,
                           std::uint64_t now_ms, const Json& opening = {});

}
