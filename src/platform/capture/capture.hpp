#pragma once
#include "platform/capture/region.hpp"

namespace tarnivel {

// What a part of a window's content shows, or all of it. The handle is text, "0x1a2b". A caller who prefers no way, or
// an unknown one, gets that of the environment, else the best.
Captured<CaptureSuccess> capture_window_region(std::string_view hwnd_text,
                                               const std::optional<ClientRegion>& region = {},
                                               std::string_view backend = {});
Captured<BgrFrame> capture_window_frame(std::string_view hwnd_text, const std::optional<ClientRegion>& region = {});

// Measures a window; fails when it has gone, is minimised or shows nothing.
Captured<CaptureTarget> parse_window_handle(std::string_view hwnd_text);

// Drops what is kept between captures of a window's region, so that the next one starts afresh.
void reset_region_capture_state();

}
