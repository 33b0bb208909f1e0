/*
 * Moves and scales one panel with the pointer and stores where it was left. A drag begins by
 * finding the panel, either in a window of its own or in the main overlay's current report, and
 * yields a WorkspaceDrag that the caller passes to each later call. This class itself keeps only
 * the start time of the present drag, and a WorkspaceDrag with another start time is refused.
 * Panels in the page are moved by motion messages; windows are placed directly, while the
 * Workspace holds their rectangle until the drag ends or is cleared. Settings and window memories
 * are written only on finishing a valid drag.
 */
#include "services/overlays/pointer/workspace_drag.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/scenes.hpp"
#include "services/overlays/content/surface_visuals.hpp"
#include "services/overlays/places/monitor_areas.hpp"
#include "services/overlays/places/panel_motion.hpp"
#include "services/overlays/windows/window_drag.hpp"
#include "services/overlays/windows/window_placement.hpp"
#include "services/overlays/windows/workspace_reports.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/visual_settings.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::string_view mayhem_build = "mayhem-build", quest_log = "quest-log";
constexpr std::array panel_windows{economy_window, main_overlay};
constexpr std::string_view motion = "overlay-layout-motion";
constexpr Duration longest_drag = 30s;
constexpr double step_of_a_notch = 1.06, least_scale = 0.8, largest_scale = 1.5;
// `whole_desktop` is the viewport of drags that move a window; the monitors limit those instead.
constexpr LogicalSize mayhem_panel{380, 440}, whole_desktop{16384, 16384};

// The place of the panel under the pointer, before it is fitted.
LogicalPosition followed(const WorkspaceDrag& drag, int x, int y) {
    // Counted from where the pointer took hold, not from the last move, so rounding and clamping
    // don't add up. With a start of 200, an origin of 50 and a factor of 0.5, a pointer at 300
    // gives 100 * 0.5 + 50 = 100.
    return {(x - drag.start_x) * drag.factor_x + drag.origin.x, (y - drag.start_y) * drag.factor_y + drag.origin.y};
}

LogicalPosition fitted(const WorkspaceDrag& drag, LogicalPosition wanted, double scale) {
    // For the quest log only the width goes into the clamping, for other panels the whole size.
    return drag.surface == quest_log ? clamp_header_panel_origin(wanted, drag.base.width, scale, drag.viewport)
                                     : clamp_panel_origin(wanted, drag.base, scale, drag.viewport);
}

// The window's place, when enough of it would be on a monitor
std::optional<LogicalRect> visible_rect(const WorkspaceDrag& drag, LogicalPosition position, double scale) {
    return monitor_rect_overlapping(current_monitors(),
                                    {position.x, position.y, drag.base.width * scale, drag.base.height * scale});
}

// The game's window may be another size the next time.
void remember_mayhem_build_position(const bridge::BridgeState& state, WindowMemoryStore& memories,
                                    LogicalPosition position, double scale) {
    const auto game = game_client_bounds(state, current_monitors());
    if (!game) return;
    // Keeps the remembered size at least 16 below the game's, but never under 1: a height of 440
    // at scale 1.5 would be 660, and in a game 600 high becomes 584.
    const auto side = [&](double size, double room) { return std::min(size * scale, std::max(room - 16, 1.0)); };
    // The position counts from the game's corner, so that corner is added to get a place on the
    // desktop.
    memories.remember_window_geometry_with_viewport(
        overlay_memory_key(main_overlay, GamePhase::in_progress, true),
        {game->x + position.x, game->y + position.y, side(mayhem_panel.width, game->width),
         side(mayhem_panel.height, game->height)},
        *game);
}

}

// Can be null. `begin` gives up in that case, which is why window_drag may use it unchecked.
Workspace* WorkspaceDrags::workspace() const { return context_.application.managed().find<Workspace>(); }

