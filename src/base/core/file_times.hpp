/*
 * Converts file dates to whole milliseconds since 1970 and back; anything finer is lost.
 */
#pragma once
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <filesystem>

// The dates of files, on the wall clock
namespace tarnivel {

inline std::uint64_t unix_ms_of(std::filesystem::file_time_type time) {  // 0 before 1970
    const auto since_1970 = std::chrono::file_clock::to_sys(time).time_since_epoch();
    // Cut off at 0 before the cast, or -5 would become an enormous unsigned number.
    return static_cast<std::uint64_t>(
        std::max<std::int64_t>(0, std::chrono::duration_cast<std::chrono::milliseconds>(since_1970).count()));
}

inline std::filesystem::file_time_type file_time_of(std::uint64_t unix_ms) {
    return std::chrono::file_clock::from_sys(
        std::chrono::sys_time<std::chrono::milliseconds>(std::chrono::milliseconds(unix_ms)));
}

}
