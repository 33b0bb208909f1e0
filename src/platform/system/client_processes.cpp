/*
 * Recognises the League client and its game by executable name, and finds the client's folders
 * through its running processes.
 */
#include "platform/system/client_processes.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

bool is_client_process_name(std::string_view name) {
    return ascii_equal(name, "LeagueClientUx.exe") || ascii_equal(name, "LeagueClient.exe");
}

std::vector<ProcessEntry> find_client_processes() { return find_processes(is_client_process_name); }

// A folder appears once for each process in it, so the two client executables side by side give it
// twice.
std::vector<std::filesystem::path> find_client_folders() {
    std::vector<std::filesystem::path> folders;
    for (const ProcessEntry& process : find_client_processes())
        if (auto path = process_image_path(process.pid); path && path->has_parent_path())
            folders.push_back(path->parent_path());
    return folders;
}

bool is_game_process_name(std::string_view name) { return ascii_equal(name, "League of Legends.exe"); }

}
