#pragma once
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// What there is to know of the player at the beginning of a pass. The entry is his own among all players.
PassPlayer watch_player(const Json& snapshot, const Json& entry);

}
