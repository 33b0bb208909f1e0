#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "coach/context/tick_view.hpp"
#include "coach/facts/objective_timers.hpp"

// Follows the great monsters of a match and announces each one some time before it appears.
namespace tarnivel::coach {

struct AdvisorEventsState {
    std::uint64_t observed_at_ms = 0;
    double last_game_time = 0;
    std::string game_id, role;
    std::vector<ObjectiveTimer> timers;                    // here the grubs are "voidgrubs"
    std::set<std::string, std::less<>> announced_windows;  // by objective_window_key
    bool available = false;                                // false after a tick that couldn't be judged

    bool player_free = false;  // he lives, and can act on what he hears
    bool initialized = false;  // what happened before the first look is no news
    std::set<std::string, std::less<>> seen_events;
    std::vector<Json> live_events;                            // great kills and fallen outer turrets of late
    std::map<std::string, Json, std::less<>> active_notices;  // by event key
};

std::vector<Json> evaluate_advisor_events(AdvisorEventsState& state, const TickView& tick);  // "advisor_notice_v1"
bool advisor_notice_is_current(const AdvisorEventsState& state, const Json& notice, std::uint64_t now_ms);

Json build_objective_timers_payload(const AdvisorEventsState& state);  // "coach_objective_timers_v1": the next ones
Json build_advisor_event_json(const AdvisorEventsState& state);        // all of them, for other evaluators
Json build_coach_event_context(const AdvisorEventsState& state);       // "coach_event_context_v1": what just happened

std::string objective_window_key(const ObjectiveTimer& timer);  // "dragon:300"

}
