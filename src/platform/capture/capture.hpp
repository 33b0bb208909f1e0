#pragma once

namespace tarnivel {

// Drops what is kept between captures of a window's region, so that the next one starts afresh.
void reset_region_capture_state();

}
