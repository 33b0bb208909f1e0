#pragma once
#include <filesystem>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/result.hpp"
#include "platform/system/process_snapshot.hpp"

// An installer replaces the program's executables, so everything that runs from its folder must have ended before.
namespace tarnivel {

struct InstallProcess {
    std::string image;  // the executable's real path
    ProcessHandle process;
};

// Without the program itself. Letter case and the direction of slashes don't matter.
std::vector<InstallProcess> list_install_processes(const std::filesystem::path& install_dir);

// Whether the running program lies in a folder that PATH names, among programs of others.
bool runs_among_other_programs();

// Gives the processes in the running program's folder 5 seconds to end by themselves, then ends them. Fails with
// "update_processes_running" when some remain, and touches none in a folder that PATH names: the player's desktop runs
// from there.
Result<> stop_install_processes(const Scope& scope);
Result<> stop_install_processes(const Scope& scope, const std::filesystem::path& install_dir);

}
