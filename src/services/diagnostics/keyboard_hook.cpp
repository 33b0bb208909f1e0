/*
 * Notes in atomics how the installation of the hook went and puts this, with the routing latency,
 * into one JSON snapshot.
 */
#include "services/diagnostics/keyboard_hook.hpp"

namespace tarnivel::diagnostics {

void KeyboardHook::record_keyboard_hook_installed() {
    installed_at_ms_ = clock_.unix_ms();
    runs_ = true;
    // Stored last here and read first in snapshot(): whoever sees succeeded also finds the time
    // already written.
    install_ = Install::succeeded;
}

void KeyboardHook::record_keyboard_hook_install_failed(std::int32_t error) {
    error_ = error;
    // A failed attempt leaves its time too, so the snapshot can tell when it was seen.
    installed_at_ms_ = clock_.unix_ms();
    install_ = Install::failed;
}

Json KeyboardHook::snapshot() const {
    const Install install = install_;
    const std::int64_t at = installed_at_ms_;
    return Json::object(
        {{"schemaVersion", "keyboard_hook_diagnostic_v1"},
         {"installSucceeded", install == Install::not_attempted ? Json() : Json(install == Install::succeeded)},
         {"installObservedAtUnixMs", at ? Json(at) : Json()},
         {"registrationHresult", install == Install::failed ? Json(error_.load()) : Json()},
         {"hookThreadRunning", runs_.load()},
         {"routing", routing_.to_json()},
         {"nextHook", LatencyCounter().to_json()}});  // here nobody waits behind us
}

}
