/*
 * Computes where the main overlay stands during a draft, in logical pixels. A view gets its size
 * from a table, a scale and the area, and its place from the default at the right, a stored
 * position or the client's window as anchor. Rectangles that the user has sized go through the two
 * fit functions, which refuse unusable input and bring the rest within the area. Most results are
 * clamped with kept_inside and end on whole pixels.
 */
#include "services/overlays/places/pregame_rects.hpp"
#include <algorithm>
#include <cmath>
#include "services/settings/pregame_scale.hpp"

namespace tarnivel::overlays {

namespace {

struct ViewSize {
    double width, height, least_width, least_height;
};
// Indexed by the value of PregameView, so the rows must stay in the order of that enum.
constexpr ViewSize view_sizes[] = {{320, 276, 120, 80}, {320, 400, 120, 80}, {387, 648, 120, 80}, {92, 42, 78.2, 35.7}};

constexpr double margin = 8, right_inset = 16, anchor_gap = 12, rail_drop = 96;
constexpr double minimised = -30000;  // where windows go that are minimised

bool is_usable_area(const LogicalRect& area) {
    return is_finite(area) && area.width > 2 * margin && area.height > 2 * margin;
}

LogicalRect rounded(const LogicalRect& rect) {
    return {std::round(rect.x), std::round(rect.y), std::round(rect.width), std::round(rect.height)};
}

// Where the limits cross, the lower one wins; std::clamp would be undefined there.
double within(double value, double from, double to) { return std::min(std::max(value, from), std::max(from, to)); }

// Above the middle, where the eye looks for it.
double centred_top(const LogicalRect& area, double height) {
    // In an area 1080 high, a panel of 400 would be centred at 340 and is raised by 43.2 to 296.8.
    return area.y + (area.height - height) * 0.5 - std::clamp(area.height * 0.04, 24.0, 48.0);
}

// The place is left at 0, 0 for the caller to fill in. A small area cuts the scaled size down,
// though never below the view's least size, and a scale that isn't finite counts as 1.
LogicalRect sized(PregameView view, const LogicalRect& area, double scale) {
    const ViewSize& size = view_sizes[static_cast<std::size_t>(view)];
    const double factor =
        std::isfinite(scale) ? std::clamp(scale, settings::least_pregame_scale, settings::largest_pregame_scale) : 1;
    return {0, 0, std::min(std::max(size.least_width, area.width - 2 * margin), size.width * factor),
            std::min(std::max(size.least_height, area.height - 2 * margin), size.height * factor)};
}

// Where a panel of that width stands beside the client's window: nothing where it would lie on it. Side by side with it
// on a screen that is just wide enough for both.
std::optional<double> find_room_beside(const LogicalRect& client, const LogicalRect& area, double width) {
    const double left = area.x, right = area.x + area.width, client_right = client.x + client.width;
    // Right before left, and with gaps before without. For a client from 0 to 1280 on an area 1600
    // wide, a panel of 320 with its gap would end at 1612, beyond 1592. The left has no room
    // either, so the panel touches the client at 1280 and ends at 1600.
    if (client_right + anchor_gap + width <= right - margin) return client_right + anchor_gap;
    if (client.x - anchor_gap - width >= left + margin) return client.x - anchor_gap - width;
    if (client_right + width <= right) return client_right;
    if (client.x - width >= left) return client.x - width;
    return {};
}

LogicalRect fitted(const LogicalRect& wanted, double least_width, double least_height, double widest, double highest,
                   const LogicalRect& area) {
    const LogicalRect size{wanted.x, wanted.y, within(std::round(wanted.width), least_width, widest),
                           within(std::round(wanted.height), least_height, highest)};
    return rounded(kept_inside(size, area));
}

}

LogicalRect default_draft_panel_rect(PregameView view, const LogicalRect& area, double scale) {
    LogicalRect rect = sized(view, area, scale);
    rect.x = area.x + area.width - rect.width - right_inset;
    rect.y = centred_top(area, rect.height);
    return rounded(kept_inside(rect, area));
}

std::optional<LogicalRect> stored_draft_panel_rect(PregameView view, const LogicalRect& stored, const LogicalRect& area,
                                                   double scale) {
    if (!is_finite(stored) || !is_usable_area(area) || stored.x <= minimised || stored.y <= minimised ||
        stored.width <= 0 || stored.height <= 0)
        return {};
    // Only the position is taken from what was stored; the size is worked out anew from view, area
    // and scale.
    LogicalRect rect = sized(view, area, scale);
    rect.x = stored.x;
    rect.y = stored.y;
    return rounded(kept_inside(rect, area));
}

AnchoredRect anchored_draft_panel_rect(const std::optional<LogicalRect>& anchor, PregameView view,
                                       const LogicalRect& area, const LogicalRect& current, double scale) {
    LogicalRect rect = sized(view, area, scale);
    const LogicalRect rail = sized(PregameView::rail, area, scale);
    bool is_rail = view == PregameView::rail;
    rect.x = current.x;
    rect.y = current.y;
    const auto beside = anchor ? find_room_beside(*anchor, area, rect.width) : std::nullopt;
    if (anchor) {
        // Room is looked for with the view's own width first. Only the compact view gives way to
        // the rail when there is none; other views then lie over the client, with their right edge
        // at the client's.
        is_rail = is_rail || (!beside && view == PregameView::compact);
        rect.x = beside.value_or(anchor->x + anchor->width - (is_rail ? rail.width : rect.width));
        rect.y = anchor->y + (is_rail ? rail_drop : anchor_gap);
    }
    if (is_rail) {
        rect.width = rail.width;
        rect.height = rail.height;
    }
    LogicalRect place = kept_inside(rect, area);
    // Puts back the x found beside the client in case kept_inside has moved it, so the panel keeps
    // clear of the client.
    if (beside) place.x = *beside;
    return {at_whole_pixels(place), is_rail};
}

LogicalRect as_tall_as_text(LogicalRect rect, std::optional<double> text_height, double scale) {
    const ViewSize& expanded = view_sizes[static_cast<std::size_t>(PregameView::expanded)];
    // Rounded up so that a fraction of a pixel doesn't cut the text. At scale 1, a text of 700 is
    // held to 648 and one of 50 raised to 80.
    if (text_height) rect.height = within(std::ceil(*text_height), expanded.least_height, expanded.height * scale);
    return rect;
}

bool is_compact_panel_size(double width, double height) {
    // The lower limits are 1 below the least size in the table's last row, the upper ones 1 above
    // 1.2 times its full size.
    return width >= 77.2 && width <= 111.4 && height >= 34.7 && height <= 51.4;
}

std::optional<LogicalRect> fit_rift_pregame_rect(const LogicalRect& wanted, const LogicalRect& area) {
    if (!is_finite(wanted) || !is_usable_area(area) || wanted.x <= minimised || wanted.y <= minimised ||
        wanted.width < 120 || wanted.height < 80)
        return {};
    // Sizes under 120 by 80 were refused above, so the lower limits matter here only when rounding
    // or a small area is involved.
    return fitted(wanted, 120, 80, area.width - 2 * margin, area.height - 2 * margin, area);
}

std::optional<LogicalRect> fit_mayhem_pregame_rect(const LogicalRect& wanted, const LogicalRect& area) {
    if (!is_finite(wanted) || !is_usable_area(area) || wanted.width <= 0 || wanted.height <= 0) return {};
    const double widest = std::max(std::floor(area.width - 2 * margin), 1.0);
    const double highest = std::max(std::floor(area.height - 2 * margin), 1.0);
    // Small sizes are raised to 220 by 320 rather than refused. In an area narrower or lower than
    // that, the least size shrinks with it, so the limits can't cross.
    return fitted(wanted, std::min(220.0, widest), std::min(320.0, highest), widest, highest, area);
}

LogicalRect default_mayhem_pregame_rect(const Monitors& monitors, const LogicalRect& usual) {
    const LogicalRect area = monitor_area_for_rect(monitors, usual);
    const double width = std::clamp(std::round(0.2 * area.width), 430.0, 500.0);
    const double height = std::clamp(std::round(0.5 * area.height), 530.0, 680.0);
    // Keeps the usual right edge and widens to the left. The usual y serves only to get a valid
    // rectangle and is replaced below, which is why the result is clamped once more.
    auto rect = fit_mayhem_pregame_rect({usual.x + usual.width - width, usual.y, width, height}, area);
    if (!rect) return usual;
    rect->y = centred_top(area, rect->height);
    return rounded(kept_inside(*rect, area));
}

LogicalRect monitor_area_for_rect(const Monitors& monitors, const LogicalRect& rect) {
    std::vector<LogicalRect> areas;
    for (const Monitor& monitor : monitors)
        if (monitor.scale > 0)
            areas.push_back({monitor.bounds.x / monitor.scale, monitor.bounds.y / monitor.scale,
                             monitor.bounds.width / monitor.scale, monitor.bounds.height / monitor.scale});
    return largest_overlap_rect(primary_monitor_workspace_rect(monitors), areas, rect);
}

bool rift_pregame_manual_placement(const settings::Settings& settings) {
    // The key must match the one that persist_rift_pregame_placement writes.
    return (*settings.read_setting_value("riftPregameManualPlacement")).as_bool() == true;
}

bool mayhem_pregame_manual_placement(const settings::Settings& settings) {
    return (*settings.read_setting_value("mayhemPregameManualPlacement")).as_bool() == true;
}

}
