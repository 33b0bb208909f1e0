#pragma once
#include "base/core/json.hpp"

// Champions that the draft's analysis recommends or warns of, as friends see them. Empty records for what isn't known.
namespace tarnivel::rooms {

Json top_pick_record(const Json& pick);
Json top_pick_list(const Json& picks, std::size_t limit);
Json kpi_record(const Json& indicators);
Json ranked_pick_ban_entry(const Json& entry);  // null for what isn't shown

}
