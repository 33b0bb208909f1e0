#pragma once
#include <filesystem>

namespace tarnivel {

// Whether the path lies on the file system that the machine itself runs from; also when that can't be told.
bool is_on_system_volume(const std::filesystem::path& path);

}
