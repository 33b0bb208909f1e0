#pragma once
#include "services/bridge/service_context.hpp"
#include "services/companion/presence_worker.hpp"

namespace tarnivel::companion {

// The worker's steps for this machine, the program's own record and its windows
PresenceSteps presence_steps(const bridge::ServiceContext& context);

}
