#pragma once
#include <cstdint>
#include "base/core/json.hpp"
#include "base/store/sqlite.hpp"

namespace tarnivel::match_store {

// Where the match database lies, how much is in it, and how far its migrations are.
Result<Json> build_storage_status(Database& database);

Result<std::int64_t> count_table_rows(Database& database, const char* table);  // never a name from outside

}
