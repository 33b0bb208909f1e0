/*
 * Keeps windows as entries in a map, so that code which arranges the companion's windows can run
 * without a screen. Most requests go through change(), which logs a step in done, runs the test's
 * hook, may refuse, and only then alters the entry; create() and tell() go their own way and leave
 * nothing in done. Queries read the same map, so a test may set up windows by hand, make its calls
 * and look at the fields afterwards.
 */
#pragma once
#include <fmt/format.h>
#include <map>
#include <ostream>
#include <utility>
#include "services/companion/companion_desktop.hpp"

namespace tarnivel::overlays {

// GoogleTest finds PrintTo by argument-dependent lookup, so it has to stand in the namespace of
// the type it prints. A failed expectation then shows a rect as "0 0 800 600".
inline void PrintTo(const LogicalRect& rect, std::ostream* out) {
    *out << fmt::format("{} {} {} {}", rect.x, rect.y, rect.width, rect.height);
}

}

namespace tarnivel::companion {

// Windows that exist only here. What is done to them is written down in short: "show pet".
class ScriptedCompanionDesktop : public CompanionDesktop {
public:
    struct Window {
        LogicalRect rect;
        std::string persona;
        std::optional<LogicalSize> least;
        bool visible = false, focused = false, takes_focus = false, on_top = true, click_through = false;
        std::vector<Bounds> clickable;
        std::optional<std::vector<Bounds>> seen;
        WindowId below = 0;
        // Filled by create(). A window that a test puts in the map itself has neither, and
        // set_takes_focus calls left when a focused window loses its focus, so give it one before
        // that.
        std::function<void()> moved, left;
    };
    std::map<std::string, Window, std::less<>> windows;
    std::vector<std::string> done;
    std::vector<std::pair<std::string, Json>> events;  // "pet companion-native-persona"
    std::string failing;                               // what fails: "show pet"
    // Counts down only when a step matches failing: with 1, the first "show pet" is refused and
    // the second goes through.
    int failures = 1000;                               // so many times
    // Runs in the middle of a request, after the step is logged and before it takes effect. It
    // must not erase the window the step is for, as change() holds on to that entry.
    std::function<void(std::string_view step)> meanwhile;
    Monitors screens{{.bounds = {0, 0, 1920, 1080}, .primary = true}};
    std::optional<LogicalPosition> mouse;
    // Keep these below 100: exists() takes every id from 100 up as present, listed here or not.
    std::vector<WindowId> others;  // of other programs
    // When false, focus() still succeeds but leaves the window unfocused.
    bool gives_focus = true;

    std::vector<std::string> take() { return std::exchange(done, {}); }
    // The window must exist; there is no check for an unknown label.
    Window& at(std::string_view label) { return windows.find(label)->second; }

    Visibility visibility(std::string_view label) const override {
        const auto window = windows.find(label);
        if (window == windows.end()) return Visibility::missing;
        return window->second.visible ? Visibility::visible : Visibility::hidden;
    }
    bool is_focused(std::string_view label) const override { return ask(label, &Window::focused); }
    bool is_always_on_top(std::string_view label) const override { return ask(label, &Window::on_top); }
    std::optional<Placement> placement(std::string_view label) const override {
        const auto window = windows.find(label);
        return window == windows.end() ? std::nullopt : std::optional(Placement{window->second.rect, 1});
    }
    Monitors monitors() const override { return screens; }

