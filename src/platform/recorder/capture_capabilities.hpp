#pragma once
#include <vector>
#include "platform/recorder/messages.hpp"
#include "platform/recorder/video_encoders.hpp"

namespace tarnivel::recorder {

// What this machine offers to recordings of a game's window.
struct CaptureCapabilities {
    bool has_encoder = false;           // videos can be made
    bool has_hardware_encoder = false;  // and without much of the processor's time
    bool can_see_windows = false;       // windows can be recorded as the screen has them
    bool has_own_pictures = false;      // and as their programs draw them, without what lies over them
    bool part_of_screen_wanted = false;
    bool game_sound_alone = false;  // the game's sound can be told from that of others
};

// Asks the display and the sound server anew each time.
CaptureCapabilities probe_capture_capabilities(bool part_of_screen_wanted);
bool can_record_game_sound_alone();  // this part alone

std::vector<CaptureRouteMode> plan_capture_routes(const CaptureCapabilities& capabilities);  // the best first

}
