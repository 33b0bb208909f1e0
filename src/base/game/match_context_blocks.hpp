#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// What all builders of the match context share.
namespace tarnivel::match_context {

enum class Side { ally, enemy };

// The members of an entry that only depend on the participant and its place in the team.
Json participant_entry(const Json& participant, Side side, std::size_t index, std::string_view source,
                       std::string_view authority);

Json champion_key_or_null(const Json& value);  // what can't be a champion's key is null

// The focus is an ally; without an index there is none.
Json assemble(Json match, Json ally, Json enemy, std::optional<std::size_t> focus_index, std::string_view authority,
              std::string_view binding_reason);

}
