#pragma once
#include <cstdint>
#include "base/core/json.hpp"
#include "base/store/sqlite.hpp"

namespace tarnivel::match_store {

// Removes what sources have delivered when it is older than 180 days, and what was used longest ago beyond 10 GiB;
// never that of a match with a protected file. The chosen matches and timelines themselves stay. Returns a report.
Result<Json> prune_source_snapshots();

Result<std::int64_t> raw_snapshot_bytes(Database& database);

}
