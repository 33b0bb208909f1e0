#pragma once
#include <filesystem>
#include "base/core/result.hpp"

// What a folder of the program's own files needs before a run begins.
namespace tarnivel {

// Removes what a program that was killed while it replaced a file of this folder has left beside it. For a folder in
// which nobody writes yet.
void remove_left_temporaries(const std::filesystem::path& folder);

// Closes a folder, made if need be, and the files directly in it to other users.
Result<> make_private(const std::filesystem::path& folder);

}
