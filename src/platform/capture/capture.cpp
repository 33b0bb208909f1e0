#include "platform/capture/capture.hpp"
#include "base/core/missing.hpp"

namespace tarnivel {

void reset_region_capture_state() { missing<"capture: regions of windows">(); }

}
