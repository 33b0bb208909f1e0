#pragma once
#include "platform/capture/capture_diagnostics.hpp"
#include "platform/capture/capture_statistics.hpp"
#include "platform/capture/capture_target.hpp"

namespace tarnivel {

// What a part of a window's content shows, or all of it. The handle is text, "0x1a2b". A caller who prefers no way, or
// an unknown one, gets that of the environment, else the best: the window's own picture, without what lies over it.
Captured<CaptureSuccess> capture_window_region(std::string_view hwnd_text,
                                               const std::optional<ClientRegion>& region = {},
                                               std::string_view backend = {});
// The same, of a window that was measured just now
Captured<CaptureSuccess> capture_window_region(const CaptureTarget& target, const ClientRegion& region,
                                               std::string_view backend);
Captured<BgrFrame> capture_window_frame(std::string_view hwnd_text, const std::optional<ClientRegion>& region = {});

// A part of the screen with all that lies on it, the pointer included; or the primary monitor.
Captured<BgrFrame> capture_display(const Bounds& part);
Captured<BgrFrame> capture_primary_display();

// Drops what is kept between captures of a window's region, so that the next one starts afresh.
void reset_region_capture_state();

// The same when somebody takes pictures for something else than before, such as another match.
void set_capture_context_identity(std::uint64_t identity);

CaptureDiagnostics capture_diagnostics_snapshot();
CaptureStatistics& capture_statistics();

}
