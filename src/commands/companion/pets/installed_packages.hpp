#pragma once
#include <filesystem>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// What lies on the disk. Nothing is kept in memory and nothing written, so that every answer is as the folders are.
namespace tarnivel::pets {

namespace fs = std::filesystem;

inline constexpr std::string_view index_file_name = "tarnivel-install-index.json",
                                  installed_schema = "tarnivel_pet_package_installed_index_v1",
                                  policy_schema = "tarnivel_pet_package_local_policy_v1";

// Where pages load an asset from
std::string asset_url(std::string_view segment, std::string_view path);

// The record of the package that lies in this folder. Fails with a code that names it.
Result<Json> read_installed_pet_package(std::string_view segment, const fs::path& folder);
Result<Json> read_archived_pet_package(std::string_view archive_name, const fs::path& folder);

Result<Json> list_installed_pet_packages(const fs::path& root);
Result<Json> list_archived_pet_packages(const fs::path& root);

// What confirms a change: its action, the package's name and its version. Pages ask the player in his own language and
// send this.
std::string confirmation_phrase(std::string_view action, const Json& package);

}
