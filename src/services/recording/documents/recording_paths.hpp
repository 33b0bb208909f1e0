#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "services/recording/session/recording_session.hpp"

// Where recordings lie, and how their documents name files. A stored path has "/" everywhere and begins with
// "data/raw/" and the recording's name, so that it still holds after the folder has moved.
namespace tarnivel::recording {

Result<std::filesystem::path> recording_raw_root();                 // for new ones with video
Result<std::filesystem::path> usual_recording_root();               // for those without, and as long as nobody chose
std::vector<std::filesystem::path> recording_root_directories();    // where older ones may lie; they needn't exist
std::string recording_path_key(const std::filesystem::path& path);  // equal for two spellings of one path

bool auto_cleanup_enabled();  // unless the user has switched it off

std::string recording_stored_path(const std::filesystem::path& session_folder, const std::filesystem::path& file);
std::optional<std::filesystem::path> resolve_recording_path(const std::filesystem::path& session_folder,
                                                            std::string_view stored);

// The file isn't there: only the record's planned path still says where it would be.
void keep_only_as_planned(Json& record, const char* planned, const char* present);

}
