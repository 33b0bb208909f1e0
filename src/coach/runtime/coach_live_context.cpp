/*
 * Gathers what the local client, the sidecar, the runtime evidence and the live state know of the
 * match into one context. The champion state is built first, because team power and the map
 * evidence are worked into it or read beside it; the visual map state comes last, from the
 * finished evidence. An observation that doesn't show this match is emptied before anything is
 * taken from it. Smooth mode leaves out the camera fallback and the copy of the sightings.
 */
#include "coach/runtime/coach_live_context.hpp"
#include "base/core/json_fields.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/facts/power_windows.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/status/status_inputs.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/evidence/minimap_binding.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/settings/runtime_load_policy.hpp"

namespace tarnivel::coach {

namespace {

// Copies both texts, so the evidence doesn't hang on the JSON they were read from.
std::optional<CameraLaneEvidence> lane_evidence(std::optional<std::string_view> lane, std::string_view source) {
    if (!lane) return {};
    return CameraLaneEvidence{std::string(*lane), std::string(source)};
}

// An inspection comes first, under the source it names or a default one. If it has no lane, the
// search goes on to the camera view instead of ending.
std::optional<CameraLaneEvidence> camera_lane_of(const Json& source) {
    if (const Json* inspection = first_object_field(source, {"cameraLaneInspection", "camera_lane_inspection"}))
        if (const auto lane = evidence::camera_current_lane(*inspection)) {
            const std::string_view named = first_nonempty_text(*inspection, {"source"});
            return lane_evidence(lane, named.empty() ? "runtime_cache_camera_lane_inspection" : named);
        }
    return lane_evidence(evidence::minimap_camera_view_evidence(source), "runtime_cache_camera_view");
}

void add_team_power(Json& lane_meta, const Json& context, double game_time) {
    if (!lane_meta.is_object()) return;
    // Removes the other spelling, so that a reader can't find an older value beside the new one. A
    // lane meta that isn't an object is left as it is.
    lane_meta.erase("team_power_context");
    lane_meta.set("teamPowerContext", current_team_power_window(context, game_time));
}

}

std::optional<CameraLaneEvidence> camera_view_evidence(const Json& observation) {
    return lane_evidence(evidence::minimap_camera_view_evidence(observation), "ostrel_minimap_camera_box");
}

std::optional<CameraLaneEvidence> jungle_runtime_evidence(const Json& bridge_context) {
    auto jungle_part = [](const Json& value) {
        return first_object_field(value, {"jungleRuntimeEvidence", "jungle_runtime_evidence"});
    };
    const Json* runtime = first_object_field(bridge_context, {"runtimeEvidence", "runtime_evidence"});
    const Json* jungle = jungle_part(bridge_context);
    // The jungle part beside the runtime evidence wins over one nested inside it.
    if (!jungle && runtime) jungle = jungle_part(*runtime);
    // From the narrowest source to the widest, skipping absent ones: if the jungle part names no
    // lane, the runtime evidence is asked, then the whole context.
    for (const Json* source : {jungle, runtime, &bridge_context})
        if (auto found = source ? camera_lane_of(*source) : std::nullopt) return found;
    return {};
}

bool observation_shows_match(const CoachServices& services, const Json& observation) {
    // A missing flag counts as not usable, and then minimap positions for the current game can
    // still make the observation count.
    return observation["availability"]["usable"].as_bool() == true ||
           minimap_receipt_positions(observation, bridge::current_game_id_text(services.bridge),
                                     services.bridge.clock().unix_ms_u64());
}

CoachLiveContext build_coach_live_context(const CoachServices& services, GuardedLiveState& live, LcuCycleResult cycle) {
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    const bool is_smooth = settings::smooth_mode_enabled(services.settings);

    CoachLiveContext context{.lcu_cycle = std::move(cycle)};
    // Refers to the cycle inside the context, since the parameter has been moved from by now.
    const Json& client_context = context.lcu_cycle.context;
    context.game_time = context.match().game_time.value_or(0);
    context.sidecar_frame = current_ostrel_frame(services);

    Json observation = fetch_ostrel_observation(services, context.match().own_champion(), client_context);
    const bool is_usable = observation_shows_match(services, observation);
    // Emptied here, so the camera evidence below can't come from another match either.
    if (!is_usable) observation = {};
    // A copy from before the map evidence is worked into the observation, so both forms end up in
    // the context.
    context.sidecar_observation = observation;
    context.camera_evidence = camera_view_evidence(context.sidecar_observation);
    // What pages and clients have told is a fallback for when the sidecar shows no lane.
    if (!context.camera_evidence && !is_smooth)
        context.camera_evidence = jungle_runtime_evidence(bridge::fresh_runtime_evidence(services.bridge));

    context.lane_meta = build_live_champion_state(context.match());
    add_team_power(context.lane_meta, bridge::live_policy_context(services.bridge)["teamPowerContext"],
                   context.game_time);
    if (is_usable) {
        evidence::build_map_position_evidence(observation, client_context, context.lane_meta, context.match());
        context.map_position_evidence = std::move(observation);
    }
    {
        const auto state = live.lock();
        // Remembered before the copy below, so the context's sightings include this moment. Smooth
        // mode still remembers it, though its context carries no sightings.
        if (is_usable) remember_moment(state->sightings, game_key, context.match(), context.map_position_evidence, now);
        if (!is_smooth) context.sightings = state->sightings;
        context.lane_matchup_prior = state->quests.current_quest_plan["laneMatchupPrior"];
    }
    context.flash_timers = flash_timers_for_game(game_key, now);
    // Needs the map evidence settled above; without a usable observation that evidence is still
    // empty.
    build_visual_map_state(context.lane_meta, context.map_position_evidence);
    return context;
}

CoachLiveContext build_coach_live_context(const CoachServices& services, GuardedLiveState& live,
                                          const live_client::SharedSnapshot& told) {
    // Runs the client cycle on the told snapshot first, then takes the same path as a tick.
    return build_coach_live_context(services, live,
                                    run_lcu_cycle(services, read_live_match(live_client::document_of(told))));
}

}
