#pragma once
#include <filesystem>
#include "base/core/result.hpp"

namespace tarnivel::recorder {

// A file written piece by piece doesn't say how long it is, and one whose writer was killed has no index either:
// players take the first for a few seconds and search the second from its start. Writes both where they are missing.
Result<> complete_fragmented_file(const std::filesystem::path& file);

}
