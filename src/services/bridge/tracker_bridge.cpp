#include "services/bridge/tracker_bridge.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::bridge {

Result<> init_tracker_bridge(const ServiceContext&) { return missing<"bridge: window tracker">(); }

}
