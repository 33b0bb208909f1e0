#pragma once
#include <cstdint>
#include <filesystem>

// Frees space without touching anything but files: folders stay, and so do links and all that lies behind them.
namespace tarnivel {

struct RemovedFiles {
    std::uint64_t files = 0;
    std::uint64_t bytes = 0;
};

// What can't be deleted stays and isn't counted.
RemovedFiles remove_regular_file(const std::filesystem::path& path);
// In all its folders. It may itself be a link, to where the user has more space.
RemovedFiles remove_files_below(const std::filesystem::path& folder);

}
