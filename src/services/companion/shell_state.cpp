#include "services/companion/shell_state.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/text.hpp"
#include "services/companion/anchor_places.hpp"
#include "services/companion/surfaces.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::array<std::string_view, 4> layer_texts{"below_fullscreen", "docked", "floating", "hidden"};
constexpr std::string_view bootstrap = "runtime_bootstrap";
constexpr std::string_view foreground_fullscreen = "foreground_fullscreen";

void patch_one(ShellSurface& surface, const SurfacePatch& patch, Change change) {
    surface.visible = patch.visible.value_or(surface.visible);
    surface.focusable = patch.focusable.value_or(surface.focusable);
    surface.click_through = patch.click_through.value_or(surface.click_through);
    if (patch.layer)
        surface.layer = *patch.layer;
    else if (patch.visible)
        surface.layer = *patch.visible ? LayerMode::floating : LayerMode::hidden;
    surface.always_on_top = patch.always_on_top.value_or(surface.layer == LayerMode::floating);
    if (patch.bounds_key) surface.bounds_key = trim(*patch.bounds_key);
    surface.last_change = last_change_by(change);
}

}

std::string_view to_text(LayerMode layer) { return layer_texts[static_cast<std::size_t>(layer)]; }

LayerMode parse_companion_layer_mode(std::string_view text) {
    const std::string mode = ascii_lower(trim(text));
    if (one_of(mode, {"below_fullscreen", "below-fullscreen", "belowfullscreen"})) return LayerMode::below_fullscreen;
    if (mode == "docked") return LayerMode::docked;
    return mode == "hidden" ? LayerMode::hidden : LayerMode::floating;
}

std::string_view to_text(AnchorPresentationMode mode) {
    return mode == AnchorPresentationMode::compact ? "compact" : "character";
}

std::optional<AnchorPresentationMode> parse_anchor_presentation_mode(std::string_view text) {
    const std::string mode = ascii_lower(trim(text));
    if (one_of(mode, {"compact", "status", "status_orbit", "status-orbit"})) return AnchorPresentationMode::compact;
    if (one_of(mode, {"character", "expanded", "full"})) return AnchorPresentationMode::character;
    return {};
}

ShellState::ShellState(std::uint64_t now_ms)
    : surfaces_{{.key = "pet_anchor",
                 .label = std::string(pet),
                 .is_anchor = true,
                 .focusable = false,
                 .layer = LayerMode::floating},
                {.key = "input_panel", .label = "companion-input"},
                {.key = "reply_panel", .label = "companion-reply", .focusable = false},
                {.key = "menu_panel", .label = "companion-menu"},
                {.key = "blocking_panel", .label = "companion-blocking", .focusable = false},
                {.key = "picker_panel", .label = "companion-picker"},
                {.key = "screen_config_panel", .label = "companion-screen-config"}},
      input_focus_(now_ms),
      layouts_{PanelLayout(Panel::input, {bootstrap, now_ms}), PanelLayout(Panel::reply, {bootstrap, now_ms}),
               PanelLayout(Panel::menu, {bootstrap, now_ms})},
      policy_change_{.at_ms = now_ms},
      last_change_{.at_ms = now_ms} {
    for (ShellSurface& surface : surfaces_) surface.last_change.at_ms = now_ms;
    presentation_.last_change.at_ms = now_ms;
}

void ShellState::note(Change change) { last_change_ = last_change_by(change); }

ShellSurface& ShellState::surface(std::string_view key) {
    const auto found = std::ranges::find(surfaces_, key, &ShellSurface::key);
    if (found != surfaces_.end()) return *found;
    return surfaces_.emplace_back(ShellSurface{.key = std::string(key), .label = std::string(key)});
}

void ShellState::patch_surface(std::string_view key, const SurfacePatch& patch, Change change) {
    if (key == "input_panel" && patch.visible == false) input_focus_.cancel(change);
    ShellSurface& patched = surface(key);
    patch_one(patched, patch, change);
    if (!patched.is_anchor) last_panel_ = key;
    // A panel that has just been opened must not cover the game which the figure lies below.
    if (presence_hint_ == foreground_fullscreen)
        follow_game(presence_hint_,
                    anchor().layer == LayerMode::below_fullscreen ? Place::below_game : Place::above_all,
                    change.now_ms);
    note(change);
}

void ShellState::set_anchor_visible(bool visible, std::uint64_t now_ms) {
    const Change change{"anchor_visible_patch", now_ms};
    patch_one(surfaces_.front(), {.visible = visible}, change);
    if (!visible) input_focus_.cancel({"anchor_hidden", now_ms});
    note(change);
}

