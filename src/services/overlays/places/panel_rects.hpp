#pragma once
#include <optional>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/overlays/places/monitor_areas.hpp"
#include "services/settings/settings.hpp"

// Size and place of each overlay's window: what it is at first, and what of the user's own making is kept.
namespace tarnivel::overlays {

// On the monitor where game or client are: its work area.
LogicalRect default_overlay_panel_rect(const LogicalRect& area, std::string_view label);
// The same where game and client are now. Who plays where stands beside the client; where there is no room, it is
// folded to its title, or it would hide the player's own team.
LogicalRect first_overlay_panel_rect(const bridge::BridgeState& state, const Monitors& monitors,
                                     std::string_view label);

// Who plays where, as its title alone or whole again: it grows away from the nearer edge of the area.
LogicalRect fold_lane_panel(const LogicalRect& rect, const LogicalRect& area, bool folded);

// At the lower edge of its usual place, as tall as its page has made it for its text, and beside the companion where he
// stands there.
LogicalRect review_card_rect(const LogicalRect& usual, std::optional<double> height,
                             const std::optional<LogicalRect>& companion);

// The main overlay in a match. On Summoner's Rift it covers the whole game, as soon as that is known.
LogicalRect main_overlay_ingame_panel_rect(const bridge::BridgeState& state, const Monitors& monitors, bool is_mayhem);

struct SizeBounds {
    double min_width = 0, min_height = 0;
    double width = 0, height = 0;  // at most
    bool operator==(const SizeBounds&) const = default;
};
SizeBounds main_overlay_size_bounds(const Monitors& monitors, bool is_mayhem);

// Kept on the primary monitor; nothing for a place that the main overlay can't have.
std::optional<LogicalRect> clamp_main_overlay_ingame(const settings::Settings& settings, const Monitors& monitors,
                                                     const LogicalRect& rect, bool is_mayhem);
std::optional<LogicalRect> clamp_main_overlay_champselect(const Monitors& monitors, const LogicalRect& rect);

// The nearest place and size that the main overlay may be given in this phase. What isn't a number is as at first.
LogicalRect clamp_overlay_main_bounds(const Monitors& monitors, GamePhase phase, bool is_mayhem,
                                      const LogicalRect& wanted);

// Whether a window may have this size again. The economy's own scale is taken into account.
bool remembered_rect_acceptable(const Monitors& monitors, std::string_view label, const LogicalRect& rect);
bool economy_rect_acceptable(const settings::Settings& settings, const Monitors& monitors, std::string_view label,
                             const LogicalRect& rect);

// The draft's panels have one size. They line up at the bottom of the area, or come out under the pointer.
inline constexpr double draft_panel_width = 320, draft_panel_height = 400;
LogicalRect draft_panel_rect_in_row(const LogicalRect& area, int panel);
LogicalRect draft_panel_rect_at_point(const Monitors& monitors, int x, int y);

}
