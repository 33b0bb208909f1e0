#pragma once
#include "base/core/json.hpp"

namespace tarnivel {
class Application;
}

namespace tarnivel::commands {

// How well everything works at this moment, in one record for pages and support. What recording does is the caller's to
// say, because all of that takes a while to find out.
Json program_state(Application& application, Json recording);

}
