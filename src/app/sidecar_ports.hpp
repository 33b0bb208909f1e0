#pragma once
#include "services/sidecar/sidecar_core.hpp"

namespace tarnivel {

// The sidecar comes as a component, which the updater installs.
sidecar::SidecarPorts sidecar_ports(const bridge::ServiceContext& context);

}
