/*
 * Turns the objective timers in AdvisorEventsState into JSON without changing them: one payload
 * holds just the spawns that are close, the other holds all timers. Two clocks meet here, game
 * time in seconds and observation time in milliseconds; last_game_time and observed_at_ms are used
 * as the same instant on both. The file also gives each spawn window its key and says which
 * objectives concern a role.
 */
#include "coach/reminders/library/advisor_events.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

namespace {

constexpr double shown_before = 30, baron_shown_before = 60;  // seconds

Json timer_entry(const AdvisorEventsState& state, const ObjectiveTimer& timer) {
    // Carries the remaining game time over to the other clock: a spawn at 1200 seen at 1170.5
    // expires 29500 ms after the observation. The spawn must lie ahead, because converting a
    // negative double to an unsigned integer is undefined; the caller checks this.
    const double remaining_ms = (timer.spawns_at - state.last_game_time) * 1000;
    return Json::object({{"id", objective_window_key(timer)},
                         {"objective", timer.objective},
                         {"spawnAtGameTime", timer.spawns_at},
                         {"observedGameTime", state.last_game_time},
                         {"observedAtMs", state.observed_at_ms},
                         {"expiresAtMs", state.observed_at_ms + static_cast<std::uint64_t>(remaining_ms)}});
}

}

std::vector<Json> evaluate_advisor_events(AdvisorEventsState&, const TickView&) {
    return missing<"reminders: announcing great monsters", std::vector<Json>>();
}

bool advisor_notice_is_current(const AdvisorEventsState&, const Json&, std::uint64_t) {
    return missing<"reminders: announcing great monsters", bool>();
}

Json build_objective_timers_payload(const AdvisorEventsState& state) {
    Json timers = Json::array();
    for (const ObjectiveTimer& timer : state.timers) {
        const double remaining = timer.spawns_at - state.last_game_time;
        const double limit = timer.objective == "baron" ? baron_shown_before : shown_before;
        // A spawn at this very second is left out, one exactly at the limit is included. With 45
        // seconds left, baron is listed and another objective is not. When the state isn't
        // available the list stays empty, but the payload keeps its shape.
        if (state.available && remaining > 0 && remaining <= limit) timers.push(timer_entry(state, timer));
    }
    return Json::object({{"schemaVersion", "coach_objective_timers_v1"},
                         {"gameId", state.game_id},
                         {"observedAtMs", state.observed_at_ms},
                         {"available", state.available},
                         {"timers", std::move(timers)}});
}

Json build_advisor_event_json(const AdvisorEventsState& state) {
    Json cycles = Json::array();
    // No window and no availability test applies here, so past spawns are listed too and a reader
    // has to look at "available" himself.
    for (const ObjectiveTimer& timer : state.timers)
        cycles.push(Json::object({{"objective", timer.objective}, {"spawnAtGameTime", timer.spawns_at}}));
    return Json::object({{"gameId", state.game_id},
                         {"available", state.available},
                         {"observedGameTime", state.last_game_time},
                         {"observedAtMs", state.observed_at_ms},
                         {"cycles", std::move(cycles)}});
}

bool objective_call_applies(std::string_view role, std::string_view objective) {
    // Any other role passes, even an unknown or empty one; family_speaks therefore checks the role
    // label first.
    return role != "ADC" || (objective != "voidgrubs" && objective != "baron");
}

std::string objective_window_key(const ObjectiveTimer& timer) {
    // Rounding to whole seconds keeps the key steady when the estimate shifts a little: 1199.6 and
    // 1200.4 both end in ":1200".
    return fmt::format("{}:{:.0f}", timer.objective, timer.spawns_at);
}

}