void ShellState::set_anchor_click_through(bool click_through, std::uint64_t now_ms) {
    const Change change{"anchor_pointer_policy_patch", now_ms};
    surfaces_.front().click_through = click_through;
    surfaces_.front().last_change = last_change_by(change);
    note(change);
}

void ShellState::set_presentation(AnchorPresentationMode mode, LogicalSize expanded, Change change) {
    const auto take = [](double& size, double wanted, double least) {
        if (std::isfinite(wanted) && wanted >= least) size = wanted;
    };
    take(presentation_.expanded_width, expanded.width, least_large_figure.width);
    take(presentation_.expanded_height, expanded.height, least_large_figure.height);
    presentation_.mode = mode;
    presentation_.last_change = last_change_by(change);
    surfaces_.front().focusable = mode == AnchorPresentationMode::character;
    note(change);
}

void ShellState::set_above_borderless_games(bool above, Change change) {
    above_borderless_games_ = above;
    policy_change_ = last_change_by(change);
    note(change);
}

void ShellState::resize_panel(Panel panel, const PanelLayout::Size& size, Change change) {
    own_layout(panel).resize(size, change);
    note(change);
}

void ShellState::place_panel(Panel panel, std::string_view side, Change change) {
    own_layout(panel).place(side, change);
    note(change);
}

void ShellState::reset_panel(Panel panel, Change change) {
    own_layout(panel) = PanelLayout(panel, change);
    note(change);
}

void ShellState::follow_game(std::string_view hint, Place place, std::uint64_t now_ms) {
    presence_hint_ = std::string(trim(hint));
    for (ShellSurface& surface : surfaces_) {
        if (!surface.visible) continue;
        surface.layer = place == Place::below_game ? LayerMode::below_fullscreen : LayerMode::floating;
        surface.always_on_top = place == Place::above_all;
        surface.last_change.at_ms = now_ms;
    }
    last_change_.at_ms = now_ms;
}

void ShellState::forget_user(std::uint64_t now_ms) {
    const Change change{"user_changed", now_ms};
    set_above_borderless_games(false, change);
    for (const Panel panel : {Panel::input, Panel::reply, Panel::menu}) reset_panel(panel, change);
}

Json ShellSurface::to_json() const {
    return Json::object({{"key", key},
                         {"role", is_anchor ? "anchor" : "panel"},
                         {"label", label},
                         {"visible", visible},
                         {"focusable", focusable},
                         {"alwaysOnTop", always_on_top},
                         {"clickThrough", click_through},
                         {"layerMode", to_text(layer)},
                         {"boundsKey", bounds_key},
                         {"lastReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

Json AnchorPresentation::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_anchor_presentation_v1"},
                         {"mode", to_text(mode)},
                         {"expandedWidth", expanded_width},
                         {"expandedHeight", expanded_height},
                         {"lastReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

Json ShellState::to_json(std::string_view session_phase) const {
    Json surfaces = Json::array();
    for (const ShellSurface& surface : surfaces_) surfaces.push(surface.to_json());
    return Json::object(
        {{"schemaVersion", "tarnivel_companion_window_shell_v1"},
         {"label", anchor().label},
         {"visible", anchor().visible},
         {"focusable", anchor().focusable},
         {"alwaysOnTop", anchor().always_on_top},
         {"clickThrough", anchor().click_through},
         {"layerMode", to_text(anchor().layer)},
         {"boundsKey", anchor().bounds_key},
         {"anchorPresentation", presentation_.to_json()},
         {"inputFocus", input_focus_.to_json()},
         {"inputPanelLayout", layout(Panel::input).to_json()},
         {"replyPanelLayout", layout(Panel::reply).to_json()},
         {"menuPanelLayout", layout(Panel::menu).to_json()},
         {"fullscreenLayerPolicy", Json::object({{"schemaVersion", "tarnivel_companion_fullscreen_layer_policy_v1"},
                                                 {"alwaysOnTopDuringBorderlessFullscreen", above_borderless_games_},
                                                 {"lastReason", policy_change_.reason},
                                                 {"updatedAtMs", policy_change_.at_ms}})},
         {"anchor", anchor().to_json()},
         {"panel", find(last_panel_)->to_json()},
         {"surfaces", std::move(surfaces)},
         {"sessionPhase", session_phase},
         {"lastPresenceHint", presence_hint_},
         {"lastReason", last_change_.reason},
         {"updatedAtMs", last_change_.at_ms}});
}

}
