#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/result.hpp"
#include "platform/system/png_pictures.hpp"

// From any thread, while the application runs: other programs get the text from us only as long as we serve it.
namespace tarnivel {

Result<> copy_text(const Scope& scope, std::string_view text);
Result<> copy_file(const Scope& scope, const std::filesystem::path& file);  // to be pasted as a file of its own
Result<> copy_picture(const Scope& scope, const RgbaPicture& picture);
Result<std::string> copied_text(const Scope& scope);  // empty when there is no text

}
