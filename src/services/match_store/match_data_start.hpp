#pragma once
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/store/sqlite.hpp"

namespace tarnivel::match_store {

// When the program starts. A file that is no database any more is put aside under another name, and a new one begun.
// The connection stays open, and idle, as long as the program runs: with it others can read on a full disk, and none of
// them is the last one, which would have to write everything into the main file when it closes.
Result<Database> begin_match_data();

// Takes over what older files hold, once. Returns the storage status.
Result<Json> initialize_match_data_hub(const Scope& scope);

}
