#pragma once
#include <string_view>
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The coach that ticks once a second, from now to the end of the program.
void start_realtime_coach(const bridge::ServiceContext& context);

// Forgets what it knows of the running match and begins anew.
void reset_live_state(const bridge::ServiceContext& context, std::string_view reason);

}
