#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// A review that waited for the user to sign in again.
void retry_pending_debrief_after_auth(const bridge::ServiceContext& context);

}
