#pragma once
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::reader {

// "30 seconds", "when I'm back", "both": the answer to the question that a draft is waiting for, put into it. Nothing
// where that isn't one.
std::optional<Json> completed_draft(const Json& request, std::string_view said);

}
