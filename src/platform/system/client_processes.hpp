#pragma once
#include <filesystem>
#include <string_view>
#include <vector>
#include "platform/system/process_snapshot.hpp"

namespace tarnivel {

bool is_client_process_name(std::string_view name);  // of the League client itself, not of its helpers

std::vector<ProcessEntry> find_client_processes();

// The folders that hold their executables; a process that hides its path is left out.
std::vector<std::filesystem::path> find_client_folders();

bool is_game_process_name(std::string_view name);  // of the game itself, which runs beside the client

}