std::optional<WorkspaceSurfaceReport> WorkspaceDrags::current_report() const {
    const auto window = context_.application.window(main_overlay);
    const auto setting = window ? current_workspace_setting(context_, *window) : std::nullopt;
    return setting && workspace() ? workspace()->current_workspace_report(*setting) : std::nullopt;
}

// --- What lies under the pointer ---

std::optional<WorkspaceDrag> WorkspaceDrags::begin_workspace_drag(std::string_view surface, int x, int y) {
    return is_workspace_surface(surface) ? begin(surface, x, y) : std::nullopt;
}

std::optional<WorkspaceDrag> WorkspaceDrags::begin_workspace_drag_anywhere(int x, int y) { return begin({}, x, y); }

// An empty `surface` asks for whatever panel lies there, and only then are separate windows
// searched, ahead of the page's panels.
std::optional<WorkspaceDrag> WorkspaceDrags::begin(std::string_view surface, int x, int y) {
    // This has to come before the search: window_drag takes hold of a rectangle, which clearing
    // afterwards would release again.
    clear_workspace_drag();
    const auto game = in_game_tracked_window(context_.settings, context_.bridge);
    if (!game || !workspace()) return {};
    auto drag = surface.empty() ? find_window(x, y) : std::nullopt;
    if (!drag) drag = find_panel(surface, x, y);
    if (!drag) return {};
    drag->game_window = *game;
    drag->game_id = bridge::current_game_id(context_.bridge);
    // The start time also identifies the drag: workspace_drag_valid compares it with `session_`,
    // so a drag that was replaced or cleared is recognized as over.
    drag->started_at = context_.bridge.clock().now();
    drag->start_x = x;
    drag->start_y = y;
    drag->origin = drag->position;
    *session_.lock() = drag->started_at;
    return drag;
}

std::optional<WorkspaceDrag> WorkspaceDrags::find_window(int x, int y) const {
    if (auto drag = window_drag(economy_window, economy_surface, x, y)) return drag;
    // The main overlay's window counts as the panel itself only in a mayhem session whose game
    // isn't in progress yet, and only while it isn't collapsed. Otherwise its panels are looked up
    // in the page's report.
    const bool is_panel = bridge::is_current_session_mayhem(context_.bridge) &&
                          !is_mayhem_game_in_progress(context_.bridge) &&
                          !context_.bridge.area<OverlayState>().lock()->overlay_collapsed;
    return is_panel ? window_drag(main_overlay, mayhem_build, x, y) : std::nullopt;
}

std::optional<WorkspaceDrag> WorkspaceDrags::window_drag(std::string_view label, std::string_view surface, int x,
                                                         int y) const {
    const auto window = context_.application.window(label);
    if (!window || !window->is_visible().value_or(false)) return {};
    const auto place = window_outer_bounds(*window);
    const auto rect = window_logical_rect(window);
    // The pointer is compared with the outer bounds in screen pixels; the logical rectangle serves
    // for placing.
    if (!place || !rect || !contains_point(*place, x, y)) return {};
    // Held from here on; clear_workspace_drag or a motion message with `clear` set releases it.
    workspace()->hold_workspace_rect(label, *rect);
    // Logical pixels for one of the screen: at a window scale of 1.25 that is 0.8. The lower bound
    // keeps a scale of 0 from dividing by zero.
    const double pixel = 1 / std::max(window->scale().value_or(1), 0.1);
    // The measured size already includes this scale, so it is divided out for `base`: a width of
    // 456 at 1.2 is 380 at a scale of 1.
    const double scale = surface_visual_scale(context_.settings, surface).value_or(1);
    return WorkspaceDrag{.surface = std::string(surface),
                         .window = std::string(label),
                         .position = {rect->x, rect->y},
                         .scale = scale,
                         .base = {rect->width / scale, rect->height / scale},
                         .viewport = whole_desktop,
                         .client = {place->x, place->y},
                         .factor_x = pixel,
                         .factor_y = pixel};
}

