/*
 * Installs a pet package into a folder of its own under the install root. The payload is read and
 * checked first: what is wrong with it comes back as an ordinary answer with success false, while
 * trouble with the disk comes back as a failed Result. The checked package goes into a staging
 * folder together with an index of its assets, and swap_in() then exchanges that folder for the
 * installed one. The index is built once and serves both the file and the answer.
 */
#include "commands/companion/pets/installation.hpp"
#include <fmt/format.h>
#include <set>
#include "base/core/atomic_file.hpp"
#include "commands/companion/pets/installed_packages.hpp"
#include "commands/companion/pets/package_files.hpp"
#include "commands/companion/pets/package_names.hpp"

namespace tarnivel::pets {

namespace {

constexpr std::string_view install_result_schema = "tarnivel_pet_package_install_result_v1";

// Carries the same schema and marks as the answer of install_pet_package(), so a page can tell the
// two apart by success alone. There can be several codes, since the check goes on after the first
// one.
Json refuse_installation(std::vector<std::string> errors) {
    return Json::object({{"success", false},
                         {"schemaVersion", install_result_schema},
                         {"errors", std::move(errors)},
                         {"warnings", Json::array()},
                         {"localOnly", true},
                         {"noUpload", true},
                         {"requiresUserConfirmation", true},
                         {"requiredFlag", installing_switch}});
}

Result<> write_flushed(const fs::path& path, std::string_view content) {
    FileWriter file = TRY(FileWriter::create(path));
    TRY(file.write(content));
    return file.flush_to_disk();
}

// A folder that exists already is no error for create_directories(), so files that share a parent
// can each ask for it.
Result<> make_folders(const fs::path& folder, std::string_view label) {
    std::error_code failed;
    fs::create_directories(folder, failed);
    if (failed) return fail(fmt::format("create companion pet {} {}", label, path_text(folder)));
    return {};
}

Json installed_assets(const CheckedPackage& package, const fs::path& folder) {
    Json assets = Json::array();
    for (const CheckedAsset& asset : package.assets) {
        // The pointer is used without a test: match_assets() refuses a package that has an asset
        // without a file. A CheckedPackage put together in another way has to keep that rule.
        const CheckedFile& file = *package.find_file(asset.path);
        assets.push(
            Json::object({{"id", asset.id},
                          {"kind", asset.kind},
                          {"sourcePath", asset.path},
                          {"installedPath", fmt::format("{}/{}", install_directory(package.segment), asset.path)},
                          {"localPath", path_text(folder / asset.path)},
                          {"assetUrl", asset_url(package.segment, asset.path)},
                          {"sizeBytes", file.content.size()},
                          {"sha256", file.sha256}}));
    }
    return assets;
}

// Expects the folder where the package will end up, not the staging one: the localPath of each
// asset goes into the index and would otherwise point to a folder that is moved away.
Json install_index(const CheckedPackage& package, const fs::path& folder, std::uint64_t now_ms) {
    Json urls = Json::object();
    for (const CheckedAsset& asset : package.assets) urls.set(asset.path, asset_url(package.segment, asset.path));
    return Json::object({{"schemaVersion", installed_schema},
                         {"source", "native_install"},
                         {"installedAtMs", now_ms},
                         {"installDirectory", install_directory(package.segment)},
                         {"manifestTargetPath", manifest_target_path(package.segment)},
                         {"assetCount", package.assets.size()},
                         {"installedAssetCount", package.assets.size()},
                         {"manifestFileCount", std::ranges::count(package.files, true, &CheckedFile::is_manifest)},
                         {"assetFileCount", std::ranges::count(package.files, true, &CheckedFile::is_asset)},
                         {"assetUrlByPath", std::move(urls)},
                         {"assets", installed_assets(package, folder)},
                         {"localOnly", true},
                         {"noUpload", true}});
}

// All of it is on the disk before it takes the old one's place: after a power cut it would else consist of empty files.
Result<> write_package(const CheckedPackage& package, const Json& index, const fs::path& staging) {
    std::set<fs::path> folders{staging};
    for (const CheckedFile& file : package.files) {
        if (file.path == index_file_name) continue;  // of another installation
        const fs::path target = staging / file.path;
        TRY(make_folders(target.parent_path(), "file parent"));
        // Collects each folder above the file until it meets one already in the set; staging is
        // there from the start and stops it. For staging/a/b/c.png it adds staging/a/b and
        // staging/a, and a later staging/a/d.png adds nothing.
        for (fs::path folder = target.parent_path(); folders.insert(folder).second;) folder = folder.parent_path();
        TRY(in(fmt::format("write companion pet file {}", path_text(target)), write_flushed(target, file.content)));
    }
    const fs::path index_path = staging / index_file_name;
    TRY(in(fmt::format("write companion pet install index {}", path_text(index_path)),
           write_flushed(index_path, index.to_pretty_text())));
    // A new file's name is kept by its folder, so the folders are flushed too, after the last file
    // has been put into them.
    for (const fs::path& folder : folders)
        TRY(in(fmt::format("write companion pet file {}", path_text(folder)), flush_to_disk(folder)));
    return {};
}

// Says whether there was an old one.
Result<bool> swap_in(const fs::path& staging, const fs::path& folder, const fs::path& rollback) {
    // Asked before the first move, since the folder is gone from its place after it.
    const bool replaces = is_there(folder);
    // A leftover under this name must go first. If that fails, nothing has been moved yet and the
    // installed package stays as it is.
    TRY(remove_path_if_exists(rollback));
    if (replaces)
        TRY(in(fmt::format("backup existing companion pet install {}", path_text(folder)),
               move_folder(folder, rollback)));
    // If the new folder can't take its place, the old one is moved back. The caller gets the
    // activation error when that works or when there is nothing to restore; a failed restoring is
    // reported as such, with the cause of the first failure in its text.
    if (const auto moved = move_folder(staging, folder); !moved) {
        if (replaces && is_there(rollback) && !move_folder(rollback, folder))
            return fail(fmt::format("restore previous companion pet install {} after activation failed: {}",
                                    path_text(folder), moved.error().text()));
        return fail(fmt::format("activate companion pet install {}", path_text(folder)));
    }
    // The new package is in place by now, so a failure here doesn't turn the installation into a
    // failed one.
    static_cast<void>(remove_path_if_exists(rollback));  // the next change tries again
    return replaces;
}

}

Result<Json> install_from_payload(const Json& payload, const fs::path& root, std::uint64_t now_ms) {
    const auto read = InstallPayload::read(payload);
    if (!read) return refuse_installation({"install_payload_invalid"});
    auto package = validate_pet_install_payload(*read);
    if (!package) return refuse_installation(std::move(package.error()));
    return install_pet_package(*package, root, now_ms);
}

Result<Json> install_pet_package(const CheckedPackage& package, const fs::path& root, std::uint64_t now_ms) {
    TRY(make_folders(root, "install root"));
    const fs::path folder = root / package.segment;
    const fs::path staging = root / work_folder_name(installing_prefix, package.segment, now_ms);
    const fs::path rollback = root / work_folder_name(rollback_prefix, package.segment, now_ms);
    // What an earlier attempt left under this name would otherwise be moved into place along with
    // the new files.
    TRY(remove_path_if_exists(staging));
    TRY(make_folders(staging, "staging dir"));
    const Json index = install_index(package, folder, now_ms);
    TRY(write_package(package, index, staging));
    const bool replaced = TRY(swap_in(staging, folder, rollback));

    Json answer = Json::object({{"success", true},
                                {"schemaVersion", install_result_schema},
                                {"source", "native_install"},
                                {"localInstallDirectory", path_text(folder)},
                                {"indexPath", path_text(folder / index_file_name)},
                                {"fileCount", package.files.size()},
                                {"totalBytes", package.total_bytes},
                                {"confirmationPhrase", package.confirmation_phrase},
                                {"localOnly", true},
                                {"noUpload", true},
                                {"requiresUserConfirmation", true},
                                {"replacedExistingInstall", replaced},
                                {"requiredFlag", installing_switch}});
    // Copied from the index, so that the answer can't differ from what was written to the disk.
    for (const char* same : {"installedAtMs", "installDirectory", "manifestTargetPath", "manifestFileCount",
                             "assetFileCount", "assetCount", "installedAssetCount", "assetUrlByPath", "assets"})
        answer.set(same, index[same]);
    return answer;
}

}
