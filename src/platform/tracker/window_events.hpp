#pragma once
#include <memory>
#include "base/core/async.hpp"
#include "platform/system/windows.hpp"

namespace tarnivel {

// What has happened since the last look.
struct WindowChanges {
    bool desktop = false;  // another window has the focus, or windows have come or gone
    // Of the watched window
    bool destroyed = false;
    bool minimized = false;  // or restored
    bool moved = false;      // or resized
};

// The desktop tells of its changes; nobody has to ask over and over.
class WindowEvents {
public:
    virtual ~WindowEvents() = default;
    virtual void watch(std::optional<WindowId> window) = 0;  // this one and no other
    virtual void wake() = 0;                                 // ends a wait; from any thread

    // Returns once there is something to tell. Fails when the scope ends or the display has gone.
    virtual Result<WindowChanges> wait(const Scope& scope) = 0;

    static Result<std::unique_ptr<WindowEvents>> open();  // "no_display" when there is none
};

}
