#pragma once
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// What the player wants of his reminders, said or typed in his own words, and each further step of that talk. The
// answer says whether the line was about reminders at all ("handled").
Result<Json> handle_reminder_voice_op(const bridge::ServiceContext& context, const Json& request,
                                      std::string_view origin);

}
