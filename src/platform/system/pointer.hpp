#pragma once
#include <functional>
#include <optional>
#include "platform/system/bounds.hpp"

namespace tarnivel {

// The mouse on the user's display, whichever window it is over.
struct PointerState {
    int x = 0, y = 0;
    bool primary_down = false;  // the left button
    bool escape_down = false;   // by which the user gives up what he does with the mouse
    bool operator==(const PointerState&) const = default;
};

// Answers, without waiting for anybody, as often as it is called; nothing when there is no display.
using PointerReader = std::function<std::optional<PointerState>()>;
PointerReader watch_pointer();

}
