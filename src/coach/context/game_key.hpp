#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json_fields.hpp"

// By what the coach's documents tell one match from another.
namespace tarnivel::coach {

// The game's id as the documents have it, else the one given; "runtime_game" where nobody knows it.
std::string match_context_game_id(const Json& snapshot, const Json& client_context,
                                  std::optional<std::int64_t> game_id = {});

// False for texts that only stand in for an id.
bool names_a_game(std::string_view game_key);

// Null, or a text that only stands in for a value: a blank one, "unknown", "null" and the like
bool is_placeholder_value(const Json& value);
// The first that isn't, as text; empty when all are.
std::string first_meaningful_text(JsonValues values);

}
