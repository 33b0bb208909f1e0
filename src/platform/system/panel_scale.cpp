#include "platform/system/panel_scale.hpp"
#include <atomic>

namespace tarnivel {

static std::atomic<double> scale_of_panels = 1;

void set_panel_scale(double scale) { scale_of_panels = scale; }
double panel_scale() { return scale_of_panels; }

Result<std::vector<Monitor>> list_monitors_for_panels() {
    auto monitors = TRY(list_monitors());
    for (Monitor& monitor : monitors) monitor.scale *= panel_scale();
    return monitors;
}

}
