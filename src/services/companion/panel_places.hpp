#pragma once
#include <string_view>
#include "services/companion/anchor_places.hpp"

// Where the panels stand around the figure, inside of the area that its monitor leaves them.
namespace tarnivel::companion {

struct PanelPlace {
    LogicalRect rect;
    std::string_view side = {};  // of the figure, as the record names it; none for the menu
};

PanelPlace place_panel_beside_anchor(const LogicalRect& anchor, const LogicalRect& area, LogicalSize wanted);
PanelPlace place_menu_panel(const LogicalRect& anchor, const LogicalRect& area, LogicalSize wanted);
PanelPlace place_reply_panel(const LogicalRect& anchor, const LogicalRect& area, LogicalSize wanted);

}
