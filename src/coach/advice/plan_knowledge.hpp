#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/roles.hpp"

// Pieces of the plan and of the session profile that requests to the backend need again. Both are large documents of no
// fixed shape, so a piece is found by its name, wherever it stands.
namespace tarnivel::coach {

// A member of this name, or an object that says it is about it; none deeper than nine levels.
const Json* find_named_value(const Json& document, std::string_view name);

// What the role is to do in the opening; none when the document doesn't tell.
const Json* opening_lane_guide(MatchRole role, const Json& document);

// What the role may want to know when its plan changes: a list of {slot, source, reason, value}
Json role_knowledge_slots(MatchRole role, const Json& coach_plan, const Json& coach_session_profile);

// Known members alone, and only so many levels of them; texts and lists are shortened.
Json compact_knowledge_value(const Json& value, int depth);

}
