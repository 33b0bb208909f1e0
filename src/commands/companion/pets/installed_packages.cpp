/*
 * Builds the records of installed and archived pet packages from the files in their folders. A
 * listing walks the root, hands each matching folder to a reader, and gathers what can't be read
 * as warnings beside the packages that can. The reader tests the folder's index and manifest
 * against the segment, then installed_entry() joins them with the assets found on the disk and the
 * local policy. Archives take the same path under the segment they had before, and get a few
 * fields of their own on top.
 */
#include "commands/companion/pets/installed_packages.hpp"
#include <fmt/format.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "commands/companion/pets/package_check.hpp"
#include "commands/companion/pets/package_names.hpp"
#include "services/overlays/assets/asset_protocol.hpp"

namespace tarnivel::pets {

namespace {

struct Policy {
    Json view;
    Json::Items warnings;
};

// Unless disabled is true, the reason and the time of disabling are null even if the file holds
// them, so a package that was switched on again doesn't show its old reason. The time of the last
// update is passed on either way. An empty Json gives the view of an enabled package.
Json policy_view(std::string_view segment, const fs::path& path, const Json& written) {
    const bool disabled = written["disabled"].as_bool().value_or(false);
    return Json::object(
        {{"schemaVersion", policy_schema},
         {"source", "local_takedown_policy"},
         {"packageSegment", segment},
         {"policyPath", path_text(path)},
         {"disabled", disabled},
         {"disabledReason", disabled ? text_or_null(manifest_text(written["disabledReason"], 240)) : Json()},
         {"disabledAtMs", disabled ? Json(written["disabledAtMs"].as_u64()) : Json()},
         {"updatedAtMs", written["updatedAtMs"].as_u64()},
         {"localOnly", true},
         {"noUpload", true},
         {"readOnly", true},
         {"noWrite", true}});
}

// One that can't be trusted disables nothing.
Policy read_pet_package_local_policy(std::string_view segment, const fs::path& folder) {
    const fs::path path = folder / policy_file_name;
    const auto untrusted = [&](std::string_view why) {
        return Policy{policy_view(segment, path, {}),
                      {fmt::format("installed_package_{}_local_policy_{}", segment, why)}};
    };
    std::error_code failed;
    // A missing policy file leaves the package enabled and gives no warning, unlike one that is
    // there but can't be used.
    if (!fs::is_regular_file(path, failed)) return {policy_view(segment, path, {}), {}};
    const auto text = read_file(path);
    if (!text) return untrusted("read_failed");
    const auto written = parse_json(*text);
    if (!written) return untrusted("invalid_json");
    if ((*written)["schemaVersion"] != Json(policy_schema)) return untrusted("schema_invalid");
    // A policy brought over from another package's folder has no effect here. For an archive the
    // segment is the one from before the archiving, so its own policy still fits.
    if ((*written)["packageSegment"] != Json(segment)) return untrusted("segment_mismatch");
    return {policy_view(segment, path, *written), {}};
}

// Those of the manifest's assets that are there
Json collect_installed_pet_assets(const Json& manifest, std::string_view segment, const fs::path& folder) {
    Json assets = Json::array();
    for (const Json& asset : manifest["assets"].items()) {
        const std::string path = normalize_package_path(manifest_text(asset["path"], 320));
        std::error_code failed;
        // The manifest is read from the disk anew, so its paths are checked again before they are
        // joined to the folder. An asset left out here shows up in missingInstalledAssetCount.
        if (!is_safe_package_path(path) || !fs::is_regular_file(folder / path, failed)) continue;
        assets.push(Json::object({{"id", manifest_text(asset["id"], 96)},
                                  {"kind", ascii_lower(manifest_text(asset["kind"], 40))},
                                  {"sourcePath", path},
                                  {"installedPath", fmt::format("{}/{}", install_directory(segment), path)},
                                  {"localPath", path_text(folder / path)},
                                  {"assetUrl", asset_url(segment, path)},
                                  {"sha256", asset_sha256(asset)}}));
    }
    return assets;
}

Json installed_entry(std::string_view segment, const fs::path& folder, const Json& index, Json manifest) {
    // Counted while the manifest is still here. Each listed asset gives at most one found, so the
    // subtraction below can't wrap: of 5 listed and 4 found, 1 is missing.
    const std::uint64_t asset_count = manifest["assets"].items().size();
    Json assets = collect_installed_pet_assets(manifest, segment, folder);
    const std::uint64_t installed_count = assets.size();
    Json urls = Json::object();
    for (const Json& asset : std::as_const(assets).items()) urls.set(text_of(asset["sourcePath"]), asset["assetUrl"]);
    auto [policy, warnings] = read_pet_package_local_policy(segment, folder);
    // An index without these counts is taken to stand for one manifest and as many files as assets
    // were found: with 4 of them, fileCount becomes 5. The numbers in the file may be of any size,
    // hence the saturating sum.
    const std::uint64_t manifest_files = index["manifestFileCount"].as_u64().value_or(1);
    const std::uint64_t asset_files = index["assetFileCount"].as_u64().value_or(installed_count);

    // The order of these fields matters: braces are evaluated from left to right, so what is read
    // from policy and urls has to stand before the line that moves them.
    Json entry = Json::object({{"schemaVersion", installed_schema},
                               {"source", "native_install_index"},
                               {"packageSegment", segment},
                               {"installDirectory", install_directory(segment)},
                               {"manifestTargetPath", manifest_target_path(segment)},
                               {"localInstallDirectory", path_text(folder)},
                               {"indexPath", path_text(folder / index_file_name)},
                               {"installedAtMs", index["installedAtMs"]},
                               {"disabled", policy["disabled"]},
                               {"disabledReason", policy["disabledReason"]},
                               {"disabledAtMs", policy["disabledAtMs"]},
                               {"localPolicy", std::move(policy)},
                               {"localPolicyWarnings", std::move(warnings)},
                               {"assetCount", asset_count},
                               {"installedAssetCount", installed_count},
                               {"missingInstalledAssetCount", asset_count - installed_count},
                               {"manifestFileCount", manifest_files},
                               {"assetFileCount", asset_files},
                               {"fileCount", saturating_sum(manifest_files, asset_files)},
                               {"assetUrlCount", urls.size()},
                               {"assetUrlByPath", std::move(urls)},
                               {"assets", std::move(assets)},
                               {"localOnly", true},
                               {"noUpload", true},
                               {"readOnly", true}});
    // The manifest's source becomes sourceLabel, since source already says where the record comes
    // from. The limits for id, name and version are the same as in PackageCheck.
    constexpr struct {
        std::string_view key, manifest_key;
        std::size_t characters;
    } texts[] = {{"id", "id", 96},
                 {"name", "name", 160},
                 {"version", "version", 80},
                 {"creator", "creator", 160},
                 {"license", "license", 160},
                 {"sourceLabel", "source", 240},
                 {"takedownContact", "takedown_contact", 240}};
    for (const auto& [key, manifest_key, most] : texts) entry.set(key, manifest_text(manifest[manifest_key], most));
    // Moved in last, since the texts above are read from it.
    entry.set("manifest", std::move(manifest));
    return entry;
}

// A field without text passes; one that has text must name the expected place once it is
// normalized.
bool names(const Json& written, const std::string& expected) {
    const auto text = written.as_text();
    return !text || normalize_package_path(*text) == expected;
}

using ReadPackage = Result<Json> (*)(std::string_view name, const fs::path& folder);

struct Found {
    Json::Items packages;
    std::vector<std::string> warnings;
};

// The folders are looked at while others may be at work on them: what has just been moved away is a warning.
Result<Found> read_packages(const fs::path& root, bool archived, ReadPackage read) {
    Found found;
    std::error_code failed;
    // Without a root nothing is installed, which gives an empty list and no error. A root that is
    // there but can't be opened fails the whole listing.
    if (!fs::exists(root, failed)) return found;
    fs::directory_iterator entry(root, failed);
    if (failed) return fail(fmt::format("read companion pet install root {}", path_text(root)));
    for (const fs::directory_iterator end; entry != end; entry.increment(failed)) {
        std::error_code gone;
        // Asks about the entry itself, so a link to a folder is passed over, and so is an entry
        // that has gone in the meantime.
        if (entry->symlink_status(gone).type() != fs::file_type::directory) continue;
        const std::string name = repair_utf8(entry->path().filename().native());
        // The name alone tells the kinds apart: archives are those with the removed prefix,
        // installed packages those without a dot in front.
        if (archived ? !name.starts_with(removed_prefix) : name.starts_with('.')) continue;
        if (auto package = read(name, entry->path()))
            found.packages.push_back(std::move(*package));
        else
            found.warnings.push_back(package.error().text());
    }
    // An error in increment() turns the iterator into the end and so leaves the loop. What was
    // read until then is kept, with a warning that something may be missing.
    if (failed)
        found.warnings.push_back(archived ? "archived_package_entry_read_failed"
                                          : "installed_package_entry_read_failed");
    return found;
}

Json list_answer(const fs::path& root, std::string_view schema, std::string_view source,
                 std::vector<std::string> warnings) {
    return Json::object({{"success", true},
                         {"schemaVersion", schema},
                         {"installedIndexSchemaVersion", installed_schema},
                         {"source", source},
                         {"installRoot", "companion-pets"},
                         {"localInstallRoot", path_text(root)},
                         {"warnings", std::move(warnings)},
                         {"localOnly", true},
                         {"noUpload", true},
                         {"readOnly", true},
                         {"noWrite", true}});
}

// Makes the order ignore case for ASCII letters: bear comes before Cat, which plain bytes would
// put first.
std::string sorted_name(const Json& package) { return ascii_lower(text_of(package["name"])); }

}

std::string asset_url(std::string_view segment, std::string_view path) {
    return overlays::overlay_asset_url(fmt::format("{}/{}", install_directory(segment), path));
}

Result<Json> read_installed_pet_package(std::string_view segment, const fs::path& folder) {
    const auto refuse = [&](std::string_view why) {
        return fail(fmt::format("installed_package_{}_{}", segment, why));
    };
    // Comes first, as the segment goes into the places that the index is compared with and into
    // the record.
    if (!is_safe_pet_package_segment(segment)) return refuse("unsafe_segment");

    std::error_code failed;
    if (!fs::is_regular_file(folder / index_file_name, failed)) return refuse("index_missing");
    const auto index_text = read_file(folder / index_file_name);
    if (!index_text) return refuse("index_read_failed");
    const auto parsed_index = parse_json(*index_text);
    if (!parsed_index) return refuse("index_invalid_json");
    const Json& index = *parsed_index;
    if (index["schemaVersion"] != Json(installed_schema)) return refuse("index_schema_invalid");
    // A folder whose index names another place, such as a copy under a new name, is refused.
    if (!names(index["installDirectory"], install_directory(segment))) return refuse("install_directory_mismatch");
    if (!names(index["manifestTargetPath"], manifest_target_path(segment))) return refuse("manifest_target_mismatch");

    // Hides the function manifest_text() until the end of this body.
    const auto manifest_text = read_file(folder / "manifest.json");
    if (!manifest_text) return refuse("manifest_read_failed");
    auto manifest = parse_json(*manifest_text);
    if (!manifest) return refuse("manifest_invalid_json");
    if (!manifest->is_object()) return refuse("manifest_must_be_object");
    return installed_entry(segment, folder, index, std::move(*manifest));
}

Result<Json> read_archived_pet_package(std::string_view archive_name, const fs::path& folder) {
    const auto archive = parse_work_folder(removed_prefix, archive_name);
    if (!archive) return fail(fmt::format("archived_package_{}_segment_invalid", archive_name));
    // The index inside an archive still names the place it was installed in, so it is read under
    // the old segment; under the archive's own name it would be refused.
    Json entry = TRY(read_installed_pet_package(archive->segment, folder));
    entry.set("source", "native_uninstall_archive");
    entry.set("archiveSegment", archive_name);
    entry.set("archivedDirectory", install_directory(archive_name));
    entry.set("localArchivedDirectory", path_text(folder));
    entry.set("archivedAtMs", archive->at_ms);
    entry.set("restoreDirectory", install_directory(archive->segment));
    for (const char* always : {"restorable", "readOnly", "noWrite"}) entry.set(always, true);
    return entry;
}

Result<Json> list_installed_pet_packages(const fs::path& root) {
    auto [packages, warnings] = TRY(read_packages(root, false, read_installed_pet_package));
    std::ranges::stable_sort(packages, {}, sorted_name);
    Json answer =
        list_answer(root, "tarnivel_pet_package_installed_list_v1", "native_install_index", std::move(warnings));
    answer.set("packageCount", packages.size());
    answer.set("packages", std::move(packages));
    return answer;
}

Result<Json> list_archived_pet_packages(const fs::path& root) {
    auto [archives, warnings] = TRY(read_packages(root, true, read_archived_pet_package));
    std::ranges::stable_sort(archives, {}, sorted_name);
    // The second stable sort puts the newest first and keeps the order by name among archives of
    // the same time: b at 5, a at 5 and c at 9 end up as c, a, b.
    std::ranges::stable_sort(archives, std::greater(),
                             [](const Json& archive) { return archive["archivedAtMs"].as_u64().value_or(0); });
    Json answer =
        list_answer(root, "tarnivel_pet_package_archived_list_v1", "native_uninstall_archive", std::move(warnings));
    answer.set("archiveCount", archives.size());
    answer.set("archives", std::move(archives));
    return answer;
}

// Falls back from the name to the id and then to a fixed word, and to a dash for the version, so
// neither part after the action is left empty. A package with the id cat and neither name nor
// version gives the action followed by cat and a dash.
std::string confirmation_phrase(std::string_view action, const Json& package) {
    const std::string_view name = first_nonempty_text(package, {"name", "id"}), version = text_of(package["version"]);
    return fmt::format("{} {} {}", action, name.empty() ? "角色包" : name, version.empty() ? "-" : version);
}

}
