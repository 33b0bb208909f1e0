/*
 * Turns what the recognition of Mayhem augments last told into decisions and rectangles for the
 * overlays. The data is loose Json, so each value is tested before use, and a missing or unusable
 * one gives no rectangle. The draft rail is the exception: it comes from the League client's
 * window and not from that data.
 */
#include "services/overlays/places/mayhem_surfaces.hpp"
#include <algorithm>
#include <cmath>
#include "services/bridge/draft_session.hpp"
#include "services/bridge/game_window.hpp"
#include "services/mayhem/hero_slot_strip.hpp"

namespace tarnivel::overlays {

namespace {

constexpr double least_width = 200, least_height = 120;

bool offers_augments(const Json& data) {
    return data["presentation"].as_text() == "overlay_mayhem_augments" && !data["currentAugments"].items().empty();
}

std::optional<LogicalRect> rect_of(const Json& value) {
    const auto x = value["x"].as_f64(), y = value["y"].as_f64();
    const auto width = value["width"].as_f64(), height = value["height"].as_f64();
    if (!x || !y || !width || !height || !(*width > 0) || !(*height > 0)) return {};
    return LogicalRect{std::round(*x), std::round(*y), std::round(*width), std::round(*height)};
}

}

bool mayhem_overlay_should_show(const Json& data) {
    // Only an explicit false or "hidden" keeps the overlay away; when the members are missing, the
    // offer alone decides.
    const Json& runtime = data["runtime"];
    return offers_augments(data) && runtime["panelVisible"].as_bool() != false &&
           runtime["panelStatus"].as_text() != "hidden";
}

std::optional<Bounds> stored_mayhem_overlay_position(const Json& data) {
    if (data["presentation"].as_text() != "overlay_mayhem_augments") return {};
    const auto rect = rect_of(data.at_pointer("/runtime/debug/overlayPhysicalBounds"));
    // The values are cast to int below, and a double beyond its range can't be cast. The sizes are
    // tested against 1 again because rect_of may have rounded them to 0.
    constexpr double limit = std::numeric_limits<int>::max();
    if (!rect || std::abs(rect->x) > limit || std::abs(rect->y) > limit || rect->width < 1 || rect->height < 1 ||
        rect->width > limit || rect->height > limit)
        return {};
    return Bounds{int(rect->x), int(rect->y), int(rect->width), int(rect->height)};
}

std::optional<LogicalRect> mayhem_overlay_ingame_rect(const bridge::BridgeState& state, const Monitors& monitors) {
    if (game_window_state(state) == GameWindowState::minimized) return {};
    const Json data = bridge::mayhem_overlay_data(state);
    if (!offers_augments(data)) return {};
    auto rect = rect_of(data.at_pointer("/runtime/debug/overlayBounds"));
    if (!rect) return {};
    // Small offers grow to the right and downwards: 150 by 100 becomes 200 by 120 with the same
    // corner. The grown rectangle is what has to overlap a monitor.
    rect->width = std::max(rect->width, least_width);
    rect->height = std::max(rect->height, least_height);
    return monitor_rect_overlapping(monitors, *rect);
}

// Turning on needs a usable window and a wish to show. Staying on needs neither, just a live match
// and a window that isn't minimized; losing either of these resets the latch.
bool mayhem_augment_latch(bool latched, bool in_live_mayhem_game, GameWindowState window, bool wants_to_show) {
    if (!in_live_mayhem_game || window == GameWindowState::minimized) return false;
    return latched || (window == GameWindowState::usable && wants_to_show);
}

// The strip is computed from the client's physical bounds together with the scale of its monitor.
std::optional<LogicalRect> mayhem_draft_rail_rect(const bridge::BridgeState& state, const Monitors& monitors) {
    const auto window = bridge::followed_league_client(state);
    if (!window) return {};
    const auto strip = mayhem::mayhem_hero_slot_strip(window->bounds, scale_at_rect(monitors, window->bounds));
    if (!strip) return {};
    return LogicalRect{strip->left, strip->top, strip->width, strip->height};
}

}
