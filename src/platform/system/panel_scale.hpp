#pragma once
#include "platform/system/monitors.hpp"

namespace tarnivel {

// The player may want the program's pages larger than the desktop does. Its panels over other programs grow by this,
// and on these monitors they are placed: the same, with the scale that panels have there.
void set_panel_scale(double scale);
double panel_scale();
Result<std::vector<Monitor>> list_monitors_for_panels();

}
