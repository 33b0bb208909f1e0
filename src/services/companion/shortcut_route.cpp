#include "services/companion/shortcut_route.hpp"
#include "base/core/json_fields.hpp"
#include "services/companion/runtime_gates.hpp"
#include "services/companion/screen_store.hpp"

namespace tarnivel::companion {

namespace {

void wake(RuntimeRecord& record, const Json&, std::uint64_t now_ms) {
    record.session.set_phase(SessionPhase::idle, {"shortcut_wake", now_ms});
}

void sleep(RuntimeRecord& record, const Json&, std::uint64_t now_ms) {
    record.session.set_phase(SessionPhase::suspended, {"shortcut_sleep_toggle", now_ms});
}

void interrupt(RuntimeRecord& record, const Json&, std::uint64_t now_ms) {
    const Change change{"shortcut_interrupt_reply", now_ms};
    if (!record.session.interrupt_reply({}, change)) return;
    record.audio.set_reply_interrupted(true, change);
    record.activity.note_output_end(change);
    record.session.set_phase(SessionPhase::idle, change);
}

void stop_listening(RuntimeRecord& record, const Json&, std::uint64_t now_ms) {
    record.audio.set_listening(false, {"shortcut_quiet_toggle", now_ms});
}

void toggle_second_window(RuntimeRecord& record, const Json&, std::uint64_t now_ms) {
    const bool on = !record.second_window.is_running();
    run_second_window(record, on, {on ? "shortcut_second_window_start" : "shortcut_second_window_stop", now_ms});
}

void take_persona(RuntimeRecord& record, const Json& payload, std::uint64_t now_ms) {
    record.session.set_persona(text_of(payload["persona"]), now_ms);
}

struct Intent {
    std::string_view name;
    void (*apply)(RuntimeRecord&, const Json& payload, std::uint64_t now_ms);
};
constexpr Intent waking{"wake", wake}, sleeping{"sleep_toggle", sleep}, interrupting{"interrupt_reply", interrupt},
    falling_quiet{"quiet_toggle", stop_listening}, second_window{"toggle_second_window", toggle_second_window},
    persona{"sync_persona", take_persona}, nothing{"noop", [](RuntimeRecord&, const Json&, std::uint64_t) {}};

constexpr std::pair<std::string_view, const Intent&> words[] = {
    {"wake", waking},
    {"resume", waking},
    {"sleep", sleeping},
    {"sleep_toggle", sleeping},
    {"toggle_sleep", sleeping},
    {"interrupt", interrupting},
    {"stop_reply", interrupting},
    {"interrupt_reply", interrupting},
    {"quiet", falling_quiet},
    {"quiet_toggle", falling_quiet},
    {"second_window", second_window},
    {"second-window", second_window},
    {"toggle_second_window", second_window},
    {"persona", persona},
    {"sync_persona", persona},
};

const Intent& intent_of(std::string_view text) {
    const std::string given = ascii_lower(trim(text));
    for (const auto& [word, intent] : words)
        if (word == given) return intent;
    return nothing;
}

}

void store_session_route_shortcut(RuntimeStore& store, std::string_view text, const Json& payload) {
    const Intent& intent = intent_of(text);
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.last_shortcut = Json::object({{"schemaVersion", "tarnivel_companion_shortcut_route_v1"},
                                             {"intent", intent.name},
                                             {"accepted", true},
                                             {"reason", "runtime_store_applied"},
                                             {"payload", payload},
                                             {"updatedAtMs", now_ms}});
        intent.apply(record, payload, now_ms);
        follow_conversation(record, {"shortcut_applied", now_ms});
        follow_hearing(record, {"shortcut_applied", now_ms});
    });
}

}
