#include "services/companion/turn_trace.hpp"
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

bool TurnTrace::apply(const Json& document, std::uint64_t now_ms) {
    const Keys names = {"turnTrace", "turn_trace"};
    const Json& context = read_patch_object(document, {"sessionContext", "session_context"});
    const Json& trace = read_patch_object({{document, names}, {context, names}});
    if (trace.is_null()) return false;

    take(schema_version, {{trace, {"schemaVersion", "schema_version"}}});
    take(persona_session_id, {{trace, {"personaSessionId", "persona_session_id"}}});
    take(voice_mode, {{trace, {"voiceMode", "voice_mode"}}});
    take(mute_state, {{trace, {"muteState", "mute_state"}}});
    take(first_say_pending, {{trace, {"firstSayPending", "first_say_pending"}}});
    take(first_say_blocked, {{trace, {"firstSayBlocked", "first_say_blocked"}}});
    take(reply_active, {{trace, {"replyActive", "reply_active"}}});

    const Json& main_screen = read_patch_object(trace, {"mainScreen", "main_screen"});
    take(main_screen_status, {{main_screen, {"status"}}});
    take(main_screen_source_type, {{main_screen, {"sourceType", "source_type"}}});
    take(main_screen_source_active, {{main_screen, {"sourceActive", "source_active"}}});
    take(main_screen_source_ended, {{main_screen, {"sourceEnded", "source_ended"}}});
    take(first_say_blocked, {{main_screen, {"firstSayBlocked", "first_say_blocked"}}});

    const Json& second_window = read_patch_object(trace, {"secondWindow", "second_window"});
    take(second_window_status, {{second_window, {"status"}}});
    take(second_window_running, {{second_window, {"running"}}});
    take(second_window_source_selected, {{second_window, {"sourceSelected", "source_selected"}}});
    last_change = {"turn_trace_applied", now_ms};
    return true;
}

Json TurnTrace::to_json() const {
    return Json::object({{"schemaVersion", schema_version},
                         {"personaSessionId", persona_session_id},
                         {"voiceMode", voice_mode},
                         {"firstSayPending", first_say_pending},
                         {"firstSayBlocked", first_say_blocked},
                         {"muteState", mute_state},
                         {"replyActive", reply_active},
                         {"mainScreenStatus", main_screen_status},
                         {"mainScreenSourceType", main_screen_source_type},
                         {"mainScreenSourceActive", main_screen_source_active},
                         {"mainScreenSourceEnded", main_screen_source_ended},
                         {"secondWindowStatus", second_window_status},
                         {"secondWindowRunning", second_window_running},
                         {"secondWindowSourceSelected", second_window_source_selected},
                         {"lastTransitionReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

}
