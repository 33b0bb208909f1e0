/*
 * Checks the page's panel reports, keeps the workspace's shared state, and computes where panel
 * windows and the main overlay belong. Everything in the state sits behind one lock and is stamped
 * with the clock, and the queries compare that time with limits of their own. An old entry is not
 * removed by a query, it just stops counting. The placement functions at the end change no state;
 * the one for panels asks the workspace for a held place first.
 */
#include "services/overlays/places/workspace.hpp"
#include <algorithm>
#include <cmath>
#include "services/overlays/content/surface_visuals.hpp"

namespace tarnivel::overlays {

namespace {

constexpr Duration own_move = 1200ms, held_for = 30s, just_applied = 1s;
constexpr std::size_t longest_session = 96;
constexpr double largest_viewport = 16384;
constexpr LogicalRect mayhem_panel{0, 0, 380, 440}, economy_panel{0, 0, 360, 306};
constexpr double margin = 8;

// Right and bottom may pass the viewport by one pixel, so 1921 is accepted in a width of 1920.
// Left and top have no such slack, and empty rectangles are refused.
bool is_valid(const WorkspaceSurfaceReport::Surface& surface, const std::array<double, 2>& viewport) {
    const auto [left, top, right, bottom] = surface.rect;
    return is_workspace_surface(surface.id) && surface.scale >= 0.8 && surface.scale <= 1.5 && left >= 0 && top >= 0 &&
           left < right && right <= viewport[0] + 1 && top < bottom && bottom <= viewport[1] + 1;
}

}

// One bad surface refuses the whole report. A renewal must come without surfaces, while an
// ordinary report may have an empty list, and no id may appear twice.
bool validate_workspace_surfaces(const WorkspaceSurfaceReport& report) {
    const auto is_side = [](double side) { return side > 0 && side <= largest_viewport; };
    if (report.session.empty() || report.session.size() > longest_session) return false;
    if (report.renew_only && !report.surfaces.empty()) return false;
    if (!std::ranges::all_of(report.viewport, is_side)) return false;

    std::vector<std::string_view> ids;
    for (const auto& surface : report.surfaces) {
        if (!is_valid(surface, report.viewport) || std::ranges::find(ids, surface.id) != ids.end()) return false;
        ids.push_back(surface.id);
    }
    return true;
}

bool Workspace::apply_workspace_report(const WorkspaceSurfaceReport& report, const WorkspaceSetting& made_in) {
    return state_.lock()->report.take(report, made_in, clock_.now());
}

std::optional<WorkspaceSurfaceReport> Workspace::current_workspace_report(const WorkspaceSetting& now) const {
    const auto kept = state_.lock()->report.get();
    // A report made in another setting is withheld even while it is fresh.
    if (!kept || kept->made_in != now || !kept->is_fresh(clock_.now())) return {};
    return kept->report;
}

// Each call starts the time anew, so a drag that keeps telling its place stays held for longer
// than `held_for`.
void Workspace::hold_workspace_rect(std::string_view label, const LogicalRect& rect) {
    state_.lock()->held.insert_or_assign(std::string(label), Placed{rect, clock_.now()});
}

void Workspace::release_workspace_rect(std::string_view label) {
    const auto state = state_.lock();
    if (const auto found = state->held.find(label); found != state->held.end()) state->held.erase(found);
}

std::optional<LogicalRect> Workspace::workspace_held_rect(std::string_view label) const {
    const auto state = state_.lock();
    const auto found = state->held.find(label);
    if (found == state->held.end() || clock_.now() - found->second.at >= held_for) return {};
    return found->second.rect;
}

void Workspace::note_workspace_placement_time(std::string_view label) {
    state_.lock()->placed.insert_or_assign(std::string(label), clock_.now());
}

bool Workspace::recently_placed(std::string_view label) const {
    const auto state = state_.lock();
    const auto found = state->placed.find(label);
    return found != state->placed.end() && clock_.now() - found->second < own_move;
}

void Workspace::note_mayhem_main_rect_applied(const LogicalRect& rect) {
    state_.lock()->mayhem_main = Placed{rect, clock_.now()};
}

bool Workspace::mayhem_main_rect_recently_applied(const LogicalRect& rect) const {
    const auto state = state_.lock();
    const auto& applied = state->mayhem_main;
    if (!applied) return false;
    // The same place and size count however long ago they were applied; the time limit belongs
    // only to the looser test below.
    if (rects_nearly_equal(rect, applied->rect)) return true;
    // The size follows the place a moment later.
    const LogicalRect moved{rect.x, rect.y, applied->rect.width, applied->rect.height};
    return rects_nearly_equal(moved, applied->rect) && clock_.now() - applied->at < just_applied;
}

LogicalRect workspace_rect_for_label(const Workspace& workspace, const settings::Settings& settings,
                                     std::string_view label, const LogicalRect& current) {
    // A held rectangle is returned with its own size, not the one from the settings.
    if (const auto held = workspace.workspace_held_rect(label)) return *held;
    const bool is_economy = label == "overlay-economy";
    // Any label but the economy one gets the Mayhem panel's size. A scale of 1.25 makes that 475
    // by 550, and without a scale the window stays as it is.
    const auto scale = surface_visual_scale(settings, is_economy ? economy_surface : "mayhem-build");
    if (!scale) return current;
    const LogicalRect& size = is_economy ? economy_panel : mayhem_panel;
    return {current.x, current.y, size.width * *scale, size.height * *scale};
}

// Works with distances from the right and top edges. In a viewport of 1920 by 1080 at the origin,
// with factor 1 and nothing remembered, they are 23 and 194, which puts the panel at (1517, 194).
LogicalRect mayhem_main_ingame_rect(const LogicalRect& viewport, const std::optional<LogicalRect>& remembered,
                                    const std::optional<LogicalRect>& reference, double size_factor) {
    const double scale = std::clamp(size_factor, 0.8, 1.5);
    // In a small viewport the panel shrinks to leave the margin on both sides, but never below one
    // pixel.
    const double width = std::min(std::max(viewport.width - 2 * margin, 1.0), mayhem_panel.width * scale);
    const double height = std::min(mayhem_panel.height * scale, std::max(viewport.height - 2 * margin, 1.0));
    double right = std::clamp(std::round(0.012 * viewport.width), 18.0, 30.0);
    double top = std::clamp(std::round(0.18 * viewport.height), 150.0, 300.0);

    if (remembered && is_finite(*remembered) && remembered->width > 0 && remembered->height > 0) {
        // The remembered size serves only to find the distance on the right. Without a reference
        // that distance can't be told, so the default stays and only the height on the screen is
        // taken over. With a reference 1920 wide at 0, a window 400 wide at x 1400 was 120 from
        // the edge; in a viewport 2560 wide, a panel of 380 then stands at 2060.
        top = remembered->y - (reference ? reference->y : viewport.y);
        if (reference) right = std::max(reference->x + reference->width - remembered->x - remembered->width, margin);
    }

    return at_whole_pixels(
        kept_inside({viewport.x + viewport.width - width - right, viewport.y + top, width, height}, viewport));
}

}
