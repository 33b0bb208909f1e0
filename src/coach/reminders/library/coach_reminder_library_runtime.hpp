#pragma once
#include "base/core/result.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// Counts the reminder library up, so that the running coach makes its rules anew. Fails with "runtime_unavailable"
// without a coach.
Result<> advance_reminder_library(const bridge::ServiceContext& context);

// Makes the rules anew from the library and the preferences, and announces it.
void rebuild_reminder_rules(const bridge::ServiceContext& context);

}
