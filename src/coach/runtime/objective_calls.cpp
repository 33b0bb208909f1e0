/*
 * Asks the fight questions about the great monsters whose timers the match gives. One way picks a
 * single line for the panel, the other collects the calls that the reminder rules wait for. Both
 * go through the timers and other cheap checks first and build the costly Trips after that, once
 * for all the objectives asked.
 */
#include "coach/runtime/objective_calls.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/fights/trip_brief.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/runtime/coach_live_context.hpp"
#include "coach/runtime/live_state.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view great_monsters[] = {"dragon", "elder", "voidgrubs", "herald", "baron"};

// One moment of the match; it costs a copy of all that is known, so it is made only when something asks.
class Trips {
public:
    Trips(const CoachServices& services, GuardedLiveState& live, const TickView& tick)
        : context_(
              build_coach_live_context(services, live, LcuCycleResult{tick.match, tick.role, tick.client_context})),
          facts_(build_live_match_facts(context_, tick.now_ms, tick.now_ms)),
          locale_(settings::client_locale_from_settings(services.settings)),
          now_ms_(tick.now_ms) {}

    template <class Ask>
    auto to(std::string_view objective, const Ask& ask) const {
        // The question tables call the voidgrubs "grubs"; the other names pass unchanged. The plan
        // ends with this call, so what ask returns must not refer to it.
        const Json plan = Json::object({{"destination", objective == "voidgrubs" ? "grubs" : objective}});
        return ask(FightQuestion{context_, facts_, plan, locale_, now_ms_}, trip_tables());
    }

private:
    // Has to stay declared before facts_: members are initialised in the order of declaration, and
    // the facts are built from the context.
    const CoachLiveContext context_;
    const Json facts_;
    const std::string_view locale_;
    const std::uint64_t now_ms_;
};

}

Json next_trip_value(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    const auto objectives = objective_timer_entries(tick.match, great_monsters);
    if (objectives.empty() || !are_trip_values_usable(trip_tables().values)) return {};
    const Trips trips(services, live, tick);
    std::optional<std::pair<double, std::string>> next;
    // The line with the smallest number wins: of 40 and 25 it is 25. On a tie the earlier
    // objective stays, and objectives without a line are passed over.
    for (const std::string_view objective : objectives)
        if (auto line = trips.to(objective, trip_value_line); line && (!next || line->first < next->first))
            next = std::move(line);
    return next ? Json(next->second) : Json();
}

Json objective_call_readings(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                             const Json& rules) {
    // What the rules want for this role limits the monsters whose timers are looked up. A rule for
    // "any" brings in the whole list.
    const auto wanted = resource_call_objectives(rules, match_role_label(tick.role));
    std::vector<std::string_view> watched;
    for (const std::string_view monster : great_monsters)
        if (std::ranges::any_of(wanted, [&](const WantedResourceCall& call) {
                return one_of(call.objective, {"any", monster});
            }))
            watched.push_back(monster);
    const auto objectives = objective_timer_entries(tick.match, watched);
    // The lock taken for the poll ends with this condition, before Trips is built from the live
    // state.
    if (objectives.empty() || !resource_poll_due(live.lock()->reminders->resource_calls, tick.now_ms)) return {};

    Json readings = Json::array();
    std::size_t failed = 0;
    if (are_trip_values_usable(trip_tables().values)) {
        const Trips trips(services, live, tick);
        for (const std::string_view objective : objectives) {
            const auto call = trips.to(objective, objective_call);
            // An objective without a call counts as failed; a call that fits no rule doesn't, it
            // is just left out of the readings. With three objectives asked and two failed,
            // "unavailable" stays false.
            failed += !call;
            if (call && std::ranges::any_of(
                            wanted, [&](const WantedResourceCall& each) { return resource_call_matches(each, *call); }))
                readings.push(*call);
        }
    }
    return Json::object({{"readings", std::move(readings)}, {"unavailable", failed == objectives.size()}});
}

}
