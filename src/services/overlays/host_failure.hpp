#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/service_context.hpp"

// Overlay windows that could not be made stay away until the program starts again; once the match is over the player
// is offered that. The record belongs to the process.
namespace tarnivel::overlays {

void record_overlay_host_failure(std::string_view label);
bool overlay_host_failed(std::string_view label);

// Asks once for each run, outside a match, and only after a failure. Called by every orchestrator pass.
void offer_overlay_restart(const bridge::ServiceContext& context, std::string_view phase);

}
