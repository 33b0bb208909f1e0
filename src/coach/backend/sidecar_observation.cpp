/*
 * Stands between the coach and the sidecar: the sidecar is asked only while the user is signed in
 * and smooth mode is off. Otherwise callers get a record that gives the reason, or an empty Json
 * where only a reading was wanted. Within a tick the observation is kept in the tick's view, so
 * that later stages share one reading.
 */
#include "coach/backend/sidecar_observation.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/evidence/visual_evidence_record.hpp"
#include "services/evidence/visual_source_health.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::coach {

namespace {

bool may_look(const CoachServices& services) {
    return settings::is_runtime_authenticated(services.settings) && !settings::smooth_mode_enabled(services.settings);
}

Json held_back(const CoachServices& services, std::string_view source_status, std::string_view reason) {
    return evidence::visual_evidence_source_health({.source = "ostrel_sidecar",
                                                    .source_status = source_status,
                                                    .status = "unavailable",
                                                    .reason = reason,
                                                    .generated_at_ms = services.bridge.clock().unix_ms_u64()});
}

}

Json fetch_ostrel_observation(const CoachServices& services, std::string_view champion_key, const Json& client_context,
                              const sidecar::MatchReading* newer) {
    if (may_look(services)) return services.sidecar.observation(champion_key, client_context, newer);
    // One of the two conditions has failed. When both have, being signed out is the reason given
    // here, while ostrel_payload_block names smooth mode.
    const bool is_signed_in = settings::is_runtime_authenticated(services.settings);
    return evidence::build_visual_evidence_record({.source_status = is_signed_in ? "smooth_paused" : "auth_required",
                                                   .status = "unavailable",
                                                   .reason = is_signed_in ? "smooth_mode" : "runtime_auth_required",
                                                   .generated_at_ms = services.bridge.clock().unix_ms_u64()});
}

SharedJson observation_of_tick(const CoachServices& services, const TickView& tick, std::string_view champion_key) {
    // The tick is const, yet its screen is filled here on first use. It holds one champion key at
    // a time: asking for another replaces the stored observation, and going back asks the sidecar
    // again.
    if (!tick.screen || tick.screen->champion_key != champion_key)
        tick.screen = {std::string(champion_key),
                       fetch_ostrel_observation(services, champion_key, tick.client_context)};
    return tick.screen->observation;
}

SharedJson usable_ostrel_observation(const CoachServices& services, const TickView& tick,
                                     std::string_view champion_key) {
    SharedJson observation = observation_of_tick(services, tick, champion_key);
    // The comparison with true also turns away an observation whose `usable` is missing or no
    // boolean.
    return observation["availability"]["usable"].as_bool() == true ? std::move(observation) : SharedJson();
}

Json current_ostrel_frame(const CoachServices& services) {
    return may_look(services) ? services.sidecar.lane_pressure() : Json();
}

Json current_ostrel_lane_priority(const CoachServices& services) {
    return may_look(services) ? services.sidecar.lane_priority() : Json();
}

Json ostrel_payload_block(const CoachServices& services) {
    // Smooth mode is checked first, so it is the reason given even when nobody is signed in.
    if (settings::smooth_mode_enabled(services.settings)) return held_back(services, "smooth_paused", "smooth_mode");
    if (!settings::is_runtime_authenticated(services.settings))
        return held_back(services, "auth_required", "runtime_auth_required");
    return services.sidecar.source_health();
}

}
