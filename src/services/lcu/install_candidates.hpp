#pragma once
#include <vector>
#include "services/lcu/install_folders.hpp"

namespace tarnivel::bridge {
class BridgeState;
}
namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::lcu {

// How a folder was found; the most trustworthy first.
enum class InstallSource { manual, running_process, current_lockfile, registry, wegame_scan, common_mode };

struct InstallCandidate {
    InstallFolder folder;
    std::vector<InstallSource> sources;  // in their order, each once
    bool selected = false;               // the player has entered this very folder
    bool running = false;

    int score() const;
    std::string_view reason() const;  // why it is recommended when it stands first
    Json to_json(bool recommended) const;
};

// All League clients that are installed on this machine, as far as they can be found: each folder once, the best first.
// Looks at many files.
std::vector<InstallCandidate> scan_lcu_install_candidates(const settings::Settings& settings,
                                                          const bridge::BridgeState& bridge);

// The same from what is known already, for one configuration.
struct KnownClients {
    std::optional<std::filesystem::path> connected;  // folder of the client's lockfile
    std::vector<std::filesystem::path> running;      // folders of the clients' programs
};
std::vector<InstallCandidate> scan_lcu_install_candidates(const LcuRegionConfig& config, const KnownClients& known);

}
