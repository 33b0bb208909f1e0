#pragma once
#include <utility>
#include <vector>
#include "coach/reminders/library/reminder_runtime.hpp"
#include "services/bridge/service_context.hpp"

// The session of the signed-in user's match, as the pages and the tick reach it.
namespace tarnivel::coach {

// While a signed-in user plays
bool reminder_runtime_active(const bridge::ServiceContext& context);

// Brought up to date first: what belonged to another match is gone. Hold it for short steps only, and take nothing of
// the live coach's state meanwhile.
using LockedReminderSession = decltype(std::declval<Guarded<ReminderSession>&>().lock());
LockedReminderSession lock_reminder_session(const bridge::ServiceContext& context);

// What has just fired, from the tick
void record_session_notices(const bridge::ServiceContext& context, const std::vector<Json>& fired);

}
