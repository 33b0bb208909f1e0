/*
 * Creates the Mayhem windows ahead of time and keeps them and the main overlay in place as the
 * game's window changes. The augment overlay and the draft rail are moved when their computed
 * place differs from the last one applied, which is remembered until forget_places empties it. The
 * main panel works differently: MayhemMainLayout remembers the game's rectangle, the folding and
 * the size factor, and while these stay the same the panel is left where the player put it. When
 * one of them changes, the panel's current place is carried over to the new layout.
 */
#include "services/overlays/orchestrator/mayhem_windows.hpp"
#include <cmath>
#include "base/core/log.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/diagnostics/mayhem_delivery.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_pages.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/surface_visuals.hpp"
#include "services/overlays/places/workspace.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::orchestrator"};
constexpr std::string_view augments = "overlay-mayhem", draft = "overlay-mayhem-draft";
constexpr std::string_view main_key = "overlay-main:mayhem:ingame";
constexpr double off_screen = -32000;
constexpr LogicalSize pill{120, 52};

void log_moved(std::string_view message, const LogicalRect& rect) {
    log::debug(target, message, {{"x", rect.x}, {"y", rect.y}, {"w", rect.width}, {"h", rect.height}});
}

}

std::optional<LogicalRect> MayhemMainLayout::mayhem_build_panel_rect(const LogicalRect& game,
                                                                     const LogicalRect& current,
                                                                     std::optional<LogicalRect> remembered,
                                                                     std::optional<LogicalRect> reference,
                                                                     bool collapsed, double size_factor) {
    // With the same game rectangle, folding and factor there is nothing to do, wherever the panel
    // is now. Comparing with the fitted place instead would undo the player's moves.
    if (last_) {
        if (rects_nearly_equal(last_->game, game) && last_->collapsed == collapsed &&
            std::abs(last_->size_factor - size_factor) < 0.001)
            return {};
        // The panel itself tells best where the player has it; unfolded, when it was folded to its right end.
        remembered = current;
        // A pill at x 680 and 120 wide ends at 800. With a fitted width of 380 the unfolded panel
        // starts at 680 + 120 - 380 = 420 and ends at 800 too.
        if (last_->collapsed)
            remembered = LogicalRect{current.x + current.width - last_->fitted.width, current.y, last_->fitted.width,
                                     last_->fitted.height};
        // The current place belongs to the earlier game rectangle, so it is measured against that
        // one and no longer against the stored viewport.
        reference = last_->game;
    }
    LogicalRect rect = mayhem_main_ingame_rect(game, remembered, reference, size_factor);
    // The unfolded rectangle is kept even when the panel is folded, as its size is needed to
    // unfold it again.
    last_ = {game, rect, collapsed, size_factor};
    if (collapsed) {
        // The pill keeps the panel's right edge. For a panel at x 420 and 380 wide, a factor of
        // 1.5 gives a width of 180 and an x of 620.
        const double width = std::min(game.width, pill.width * size_factor);
        rect = {rect.x + rect.width - width, rect.y, width, std::min(game.height, pill.height * size_factor)};
    }
    return rects_nearly_equal(rect, current) ? std::nullopt : std::optional(rect);
}

void MayhemWindows::precreate(std::string_view label, std::optional<LogicalRect> place, LogicalSize size,
                              std::string_view failure) {
    // An existing window is left alone, whether visible or hidden, so calling this repeatedly does
    // no harm to its place.
    if (parts_.desktop.overlay_visibility_state(label) != OverlayDesktop::Visibility::missing) return;
    const auto page = overlay_window_url(label);
    if (!page) return;
    // Without a known place the window is created far above the screen, at the fallback size.
    const LogicalRect rect = place.value_or(LogicalRect{0, off_screen, size.width, size.height});
    if (auto created = parts_.desktop.create_overlay_window(label, *page, rect); !created)
        log::warn(target, failure, {{"label", label}, {"error", created.error().text()}});
}

void MayhemWindows::precreate_mayhem_augment_overlay(GamePhase phase) {
    if (!overlay_has_content(augments, phase)) return;
    precreate(augments, mayhem_overlay_ingame_rect(parts_.bridge, parts_.desktop.monitors()), {480, 220},
              "orchestrator: overlay-mayhem pre-create failed (non-fatal)");
}

