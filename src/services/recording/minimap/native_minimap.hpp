#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "services/recording/minimap/recording_target.hpp"

// A recording keeps small pictures of the minimap, one after the other in one file, and says in another where each
// begins.
namespace tarnivel::recording {

struct NativeMinimapRecord {
    std::string jpeg;
    std::uint64_t captured_at_ms = 0;
    Json index;  // but for the place in the file
};

// A picture as the sidecar gave it; none when it isn't of this recording, or comes too soon after the last one.
std::optional<NativeMinimapRecord> validate_native_minimap_frame(const Json& document, const RecordingTarget& recording,
                                                                 std::uint64_t now_ms, std::uint64_t last_accepted_ms);

// False when both files together would become too large.
Result<bool> append_native_minimap_frame(const std::filesystem::path& folder, const NativeMinimapRecord& record,
                                         std::uintmax_t byte_budget);

}
