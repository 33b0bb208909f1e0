#pragma once
#include <cstdint>
#include <filesystem>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// Nothing is deleted: a removed package is moved aside, and can come back.
namespace tarnivel::pets {

Result<Json> uninstall_pet_package(const Json& payload, const std::filesystem::path& root, std::uint64_t now_ms);
Result<Json> restore_pet_package(const Json& payload, const std::filesystem::path& root);

}
