#pragma once
#include <filesystem>
#include "services/bridge/service_context.hpp"

// What the player has to know of his files.
namespace tarnivel::app {

// Without its folder the program can't run. Says so in the terminal and in a window, and is false then.
bool can_use_data_folder(const std::filesystem::path& folder);

// Once, in a dialog, after his settings were damaged and there was no copy of them.
void tell_of_lost_settings(const bridge::ServiceContext& context);

}
