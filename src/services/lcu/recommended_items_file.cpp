#include "services/lcu/recommended_items_file.hpp"
#include "base/core/atomic_file.hpp"

namespace tarnivel::lcu {

// What the connection knows is the lockfile, or the folder that it lies in.
static Result<fs::path> install_folder(const bridge::LcuConnection& connection) {
    if (!connection.lockfilePath) return fail("install_dir_unavailable");
    const fs::path& known = *connection.lockfilePath;
    std::error_code ignored;
    if (known.filename() != "lockfile" && fs::is_directory(known, ignored)) return known;
    if (!known.has_parent_path()) return fail("install_dir_unavailable");
    return known.parent_path();
}

Result<Json> write_recommended_item_set_file(const bridge::LcuConnection& connection, const Json& document) {
    const fs::path folder = TRY(install_folder(connection))
    / "Config" / "Global" / "Recommended";
    const fs::path path = folder / "!tarnivel-0.json";
    TRY(replace_json(path, document));

    Json removed = Json::array(), left = Json::array();
    const fs::path earlier = folder / "!dovrane-0.json";
    std::error_code error;
    if (fs::exists(earlier, error)) (fs::remove(earlier, error) ? removed : left).push(earlier.string());
    return Json::object({{"filePath", path.string()},
                         {"removedLegacyFilePaths", std::move(removed)},
                         {"legacyCleanupFailedFilePaths", std::move(left)}});
}

}
