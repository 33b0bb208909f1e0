/*
 * Builds the long-lived coach object, starts its two background activities and reacts when the
 * companion is switched. The tick loop and the sighting task work on the same services and live
 * state. A sighting that was forwarded wakes the loop, which then calls the sighting pass.
 */
#include "coach/runtime/coach_runtime.hpp"
#include "base/core/failures.hpp"
#include "coach/jungle/jungle_call.hpp"
#include "coach/runtime/coach_tick.hpp"
#include "coach/runtime/sighting_forwarder.hpp"
#include "coach/runtime/sighting_pass.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::coach {

// The callbacks keep a bare pointer to this object, so it must neither move nor go before the loop
// and the tasks that call them. jobs_ goes into services, and services into the feature policy, so
// the declaration order in the class matters.
CoachRuntime::CoachRuntime(const bridge::ServiceContext& context, sidecar::SidecarManager& sidecar,
                           live_client::LiveClientPoll& live_client, backend::Service& backend)
    : jobs_(context.tasks),
      services{context, sidecar, live_client, backend, jobs_},
      feature_policy(services,
                     {.companion_switched = [this] { companion_switched(); },
                      .support_pilot =
                          [this](std::uint64_t until_ms) { live.lock()->support_pilot.enabled_until_ms = until_ms; }}),
      loop_(context.tasks, {.tick = [this](const TickScope& scope) { return run_coach_tick(*this, scope); },
                            .sighting_pass = [this](const Scope& scope) { run_sighting_pass(services, live, scope); },
                            .phase = [this] { return bridge::current_gameflow_phase(services.bridge); }}) {}

void CoachRuntime::start() {
    services.tasks.start("coach sightings", [this](Scope& scope) { forward_sightings(scope); });
    loop_.start();
}

void CoachRuntime::forward_sightings(const Scope& scope) {
    // The wait stands outside the try block: a false answer ends the task, and an exception from
    // the wait leaves it too.
    while (services.sidecar.observed().wait(scope)) try {
            if (forward_sidecar_sightings(services, live)) loop_.wake_for_sighting();
        } catch (...) {
            report_current_failure("coach sightings");  // one observation is lost, not all that follow
        }
}

// Answers of the companion in the Mayhem mode rest on what has just been switched.
void CoachRuntime::companion_switched() {
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    const bool applies = bridge::is_current_session_mayhem(services.bridge) ||
                         voice_permission_for_game(services, live, game_key).applies;
    // Locked only now, because voice_permission_for_game is itself handed the live state.
    const auto state = live.lock();
    if (applies) state->questions.answers = {};
    rearm_companion_voice(state->companion);
}

}