    Result<> create(const Surface& surface, std::string_view persona, const LogicalRect& rect,
                    Followers followers) override {
        // The hook gets the bare word here, without the label that change() adds. A refusal here
        // doesn't use up failures either.
        if (meanwhile) meanwhile("create");
        if (fmt::format("create {}", short_name(surface.label)) == failing) return fail("refused");
        Window made{.rect = rect,
                    .persona = std::string(persona),
                    .moved = std::move(followers.moved),
                    .left = std::move(followers.left)};
        // emplace never replaces, so a second create with the same label fails and leaves the
        // first window as it was.
        if (!windows.emplace(surface.label, std::move(made)).second) return fail("it exists already");
        return {};
    }
    Result<> show(std::string_view label) override {
        return change("show", label, [](Window& window) { window.visible = true; });
    }
    Result<> hide(std::string_view label) override {
        return change("hide", label, [](Window& window) { window.visible = false; });
    }
    Result<> close(std::string_view label) override {
        // TRY returns on a refused step or an unknown label, so a refused close keeps its window.
        TRY(change("close", label, [](Window&) {}));
        windows.erase(windows.find(label));
        return {};
    }
    Result<> set_minimum_size(std::string_view label, std::optional<LogicalSize> size) override {
        return change(size ? "limit" : "unlimit", label, [&](Window& window) { window.least = size; });
    }
    Result<> move(std::string_view label, LogicalPosition position) override {
        return change("move", label, [&](Window& window) {
            std::tie(window.rect.x, window.rect.y) = std::tie(position.x, position.y);
        });
    }
    Result<> resize(std::string_view label, LogicalSize size) override {
        return change("resize", label, [&](Window& window) {
            std::tie(window.rect.width, window.rect.height) = std::tie(size.width, size.height);
        });
    }
    Result<> set_takes_focus(std::string_view label, bool on) override {
        return change("focusable", label, [&](Window& window) {
            window.takes_focus = on;
            // exchange gives the old focus and clears it, so left is called once and only for a
            // window that had the focus.
            if (!on && std::exchange(window.focused, false)) window.left();
        });
    }
    Result<> focus(std::string_view label) override {
        return change("focus", label, [&](Window& window) { window.focused = gives_focus; });
    }
    Result<> start_dragging(std::string_view label) override {
        return change("drag", label, [](Window&) {});
    }
    Result<> set_click_through(std::string_view label, bool on) override {
        // Shares its step name with set_clickable_areas, and each undoes the other: this one drops
        // the areas, that one turns click-through off.
        return change("mouse", label, [&](Window& window) {
            window.click_through = on;
            window.clickable.clear();
        });
    }
    Result<> set_clickable_areas(std::string_view label, std::vector<Bounds> areas) override {
        return change("mouse", label, [&](Window& window) {
            window.click_through = false;
            window.clickable = std::move(areas);
        });
    }
    Result<> set_visible_areas(std::string_view label, std::optional<std::vector<Bounds>> areas) override {
        return change("cut", label, [&](Window& window) { window.seen = std::move(areas); });
    }
    std::optional<LogicalPosition> pointer() const override { return mouse; }
    Result<> set_always_on_top(std::string_view label, bool on) override {
        return change(on ? "top" : "no top", label, [&](Window& window) { window.on_top = on; });
    }
    Result<> stay_below(std::string_view label, WindowId other) override {
        return change("below", label, [&](Window& window) { window.below = other; });
    }
    std::optional<WindowId> native_handle(std::string_view label) const override {
        const auto window = windows.find(label);
        // The handle is the window's place in the sorted map: with input, menu and pet open, pet
        // has 102. Adding or removing an earlier label shifts it, so ask again after that.
        return window == windows.end() ? std::nullopt
                                       : std::optional<WindowId>(100 + std::distance(windows.begin(), window));
    }
    bool exists(WindowId other) const override {
        return other >= 100 || std::ranges::find(others, other) != others.end();
    }
    Result<> announce_showing(std::string_view label) override {
        return change("announce", label, [](Window&) {});
    }
    Result<> tell(std::string_view label, std::string_view channel, Json value) override {
        events.emplace_back(fmt::format("{} {}", short_name(label), channel), std::move(value));
        return {};
    }

private:
    // sizeof counts the closing zero, hence the - 1. The prefix itself isn't compared, and substr
    // throws for a label of fewer than ten characters.
    static std::string_view short_name(std::string_view label) { return label.substr(sizeof "companion-" - 1); }
    bool ask(std::string_view label, bool Window::*fact) const {
        const auto window = windows.find(label);
        return window != windows.end() && window->second.*fact;
    }
    template <class Act>
    Result<> change(std::string_view what, std::string_view label, Act act) {
        const std::string step = fmt::format("{} {}", what, short_name(label));
        const auto window = windows.find(label);
        if (window == windows.end()) return fail("window closed");
        // Logged before the refusal, so done shows refused attempts too, but nothing for a window
        // that doesn't exist.
        done.push_back(step);
        if (meanwhile) meanwhile(step);
        if (step == failing && failures-- > 0) return fail("refused");
        act(window->second);
        return {};
    }
};

}
