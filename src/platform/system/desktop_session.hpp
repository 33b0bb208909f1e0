#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include "base/core/async.hpp"

namespace tarnivel {

// Whether the user can see his desktop
struct DesktopSessionStatus {
    bool active = false;  // else another user sits at the machine
    bool locked = false;
    std::optional<std::uint32_t> id = {};  // where the system numbers its sessions

    bool operator==(const DesktopSessionStatus&) const = default;
};

// Asks the system and waits for its answer, a moment at most. Nothing when it doesn't tell.
std::optional<DesktopSessionStatus> desktop_session_status();

// What the system tells by itself
struct SessionObserver {
    std::function<void(bool hears_session)> begun;  // false: it tells only of the machine's sleep
    std::function<void(bool asleep)> slept;         // the machine is about to sleep, or is awake again
    std::function<void(const DesktopSessionStatus&)> changed;
};
// First tells how the desktop is, then each change, until the scope ends. Fails when the system doesn't tell, or no
// longer.
Result<> follow_desktop_session(const Scope& scope, const SessionObserver& observer);

}