std::optional<WorkspaceDrag> WorkspaceDrags::find_panel(std::string_view surface, int x, int y) const {
    const auto report = current_report();
    const auto window = context_.application.window(main_overlay);
    // A missing window becomes a failed result, so the one check below covers it along with a
    // failed query.
    const auto client = window ? window->inner_position() : fail("missing");
    const auto size = window ? window->inner_size() : fail("missing");
    if (!report || !client || !size) return {};
    const auto [width, height] = report->viewport;
    // Page pixels for one of the screen: a viewport of 1280 in a client area of 2560 gives 0.5.
    const double factor_x = width / std::max(size->width, 1), factor_y = height / std::max(size->height, 1);
    const double at_x = (x - client->x) * factor_x, at_y = (y - client->y) * factor_y;
    // On the Rift a word on an unspent skill point goes by that panel's name, and has no place of its own.
    const bool is_mayhem = bridge::is_current_session_mayhem(context_.bridge);
    // From the last to the first, so that of overlapping panels the later one is taken.
    for (const auto& panel : report->surfaces | std::views::reverse) {
        const auto [left, top, right, bottom] = panel.rect;
        const bool is_meant = (surface.empty() || panel.id == surface) && (panel.id != mayhem_build || is_mayhem);
        if (!is_meant || at_x < left || at_x >= right || at_y < top || at_y >= bottom) continue;
        // `window` stays empty, and the other methods tell a panel of the page from a window by
        // that.
        return WorkspaceDrag{.surface = panel.id,
                             .session = report->session,
                             .epoch = report->epoch,
                             .position = {left, top},
                             .scale = panel.scale,
                             .base = {(right - left) / panel.scale, (bottom - top) / panel.scale},
                             .viewport = {width, height},
                             .client = *client,
                             .factor_x = factor_x,
                             .factor_y = factor_y};
    }
    return {};
}

// --- While it lasts ---

bool WorkspaceDrags::is_too_old(TimePoint started_at) const {
    // The start time is never renewed, so neither moving nor scaling makes a drag last longer.
    return context_.bridge.clock().now() - started_at > longest_drag;
}

bool WorkspaceDrags::workspace_drag_valid(const WorkspaceDrag& drag) const {
    // Both the tracked window and the game must be the ones the drag began with, so it can't run
    // on into another match.
    if (*session_.lock() != drag.started_at || is_too_old(drag.started_at) ||
        in_game_tracked_window(context_.settings, context_.bridge) != drag.game_window ||
        bridge::current_game_id(context_.bridge) != drag.game_id)
        return false;
    if (!drag.window.empty()) {
        const auto window = context_.application.window(drag.window);
        return window && window->is_visible().value_or(false);
    }
    const auto report = current_report();
    // A panel of the page must still be in a report of the same session and epoch, as its position
    // is in that page's pixels.
    return report && report->session == drag.session && report->epoch == drag.epoch &&
           std::ranges::find(report->surfaces, drag.surface, &WorkspaceSurfaceReport::Surface::id) !=
               report->surfaces.end();
}

bool WorkspaceDrags::move_workspace_drag(WorkspaceDrag& drag, int x, int y) {
    if (!workspace_drag_valid(drag)) {
        // Gives up the hold on a window and tells the page that the motion is over. `session_`
        // stays set until the drag is finished or cleared.
        emit_overlay_layout_motion(drag, true);
        return false;
    }
    if (!drag.window.empty()) {
        // Outside all monitors it stays where it was, until the pointer comes back.
        const auto rect = visible_rect(drag, followed(drag, x, y), drag.scale);
        return !rect || place_window(drag, *rect);
    }
    // The unfitted place is worked out anew on each move, so after running past an edge the panel
    // leaves it only once the pointer is back where it matches.
    drag.position = fitted(drag, followed(drag, x, y), drag.scale);
    emit_overlay_layout_motion(drag, false);
    return true;
}

