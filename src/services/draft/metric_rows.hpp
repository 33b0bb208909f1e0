#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// The backend has several names for one figure. Pages find each under one name; what stands there already stays, also
// null.
namespace tarnivel::draft {

Json normalize_matchup_row(Json row);
Json normalize_role_metric_row(Json row, std::optional<std::string_view> role);

}
