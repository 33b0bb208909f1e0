/*
 * Keeps the pool's window beside the League client through repeated calls of
 * place_pool_queue_window. Each call decides anew whether the window may be seen, looks for a
 * drag, works out a rectangle and shows or hides the window. A drag is noticed by comparing the
 * window's real place with placed_, which show_at sets and hiding clears. pool_queue_geometry only
 * calculates, and serves both to judge a dropped place and to find the final one.
 */
#include "services/overlays/draft/pool_queue_window.hpp"
#include <algorithm>
#include <cmath>
#include "platform/web_view/application.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/places/monitor_areas.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "services/overlays/windows/window_placement.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::string_view label = "overlay-bp-queue", page = "index.html?overlay=true&bpPoolQueue=1",
                           position_setting = "bpPoolQueuePosition";
// Applied to each axis. Rounding to whole physical pixels shifts a corner slightly: at scale 1.5,
// 101 becomes 151.5. Such a shift must not count as a drag.
constexpr double moved_from = 2;  // logical pixels

bool is_near(LogicalPosition a, LogicalPosition b) {
    return std::abs(a.x - b.x) <= moved_from && std::abs(a.y - b.y) <= moved_from;
}

LogicalPosition corner(const LogicalRect& rect) { return {rect.x, rect.y}; }

// Needs both numbers; half a position counts as none.
std::optional<LogicalPosition> saved_position(const settings::Settings& settings) {
    const Json saved = settings::read_object_setting(settings, position_setting);
    const auto x = saved["x"].as_f64(), y = saved["y"].as_f64();
    return x && y ? std::optional(LogicalPosition{*x, *y}) : std::nullopt;
}

}

std::optional<LogicalRect> pool_queue_geometry(const LogicalRect& client, const LogicalRect& work,
                                               std::optional<LogicalPosition> position, const PoolQueuePanel& panel) {
    constexpr double full_width = 320, folded_height = 34, highest = 400, margin = 8, gap = 12;
    // A height of 0 becomes 34 and one of 900 becomes 400. The scale comes after the limits, so at
    // 1.25 the largest panel is 400 by 500.
    const double wanted = std::clamp(double(panel.height), folded_height, highest);
    const double width = std::round(full_width * panel.scale),
                 height = std::round((panel.collapsed ? folded_height : wanted) * panel.scale);
    const double right = work.x + work.width - width - margin, bottom = work.y + work.height - height - margin;
    // Right and bottom are the furthest places for the top left corner. Without this test
    // std::clamp could get a lower bound above its upper one, which is undefined.
    if (right < work.x + margin || bottom < work.y + margin) return {};

    const auto inside = [&](LogicalPosition at) -> std::optional<LogicalRect> {
        const LogicalRect rect{std::clamp(at.x, work.x + margin, right), std::clamp(at.y, work.y + margin, bottom),
                               width, height};
        // Only the horizontal place counts. With a client at x 0 and 1280 wide, the panel must
        // start at 960 or later, or end at 320 or before.
        const bool is_clear =
            rect.x >= client.x + 0.75 * client.width || rect.x + width <= client.x + 0.25 * client.width;
        return is_clear ? std::optional(rect) : std::nullopt;
    };
    // A position that is over the client's middle after clamping is no failure; the default place
    // is tried instead.
    if (position)
        if (const auto rect = inside(*position)) return rect;
    const double client_right = client.x + client.width, beside = client_right + gap;
    // With a work area from 0 to 1920 and scale 1, right is 1592. A client ending at 1300 gets the
    // panel at 1312; one ending at 1700 gets it inside, at 1372, if that is clear of its middle.
    return inside({beside <= right ? beside : client_right - width - margin, client.y + gap});
}

Result<> forget_pool_queue_position(settings::Settings& settings) {
    return settings.commit_setting_value(position_setting, {});
}

void PoolQueueWindow::place_pool_queue_window(const Json& snapshot, std::uint32_t height) {
    const auto window = context_.application.window(label);
    const auto followed = bridge::tracked_window(context_.bridge);
    // A click on the panel takes the foreground from the client. Without the focus test the panel
    // would vanish under that click.
    const bool is_in_use = followed && !followed->is_minimized &&
                           (followed->is_foreground || (window && window->is_focused().value_or(false)));
    if (snapshot["queue"].as_bool() != true || !is_in_use) return hide_pool_queue_window();
    const Monitors monitors = current_monitors();
    const auto client = league_client_window_rect(context_.bridge, monitors);
    if (!client) return hide_pool_queue_window();

    const LogicalRect work_area = game_monitor_work_area(context_.bridge, monitors);
    const PoolQueuePanel panel{.collapsed = snapshot["collapsed"].as_bool() == true,
                               .scale = snapshot["scale"].as_f64().value_or(1),
                               .height = height};
    auto position = saved_position(context_.settings);
    const auto dragged = window && snapshot["dragAllowed"].as_bool() == true ? dragged_to(*window) : std::nullopt;
    if (dragged) {
        // Where he lets go of it counts, not what lies on the way.
        if (!pointer_) pointer_ = watch_pointer_();
        // Nothing is placed while the button is down, as that would pull the window from the
        // user's hand.
        if (const auto pointer = pointer_(); pointer && pointer->primary_down) return;
        // A drop counts only where the geometry leaves it nearly as it is. With a work area from
        // 0, a drop at x 3 is clamped to 8, more than the tolerance, so the window returns to its
        // former place.
        const auto rect = pool_queue_geometry(*client, work_area, dragged, panel);
        if (rect && is_near(corner(*rect), *dragged)) {
            // It isn't pulled from his hand because a disk is full.
            static_cast<void>(context_.settings.store_setting_value(
                position_setting, Json::object({{"x", dragged->x}, {"y", dragged->y}})));
            position = dragged;
        }
    }
    if (const auto rect = pool_queue_geometry(*client, work_area, position, panel))
        show_at(window, *rect);
    else
        hide_pool_queue_window();
}

void PoolQueueWindow::hide_pool_queue_window() {
    // Without this, the window's next place would be compared with one from before it was hidden.
    placed_.reset();
    if (const auto window = context_.application.window(label))
        static_cast<void>(context_.application.managed().get<WindowFactory>().hide_if_visible(*window));
}

std::optional<LogicalPosition> PoolQueueWindow::dragged_to(const WebWindow& window) const {
    const auto rect = placed_ && window.is_visible().value_or(false) ? window_logical_rect(window) : std::nullopt;
    if (!rect || is_near(corner(*rect), corner(*placed_))) return {};
    return corner(*rect);
}

void PoolQueueWindow::show_at(std::optional<WebWindow> window, const LogicalRect& rect) {
    auto& factory = context_.application.managed().get<WindowFactory>();
    if (!window) {
        // The page may not ask for the language.
        const std::string_view locale = settings::client_locale_from_settings(context_.settings);
        auto created = factory.create_overlay_window(label, fmt::format("{}&locale={}", page, locale), rect);
        // placed_ isn't set then, and the next call tries to create the window again.
        if (!created) return;
        window = *created;
        static_cast<void>(window->set_takes_focus(true));
        static_cast<void>(window->set_resizable(false));
    }
    // What fails is tried again with the next call.
    static_cast<void>(apply_window_logical_size(context_, *window, {rect.width, rect.height}));
    static_cast<void>(apply_window_logical_position(context_, *window, {rect.x, rect.y}));
    // Shown only after size and position are applied, so that it doesn't appear at an old place.
    if (!window->is_visible().value_or(false)) static_cast<void>(factory.show_overlay_window(*window, false));
    placed_ = rect;
}

}
