#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include "base/core/result.hpp"

namespace tarnivel {

// Root uses nobody else's folders, whatever the environment names: it would leave files there that their owner can't
// use, and do what he has written into them. Says so in the terminal. To be called before anything else.
void leave_folders_of_others();

std::filesystem::path home_folder();
std::string account_name();  // the player's on this machine; empty where it has none
std::filesystem::path temporary_folder();
std::optional<std::filesystem::path> documents_folder();  // nothing where the desktop has none
std::filesystem::path videos_folder();                    // may have to be made first

// Where the desktop and its programs look for settings.
std::filesystem::path config_folder();

// Where programs keep what follows the user: $APPDATA if it is absolute, else the desktop's folder for settings.
Result<std::filesystem::path> roaming_folder();

// Where they keep what belongs to this machine: $LOCALAPPDATA if it is absolute, else the desktop's folder for data.
std::filesystem::path local_folder();

// What can be made again, and goes when the user needs the room.
std::filesystem::path cache_folder();

// The running program's own file. Still the right path after an update has replaced that file.
Result<std::filesystem::path> executable_path();

}
