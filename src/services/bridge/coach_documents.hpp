#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/core/shared_json.hpp"
#include "services/bridge/bridge_state.hpp"

// The coach plan, the coach session profile and the coach notes come in many shapes. Here each gets one canonical form,
// bounded in size.
namespace tarnivel::bridge {

// Texts cut to 1,600 characters, lists to 14 elements, objects to 64 members; blank values dropped.
Json sanitize_json(const Json& value, int depth = 8);

std::optional<Json> normalize_coach_plan(const Json& plan);
std::optional<Json> coach_plan_from_package(const Json& source);
Json normalize_coach_session_profile(const Json& profile);

// Inside the opening brief, else inside its package.
const Json* runtime_context_pack_of(const Json& brief, const Json* package);
const Json* shown_mainline_of(const Json& brief, const Json* package);

std::vector<Json> collect_coach_notes(const Json& document);
std::optional<std::string> coach_note_identity(const Json& note);

// The strategy that a note tells of; null unless it was displayed and asked for something.
const Json& coach_note_delivery_json(const Json& note);

// Keeps the newest notes, and always the last one whose strategy was displayed.
void trim_coach_note_history(std::vector<Json>& notes, std::size_t limit);

// The plan as it is at this moment, without a copy and without a lock
struct MatchPlan {
    SharedJson coach_plan, session_profile;
};
MatchPlan current_match_plan(const BridgeState& state);

// What coach stages and backend requests need to know of the plan.
Json live_policy_context(const BridgeState& state);

// The last rating of the player's tasks; it outlives its match. Blank ones aren't taken.
void store_quest_progress(BridgeState& state, Json progress);
Json cached_quest_progress(const BridgeState& state);
Json quest_progress_for_game(const BridgeState& state, std::optional<std::int64_t> game_id);
void clear_cached_coach_plan(BridgeState& state);  // and the profile that came with it
// Lets go of the match's plan, profile, notes and evidence.
void clear_game_caches(BridgeState& state);
Json champion_catalog_entries(const BridgeState& state);

}
