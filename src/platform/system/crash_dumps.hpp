#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>
#include "base/core/result.hpp"

// When this program crashes, it leaves a file that says where: the signal, the registers, the calls that led there, and
// what was loaded at which address.
namespace tarnivel {

inline constexpr std::size_t most_crash_dumps = 5;
Result<std::filesystem::path> crash_dump_dir();

// From now on. Only the newest files stay. Who looked after crashes before still does afterwards.
Result<> write_crash_dumps(const std::filesystem::path& folder);

struct CrashDump {
    std::filesystem::path path;
    std::uint64_t bytes = 0;
    std::uint64_t written_at_ms = 0;
};
std::vector<CrashDump> list_crash_dumps(const std::filesystem::path& folder);  // the newest first

}
