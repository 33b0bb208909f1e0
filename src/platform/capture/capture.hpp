#pragma once
#include "base/core/result.hpp"
#include "platform/capture/frame.hpp"
#include "platform/system/windows.hpp"

namespace tarnivel {

// What a part of a window shows, in pixels from its own corner.
Result<BgrFrame> capture_window_region(WindowId window, const Bounds& region);

// Drops what is kept between captures of a window's region, so that the next one starts afresh.
void reset_region_capture_state();

}
