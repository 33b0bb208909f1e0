#include "services/companion/gateway_outcome.hpp"
#include <algorithm>
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

namespace {

bool blocks_runtime(std::string_view outcome) {
    return one_of(outcome,
                  {"maintenance", "queue_waiting", "gateway_error", "rebind_required", "force_logout_required"});
}

SessionPhase phase_after(std::string_view outcome) {
    if (outcome == "queue_waiting") return SessionPhase::queueing;
    if (outcome == "force_logout_required") return SessionPhase::ended;
    return blocks_runtime(outcome) ? SessionPhase::suspended : SessionPhase::idle;
}

}

bool GatewayOutcome::apply(const Json& document, std::uint64_t now_ms) {
    const Json& authority = read_patch_object(document, {"authoritySnapshot", "authority_snapshot", "authority"});
    const Json& plan = read_patch_object(document, {"outcomePlan", "outcome_plan"});
    const Json& runtime_gates = read_patch_object(document, {"runtimeGates", "runtime_gates"});
    const Json& gates = read_patch_object(document, {"gates"});

    const auto text = [&](std::string_view name) {
        return first_of({{document, {name}}, {authority, {name}}, {plan, {name}}}, json_trimmed_text);
    };
    const auto flag = [&](std::string_view name, std::string_view other_name, std::string_view gate) {
        return first_of({{document, {name, other_name}},
                         {authority, {other_name, name}},
                         {runtime_gates, {gate}},
                         {gates, {other_name, name}}},
                        read_patch_bool);
    };
    const auto said = text("outcome"), said_phase = text("phase");
    const auto waits = flag("queueWaiting", "queue_waiting", "queue");
    const auto is_maintained = flag("maintenanceActive", "maintenance_active", "maintenance");
    auto new_actions = first_of({{document, {"actions"}},
                                 {plan, {"actions"}},
                                 {authority, {"actions"}},
                                 {document, {"nextActions", "next_actions"}}},
                                read_patch_texts);
    auto new_gates = first_of({{document, {"railGates", "rail_gates"}},
                               {runtime_gates, {"rail_gates", "railGates"}},
                               {authority, {"rail_gates", "railGates"}}},
                              read_patch_texts);
    auto new_broadcasts =
        first_of({{document, {"broadcasts"}}, {plan, {"broadcasts"}}, {authority, {"broadcasts"}}}, read_patch_texts);
    if (!said && !said_phase && !waits && !is_maintained && !new_actions && !new_gates && !new_broadcasts) return false;

    if (said) outcome = *said;
    if (said_phase)
        phase = parse_session_phase_text(*said_phase);
    else if (!outcome.empty())
        phase = phase_after(outcome);
    if (new_actions) actions = *std::move(new_actions);
    if (new_gates) rail_gates = *std::move(new_gates);
    if (new_broadcasts) broadcasts = *std::move(new_broadcasts);
    follow_outcome(document, waits, is_maintained,
                   first_of({{document, {"terminal"}}, {authority, {"terminal"}}}, read_patch_bool));
    take(last_code, {{document, {"gatewayCode", "gateway_code"}}});
    take(last_message, {{document, {"gatewayMessage", "gateway_message"}}});
    last_change = {"gateway_outcome_applied", now_ms};
    return true;
}

void GatewayOutcome::follow_outcome(const Json& document, std::optional<bool> waits, std::optional<bool> is_maintained,
                                    std::optional<bool> is_over) {
    const auto asks_for = [&](std::string_view action) { return std::ranges::find(actions, action) != actions.end(); };
    queue_waiting = waits.value_or(outcome == "queue_waiting");
    maintenance_active = is_maintained.value_or(outcome == "maintenance");
    const bool is_blocked = queue_waiting || maintenance_active || blocks_runtime(outcome);
    runtime_allowed =
        first_of({{document, {"runtimeAllowed", "runtime_allowed"}}}, read_patch_bool).value_or(!is_blocked);
    take(dispatch_allowed, {{document, {"dispatchAllowed", "dispatch_allowed"}}});
    terminal = is_over.value_or(outcome == "force_logout_required");
    runtime_suspended = is_blocked || asks_for("suspend_runtime") || asks_for("teardown_runtime");
    rebind_required = outcome == "rebind_required" || asks_for("request_session_reconnect");
    force_logout_required = outcome == "force_logout_required" || terminal || asks_for("logout_user");
}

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
