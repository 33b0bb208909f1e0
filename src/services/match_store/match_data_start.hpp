#pragma once
#include "base/core/json.hpp"

namespace tarnivel::match_store {

// Opens the match database and brings it up to date. Returns its storage status.
Result<Json> initialize_match_data_hub();

}
