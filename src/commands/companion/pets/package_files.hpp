#pragma once
#include <filesystem>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// Steps on the disk whose failures pages know by their texts
namespace tarnivel::pets {

namespace fs = std::filesystem;

Result<> remove_path_if_exists(const fs::path& path);            // a folder with all that is in it
Result<> move_folder(const fs::path& from, const fs::path& to);  // survives a power cut once it is done
bool is_there(const fs::path& path);

// In one step: readers see the old document or the new one. The label says which one couldn't be written.
Result<> write_json_document(const fs::path& path, const Json& document, std::string_view label);

// Both followed through their links
Result<bool> lies_in_root(const fs::path& folder, const fs::path& root, std::string_view label);

}
