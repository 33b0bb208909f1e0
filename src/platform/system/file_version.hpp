#pragma once
#include <filesystem>
#include <optional>
#include <string>

namespace tarnivel {

// The version that a Windows program carries among its resources: "16.15.641.5178". Nothing for files without one; a
// damaged file costs no more than a short look.
std::optional<std::string> windows_file_version(const std::filesystem::path& path);

}
