#pragma once
#include "services/recording/setup/recording_preferences.hpp"

namespace tarnivel::recording {

// What a page asks to be saved, all of it or nothing
struct RecordingSetupRequest {
    std::string quality;
    std::string directory;  // may be empty
    std::uint64_t max_storage_gib = 0;
    bool auto_cleanup = true;
    std::optional<bool> audio;  // nothing leaves it as it is, here and below
    std::optional<bool> telemetry;
    std::optional<bool> enabled;    // whether matches are recorded at all
    std::optional<Json> shortcuts;  // action ids and their combinations
    bool may_lack_directory = false;
};

// Fails with what is wrong with the document.
Result<RecordingSetupRequest> read_recording_setup_request(const Json& payload);

// While matches are recorded, the folder is prepared for that, so it may wait for the disk. Replaces stored preferences
// that can't be read. Returns the new `activeShortcuts`, null where none were given. Fails with
// "recording_directory_required", "recording_directory_or_quota_invalid", "recording_setup_save_failed", or with what
// is wrong with the shortcuts.
Result<Json> save_recording_setup(settings::Settings& settings, const RecordingSetupRequest& request);

// At the start: the player's folders that have lost their marker get it again, or he would miss his videos, and all are
// closed to others. May wait for the disk.
void look_after_recording_directories();

// What a recording with video is made with
struct RecordingSessionSetup {
    std::string quality = "720p30";
    std::optional<std::filesystem::path> raw_root;  // in the player's own folder; none until he has chosen one
    bool audio = true;
};

// For a recording that is about to begin. Prepares the player's folder once more, as it may have gone or been opened to
// others meanwhile, so it may wait for the disk.
Result<RecordingSessionSetup> resolve_recording_setup(settings::Settings& settings);

}
