#pragma once
#include <cstddef>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// Requests for a strategic tip could hold the whole match. They are cut down to what the backend needs, each thing once
// and in a bounded size.
namespace tarnivel::coach {

inline constexpr std::size_t largest_strategic_payload = 96'000;  // bytes; what is larger isn't sent

// The last step of building such a request
void compact_strategic_payload(Json& payload);

// Null for what is no object, or holds nothing that the backend needs.
Json compact_coach_plan(const Json& plan);
Json compact_coach_session_profile(const Json& profile);
Json compact_cached_runtime(const Json& runtime);  // what was known a moment ago; an empty object when nothing was

// The line of the plan and of the profile in few words: `coachPlan` and `coachSessionProfile`, where they say anything
Json mini_coach_plan_context(const Json& plan, const Json& profile);
// Who says which lanes the players have: `laneAuthority` and `matchContext`. From the client's context
Json lane_authority_context(const Json& client_context);
Json first_ten_players(const Json& players);  // of a list, each with what matters
// The last notes of what the player was told, and always the last strategy that reached him
Json recent_strategy_history(const Json& notes);

// In bytes, as they are sent; 0 for what isn't there
struct StrategicTipSizes {
    std::size_t payload = 0, context = 0, runtime_evidence = 0, coach_plan = 0, coach_session_profile = 0;
};
StrategicTipSizes strategic_tip_payload_sizes(const Json& payload);
struct RealtimeTipSizes {
    std::size_t payload = 0, context = 0, live_policy_context = 0;
};
RealtimeTipSizes realtime_tip_payload_sizes(const Json& payload);

// Whether the backend has asked its own provider for this answer; nothing when it doesn't say.
std::optional<bool> read_provider_attempted(const Json& answer);

}
