#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "platform/system/windows.hpp"
#include "services/companion/anchor_places.hpp"
#include "services/companion/surfaces.hpp"

namespace tarnivel::companion {

// The companion's windows and the desktop as its rules handle them: by label, and without waiting. Everything fails for
// a window that isn't there. Tests bring a desktop of their own.
class CompanionDesktop {
public:
    virtual ~CompanionDesktop() = default;

    enum class Visibility { missing, hidden, visible };
    virtual Visibility visibility(std::string_view label) const = 0;
    virtual bool is_focused(std::string_view label) const = 0;
    virtual bool is_always_on_top(std::string_view label) const = 0;
    struct Placement {
        LogicalRect rect;
        double scale = 1;  // physical pixels for each logical one
    };
    virtual std::optional<Placement> placement(std::string_view label) const = 0;
    virtual Monitors monitors() const = 0;

    // Both are called on the user-interface thread.
    struct Followers {
        std::function<void()> moved;  // or has another size, also when the program itself did it
        std::function<void()> left;   // the keyboard went to another window
    };
    // Hidden at first, above everything else, and with the mouse.
    virtual Result<> create(const Surface& surface, std::string_view persona, const LogicalRect& rect,
                            Followers followers) = 0;
    virtual Result<> show(std::string_view label) = 0;  // without the keyboard
    virtual Result<> hide(std::string_view label) = 0;
    virtual Result<> close(std::string_view label) = 0;

    virtual Result<> set_minimum_size(std::string_view label, std::optional<LogicalSize> size) = 0;
    virtual Result<> move(std::string_view label, LogicalPosition position) = 0;
    virtual Result<> resize(std::string_view label, LogicalSize size) = 0;
    virtual Result<> set_takes_focus(std::string_view label, bool on) = 0;
    virtual Result<> focus(std::string_view label) = 0;  // gives it the keyboard
    virtual Result<> start_dragging(std::string_view label) = 0;

    virtual Result<> set_click_through(std::string_view label, bool on) = 0;
    // In logical pixels of the page; elsewhere the mouse goes through.
    virtual Result<> set_clickable_areas(std::string_view label, std::vector<Bounds> areas) = 0;
    // Where no compositor blends windows, only these exist; none means all of it.
    virtual Result<> set_visible_areas(std::string_view label, std::optional<std::vector<Bounds>> areas) = 0;
    virtual std::optional<LogicalPosition> pointer() const = 0;  // the mouse, on the whole desktop

    virtual Result<> set_always_on_top(std::string_view label, bool on) = 0;
    // While it isn't always on top, it goes up and down with that window, just below it.
    virtual Result<> stay_below(std::string_view label, WindowId other) = 0;
    virtual std::optional<WindowId> native_handle(std::string_view label) const = 0;
    virtual bool exists(WindowId other) const = 0;

    // Its page begins anew with what it does whenever it is seen.
    virtual Result<> announce_showing(std::string_view label) = 0;
    // For the window's page. Channels are short names, see services/bridge/bridge.hpp.
    virtual Result<> tell(std::string_view label, std::string_view channel, Json value) = 0;
};

}
