#pragma once
#include <vector>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// A reminder that has fired is noted in the recording of the match. Where it has a sound, the pages play it.
void emit_reminder_sounds(const bridge::ServiceContext& context, const std::vector<Json>& reminders);

// Lights of reminders and jungle calls, to every window and local client
void publish_reminder_lights(const bridge::ServiceContext& context, const std::vector<Json>& lights);

}
