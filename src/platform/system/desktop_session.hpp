#pragma once
#include <optional>

namespace tarnivel {

// Whether the user can see his desktop
struct DesktopSessionStatus {
    bool active = false;  // else another user sits at the machine
    bool locked = false;
};

// Asks the system and waits for its answer, a moment at most. Nothing when it doesn't tell.
std::optional<DesktopSessionStatus> desktop_session_status();

}
