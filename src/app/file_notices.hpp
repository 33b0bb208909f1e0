#pragma once
#include <filesystem>
#include "services/bridge/service_context.hpp"

// What the player has to know of his files, and can put right himself.
namespace tarnivel::app {

// Without its folder the program can't run. Says so in the terminal and in a window, and is false then.
bool can_use_data_folder(const std::filesystem::path& folder);

// Once for each trouble, in a dialog.
void tell_of_file_trouble(const bridge::ServiceContext& context);

}
