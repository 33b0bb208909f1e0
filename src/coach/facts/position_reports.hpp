#pragma once
#include <array>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// Where players are by the word of others: tools on this machine and pages report it in documents of many shapes. A
// lane is "top", "mid" or "bot".
namespace tarnivel::coach {

// The first non-empty object under one of the names, in the document itself or in its runtime evidence; else null.
const Json& runtime_evidence_object(const Json& document, std::initializer_list<std::string_view> names);

// Where something about the jungle may stand, the most telling part first; null where there is none
std::array<const Json*, 4> evidence_sources(const Json& live_context);

std::optional<std::string_view> runtime_target_lane(const Json& report);

// Whatever was last told of the enemy jungler's whereabouts; null when nothing was.
const Json& read_known_enemy_jungle_position(const Json& live_context);

bool region_names_lane(std::string_view region, std::string_view lane);

// What is told of the player's own place, the best source first; null where there is nothing
std::array<const Json*, 3> reported_own_positions(const Json& live_context);

// Whether the player is said to be at the lane, or so near it that he can come
bool reported_at_lane(const Json& live_context, std::string_view lane);
bool reported_near_lane(const Json& position, std::string_view lane);

// The name of a report that puts him near the lane; empty when there is none
std::string_view self_position_nearby_signal(const Json& live_context, std::string_view lane);

}
