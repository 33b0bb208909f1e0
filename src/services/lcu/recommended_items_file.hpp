#pragma once
#include "base/core/json.hpp"
#include "services/bridge/lcu_connection.hpp"

namespace tarnivel::lcu {

// Writes an item set where the game looks for recommended items, and removes the one of the program's earlier name.
// Gives {filePath, removedLegacyFilePaths, legacyCleanupFailedFilePaths}; fails with "install_dir_unavailable" when the
// client's folder isn't known, else with the system's text.
Result<Json> write_recommended_item_set_file(const bridge::LcuConnection& connection, const Json& document);

}
