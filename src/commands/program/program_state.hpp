#pragma once
#include "base/core/json.hpp"

namespace tarnivel {
class Application;
}

namespace tarnivel::commands {

// How well everything works at this moment, in one record for support. May wait for the display and the sound server,
// which say what a game could be recorded with.
Json program_state(Application& application);

}
