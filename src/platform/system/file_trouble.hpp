#pragma once
#include <filesystem>
#include <optional>
#include <string>

namespace tarnivel {

// A folder of the player's that he may not use, as a restored backup can leave it.
struct FolderTrouble {
    std::filesystem::path folder;
    std::string remedy;  // what to enter in a terminal
};

// The folder itself, or where it would have to be made. A disk that nobody can write on is no such trouble.
std::optional<FolderTrouble> find_folder_trouble(const std::filesystem::path& folder);

}
