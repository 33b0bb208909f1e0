#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/shared_json.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// What settings, client and other parts of the coach say; read before the live state is locked.
struct StatusConditions {
    bool in_game = false;
    bool smooth_mode = false;
    bool status_lights = false;    // shown by the coach itself
    bool lights_in_rules = false;  // shown by the user's own reminders instead
    bool live_bubbles = false;
    bool returns_are_spoken = false;
    bool opponents_are_told = false;
    bool reminder_lights = false;
    bool requests_are_ready = false;  // the match is known well enough for the backend
    std::string_view locale = "zh-CN";
    std::uint64_t transport_generation = 0;  // of the League client
    std::int64_t map_id = 0;
    Json bridge_context;    // what pages and clients have told of the match lately
    SharedJson coach_plan;  // for a jungler
};

StatusConditions read_status_conditions(const CoachServices& services, const GuardedLiveState& live, MatchRole role,
                                        bool requests_are_ready);

// Whether one of the user's reminders already lights up for a jungle call
bool jungle_call_lights_in_rules(MatchRole role, const Json& rules);
std::string_view jungle_call_light_colour(std::string_view call);  // empty for calls without a light

}
