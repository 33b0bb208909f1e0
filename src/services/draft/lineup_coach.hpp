#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::draft {

// The plan for a complete line-up comes by itself, later than the advice on picks. This puts it into that result,
// where pages look for it. Nothing when the answer has no plan.
std::optional<Json> merge_lineup_strategy(Json result, const Json& answer);

// The first thing that the line-up's coach says in a result; nothing when it has none yet.
std::optional<std::string> lineup_coach_line(const Json& result);

}