void MayhemWindows::precreate_mayhem_main_overlay(GamePhase phase) {
    precreate(main_overlay, parts_.desktop.initial_overlay_rect(main_overlay, phase), {380, 440},
              "orchestrator: hidden Mayhem main pre-create failed");
}

void MayhemWindows::reposition_mayhem_augment_overlay() {
    const auto logical = mayhem_overlay_ingame_rect(parts_.bridge, parts_.desktop.monitors());
    if (!logical) return;
    const auto physical = stored_mayhem_overlay_position(bridge::mayhem_overlay_data(parts_.bridge));
    const bool same_place = augment_logical_ && rects_nearly_equal(*logical, *augment_logical_);
    // Both must have pixels or both none, which also makes it valid to read augment_physical_
    // whenever physical is set.
    const bool same_pixels = physical.has_value() == augment_physical_.has_value() &&
                             (!physical || rects_nearly_equal(*physical, *augment_physical_));
    if (same_place && same_pixels) return;

    // A stored position in pixels goes before the computed logical one.
    if (physical)
        parts_.desktop.move_to(augments, *physical);
    else
        parts_.desktop.move_to(augments, *logical);
    log_moved("orchestrator: overlay-mayhem augment bounds repositioned", *logical);
    // This has to come before the new place is remembered: an empty augment_logical_ marks the
    // first placement, also after forget_places, and is recorded as a reveal.
    record_place(augment_logical_ ? "reposition" : "reveal", physical);
    augment_logical_ = logical;
    augment_physical_ = physical;
}

void MayhemWindows::record_place(std::string_view reason, const std::optional<Bounds>& wanted) const {
    // The place is read back from the window, so the record sets what was wanted beside what the
    // desktop reports. At scale 1.5, 100 units become 150 pixels.
    const auto window = parts_.desktop.placement(augments);
    std::optional<Bounds> place;
    if (window) {
        const auto physical = [&](double length) { return int(std::lround(length * window->scale)); };
        place = Bounds{physical(window->rect.x), physical(window->rect.y), physical(window->rect.width),
                       physical(window->rect.height)};
    }
    const std::uint64_t now = parts_.bridge.clock().unix_ms_u64();
    parts_.bridge.area<diagnostics::MayhemDelivery>().lock()->record_mayhem_overlay_window(
        now, wanted, place, reason, window ? std::optional(window->scale) : std::nullopt);
}

void MayhemWindows::reposition_mayhem_draft_rail() {
    const auto rect = mayhem_draft_rail_rect(parts_.bridge, parts_.desktop.monitors());
    if (!rect || (draft_rail_ && rects_nearly_equal(*rect, *draft_rail_))) return;
    parts_.desktop.move_to(draft, *rect);
    log_moved("orchestrator: overlay-mayhem-draft rail repositioned", *rect);
    draft_rail_ = rect;
}

void MayhemWindows::follow_mayhem_main_layout() {
    // While the workspace holds a rectangle for the main overlay, the panel isn't moved from here.
    if (parts_.workspace.workspace_held_rect(main_overlay)) return;
    const auto game = game_client_bounds(parts_.bridge, parts_.desktop.monitors());
    const auto window = parts_.desktop.placement(main_overlay);
    if (!game || !window) return;
    const double factor = surface_visual_scale(parts_.settings, "mayhem-build").value_or(1);
    const bool collapsed = parts_.bridge.area<OverlayState>().lock()->overlay_collapsed;
    // The stored memory and its viewport count only for the first layout; after that the panel's
    // own place replaces them.
    const auto rect =
        main_layout_.mayhem_build_panel_rect(*game, window->rect, parts_.memories.load_window_memories(main_key),
                                             parts_.memories.reference_viewport(main_key), collapsed, factor);
    if (!rect) return;
    parts_.workspace.note_mayhem_main_rect_applied(*rect);
    // The minimum is set before the move, because a folded panel is lower than the unfolded
    // minimum. At a factor of 1.5 the pill is 78 high, while the unfolded panel must have at least
    // 96.
    parts_.desktop.set_minimum_size(main_overlay, LogicalSize{64 * factor, (collapsed ? 52 : 64) * factor});
    parts_.desktop.move_to(main_overlay, *rect);
}

void MayhemWindows::forget_places() {
    draft_rail_.reset();
    augment_logical_.reset();
    augment_physical_.reset();
}

}
