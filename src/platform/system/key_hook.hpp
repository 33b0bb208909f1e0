#pragma once
#include <functional>
#include <memory>
#include "base/core/async.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// A key that went down or up, whichever window has the keyboard. Repeats of a held key are none.
struct KeyAction {
    std::uint32_t key = 0;  // a virtual-key code of Windows
    bool is_press = false;
    bool operator==(const KeyAction&) const = default;
};

// Follows the keyboard of the whole desktop on a connection of its own, and keeps no key from anybody.
class KeyHook {
public:
    // Fails with "no_display", or with "input_unavailable" where the desktop can't do this.
    static Result<std::unique_ptr<KeyHook>> open();
    ~KeyHook();

    // On a thread of its own, until the scope ends. Fails when the display goes away.
    Result<> serve(const Scope& scope, const std::function<void(const KeyAction&)>& follow);

private:
    struct Connection;
    explicit KeyHook(std::unique_ptr<Connection> connection);
    std::unique_ptr<Connection> connection_;
};

}
