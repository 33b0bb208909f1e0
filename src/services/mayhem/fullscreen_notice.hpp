#pragma once
#include "services/bridge/service_context.hpp"
#include "services/lcu/gameflow.hpp"

namespace tarnivel::mayhem {

// That the game's fullscreen mode hides it from the program is told once a match; the next match may tell it again.
void release_fullscreen_notice(const bridge::ServiceContext& context, const lcu::PhaseReport& report);

}
