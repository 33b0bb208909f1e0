#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Whether the game could be recorded now, and how, as pages show it ("tarnivel_recording_capture_capabilities_v1").
// The window is named by the tracker's text for it; nothing while there is none. What the machine offers is asked
// once, and while there is a game every 30 seconds at most.
Json capture_capability_report(std::optional<std::string_view> window);

}
