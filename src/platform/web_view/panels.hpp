#pragma once
#include "platform/web_view/application.hpp"

namespace tarnivel {

// All panels over other programs, also those that are there already: see platform/system/panel_scale.hpp.
void scale_panels(Application& application, double scale);

}
