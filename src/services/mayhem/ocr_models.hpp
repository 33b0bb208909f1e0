#pragma once
#include <filesystem>
#include <optional>

namespace tarnivel::mayhem {

// Where the models lie that read texts on the screen; they come with a component of their own.
std::optional<std::filesystem::path> locate_ocr_models_dir();

}
