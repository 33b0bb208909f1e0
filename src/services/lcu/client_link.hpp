#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::lcu {

// Looks for the League client and follows it, from now to the end of the program.
void start_lcu_detector(const bridge::ServiceContext& context);

// Where the match history services are; the cached or built-in list stays when the backend doesn't answer.
void refresh_sgp_config(const bridge::ServiceContext& context);

}
