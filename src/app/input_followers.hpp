#pragma once
#include "services/input/input_hook.hpp"

namespace tarnivel {

// What shortcuts, keys and the middle mouse button do to the overlays, the coach's voice and the companion.
input::InputFollowers input_followers(const bridge::ServiceContext& context);

}
