/*
 * Passes one fixed label to missing and reads nothing from the context.
 */
#include "coach/reminders/engine/overlay_readiness.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void mark_overlay_main_ready(const bridge::ServiceContext&) { missing<"reminders: notices on the main overlay">(); }

}
