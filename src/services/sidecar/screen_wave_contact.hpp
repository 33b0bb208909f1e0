#pragma once
#include "base/core/json.hpp"

namespace tarnivel::sidecar {

// Whether the waves of the middle lane fight where the camera looks, where on the lane, and for how long: written into
// the frame as `screenMidContactBlueProgress` and `screenMidContactHeldMs`. The previous frame may be null.
void update_screen_mid_contact(Json& document, const Json& previous);

// Of one side's wave on the minimap: only its own minions are in sight.
bool is_ally_only_dots_wave(const Json& wave);
// It ends on the side of the lane where this place lies, from 0 to 1.
bool wave_front_agrees(const Json& wave, double place);

}
