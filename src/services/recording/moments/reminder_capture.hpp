#pragma once
#include <string_view>
#include "base/core/async.hpp"

namespace tarnivel::recording {

struct Recorder;

// While a reminder shows, the overlay hands over how it looks and sounds. The payload names it by `gameId`, `fireId`
// and `ruleId`; its `action` is "check", "frame" (then answers {tick, sampled}), "confirm" or "audio". True when that
// was taken; null when it isn't wanted.
Json handle_reminder_capture(Recorder& recorder, std::string_view window, const Json& payload, const Scope& scope);

}
