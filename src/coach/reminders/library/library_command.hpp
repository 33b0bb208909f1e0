#pragma once
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// The library as the pages see and change it; web/src/areas/reminders/reminder_library.ts has the same from their side.
namespace tarnivel::coach {

// All that a request's `action` can name. Most answers are the next snapshot.
Result<Json> reminder_library_command(const bridge::ServiceContext& context, const Json& request);

Result<Json> reminder_library_snapshot(const bridge::ServiceContext& context);

}
