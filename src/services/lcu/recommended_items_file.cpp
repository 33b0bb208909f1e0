/*
 * Puts an item set into the install folder of the connected client, then clears away the file left
 * under another name and reports both outcomes.
 */
#include "services/lcu/recommended_items_file.hpp"
#include "base/core/atomic_file.hpp"
#include "services/lcu/install_folders.hpp"

namespace tarnivel::lcu {

Result<Json> write_recommended_item_set_file(const bridge::LcuConnection& connection, const Json& document) {
    const auto installed = league_install_dir(connection);
    if (!installed) return fail("install_dir_unavailable");
    const fs::path folder = *installed / "Config" / "Global" / "Recommended";
    const fs::path path = folder / "!tarnivel-0.json";
    TRY(replace_json(path, document));

    Json removed = Json::array(), left = Json::array();
    const fs::path earlier = folder / "!dovrane-0.json";
    std::error_code error;
    // The new file is in place by now, so a failed removal only lands in the second list; a file
    // that isn't there lands in neither.
    if (fs::exists(earlier, error)) (fs::remove(earlier, error) ? removed : left).push(earlier.string());
    return Json::object({{"filePath", path.string()},
                         {"removedLegacyFilePaths", std::move(removed)},
                         {"legacyCleanupFailedFilePaths", std::move(left)}});
}

}
