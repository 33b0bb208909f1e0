#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

struct Recorder;

// Where something that was seen just now belongs: the recording of the match that the present player plays.
struct RecordingTarget {
    std::filesystem::path folder;
    std::string session_id;
    std::uint64_t started_at_ms = 0;
    std::int64_t game_id = 0;
    std::uint32_t segment = 0;
    std::optional<std::int64_t> queue_id;
    CollectionMode mode = CollectionMode::telemetry_only;

    bool operator==(const RecordingTarget&) const = default;
};
std::optional<RecordingTarget> recording_target(const Recorder& recorder);  // none while nothing may be added

}
