#pragma once
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/store/sqlite.hpp"

namespace tarnivel::match_store {

// Takes over what older files hold, once. Returns the storage status.
Result<Json> initialize_match_data_hub(const Scope& scope);

}
