#pragma once
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel {

// Whether a player has taken Flash into the match; nothing while not both of his spells are known. Stricter than the
// conditions of reminders: a name that only speaks of a flash is another spell's.
std::optional<bool> player_has_flash(const Json& player);

}
