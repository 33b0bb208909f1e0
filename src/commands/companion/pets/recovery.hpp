#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel::pets {

// What an update writes down while it is at work
std::filesystem::path update_transaction_path(const std::filesystem::path& root);
inline constexpr std::string_view update_schema = "tarnivel_pet_package_update_result_v1";

// Ends or takes back what was at work when the program ended, so that each change begins with whole packages. Says what
// it did.
Result<std::vector<std::string>> recover_pet_package_root(const std::filesystem::path& root, std::uint64_t now_ms);

}
