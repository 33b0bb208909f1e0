#pragma once
#include <optional>
#include "base/core/json.hpp"
#include "services/overlays/windows/window_drag.hpp"

// Draft panels change between the main overlay and a window of their own. Only the one that has the panel gives it
// away.
namespace tarnivel::overlays {

// Fails when the window is neither of the two, or may not be seen now.
Result<> check_draft_panel_placement(const bridge::ServiceContext& context, const WebWindow& caller, int panel);

// Takes the panel out of the main overlay, or puts it back. A pointer is where its window shall come out. Returns the
// overlay toggles after it.
Result<Json> place_draft_team_panel(const bridge::ServiceContext& context, const WebWindow& caller, int panel,
                                    bool standalone, std::optional<PhysicalPosition> pointer = {});

// Lets the user do the same with the mouse, after a press on the window that has the panel. A panel's own window moves
// along.
Result<> begin_draft_panel_drag(const bridge::ServiceContext& context, const WebWindow& caller, int panel);

}
