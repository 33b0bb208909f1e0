#pragma once
#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "platform/web_view/geometry.hpp"
#include "services/companion/input_focus.hpp"
#include "services/companion/panel_layout.hpp"

// The companion's windows as they should be: the figure, which is the anchor, and the panels that stand around it.
namespace tarnivel::companion {

enum class LayerMode { below_fullscreen, docked, floating, hidden };
std::string_view to_text(LayerMode layer);
LayerMode parse_companion_layer_mode(std::string_view text);  // floating for what it doesn't know

struct ShellSurface {
    std::string key;
    std::string label;  // of its window
    bool is_anchor = false;
    bool visible = false, focusable = true, always_on_top = true, click_through = false;
    LayerMode layer = LayerMode::hidden;
    std::string bounds_key = label;  // under which its place is remembered
    LastChange last_change = {};

    Json to_json() const;
};

// A new layer decides whether it is always on top, unless that is said, too.
struct SurfacePatch {
    std::optional<bool> visible = {}, focusable = {}, always_on_top = {}, click_through = {};
    std::optional<LayerMode> layer = {};
    std::optional<std::string_view> bounds_key = {};
};

enum class AnchorPresentationMode { compact, character };
std::string_view to_text(AnchorPresentationMode mode);
std::optional<AnchorPresentationMode> parse_anchor_presentation_mode(std::string_view text);

struct AnchorPresentation {
    AnchorPresentationMode mode = AnchorPresentationMode::compact;
    double expanded_width = 300, expanded_height = 460;  // of the large figure
    LastChange last_change = {};

    Json to_json() const;
};

class ShellState {
public:
    explicit ShellState(std::uint64_t now_ms);

    // A key that no window has yet is that of a new panel.
    void patch_surface(std::string_view key, const SurfacePatch& patch, Change change);
    void set_anchor_visible(bool visible, std::uint64_t now_ms);
    void set_anchor_click_through(bool click_through, std::uint64_t now_ms);
    void set_presentation(AnchorPresentationMode mode, LogicalSize expanded, Change change);  // sizes too small: kept
    void set_above_borderless_games(bool above, Change change);

    void resize_panel(Panel panel, const PanelLayout::Size& size, Change change);
    void place_panel(Panel panel, std::string_view side, Change change);
    void reset_panel(Panel panel, Change change);

    // apply(focus, change) tells whether it was taken.
    template <class F>
    bool change_input_focus(Change change, F apply) {
        const bool taken = apply(input_focus_, change);
        if (taken) note(change);
        return taken;
    }

    // All that can be seen goes below the game that fills the screen, or comes back above everything else.
    enum class Place { above_all, below_game };
    void follow_game(std::string_view hint, Place place, std::uint64_t now_ms);

    void forget_user(std::uint64_t now_ms);  // the windows stay as they are

    const std::vector<ShellSurface>& surfaces() const { return surfaces_; }  // the anchor first
    const ShellSurface& anchor() const { return surfaces_.front(); }
    bool shows(std::string_view key) const {
        const auto surface = find(key);
        return surface != surfaces_.end() && surface->visible;
    }
    bool is_ready_for_typing() const { return shows("input_panel") && find("input_panel")->focusable; }
    // He plays meanwhile: the text box has no keyboard.
    bool is_only_read() const { return shows("input_panel") && !find("input_panel")->focusable; }
    const AnchorPresentation& presentation() const { return presentation_; }
    const InputFocus& input_focus() const { return input_focus_; }
    const PanelLayout& layout(Panel panel) const { return layouts_[static_cast<std::size_t>(panel)]; }
    bool above_borderless_games() const { return above_borderless_games_; }
    Json to_json(std::string_view session_phase) const;

private:
    std::vector<ShellSurface>::const_iterator find(std::string_view key) const {
        return std::ranges::find(surfaces_, key, &ShellSurface::key);
    }
    ShellSurface& surface(std::string_view key);
    PanelLayout& own_layout(Panel panel) { return layouts_[static_cast<std::size_t>(panel)]; }
    void note(Change change);

    std::vector<ShellSurface> surfaces_;
    std::string last_panel_ = "reply_panel";
    AnchorPresentation presentation_;
    InputFocus input_focus_;
    std::array<PanelLayout, 3> layouts_;
    bool above_borderless_games_ = false;  // what the player wants
    LastChange policy_change_;
    std::string presence_hint_;
    LastChange last_change_;
};

}
