#pragma once
#include <stop_token>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// A tip for what has just happened in the match, ready to be shown; null when the backend wants none to be shown.
Result<Json> request_realtime_tip(const CoachServices& services, const Scope& scope, Json payload,
                                  const std::string& trigger, std::stop_token cancelled);

}
