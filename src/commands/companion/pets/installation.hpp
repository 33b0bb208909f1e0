#pragma once
#include <cstdint>
#include <filesystem>
#include "commands/companion/pets/package_check.hpp"

namespace tarnivel::pets {

inline constexpr const char* installing_switch = "TARNIVEL_COMPANION_PET_PACKAGE_INSTALL_ENABLED";

Result<Json> install_from_payload(const Json& payload, const std::filesystem::path& root, std::uint64_t now_ms);

// Writes the whole package beside its place, and only then moves it there. Until then the old one of the same version
// stays, and after a crash recover_pet_package_root() brings it back.
Result<Json> install_pet_package(const CheckedPackage& package, const std::filesystem::path& root,
                                 std::uint64_t now_ms);

}
