/*
 * Builds the panel windows and the three parts that work on them as one object, so that all share
 * the same store and desktop.
 */
#pragma once
#include "services/companion/panel_sizes.hpp"
#include "services/companion/panel_visibility.hpp"
#include "services/companion/reply_panel.hpp"

namespace tarnivel::companion {

// The panels around the companion's figure. One managed object; from any thread, nothing waits.
struct CompanionPanels {
    CompanionPanels(const PanelWindows::Parts& parts, std::function<bool(std::string_view item_id)> is_caption)
        : windows(parts),
          visibility({.windows = windows, .store = parts.store, .desktop = parts.desktop, .tasks = parts.tasks}),
          sizes({.windows = windows,
                 .store = parts.store,
                 .desktop = parts.desktop,
                 .is_caption = std::move(is_caption)}),
          reply({.windows = windows, .store = parts.store, .desktop = parts.desktop}) {}
    CompanionPanels(const CompanionPanels&) = delete;

    // Has to stay the first member: members are built in the order they are declared, and the
    // constructors of the three below receive this one.
    PanelWindows windows;
    PanelVisibility visibility;
    PanelSizes sizes;
    ReplyPanel reply;
};

}
