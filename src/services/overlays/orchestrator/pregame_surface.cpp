/*
 * Places the main overlay during a draft and tells its page how it stands. Each call reads the
 * wanted layout from the shared state, works out a rectangle, and moves the window and informs the
 * page only when something differs from pending_. A docked window is anchored to the League client
 * afresh at each call, while a free one is left alone until its layout or the text scale changes.
 * leave() forgets all this, so the next draft starts anew.
 */
#include "services/overlays/orchestrator/pregame_surface.hpp"
#include <algorithm>
#include <cmath>
#include "services/overlays/content/overlay_state.hpp"
#include "services/settings/pregame_scale.hpp"

namespace tarnivel::overlays {

namespace {

using Layout = PregameLayout;

constexpr std::string_view window = "overlay-main";
constexpr double margin = 8, least_width = 120, least_height = 80;

}

Json PregameSurface::LayoutState::to_json() const {
    // The view serves as an index, so the order of pregame_view_names must follow the enum.
    return Json::object({{"view", pregame_view_names[static_cast<std::size_t>(layout.view)]},
                         {"docked", layout.mode == Layout::Mode::docked},
                         {"rail", place.is_rail},
                         {"scale", scale},
                         {"bounds", rect_json(place.rect)}});
}

void PregameSurface::layout_overlay_main_surfaces() {
    // Layout and text height are copied under one lock, so they belong together, and the lock is
    // gone before the windows are handled.
    const auto [layout, text_height] = [&] {
        const auto overlays = bridge_.area<OverlayState>().lock();
        return std::pair(overlays->pregame_layout, overlays->pregame_text_height);
    }();
    if (layout.mode == Layout::Mode::none) return;
    const auto window_place = desktop_.placement(window);
    if (!window_place) return;
    const LogicalRect& current = window_place->rect;
    const double scale = settings::pregame_visual_scale(settings_);
    auto place = wanted_place(layout, current, scale);
    if (!place) return;
    // A rail keeps its anchored height; only the fuller views grow with their text.
    if (!place->is_rail) place->rect = as_tall_as_text(place->rect, text_height, scale);

    const LayoutState state{layout, *place, scale};
    const bool is_there = rects_nearly_equal(current, place->rect, 1);
    // Both are needed: with an unchanged state, a docked window that was dragged away is still put
    // back.
    if (pending_ == state && is_there) return;
    // No earlier state counts as no rail. The minimum changes before the move, since the usual one
    // could keep the window from shrinking to a rail.
    if ((pending_ && pending_->place.is_rail) != place->is_rail) reveal_.apply_overlay_min_size(window, place->is_rail);
    if (!is_there) desktop_.move_to(window, place->rect);
    desktop_.emit_to_window(window, "pregame-layout-state", state.to_json());
    pending_ = state;
}

// Nothing when the window is to stay where the user has left it.
std::optional<AnchoredRect> PregameSurface::wanted_place(const Layout& layout, const LogicalRect& current,
                                                         double scale) const {
    const Monitors monitors = desktop_.monitors();
    if (layout.mode == Layout::Mode::docked)
        return anchored_draft_panel_rect(league_client_window_rect(bridge_, monitors), layout.view,
                                         game_monitor_work_area(bridge_, monitors), current, scale);
    // On the first call pending_ is empty, so was_so is false and the old scale is never read.
    const bool was_so = pending_ && pending_->layout == layout;
    // A scale going from 1 to 1.0005 leaves the window alone; going to 1.25, it is resized.
    if (was_so && std::abs(scale - pending_->scale) < 0.001) return {};
    if (was_so && layout.view != PregameView::rail) return rescaled(layout, current, scale, pending_->scale);
    return anchored_draft_panel_rect({}, layout.view, monitor_area_for_rect(monitors, current), current, scale);
}

// As large as the user has made it, by as much as the text has grown.
AnchoredRect PregameSurface::rescaled(const Layout& layout, const LogicalRect& current, double scale,
                                      double before) const {
    const LogicalRect area = monitor_area_for_rect(desktop_.monitors(), current);
    // Only the rectangle of this place is replaced below; its other fields are kept.
    AnchoredRect place = anchored_draft_panel_rect({}, layout.view, area, current, scale);
    // A size of 400 at scale 1 becomes 500 at 1.25. The floor of 0.1 prevents a division by zero.
    const double ratio = scale / std::max(before, 0.1);
    const auto sized = [&](double size, double least, double room) {
        // std::clamp needs an upper limit no smaller than the lower one. In an area 100 wide, 84
        // would remain between the margins, so the limit is raised to the least width of 120.
        return std::clamp(size * ratio, least, std::max(room - 2 * margin, least));
    };
    LogicalRect& rect = place.rect;
    rect.width = sized(current.width, least_width, area.width);
    rect.height = sized(current.height, least_height, area.height);
    rect = kept_inside({current.x, current.y, rect.width, rect.height}, area);
    return place;
}

void PregameSurface::leave() {
    bridge_.area<OverlayState>().lock()->pregame_layout = {};
    // Must run before the reset, which forgets that the window was a rail.
    if (pending_ && pending_->place.is_rail) reveal_.apply_overlay_min_size(window, false);
    pending_.reset();
}

}
