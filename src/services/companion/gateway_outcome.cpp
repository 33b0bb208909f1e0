#include "services/companion/gateway_outcome.hpp"

namespace tarnivel::companion {

Json GatewayOutcome::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_session_gateway_outcome_state_v1"},
                         {"outcome", outcome},
                         {"phase", to_text(phase)},
                         {"actions", actions},
                         {"railGates", rail_gates},
                         {"broadcasts", broadcasts},
                         {"queueWaiting", queue_waiting},
                         {"maintenanceActive", maintenance_active},
                         {"runtimeAllowed", runtime_allowed},
                         {"dispatchAllowed", dispatch_allowed},
                         {"runtimeSuspended", runtime_suspended},
                         {"rebindRequired", rebind_required},
                         {"forceLogoutRequired", force_logout_required},
                         {"terminal", terminal},
                         {"lastGatewayCode", last_code},
                         {"lastGatewayMessage", last_message},
                         {"lastTransitionReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

}
