#include "services/companion/presence_gate.hpp"
#include "base/core/text.hpp"
#include "services/companion/runtime_gates.hpp"
#include "services/companion/runtime_store.hpp"

namespace tarnivel::companion {

namespace {

std::string_view desktop_session_block_reason(const DesktopSession& session) {
    if (session.is_interactive) return "";
    if (session.lock_state == "locked") return "desktop_session_locked";
    return session.connection_state == "disconnected" ? "desktop_session_disconnected"
                                                      : "desktop_session_not_interactive";
}

std::string_view availability_block_reason(const Availability& availability) {
    if (availability.force_logout_required) return "force_logout_required";
    if (availability.rebind_required) return "rebind_required";
    if (availability.maintenance_active) return "maintenance_active";
    if (availability.queue_waiting) return "queue_waiting";
    return availability.runtime_allowed ? "" : "runtime_disabled";
}

std::string_view session_block_reason(const SessionState& session) {
    const GatewayOutcome& gateway = session.gateway;
    if (gateway.force_logout_required) return "force_logout_required";
    if (gateway.rebind_required || gateway.outcome == "rebind_required") return "rebind_required";
    if (gateway.maintenance_active || gateway.outcome == "maintenance") return "maintenance_active";
    if (session.queue_waiting || gateway.queue_waiting) return "queue_waiting";
    if (gateway.runtime_suspended) return "runtime_suspended";
    if (!gateway.runtime_allowed) return "runtime_disabled";
    return session.phase == SessionPhase::suspended ? "session_suspended" : "";
}

}

PresenceGate presence_gate(const RuntimeRecord& record) {
    const auto closed = [](std::string_view why, bool looks) {
        return PresenceGate{false, looks, false, std::string(why)};
    };
    if (record.power.is_asleep()) return closed("power_suspended", false);
    if (record.power.is_suspended())
        return closed(
            clip_text_or_default(record.availability.lifecycle.gate_reason, "desktop_session_not_interactive"), true);
    if (const auto why = desktop_session_block_reason(record.presence.desktop_session); !why.empty())
        return closed(why, true);
    const bool is_shown = record.shell.anchor().visible;
    if (record.availability.is_recovering()) return closed("lifecycle_recovery_pending", is_shown);
    if (const auto why = availability_block_reason(record.availability); !why.empty()) return closed(why, is_shown);
    if (const auto why = session_block_reason(record.session); !why.empty()) return closed(why, is_shown);
    return {};
}

std::string reason_not_to_come(RuntimeRecord record) {
    if (!record.shell.anchor().visible) {  // hidden, it sleeps, and wakes as it comes
        record.session.set_phase(SessionPhase::idle, {});
        follow_conversation(record, {});
    }
    const PresenceGate gate = presence_gate(record);
    if (!gate.tick) return gate.reason;
    return std::string(record.rails.is_blocked() ? record.rails.reason() : "");
}

}
