#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

// Programs that the desktop starts when the user signs in, each under an identifier of its own. The user may change
// them at any time in the desktop's settings.
namespace tarnivel {

// Whatever else starts it. Nothing when there is no entry, when it is switched off, or when the program gets arguments.
Result<std::optional<std::filesystem::path>> autostart_program(std::string_view identifier);

// The command is the program, perhaps behind another one that starts it.
Result<> add_autostart(std::string_view identifier, const std::string& title,
                       const std::vector<std::filesystem::path>& command);
Result<> remove_autostart(std::string_view identifier);  // fine when there was none

}
