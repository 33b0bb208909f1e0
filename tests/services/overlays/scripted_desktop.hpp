/*
 * Implements the overlay desktop in memory, so that code which shows, moves and tells windows can
 * be tested without a screen. Calls change the entries in a map of windows and leave short notes
 * in the order they came, while payloads sent to pages are kept in a list of their own. A test
 * sets the public fields beforehand to choose places, monitors and failures, and takes the notes
 * afterwards. Windows must be created before they are shown, hidden or moved.
 */
#pragma once
#include <map>
#include <vector>
#include "services/overlays/orchestrator/overlay_desktop.hpp"

namespace tarnivel::overlays {

// Windows that exist only here. What is done to them is written down in short: "show main".
class ScriptedDesktop : public OverlayDesktop {
public:
    struct Window {
        Visibility visibility = Visibility::hidden;
        Placement place;
        bool click_through = true;
    };
    // The transparent std::less<> lets a string_view label be looked up without making a string.
    std::map<std::string, Window, std::less<>> windows;
    std::vector<std::string> done;
    std::vector<std::pair<std::string, Json>> events;  // "main overlay-runtime-snapshot"
    // Places handed out by initial_overlay_rect; a label that isn't listed gets none.
    std::map<std::string, LogicalRect, std::less<>> places;
    // A failure text that isn't empty makes the matching call fail with it.
    std::string show_failure, policy_failure, focused;
    // Called from inside emit_to_window, before the event is written down, so a test can change
    // things halfway through.
    std::function<void()> while_telling;  // a page something
    std::function<void(std::string_view label)> while_showing;
    Monitors screens{{.bounds = {0, 0, 1920, 1080}, .primary = true}};

    // Hands over the notes and leaves the list empty, so each check sees only what is new since
    // the last one.
    std::vector<std::string> take() { return std::exchange(done, {}); }

    Visibility overlay_visibility_state(std::string_view label) const override {
        const auto window = windows.find(label);
        return window == windows.end() ? Visibility::missing : window->second.visibility;
    }
    bool is_focused(std::string_view label) const override { return label == focused; }
    std::optional<Placement> placement(std::string_view label) const override {
        const auto window = windows.find(label);
        return window == windows.end() ? std::nullopt : std::optional(window->second.place);
    }
    Monitors monitors() const override { return screens; }
    std::optional<LogicalRect> initial_overlay_rect(std::string_view label, GamePhase) override {
        const auto place = places.find(label);
        return place == places.end() ? std::nullopt : std::optional(place->second);
    }
    bool overlay_host_failed(std::string_view) const override { return false; }
    void offer_overlay_restart(GamePhase) override {}

    Result<> create_overlay_window(std::string_view label, std::string, const LogicalRect& rect) override {
        note("create", label);
        // A second window under the same label replaces the first and starts hidden and
        // click-through again.
        windows.insert_or_assign(std::string(label), Window{.place = {rect, 1}});
        return {};
    }
    Result<> show_overlay_window(std::string_view label, bool click_through) override {
        note("show", label);
        // The hook runs after the note but before the failure and the change, so it still finds
        // the window as it was. A failed show is noted as well.
        if (while_showing) while_showing(label);
        if (!show_failure.empty()) return fail(show_failure);
        window(label).visibility = Visibility::visible;
        window(label).click_through = click_through;
        return {};
    }
    Result<> hide_if_visible(std::string_view label) override {
        // A note is left only when something was visible, so hiding twice gives one "hide".
        if (window(label).visibility == Visibility::visible) note("hide", label);
        window(label).visibility = Visibility::hidden;
        return {};
    }
    bool is_any_overlay_visible() const override {
        return std::ranges::any_of(windows,
                                   [](const auto& entry) { return entry.second.visibility == Visibility::visible; });
    }
    void end_overlay_windows() override {
        note("end", "overlay-all");
        windows.clear();
    }
    Result<> apply_overlay_mouse_policy(std::string_view label, bool ignore) override {
        // A failure leaves the window's click_through as it was.
        if (!policy_failure.empty()) return fail(policy_failure);
        window(label).click_through = ignore;
        return {};
    }
    void reassert_overlay_topmost(std::string_view) override {}
    // Writes down what was asked and leaves the windows' own click_through alone.
    AppliedPolicies reapply_overlay_mouse_policies(bool force_all) override {
        note(force_all ? "ignore mouse" : "accept mouse", "overlay-all");
        return {};
    }
    void move_to(std::string_view label, const LogicalRect& rect) override {
        // Moving to the place a window already has leaves no note, so needless moves don't show up
        // in the list.
        if (window(label).place.rect != rect) note("move", label);
        window(label).place.rect = rect;
    }
    void move_to(std::string_view label, const Bounds& bounds) override {
        move_to(label, LogicalRect{double(bounds.x), double(bounds.y), double(bounds.width), double(bounds.height)});
    }
    void set_minimum_size(std::string_view label, std::optional<LogicalSize> size) override {
        note(size ? "shrink" : "usual size", label);
    }
    void evaluate(std::string_view label, std::string) override { note("script", label); }
    bool emit_to_window(std::string_view label, std::string_view event, const Json& payload) override {
        // Without a window nothing is recorded, the hook isn't run, and the caller is told so.
        if (!windows.contains(label)) return false;
        if (while_telling) while_telling();
        events.emplace_back(fmt::format("{} {}", short_name(label), event), payload);
        return true;
    }

private:
    // sizeof counts the closing zero, so 9 - 1 = 8 characters are cut and "overlay-main" becomes
    // "main". Labels must be at least that long, which is why notes about all windows use
    // "overlay-all".
    static std::string_view short_name(std::string_view label) { return label.substr(sizeof "overlay-" - 1); }
    void note(std::string_view what, std::string_view label) {
        done.push_back(fmt::format("{} {}", what, short_name(label)));
    }
    // For labels that are already in the map; the lookup isn't checked.
    Window& window(std::string_view label) { return windows.find(label)->second; }
};

}
