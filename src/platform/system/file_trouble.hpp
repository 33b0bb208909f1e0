#pragma once
#include <filesystem>
#include <optional>
#include <string>

namespace tarnivel {

// Files of the player's that he may not use, as a start of the program by another user can leave them.
struct FileTrouble {
    std::filesystem::path file;  // the first one
    std::string remedy;          // what to enter in a terminal
};

// False only for one that is there and closed to him.
bool may_use_file(const std::filesystem::path& file);

// The folder itself, or where it would have to be made. A disk that nobody can write on is no such trouble.
std::optional<FileTrouble> find_folder_trouble(const std::filesystem::path& folder);
std::optional<FileTrouble> find_file_trouble(const std::filesystem::path& folder);  // all that lies in it too

}
