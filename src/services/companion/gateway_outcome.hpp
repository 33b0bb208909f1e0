#pragma once
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"
#include "services/companion/session_phase.hpp"

namespace tarnivel::companion {

// The service's last word on whether the companion may run and what must happen before: a part of its conversation.
struct GatewayOutcome {
    std::string outcome;
    SessionPhase phase = SessionPhase::idle;  // that it calls for
    std::vector<std::string> actions, rail_gates, broadcasts;
    bool queue_waiting = false, maintenance_active = false;
    bool runtime_allowed = true, dispatch_allowed = false, runtime_suspended = false;
    bool rebind_required = false, force_logout_required = false;
    bool terminal = false;  // the conversation is over for good
    std::string last_code, last_message;
    LastChange last_change;

    Json to_json() const;
};

}
