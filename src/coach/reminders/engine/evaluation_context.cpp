/*
 * Builds the object that a pass's conditions are tested against: a copy of the pass's readings,
 * with fields added from the engine state, the player and the champion estimates. The fields go in
 * one after another, and the last step, for roams, reads what the earlier ones have filled in. The
 * readings of the pass itself stay unchanged.
 */
#include "coach/reminders/engine/evaluation_context.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/condition_readings.hpp"
#include "coach/reminders/engine/roam_windows.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

namespace {

void add_own_whereabouts(Json& context, std::span<const TrackedChampionEstimate> estimates) {
    for (const TrackedChampionEstimate& estimate : estimates) {
        if (estimate.relation != "self") continue;
        if (estimate.observed_now && estimate.source == EstimateSource::minimap)
            context.set("selfCurrentPosition",
                        Json::object({{"x", estimate.at.x}, {"y", estimate.at.y}, {"ageSec", estimate.age}}));
        if (estimate.origin == EstimateSource::respawn)
            context.set("selfRevival", Json::object({{"ageSec", estimate.age}}));
    }
}

}

Json build_evaluation_context(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player,
                              std::span<const TrackedChampionEstimate> estimates) {
    Json context = pass.readings->is_object() ? *pass.readings : Json::object();
    const Json& readings = pass.reading("resourceReadings");
    context.set("objectiveCycles", pass.objective_cycles);
    context.set("reminderGameId", pass.game_id);
    add_own_whereabouts(context, estimates);
    context.set("resourceCall", resource_call_events(state.resource_calls, readings));
    context.set("resourceCallState",
                resource_call_state(state.resource_calls, readings, pass.now_ms, player.game_time));
    complete_condition_readings(state, context, {pass, player});
    if (state.asked_kinds.contains(ConditionKind::enemy_role_unseen)) {
        // roam_windows takes a pass, so it gets a copy whose readings point at the completed
        // context. That copy must not outlive the context.
        ReminderPass complete = pass;
        complete.readings = &context;
        context.set("roamWindows", roam_windows(state, {complete, player}));
    } else {
        // While this kind isn't asked for, nothing old is kept that could be taken up later.
        state.roams.clear();
    }
    return context;
}

}
