#pragma once
#include <filesystem>
#include <optional>

namespace tarnivel {

// The file of the font that the user's desktop shows Chinese with; nothing when it has no fonts at all.
std::optional<std::filesystem::path> chinese_font();

}
