#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::mayhem {

void start_mayhem_recommendations(const bridge::ServiceContext& context);
void start_mayhem_recognition(const bridge::ServiceContext& context);  // reads the offered augments from the screen

}
