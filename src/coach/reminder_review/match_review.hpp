#pragma once
#include "coach/reminders/library/session_review.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// Reviews the reminders of the match that has just ended, in a task of its own, and puts the answer into its session.
void start_reminder_review(const bridge::ServiceContext& context, ReviewRequest request);

}
