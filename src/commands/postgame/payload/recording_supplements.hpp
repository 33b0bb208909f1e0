#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>
#include "services/bridge/service_context.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"

// What the program itself saw of a match, added to a review's payload. What isn't there is left out.
namespace tarnivel::commands {

inline constexpr std::size_t most_live_samples = 1200;

void attach_coordinate_evidence(Json& payload, std::int64_t game_id, std::span<const Json> samples);
Json win_trend(std::span<const Json> samples);  // {"p", "t"}, a point each 15 seconds

// Results of the player's places that were read from the match's videos, by their input ids
Json minimap_backfills(std::int64_t game_id, std::span<const Json> recordings);

// What the coach planned and said in this very match; null when that was nothing.
Json review_coach_context(const bridge::BridgeState& state, std::int64_t game_id);
void attach_coach_context(Json& payload, const bridge::BridgeState& state);

// What the recordings prove around the scenes, whole and as a summary. The second needs the first, and links the
// scenes with what belongs to them.
void attach_decision_context(Json& payload, std::int64_t game_id, const Json& scene_manifest,
                             std::span<const Json> samples);
void attach_evidence_bundle(Json& payload, std::int64_t game_id, Json& scene_manifest);

// How strong the two teams were to be over the match, as the coach's plan told before it. Null for another match.
Json pregame_power_context(const bridge::BridgeState& state, std::int64_t game_id);

std::int64_t payload_game_id(const Json& payload);  // 0 when it names none

}
