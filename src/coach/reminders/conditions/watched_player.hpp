#pragma once
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// What there is to know of the player at the beginning of a pass. The match knows him.
PassPlayer watch_player(const LiveMatch& match);

}
