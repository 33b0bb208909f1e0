#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The program's own lessons stand on the main overlay: they are given from here until its window is closed.
void show_lessons_on_main_overlay(const bridge::ServiceContext& context);

}
