#pragma once
#include <string_view>
#include "coach/reminders/authoring/reminder_request.hpp"

namespace tarnivel::coach {

// Of enemies it can't be known when they reach a level or recall, and of friends it can; "in five minutes" is known in
// a match alone. Once it is clear what a phrase is about, the player is told why he gets something near, or no longer
// is.
void heed_near_moment(LocalReminderRequest& request, std::string_view said, std::string_view meant);

}
