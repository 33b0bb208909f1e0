#pragma once
#include <filesystem>
#include <string_view>
#include "base/core/result.hpp"
#include "platform/system/child_process.hpp"

// What the user's desktop does for us.
namespace tarnivel {

// In the user's browser or mail program. Anything but http, https and mailto fails with "unsupported_url".
Result<> open_url(std::string_view url);

// In the file manager. Fails with "not_found" when there is no such folder.
Result<> open_folder(const std::filesystem::path& folder);

// Selected in its folder, where the file manager can do that; else only the folder. Fails with "not_found" too.
Result<> show_file(const std::filesystem::path& file);
std::string file_url(const std::filesystem::path& file);  // as other programs are told of it

// Asks the user for administrator rights and starts the program with them; it goes on by itself. Waits for the user's
// decision: a refusal fails with "refused".
Result<> start_elevated(const Scope& scope, const Program& program);

}
