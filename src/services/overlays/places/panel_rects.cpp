/*
 * Computes the rectangles that overlay windows start with, and judges or corrects those that the
 * user has moved or resized. Starting places come from the work area of the followed window's
 * monitor, or from the game's or client's own window where that matters: first_overlay_panel_rect
 * makes the choice, default_overlay_panel_rect holds the proportions. For the main overlay, limits
 * of size are derived from the primary monitor, and the clamp functions share them. Nothing is
 * stored here; callers pass in state, monitors and settings.
 */
#include "services/overlays/places/panel_rects.hpp"
#include <algorithm>
#include <cmath>
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/surface_visuals.hpp"

namespace tarnivel::overlays {

namespace {

// The lower limit wins where the two contradict each other, as on a very small screen.
double within(double value, double least, double most) { return std::max(least, std::min(most, value)); }

constexpr LogicalSize lane_panel{320, 300};
// Also the one height by which remembered_rect_acceptable knows a folded panel, so a change here
// makes it refuse folded panels remembered at the old height.
constexpr double folded_lane_panel = 40;

double right_of(const LogicalRect& rect) { return rect.x + rect.width; }
double bottom_of(const LogicalRect& rect) { return rect.y + rect.height; }

// On the right, the advice for the draft has the upper part. On the client, both are least in the way where it shows
// the other team.
LogicalRect beside_client(LogicalRect rect, const LogicalRect& client, const LogicalRect& area) {
    constexpr double gap = 8;
    if (!intersect_rects(rect, client)) return rect;
    // The left side is tried first and leaves the panel at its height on the screen. A client at x
    // 300 on an area that begins at 0 has no room there for 320, so the right side is next, with
    // the panel's lower edge at the client's or the area's, whichever is higher.
    if (client.x - rect.width >= area.x) {
        rect.x = client.x - rect.width;
    } else if (right_of(client) + rect.width <= right_of(area)) {
        rect.x = right_of(client);
        rect.y = std::min(bottom_of(client), bottom_of(area)) - rect.height;
    } else {
        // Folded, the panel needs only 40 above the client. Without that it lies over the client's
        // lower right corner, 8 from the edges, or from the area's edges where the client reaches
        // beyond them.
        const bool has_room_above = client.y - folded_lane_panel >= area.y;
        rect.height = folded_lane_panel;
        rect.x = std::min(right_of(client), right_of(area)) - rect.width - gap;
        rect.y =
            has_room_above ? client.y - rect.height : std::min(bottom_of(client), bottom_of(area)) - rect.height - gap;
    }
    return rect;
}

}

// Shares of the area are rounded and then held between fixed limits. For the main overlay on 1920
// by 1040, 0.21 of the width is 403 and becomes 430, x is 1920 - 430 - 19.2, rounded to 1471, and
// 0.54 of the height is 562 and becomes 620.
LogicalRect default_overlay_panel_rect(const LogicalRect& area, std::string_view label) {
    const double right = right_of(area), bottom = bottom_of(area);
    if (label == "overlay-main") {
        const double width = within(std::round(0.21 * area.width), 430, 560);
        return {std::max(area.x + 16, std::round(right - width - std::max(0.01 * area.width, 18.0))),
                std::max(area.y + 28, std::round(area.y + std::min(0.17 * area.height, 190.0))), width,
                within(std::round(0.54 * area.height), 620, 780)};
    }
    if (label == "overlay-lane")
        return {std::max(area.x + 18, std::round(area.x + std::min(0.015 * area.width, 28.0))),
                std::max(area.y + 22, std::round(area.y + std::min(0.04 * area.height, 34.0))), lane_panel.width,
                lane_panel.height};
    if (label == "overlay-build") return {area.x + (area.width - 260) / 2, bottom - 320, 260, 92};
    if (label == "overlay-mayhem" || label == "overlay-mayhem-draft") {
        const bool draft = label == "overlay-mayhem-draft";
        const double width =
            draft ? within(std::round(0.28 * area.width), 540, 680) : within(std::round(0.32 * area.width), 560, 760);
        const double height =
            draft ? within(std::round(0.32 * area.height), 280, 360) : within(std::round(0.55 * area.height), 560, 720);
        return {std::max(area.x + 24, right - width - 24), area.y + 60, width, height};
    }
    if (label == "overlay-economy") return {area.x + 28, area.y + 28, 360, 306};
    if (label == "overlay-minimap") {
        const double size = within(std::round(0.13 * area.height), 220, 320);
        return {std::max(area.x + 12, right - size - 12), std::max(area.y + 12, bottom - size - 12), size, size};
    }
    if (label == "overlay-postgame") return {right - 560 - 24, bottom - 560 - 24, 560, 560};
    if (label == "overlay-lane-confirm")
        return {area.x + (area.width - 320) / 2, area.y + (area.height - 180) / 2, 320, 180};
    // A label without a case above gets this fixed place, whatever the area is.
    return {200, 200, 480, 320};
}

LogicalRect first_overlay_panel_rect(const bridge::BridgeState& state, const Monitors& monitors,
                                     std::string_view label) {
    const LogicalRect area = game_monitor_work_area(state, monitors);
    // The draft's panels are settled before the labels are looked at, since
    // default_overlay_panel_rect has no case for them and would give them its last, fixed
    // rectangle.
    if (const auto panel = draft_panel_from_label(label)) return draft_panel_rect_in_row(area, *panel);
    // It is read with the scoreboard, so that it belongs to the game also where that is a window.
    const auto game = label == economy_window ? game_client_bounds(state, monitors) : std::nullopt;
    LogicalRect rect = default_overlay_panel_rect(game.value_or(area), label);
    const auto client = label == "overlay-lane" ? league_client_window_rect(state, monitors) : std::nullopt;
    return client ? beside_client(rect, *client, area) : rect;
}

LogicalRect fold_lane_panel(const LogicalRect& rect, const LogicalRect& area, bool folded) {
    const double height = folded ? folded_lane_panel : lane_panel.height;
    // The panel's middle decides which edge stays. In an area 1040 high, a panel at y 700 and 300
    // high folds to y 960, and unfolds to 700 again. Folding moves the middle further towards the
    // edge that stays, so unfolding picks the same edge.
    const bool is_low = rect.y + rect.height / 2 > area.y + area.height / 2;
    return {rect.x, is_low ? bottom_of(rect) - height : rect.y, rect.width, height};
}

LogicalRect review_card_rect(const LogicalRect& usual, std::optional<double> height,
                             const std::optional<LogicalRect>& companion) {
    constexpr double gap = 12;
    LogicalRect rect = usual;
    rect.height = height.value_or(usual.height);
    rect.y = bottom_of(usual) - rect.height;
    // Tested only after the new height is in place, because a card that has grown upwards may
    // reach a companion that the usual one would miss, and a shorter one may clear it.
    if (companion && intersect_rects(rect, *companion)) rect.x = companion->x - gap - rect.width;
    return rect;
}

LogicalRect main_overlay_ingame_panel_rect(const bridge::BridgeState& state, const Monitors& monitors, bool is_mayhem) {
    const auto game = game_client_bounds(state, monitors);
    // Covering the game needs both its bounds and a match in progress. Until then, and in Mayhem
    // at all times, the smaller panel below is used, placed in the game's window or, without one,
    // on the primary monitor.
    if (game && !is_mayhem && is_overlay_game_in_progress(state)) return *game;
    const LogicalRect base = game.value_or(primary_monitor_workspace_rect(monitors));
    // Leaves 32 free in each direction until the least size is reached: a base 300 wide gives 268,
    // one 280 wide gives 260.
    const double width = std::min(std::max(base.width - 32, 260.0), is_mayhem ? 380.0 : 360.0);
    const double height = std::min(std::max(base.height - 32, 180.0), is_mayhem ? 440.0 : 380.0);
    const double to_right = std::round(within(0.012 * base.width, 18, 30));
    double top = 0;
    if (is_mayhem) {
        top = base.y + std::round(within(0.18 * base.height, 150, 300));
    } else {
        // Above the game's own controls
        const double controls = std::round(within(0.35 * base.height, 300, 520));
        // On a base 1080 high the controls take 378 and the gap is 34, so a panel of 380 starts
        // 288 below the base's top. At 720 they are 300 and 31, which leaves 9.
        const double gap = std::round(within(within(base.height / 1080, 0.92, 1.18) * 34, 18, 48));
        top = bottom_of(base) - height - controls - gap;
    }
    return at_whole_pixels(kept_inside({right_of(base) - width - to_right, top, width, height}, base));
}

SizeBounds main_overlay_size_bounds(const Monitors& monitors, bool is_mayhem) {
    const LogicalRect area = primary_monitor_workspace_rect(monitors);
    SizeBounds bounds{.min_width = 260, .min_height = 180};
    const double width =
        is_mayhem ? within(std::round(0.24 * area.width), 380, 460) : within(std::round(0.42 * area.width), 480, 720);
    const double height =
        is_mayhem ? within(std::round(0.5 * area.height), 440, 560) : within(std::round(0.72 * area.height), 420, 780);
    // The area's limit never goes below the least size, so the upper bounds stay at or above the
    // lower ones even on a tiny screen.
    bounds.width = std::min(width, std::max(area.width - 16, bounds.min_width));
    bounds.height = std::min(height, std::max(area.height - 16, bounds.min_height));
    return bounds;
}

std::optional<LogicalRect> clamp_main_overlay_ingame(const settings::Settings& settings, const Monitors& monitors,
                                                     const LogicalRect& rect, bool is_mayhem) {
    // Mayhem's limits grow with its own scale: at 1.5 the least width is 390 instead of 260.
    // Outside Mayhem the scale is 1.
    const double scale = is_mayhem ? surface_visual_scale(settings, "mayhem-build").value_or(1) : 1;
    const SizeBounds bounds = main_overlay_size_bounds(monitors, is_mayhem);
    const double min_width = bounds.min_width * scale, min_height = bounds.min_height * scale;
    const double max_width = bounds.width * scale, max_height = bounds.height * scale;
    if (!is_finite(rect) || rect.width < min_width || rect.height < min_height) return {};
    // Too large a rectangle is refused in Mayhem, but merely shrunk to the limits otherwise. Too
    // small a one is refused in both.
    if (is_mayhem && (rect.width > max_width || rect.height > max_height)) return {};
    const LogicalRect fitted{rect.x, rect.y, std::round(std::min(rect.width, max_width)),
                             std::round(std::min(rect.height, max_height))};
    return at_whole_pixels(kept_inside(fitted, primary_monitor_workspace_rect(monitors)));
}

// Beside the League client
static SizeBounds client_phase_size_bounds(const LogicalRect& area) {
    return {.min_width = 430,
            .min_height = 620,
            .width = within(std::round(0.26 * area.width), 520, 680),
            .height = within(std::round(0.68 * area.height), 720, 960)};
}

std::optional<LogicalRect> clamp_main_overlay_champselect(const Monitors& monitors, const LogicalRect& rect) {
    const LogicalRect area = primary_monitor_workspace_rect(monitors);
    // The names are bound by position, so they must follow the order of the fields in SizeBounds.
    const auto [min_width, min_height, max_width, max_height] = client_phase_size_bounds(area);
    // The limits for acceptance are lower than the least size: 350 by 500 is taken and then raised
    // to 430 by 620, while anything under 320 or 480 is refused.
    if (!is_finite(rect) || rect.width < 320 || rect.width > max_width || rect.height < 480 || rect.height > max_height)
        return {};
    const LogicalRect fitted{rect.x, rect.y, within(rect.width, min_width, max_width),
                             within(rect.height, min_height, max_height)};
    return at_whole_pixels(kept_inside(fitted, area));
}

// Unlike the two clamps above, this one has an answer for any input. A coordinate that isn't
// finite falls back to the default place, and such a size to the least one.
LogicalRect clamp_overlay_main_bounds(const Monitors& monitors, GamePhase phase, bool is_mayhem,
                                      const LogicalRect& wanted) {
    const LogicalRect area = primary_monitor_workspace_rect(monitors);
    const SizeBounds bounds =
        is_loading_or_playing(phase) ? main_overlay_size_bounds(monitors, is_mayhem) : client_phase_size_bounds(area);
    const auto fitted = [](double size, double least, double most, double room) {
        // The least size wins over the room: with 400 of room and 430 as least, the result is 430.
        return std::round(within(std::isfinite(size) ? size : least, least, std::min(most, room - 16)));
    };
    const LogicalRect usual = default_overlay_panel_rect(area, "overlay-main");
    return at_whole_pixels(
        kept_inside({std::isfinite(wanted.x) ? wanted.x : usual.x, std::isfinite(wanted.y) ? wanted.y : usual.y,
                     fitted(wanted.width, bounds.min_width, bounds.width, area.width),
                     fitted(wanted.height, bounds.min_height, bounds.height, area.height)},
                    area));
}

bool remembered_rect_acceptable(const Monitors& monitors, std::string_view label, const LogicalRect& rect) {
    if (!is_finite(rect)) return false;
    const LogicalRect area = primary_monitor_workspace_rect(monitors);
    // The upper limit is the smaller of the fixed one and the area less 16, but never under the
    // least size, so that size itself is accepted on any area.
    const auto fits = [&](double min_width, double min_height, double max_width, double max_height) {
        return rect.width >= min_width && rect.width <= std::min(std::max(area.width - 16, min_width), max_width) &&
               rect.height >= min_height && rect.height <= std::min(std::max(area.height - 16, min_height), max_height);
    };
    // The draft's panels can't be resized, so their size is only compared, with 1 allowed for
    // rounding.
    if (draft_panel_from_label(label))
        return std::abs(rect.width - draft_panel_width) <= 1 && std::abs(rect.height - draft_panel_height) <= 1;
    if (label == "overlay-economy") return fits(340, 292, 460, 420);
    if (label == "overlay-minimap") return fits(160, 160, 420, 420);
    // Either open, with 20 to spare in both directions, or folded to exactly 40. Heights in
    // between are refused.
    if (label == "overlay-lane")
        return fits(320, 300, 340, 320) || fits(320, folded_lane_panel, 340, folded_lane_panel);
    return false;
}

bool economy_rect_acceptable(const settings::Settings& settings, const Monitors& monitors, std::string_view label,
                             const LogicalRect& rect) {
    const double scale = label == "overlay-economy" ? surface_visual_scale(settings, economy_surface).value_or(1) : 1;
    // The limits are for a scale of 1, so the size is divided first: 540 by 459 at 1.5 is checked
    // as 360 by 306.
    return remembered_rect_acceptable(monitors, label, {rect.x, rect.y, rect.width / scale, rect.height / scale});
}

LogicalRect draft_panel_rect_in_row(const LogicalRect& area, int panel) {
    // Indexed by the panel, which must be 0 to 3. The last stands leftmost; each step is the
    // panel's 320 and a gap of 8. In an area 1280 wide, the offset 1000 is cut to 944 to keep 16
    // free at the right.
    static constexpr double offsets[] = {344, 672, 1000, 16};
    return {area.x + std::min(offsets[panel], std::max(area.width - draft_panel_width - 16, 0.0)),
            area.y + std::max(area.height - draft_panel_height - 16, 0.0), draft_panel_width, draft_panel_height};
}

LogicalRect draft_panel_rect_at_point(const Monitors& monitors, int x, int y) {
    constexpr double grip_x = 32, grip_y = 16;  // where the pointer holds it
    const Bounds point{x, y, 1, 1};
    // The point is in physical pixels and the area in logical ones. At a scale of 1.5, x 1500
    // becomes 1000, and the panel begins at 968 if the area allows it.
    const double scale = scale_at_rect(monitors, point);
    const LogicalRect area = monitor_work_area_at(monitors, point);
    // Where the area is narrower than the panel, the upper limit becomes the area's left edge, and
    // the panel starts there.
    return {within(x / scale - grip_x, area.x, std::max(area.x, right_of(area) - draft_panel_width)),
            within(y / scale - grip_y, area.y, std::max(area.y, bottom_of(area) - draft_panel_height)),
            draft_panel_width, draft_panel_height};
}

}
