#pragma once
#include <cstdint>
#include <filesystem>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel::pets {

// Keeps the companion from wearing a package that stays installed, or allows it again.
Result<Json> apply_pet_package_policy(const Json& payload, const std::filesystem::path& root, std::uint64_t now_ms);

}
