#pragma once
#include "base/core/json.hpp"

namespace tarnivel::evidence {

// Adds what the record shows as a list of facts of one form, 48 at most, with their number and kinds; none of a record
// that can't be used. Later ones replace those from before.
void add_visual_facts(Json& record);

}
