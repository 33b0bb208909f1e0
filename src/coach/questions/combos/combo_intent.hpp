#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Adds to a question's plan what the player's own words say of a combo, in `_assassinIntent`: the actions that he
// named, what missed, whether he asks for a kill line, for his enemy's damage, or for another combo. His last
// question's plan tells what "with Ignite" or "another one" goes on from; plans about other things stay as they are.
Json plan_with_combo_intent(std::string_view question, Json plan, const Json& previous);

}
