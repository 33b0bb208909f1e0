#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// What a listed question takes beside its phrases, by the names in its "with": a "monster", "any enemy", "nobody". Adds
// it to the plan; false where he doesn't say it. "Monster?" may be missing.
bool add_named(Json& plan, std::string_view name, const Said& said);

}
