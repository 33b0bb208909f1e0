#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"
#include "platform/system/bounds.hpp"

// The top-level windows of all programs on the user's display.
namespace tarnivel {

using WindowId = std::uint64_t;

struct DesktopWindow {
    WindowId id = 0;
    std::uint32_t pid = 0;  // 0 when the window doesn't say
    std::string title;
    std::string class_name;
    Bounds bounds;  // without the frame that the window manager draws
    Bounds with_frame;
    bool visible = false;  // also when it is minimised or on another desktop
    bool minimized = false;
    bool drawn = false;  // the display has its content: neither minimised nor on another desktop
    bool full_screen = false;
    bool managed = false;             // the window manager looks after it; menus and overlays look after themselves
    bool belongs_to_desktop = false;  // its background, or a panel
    bool has_icon = false;
    WindowId frame = 0;  // what the window manager has put around it, else itself; known in lists
};

// From the top of the stacking order down, hidden ones included. Fails with "no_display" when there is none.
Result<std::vector<DesktopWindow>> list_windows();
std::optional<DesktopWindow> find_window(WindowId id);  // nothing once it has gone
std::optional<WindowId> active_window();
bool is_d3d_fullscreen_active();  // the program in front has the screen to itself

// Shows the window again if it was minimised, or hidden by a program that answers restore requests, and brings it to
// the front with the keyboard focus. Done when the desktop was asked; it may still refuse.
Result<> restore_and_focus(WindowId id);

// Lets other processes bring back this program's hidden windows, for which there is no general way. Called once, on the
// user-interface thread, after its toolkit has been set up.
void answer_restore_requests();

}
