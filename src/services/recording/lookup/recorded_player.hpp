#pragma once
#include <filesystem>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Whether a recording that names no account was made by this one: its first samples name who played, and the match, as
// it is stored, whose name that is.
bool samples_confirm_account(const std::filesystem::path& recording, const Json& match, std::string_view account);

}
