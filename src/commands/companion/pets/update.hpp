#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel::pets {

Json disabled_update_result();  // nobody has switched it on

// Installs a newer version beside the old one, which stays as the way back, and puts it on if that is wanted.
Result<Json> run_pet_package_update(const Json& payload, const std::filesystem::path& root, std::uint64_t now_ms,
                                    std::vector<std::string> recovery_notes);

}
