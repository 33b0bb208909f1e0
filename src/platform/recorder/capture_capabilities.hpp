#pragma once
#include <vector>
#include "platform/recorder/messages.hpp"
#include "platform/recorder/video_encoders.hpp"

namespace tarnivel::recorder {

// What this machine offers to recordings of a game's window.
struct CaptureCapabilities {
    bool has_encoder = false;           // videos can be made
    bool has_hardware_encoder = false;  // and without much of the processor's time
    bool wgc_supported = false;         // windows can be recorded as the screen has them
    bool borderless_allowed = false;    // and as their programs draw them, without what lies over them
    bool desktop_duplication_wanted = false;
    bool process_loopback_supported = false;  // the game's sound can be told from that of others
};

// Asks the display and the sound server anew each time.
CaptureCapabilities probe_capture_capabilities(bool desktop_duplication_wanted);
bool is_process_loopback_supported();  // this part alone

std::vector<CaptureRouteMode> plan_capture_routes(const CaptureCapabilities& capabilities);  // the best first

}
