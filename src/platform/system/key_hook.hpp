#pragma once
#include <functional>
#include <memory>
#include "base/core/async.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// A key, or a button of the mouse, that went down or up, whichever window gets it. Repeats of a held key are none.
struct KeyAction {
    std::uint32_t key = 0;  // a virtual-key code of Windows; it has some for the mouse's buttons as well
    bool is_press = false;
    int wheel = 0;  // no key but a turn of the mouse's wheel: 120 for each notch, positive away from the user
    bool operator==(const KeyAction&) const = default;
};

// Follows the keyboard and the mouse's buttons of the whole desktop on a connection of its own, and keeps nothing from
// anybody.
class KeyHook {
public:
    // Fails with "no_display", or with "input_unavailable" where the desktop can't do this.
    static Result<std::unique_ptr<KeyHook>> open();
    ~KeyHook();

    // On a thread of its own, until the scope ends. Fails when the display goes away.
    Result<> serve(const Scope& scope, const std::function<void(const KeyAction&)>& follow);

    // From any thread, while it is served
    bool is_down(std::uint32_t key) const;

private:
    struct Connection;
    explicit KeyHook(std::unique_ptr<Connection> connection);
    std::unique_ptr<Connection> connection_;
};

}
