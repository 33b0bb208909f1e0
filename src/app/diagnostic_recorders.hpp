#pragma once
#include "services/bridge/service_context.hpp"
#include "services/diagnostics/snapshots.hpp"

namespace tarnivel::app {

// What keeps a record of its own of what happened: it tells that, reduced to what may be kept.
void add_diagnostic_recorders(diagnostics::Snapshots& snapshots, const bridge::ServiceContext& context);

}
