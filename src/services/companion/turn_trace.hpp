#pragma once
#include <string>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// What a turn of the conversation rests on: a mirror for pages and the service, by which nothing here decides.
struct TurnTrace {
    std::string schema_version = "tarnivel_companion_turn_trace_v1";
    std::string persona_session_id, voice_mode, mute_state;
    bool first_say_pending = false, first_say_blocked = false, reply_active = false;
    std::string main_screen_status, main_screen_source_type;
    bool main_screen_source_active = false, main_screen_source_ended = false;
    std::string second_window_status;
    bool second_window_running = false, second_window_source_selected = false;
    LastChange last_change;

    // Takes what a document of the service says of it; false when that doesn't speak of a turn at all.
    bool apply(const Json& document, std::uint64_t now_ms);
    Json to_json() const;
};

}
