#include "services/bridge/tracker_bridge.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::bridge {

Result<> init_tracker_bridge(const ServiceContext&) { return missing<"bridge: window tracker">(); }

// Without a tracker there is nothing to direct.
Result<> retarget_tracker(std::string_view) {
    missing<"bridge: windows to follow">();
    return {};
}

bool game_process_exit_observed() { return missing<"bridge: end of the game's process", bool>(); }

}