bool WorkspaceDrags::scale_workspace_drag(WorkspaceDrag& drag, int x, int y, int wheel) {
    if (!workspace_drag_valid(drag)) {
        emit_overlay_layout_motion(drag, true);
        return false;
    }
    // One notch of 120 multiplies by 1.06 and one of -120 divides by it; smaller turns count in
    // proportion. From 1.45 a notch would reach 1.537 and is cut to 1.5.
    const double scale = std::clamp(drag.scale * std::pow(step_of_a_notch, wheel / 120.0), least_scale, largest_scale);
    LogicalPosition position = drag.position;
    if (drag.surface == quest_log) {
        // The quest log is zoomed with regard to the pointer, which is first turned into page
        // pixels. Its place is followed up to this very point, since the pointer may have gone on
        // since the last move.
        const LogicalPosition pointer{(x - drag.client.x) * drag.factor_x, (y - drag.client.y) * drag.factor_y};
        position = zoom_header_panel_origin(fitted(drag, followed(drag, x, y), drag.scale), pointer, drag.base.width,
                                            drag.scale, scale, drag.viewport);
    } else if (drag.window.empty()) {
        position = fitted(drag, position, scale);
    }
    if (!drag.window.empty()) {
        const auto rect = visible_rect(drag, position, scale);
        // Unlike in a move, finding no place on a monitor ends the motion here.
        if (!rect || !place_window(drag, *rect)) {
            emit_overlay_layout_motion(drag, true);
            return false;
        }
    }
    // The hold starts afresh from here. With the old start and origin, the next move would undo
    // the shift that scaling made.
    drag.position = drag.origin = position;
    drag.scale = scale;
    drag.start_x = x;
    drag.start_y = y;
    if (drag.window.empty()) emit_overlay_layout_motion(drag, false);
    return true;
}

bool WorkspaceDrags::place_window(WorkspaceDrag& drag, const LogicalRect& rect) {
    const auto window = context_.application.window(drag.window);
    // A window that has gone isn't a failure yet; the validity check of the next call ends the
    // drag.
    if (!window) return true;
    workspace()->hold_workspace_rect(drag.window, rect);
    // The size is only tried once the position has been applied, and `drag.position` changes only
    // when both have worked.
    if (apply_window_logical_position(context_, *window, {rect.x, rect.y}) &&
        apply_window_logical_size(context_, *window, {rect.width, rect.height})) {
        drag.position = {rect.x, rect.y};
        return true;
    }
    emit_overlay_layout_motion(drag, true);
    return false;
}

// --- Its end ---

void WorkspaceDrags::finish_workspace_drag(const WorkspaceDrag& drag) {
    // An invalid drag stores nothing, but its end is still announced below and its window
    // released.
    if (workspace_drag_valid(drag)) {
        Json patch = Json::object({{"overlaySurfaceVisuals", Json::object({{drag.surface, remember(drag)}})}});
        auto& visuals = context_.application.managed().get<settings::VisualSettings>();
        // The panel stays there also while that can't be written.
        static_cast<void>(visuals.apply_settings_update(std::move(patch)));
        // Sent ahead of the clearing motion, so the page is told the new place before it is told
        // that the drag is over.
        bridge::emit_to_all(context_.application, "update-visuals", settings::resolve_visual_config(context_.settings));
    }
    emit_overlay_layout_motion(drag, true);
    const auto session = session_.lock();
    // Only this drag's own start time is removed; a newer drag goes on.
    if (*session == drag.started_at) session->reset();
}

// Without the hint about grips, which hangs below the panel for a while: it comes as the player first takes hold of
// one, and goes as he does so again.
double WorkspaceDrags::own_height(const WorkspaceDrag& drag) const {
    const auto report = current_report();
    if (!report) return drag.base.height;
    const auto panel = std::ranges::find(report->surfaces, drag.surface, &WorkspaceSurfaceReport::Surface::id);
    if (panel == report->surfaces.end()) return drag.base.height;
    // Both heights are at a scale of 1, and the smaller one counts: 440 when the drag began and
    // 400 now gives 400. Without a report or the panel in it, the height from the beginning has to
    // do.
    return std::min(drag.base.height, (panel->rect[3] - panel->rect[1]) / panel->scale);
}

