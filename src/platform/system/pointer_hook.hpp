#pragma once
#include <memory>
#include "base/core/async.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// What the user does with the left button and the wheel, whichever window the pointer is over.
struct PointerAction {
    enum class Kind { move, press, release, wheel };
    Kind kind = Kind::move;
    int x = 0, y = 0;                // on the screen
    int wheel = 0;                   // 120 for each notch, positive away from the user
    bool other_button_down = false;  // the right or the middle one
    bool passed_on = false;          // that window has it already, so there is nothing to decide
    bool operator==(const PointerAction&) const = default;
};

// Decides whether that window gets them. The pointer of the whole desktop stands still until `keeps` has answered: it
// waits for nobody, not even for a lock.
class PointerGuard {
public:
    virtual ~PointerGuard() = default;

    // True keeps a press or a turn of the wheel from the window. After a kept press the moves and the release come here
    // alone. For a move: whether a press at this place might be kept; only there are presses asked about at all.
    virtual bool keeps(const PointerAction& action) = 0;

    // The answer has been given, and the mouse goes on: now there is time to tell others.
    virtual void answered() = 0;
};

// Follows the mouse of the whole desktop on a connection of its own.
class PointerHook {
public:
    // Fails with "no_display", with "pointer_taken" when another program keeps the buttons to itself, or with
    // "pointer_unavailable" where the desktop can't do this.
    static Result<std::unique_ptr<PointerHook>> open();
    ~PointerHook();

    // On a thread of its own, until the scope ends. Fails when the display goes away. The mouse is free afterwards.
    Result<> serve(const Scope& scope, PointerGuard& guard);

    // From any thread: what the guard keeps has changed, so it is asked again about the place where the pointer rests.
    void look_again();

private:
    struct Connection;
    explicit PointerHook(std::unique_ptr<Connection> connection);
    std::unique_ptr<Connection> connection_;
};

}
