#pragma once
#include "platform/capture/region.hpp"

namespace tarnivel {

// Measures a window; fails when it has gone, is minimised or shows nothing. The handle is text, "0x1a2b" or decimal.
Captured<CaptureTarget> parse_window_handle(std::string_view hwnd_text);

}
