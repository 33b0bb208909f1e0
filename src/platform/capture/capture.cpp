#include "platform/capture/capture.hpp"
#include "base/core/missing.hpp"

namespace tarnivel {

Result<BgrFrame> capture_window_region(WindowId, const Bounds&) { return missing<"capture: regions of windows">(); }

void reset_region_capture_state() { missing<"capture: regions of windows">(); }

}
