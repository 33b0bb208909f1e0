#pragma once
#include "services/recording/setup/recording_preferences.hpp"

namespace tarnivel::recording {

// What a recording with video is made with
struct RecordingSessionSetup {
    std::string quality = "720p30";
    std::optional<std::filesystem::path> raw_root;  // of the player's own folder; none until he has chosen one
    bool audio = true;
};

// For a recording that is about to begin. Prepares the player's folder once more when that has gone meanwhile, so it
// may wait for the disk.
Result<RecordingSessionSetup> resolve_recording_setup(settings::Settings& settings);

}
