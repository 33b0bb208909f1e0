#pragma once
#include <string>
#include "base/core/result.hpp"
#include "platform/system/windows.hpp"

namespace tarnivel {

// The icon by which the player knows a window's program, as PNG with both sides this long. Fails with
// "application_icon_source_unavailable" when the window has none, else with what couldn't be done.
Result<std::string> window_icon(WindowId id, int size);

}
