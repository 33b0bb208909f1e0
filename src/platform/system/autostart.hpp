#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/result.hpp"

// Programs that the desktop starts when the user signs in, each under an identifier of its own. The user may change
// them at any time in the desktop's settings.
namespace tarnivel {

// Nothing when there is no entry, when it is switched off, or when it starts more than a bare program.
Result<std::optional<std::filesystem::path>> autostart_program(std::string_view identifier);

Result<> add_autostart(std::string_view identifier, const std::string& title, const std::filesystem::path& program);
Result<> remove_autostart(std::string_view identifier);  // fine when there was none

}
