#pragma once
#include "base/core/atomic_file.hpp"

namespace tarnivel {

// As replace_file, with the content of another file, which may be too large to hold in memory.
Result<> replace_with_copy(const fs::path& path, const fs::path& source, const WriteOptions& options = {});

}
