#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "services/telemetry/calibration/capture_folder.hpp"

namespace tarnivel::telemetry {

inline constexpr std::size_t most_captures = 3;
inline constexpr std::uint64_t capture_days = 7;

struct StoredCapture {
    CapturePlace place;
    CaptureMeta meta;
};

// The player's captures, the latest changed first. What can't be read, or is another one's, isn't among them.
Result<std::vector<StoredCapture>> stored_captures(const std::filesystem::path& root, std::string_view user);

// Removes all but so many, and those that are too old. Never the one that is being recorded, and none with a file that
// no capture has. Fails with the first that can't be removed.
Result<> prune_captures(const std::filesystem::path& root, std::string_view user,
                        const std::optional<std::string>& recording, std::uint64_t now_ms, std::size_t keep);

// For the page, which knows them as `captures`: the three latest
Result<Json> list_captures(const std::filesystem::path& root, std::string_view user,
                           const std::optional<std::string>& recording, std::uint64_t now_ms);

}
