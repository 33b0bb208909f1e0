#pragma once
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// The settings without the player's own words: of his reminders, in whichever version's form they are stored, only how
// many there are and what they wait for.
Json with_reminders_summed_up(const Json& settings);

}
