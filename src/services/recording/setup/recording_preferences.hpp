#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel::settings {
class Settings;
}

// What the player chose for the recording of his matches. Kept under `recordingPreferences`.
namespace tarnivel::recording {

inline constexpr std::uint64_t largest_storage_gib = 4096;

struct RecordingPreferences {
    std::string quality = "720p30";   // see video_quality.hpp
    std::filesystem::path directory;  // where recordings go; may be empty
    std::uint32_t max_storage_gib = 20;
    bool auto_cleanup = true;
    bool audio = false;  // the game's own sound
    bool telemetry = true;
    bool completed = false;  // the player has saved them at least once; until then there are no videos
    std::vector<std::filesystem::path> managed_directories;  // all that were ever prepared for recordings

    bool has_prepared_directory() const;  // it is there and still known as one for recordings
    Json to_json() const;
    bool operator==(const RecordingPreferences&) const = default;
};

// As stored, or what holds for a player who hasn't chosen yet. Fails when what is stored can't be read. May ask the
// disk and the sound server.
Result<RecordingPreferences> load_recording_preferences(const settings::Settings& settings);

// Like that, but of a record that can't be read as a whole it takes what still can. Then nothing is cleaned up.
RecordingPreferences readable_recording_preferences(const settings::Settings& settings);

// The stored ones, for all who don't know the settings; none until the player has chosen.
std::optional<RecordingPreferences> current_recording_preferences();
void set_current_recording_preferences(std::optional<RecordingPreferences> preferences);

// Once the settings are there. Fails when the stored ones can't be read as a whole; then their rest holds.
Result<> init_recording_preferences(const settings::Settings& settings);

// All folders that the player ever chose and that are still marked as ones for recordings
std::vector<std::filesystem::path> recording_managed_directories();

}
