#pragma once
#include <chrono>
#include <filesystem>

namespace tarnivel::test {

// The folder and all in it, as if nobody had touched it for so long
inline void make_older(const std::filesystem::path& folder, int days) {
    const auto time = std::filesystem::file_time_type::clock::now() - std::chrono::days(days);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        std::filesystem::last_write_time(entry.path(), time);
    std::filesystem::last_write_time(folder, time);
}

}
