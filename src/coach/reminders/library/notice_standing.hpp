#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// Whether a notice's rule is still in force as it was when it fired, or its purchase still the one to make. For the
// card before it is shown, and for its line before it is spoken.
bool notice_still_stands(const CoachServices& services, const Json& notice);

}
