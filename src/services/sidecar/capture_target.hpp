#pragma once
#include <optional>
#include <string>
#include "platform/tracker/window_info.hpp"
#include "services/sidecar/sidecar_core.hpp"

// Which window the sidecar looks at
namespace tarnivel::sidecar {

// This program's tracker, as the sidecar knows it
inline constexpr std::string_view tracker_source = "tarnivel-overlay-tracker";

struct CaptureTargetChoice {
    Json target;  // null when there is none; the status says why
    std::string status;
    bool look_again = false;  // the tracker may have missed the game
};
CaptureTargetChoice choose_capture_target(const std::optional<WindowInfo>& tracked);

// For the window that is followed now. The tracker is asked to look again where that may help, now and then.
CaptureTargetChoice select_capture_target(SidecarCore& core);

// Tells the sidecar of its window when that has changed.
void sync_capture_target(const Scope& scope, SidecarCore& core, const SidecarRun& run);

}
