#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::match_store {

inline constexpr std::string_view match_overview_schema = "match_evidence_bundle_v1";

// Everything that the database holds of one match: match and timeline with their sources and conflicts, what was
// derived from them, and the files that belong to it. None when it has neither match nor timeline.
Result<std::optional<Json>> read_match_overview(std::string_view account_key, std::int64_t game_id);

}
