#pragma once
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::overlays {

// Takes a draft panel (0 to 3: picks, summary, challenge, team) out of the main overlay into a window of its own, or
// puts it back. Returns the overlay toggles after it.
Result<Json> set_draft_panel_standalone(const bridge::ServiceContext& context, int panel, bool standalone);

}
