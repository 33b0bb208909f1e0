#pragma once
#include <optional>
#include "base/core/json.hpp"
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::overlays {

// A draft panel changes between the main overlay and a window of its own only at the wish of the one that has it.
// Fails when that is neither, or may not be seen now.
Result<> check_draft_panel_placement(const bridge::ServiceContext& context, const WebWindow& caller, int panel);

// Takes the panel out of the main overlay, or puts it back. A pointer is where its window shall come out. Returns the
// overlay toggles after it.
Result<Json> place_draft_team_panel(const bridge::ServiceContext& context, const WebWindow& caller, int panel,
                                    bool standalone, std::optional<PhysicalPosition> pointer = {});

}
