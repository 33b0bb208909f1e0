#pragma once
#include <filesystem>
#include "base/core/result.hpp"
#include "platform/capture/frame.hpp"

namespace tarnivel {

// As PNG, written quickly rather than small. The file is whole or not there; its folder is made when it is missing.
// Fails with "mkdir_failed:", "png_write_failed:" or "rename_failed:" and why.
Result<> write_png(const BgrFrame& frame, const std::filesystem::path& file);

}