Json WorkspaceDrags::remember(const WorkspaceDrag& drag) const {
    auto* const memories = context_.application.managed().find<WindowMemoryStore>();
    Json kept = Json::object({{"scale", drag.scale}});
    // For a window the settings keep only the scale; its place goes to the window memories, if
    // there are any.
    if (!drag.window.empty()) {
        const LogicalRect rect{drag.position.x, drag.position.y, drag.base.width * drag.scale,
                               drag.base.height * drag.scale};
        if (memories && drag.surface == mayhem_build)
            remember_mayhem_main_rect(context_.bridge, *memories, rect);
        else if (memories)
            remember_place_on_game(context_.bridge, *memories, drag.window, rect);
        return kept;
    }

    LogicalPosition position = drag.position;
    // By the room around it the panel finds its place again in a game of another size.
    kept.set("viewportWidth", drag.viewport.width);
    // During a mayhem game this panel's place also goes to the window memories, and the settings
    // get neither its size nor the viewport's height.
    if (drag.surface == mayhem_build && is_mayhem_game_in_progress(context_.bridge)) {
        if (context_.bridge.area<OverlayState>().lock()->overlay_collapsed)
            position = clamp_workspace_panel_position(drag.base.width, drag.scale, position, drag.viewport);
        if (memories) remember_mayhem_build_position(context_.bridge, *memories, position, drag.scale);
    } else {
        kept.set("viewportHeight", drag.viewport.height);
        kept.set("width", drag.base.width * drag.scale);
        kept.set("height", own_height(drag) * drag.scale);
    }
    // Set last, because the clamping for a collapsed overlay may have changed the position.
    kept.set("x", position.x);
    kept.set("y", position.y);
    return kept;
}

void WorkspaceDrags::clear_workspace_drag() {
    // Emptied first, so from here on any WorkspaceDrag still in a caller's hands is invalid.
    const bool was_dragging = std::exchange(*session_.lock(), std::nullopt).has_value();
    if (auto* const shared = workspace())
        for (const std::string_view label : panel_windows) {
            // Windows that aren't held are skipped, so they get no new placement time.
            if (!shared->workspace_held_rect(label)) continue;
            shared->note_workspace_placement_time(label);
            shared->release_workspace_rect(label);
        }
    // Held rectangles are released above even without a drag, but the page is only told when there
    // was one.
    if (!was_dragging) return;
    // Only the start time is known here, not which panel was moving, so the message goes out for
    // every workspace surface.
    for (const std::string_view surface : workspace_surfaces)
        bridge::emit_to_overlay_main(context_.application, motion, Json::object({{"id", surface}, {"clear", true}}));
}

void WorkspaceDrags::check_workspace_drag() {
    // Copied, so the lock is free again before clear_workspace_drag takes it.
    const auto started_at = *session_.lock();
    if (started_at && (is_too_old(*started_at) || !in_game_tracked_window(context_.settings, context_.bridge)))
        clear_workspace_drag();
}

void WorkspaceDrags::emit_overlay_layout_motion(const WorkspaceDrag& drag, bool clear) const {
    // The last message of a window's drag also releases its rectangle, so each path that ends a
    // motion through here gives up the hold as well.
    if (clear && !drag.window.empty() && workspace()) {
        workspace()->note_workspace_placement_time(drag.window);
        workspace()->release_workspace_rect(drag.window);
    }
    bridge::emit_to_overlay_main(context_.application, motion,
                                 Json::object({{"id", drag.surface},
                                               {"x", drag.position.x},
                                               {"y", drag.position.y},
                                               {"scale", drag.scale},
                                               {"clear", clear}}));
}

}
