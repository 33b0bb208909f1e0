#pragma once
#include <optional>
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

    // Takes what a document of the service says. False when it doesn't speak of an outcome at all.
    bool apply(const Json& document, std::uint64_t now_ms);
    Json to_json() const;

private:
    void follow_outcome(const Json& document, std::optional<bool> waits, std::optional<bool> is_maintained,
                        std::optional<bool> is_over);
};

}
