#pragma once
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/places/workspace.hpp"

namespace tarnivel::overlays {

// The main overlay's page tells where its panels are. True when that counts from now on: only while a match is played
// beneath the overlay.
Result<bool> apply_workspace_surfaces(const bridge::ServiceContext& context, const WebWindow& caller,
                                      const WorkspaceSurfaceReport& report);

// What the main overlay lies on; nothing while that isn't the match that a signed-in player looks at.
std::optional<WorkspaceSetting> current_workspace_setting(const bridge::ServiceContext& context,
                                                          const WebWindow& main_overlay);

}
