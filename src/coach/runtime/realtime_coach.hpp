#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The coach that ticks once a second, from now to the end of the program.
void start_realtime_coach(const bridge::ServiceContext& context);

}
