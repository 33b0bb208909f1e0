#pragma once
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::reader {

// The answer to a request for a reminder (service/README.md). Nothing for what isn't understood.
std::optional<Json> reply_to_reminder(const Json& request);

}
