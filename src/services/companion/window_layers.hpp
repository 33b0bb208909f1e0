#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::companion {

// Puts the companion's windows where the store's record wants them: above everything else, or below a game that fills
// the screen. Returns what came of it, and leaves a short form in the record. Never fails; waits for nobody.
Json apply_companion_window_layers(const bridge::ServiceContext& context, std::string_view reason);

}
