#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>
#include "base/core/async.hpp"

namespace tarnivel::recording {

// A recording whose video is to be searched for what nobody saw of the minimap
struct MinimapBackfillJob {
    std::int64_t game_id = 0;
    std::filesystem::path file;  // tells the worker what to do; in the recording's folder
};

struct BackfillSearch {
    std::string user_scope;
    std::filesystem::path worker;  // its executable
    std::vector<std::filesystem::path> roots;
    // The disk that the whole system waits for is left in peace.
    std::function<bool(const std::filesystem::path&)> is_on_system_drive;
};
// The next of this user's recordings, its job written. What is unsuitable goes to the folders to skip.
std::optional<MinimapBackfillJob> prepare_minimap_backfill_job(const Scope& scope, const BackfillSearch& search,
                                                               std::set<std::filesystem::path>& skipped);

}
