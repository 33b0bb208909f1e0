#pragma once
#include <array>
#include <optional>
#include <string_view>
#include "services/bridge/bridge_state.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/places/monitor_areas.hpp"

namespace tarnivel::settings {
class Settings;
}

// Size and place of the main overlay during a draft. Areas are what it must stay inside, a monitor's work area.
namespace tarnivel::overlays {

using PregameView = PregameLayout::View;
inline constexpr std::array<std::string_view, 4> pregame_view_names{"compact", "expanded", "full", "rail"};

LogicalRect default_draft_panel_rect(PregameView view, const LogicalRect& area, double scale);

// The remembered place, with the view's own size; nothing when the window was minimised there.
std::optional<LogicalRect> stored_draft_panel_rect(PregameView view, const LogicalRect& stored, const LogicalRect& area,
                                                   double scale);

struct AnchoredRect {
    LogicalRect rect;
    bool is_rail = false;  // folded into the small form that lies on the client's window
    bool operator==(const AnchoredRect&) const = default;
};
// Beside the client's window, or, without an anchor, where the window is now.
AnchoredRect anchored_draft_panel_rect(const std::optional<LogicalRect>& anchor, PregameView view,
                                       const LogicalRect& area, const LogicalRect& current, double scale);

// A window that is taller than its text hides the client for nothing; a longer text scrolls.
LogicalRect as_tall_as_text(LogicalRect rect, std::optional<double> text_height, double scale);

bool is_compact_panel_size(double width, double height);  // the small form, at any scale

// What the user has made of the window, kept inside the area; nothing when that can't be a window's place.
std::optional<LogicalRect> fit_rift_pregame_rect(const LogicalRect& wanted, const LogicalRect& area);
std::optional<LogicalRect> fit_mayhem_pregame_rect(const LogicalRect& wanted, const LogicalRect& area);

// In a Mayhem draft; the usual one is where the main overlay stands at other times.
LogicalRect default_mayhem_pregame_rect(const Monitors& monitors, const LogicalRect& usual);

// All of the monitor that holds most of the rectangle.
LogicalRect monitor_area_for_rect(const Monitors& monitors, const LogicalRect& rect);

// The window's place is the user's own: nothing else moves it.
bool rift_pregame_manual_placement(const settings::Settings& settings);
bool mayhem_pregame_manual_placement(const settings::Settings& settings);

}
