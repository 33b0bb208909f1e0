#pragma once
#include <filesystem>
#include <string_view>
#include <vector>
#include "platform/system/process_snapshot.hpp"

namespace tarnivel {

bool is_client_process_name(std::string_view name);  // of the League client itself, not of its helpers

// The processes of the player's own League client, in the order of the list. Another user's is none, whatever its name:
// it would be believed.
std::vector<ProcessEntry> find_client_processes(const std::vector<ProcessEntry>& processes);

// The folders that hold their executables; a process that hides its path is left out.
std::vector<std::filesystem::path> find_client_folders(const std::vector<ProcessEntry>& processes);

}
