#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::mayhem {

void start_mayhem_recommendations(const bridge::ServiceContext& context);
void start_mayhem_recognition(const bridge::ServiceContext& context);  // reads the offered augments from the screen
bool mayhem_recognition_active(const bridge::BridgeState& bridge);     // it sees them at this moment

}
