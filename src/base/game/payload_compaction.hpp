#pragma once
#include <optional>
#include <string_view>
#include "base/core/json_fields.hpp"

// Cuts large documents down before they go to the backend or are kept as evidence: known members alone, no pictures or
// raw data, texts and lists shortened.
namespace tarnivel {

bool is_heavy_payload_key(std::string_view key);  // pictures, frames, encoded and raw data, embedded coach packs

Json compact_payload_value(const Json& value, int depth = 0);
Json compact_meaningful_value(const Json& value);  // null when nothing of meaning is left

// The first value under the key that says something, in the value itself or a few levels below; or none.
const Json* find_meaningful_by_key(const Json& value, std::string_view key, int depth = 0);

void copy_meaningful_keys(Json& target, const Json& source, Keys keys);

Json compact_route_summary(const Json& value);  // null for what is no object
void add_support_early_plan(Json& target, const Json& source);
std::optional<Json> compact_player_entry(const Json& player);

bool event_at_or_before(const Json& event, double game_time);

}
