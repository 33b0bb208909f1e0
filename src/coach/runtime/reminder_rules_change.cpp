/*
 * Puts new rules into the engine and removes the capsules and lights that no longer belong. These
 * change under one lock, so no tick sees new rules beside old lights; publishing follows once it
 * is released.
 */
#include "coach/runtime/reminder_rules_change.hpp"
#include "coach/guidance/reminder_light_runtime.hpp"
#include "coach/reminders/engine/current_rules.hpp"
#include "coach/runtime/coach_notices_runtime.hpp"
#include "coach/runtime/live_state.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::coach {

void change_reminder_rules(const CoachServices& services, GuardedLiveState& live, const Json& rules) {
    const std::uint64_t now_ms = services.bridge.clock().unix_ms_u64();
    std::set<std::string, std::less<>> ids;
    // A rule without a textual id adds nothing here, so it cannot keep a capsule on the screen.
    for (const Json& rule : rules.items())
        if (const auto id = rule["id"].as_text()) ids.emplace(*id);
    std::vector<Json> lights;
    {
        const auto state = live.lock();
        take_reminder_rules(*state->reminders, rules);
        prune_capsules_to_rules(state->notices.capsules, ids);
        lights = clear_reminder_lights(state->notices.lights, now_ms);
    }
    publish_reminder_lights(services, lights);
    emit_reminder_timers(services, live, now_ms);
}

}
