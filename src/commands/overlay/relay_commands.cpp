/*
 * Turns commands from pages into events for the native side. Most are plain rows of a table, which
 * one shared handler forwards with the arguments that the row lists. The collapse command has a
 * handler of its own, since it also writes the new state to OverlayState before it sends its
 * event.
 */
#include "commands/overlay/relay_commands.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/overlays/content/overlay_state.hpp"

namespace tarnivel::commands {

namespace {

// An initializer_list doesn't own its elements, so a row must be initialised in place, as in the
// table below, and not be given a temporary list later.
struct RelayCommand {
    std::string_view command, channel;
    std::initializer_list<const char*> arguments = {};  // in the order in which the event carries them
};
// The handlers keep references to these rows, which therefore have to live as long as the program.
// A row without a third part sends its event with no arguments.
const RelayCommand relay_commands[] = {
    {"runtime_send_ai_stream_start", "ai-stream-start", {"payload"}},
    {"runtime_send_ai_stream_chunk", "ai-stream-chunk", {"payload"}},
    {"runtime_send_ai_stream_end", "ai-stream-end", {"payload"}},
    {"runtime_fetch_lcu_data", "fetch-lcu-data"},
    {"runtime_request_lcu_profile", "req-lcu-profile"},
    {"overlay_send_mayhem_draft_overlay_ui_snapshot", "mayhem-draft-overlay-ui-snapshot", {"payload"}},
    {"overlay_dismiss_live_guidance", "live-guidance-dismissed", {"payload"}},
    {"overlay_update_analyze_type", "update-analyze-type", {"payload"}},
    {"overlay_dismiss_lane_confirm_popup", "dismiss-lane-confirm-popup", {"payload"}},
    {"overlay_confirm_lane_assignments", "confirm-lane-assignments", {"payload"}},
    {"overlay_lane_correction", "lane-correction", {"payload"}},
    {"overlay_update_mayhem_calibration_draft", "overlay:update-mayhem-calibration-draft", {"payload"}},
    {"overlay_replay_mayhem_overlay_data", "fetch-mayhem-overlay-data"},
    {"overlay_remember_runtime_evidence", "remember-runtime-evidence", {"payload"}},
    {"overlay_remember_coach_context", "remember-coach-context", {"payload"}},
    {"overlay_fetch_algo_result", "fetch-algo-result"},
    {"overlay_request_role_algo", "request-role-algo", {"role", "automatic"}},
    {"overlay_select_role_for_bp", "select-role-for-bp", {"role"}},
    {"overlay_ready_main", "overlay-main-ready"},
};

// The keys of the call become places in a list: for `overlay_request_role_algo` the event gets the
// role first and `automatic` second. An error from the receiver becomes the command's error;
// success is answered with an empty value.
Result<Json> relay_webview_event(const bridge::WebviewEvents& events, const RelayCommand& how, CommandCall& call) {
    Json::Items arguments;
    for (const char* key : how.arguments) arguments.push_back(call.take(key));
    TRY(events.handle_webview_event(how.channel, arguments));
    return Json();
}

// Takes both forms, {"collapsed": true} and a bare true. The inner field wins if it is a boolean;
// anything else counts as not collapsed.
bool wants_collapsed(const Json& payload) {
    if (const auto inside = payload["collapsed"].as_bool()) return *inside;
    return payload.as_bool().value_or(false);
}

}

void add_relay_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                        const bridge::WebviewEvents& events) {
    // `how` refers to the table's row, not to a copy in the loop, so capturing it by reference
    // holds after the loop. `events` must outlive the registry.
    for (const RelayCommand& how : relay_commands)
        registry.add(how.command,
                     [&events, &how](CommandCall& call) { return relay_webview_event(events, how, call); });

    registry.add("overlay_set_collapse_state", [&events, context](CommandCall& call) -> Result<Json> {
        Json payload = call.take("payload");
        // The flag has to be read before the payload is moved into the event. It is also set
        // first, with the lock already released, so whoever handles the event finds the new state.
        context.bridge.area<overlays::OverlayState>().lock()->overlay_collapsed = wants_collapsed(payload);
        TRY(events.handle_webview_event("overlay-collapse-state", {std::move(payload)}));
        return Json();
    });
}

}
