/*
 * Both questions go to missing() under one and the same label, and neither looks at the services
 * or the narration.
 */
#include "coach/advice/mainline_narration.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

bool mainline_narration_current(const CoachServices&, const Json&) {
    return missing<"advice: narration of the match plan", bool>();
}

bool loading_narration_current(const CoachServices&, const Json&) {
    return missing<"advice: narration of the match plan", bool>();
}

}
