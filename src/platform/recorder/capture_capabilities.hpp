#pragma once
#include <string>
#include <vector>
#include "platform/recorder/messages.hpp"

namespace tarnivel::recorder {

// What this machine offers to recordings of a game's window.
struct CaptureCapabilities {
    std::vector<std::string> video_encoders;  // that can be tried, the best first
    bool has_hardware_encoder = false;        // whether one of them works on the graphics card
    bool wgc_supported = false;               // windows can be recorded as the screen has them
    bool borderless_allowed = false;          // and as their programs draw them, without what lies over them
    bool desktop_duplication_wanted = false;
    bool process_loopback_supported = false;  // the game's sound can be told from that of others
};

// Asks the display, the sound server and the encoders' drivers anew each time.
CaptureCapabilities probe_capture_capabilities(bool desktop_duplication_wanted);
bool is_process_loopback_supported();  // this part alone

std::vector<CaptureRouteMode> plan_capture_routes(const CaptureCapabilities& capabilities);  // the best first

}
