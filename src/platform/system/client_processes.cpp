#include "platform/system/client_processes.hpp"
#include <algorithm>
#include <iterator>
#include "base/core/text.hpp"
#include "platform/system/users.hpp"

namespace tarnivel {

bool is_client_process_name(std::string_view name) {
    return ascii_equal(name, "LeagueClientUx.exe") || ascii_equal(name, "LeagueClient.exe");
}

std::vector<ProcessEntry> find_client_processes(const std::vector<ProcessEntry>& processes) {
    std::vector<ProcessEntry> found;
    std::ranges::copy_if(processes, std::back_inserter(found), [](const ProcessEntry& process) {
        if (!is_client_process_name(process.name)) return false;
        const auto user = process_user(process.pid);
        return user && is_player(*user);
    });
    return found;
}

std::vector<std::filesystem::path> find_client_folders(const std::vector<ProcessEntry>& processes) {
    std::vector<std::filesystem::path> folders;
    for (const ProcessEntry& process : find_client_processes(processes))
        if (auto path = process_image_path(process.pid); path && path->has_parent_path())
            folders.push_back(path->parent_path());
    return folders;
}

}
