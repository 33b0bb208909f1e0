/*
 * Writes records of the quest runtime to disk when the quest debug flags are on. During a tick the
 * material is gathered under the live lock, and up to two background tasks write it: one the raw
 * inputs, the other the trace. The final state is written directly, so its caller waits for the
 * disk. Failed writes end in the log and aren't returned to the caller.
 */
#include "coach/runtime/quests/quest_capture_runtime.hpp"
#include "base/core/log.hpp"
#include "coach/context/quest_state.hpp"
#include "coach/quests/phase_rating.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/quests/quest_trace.hpp"
#include "coach/runtime/live_state.hpp"
#include "services/settings/beta_coach_features.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// Belongs to the trace task, so it must not point into the live state. The inferred kills are
// copied, as their list can change once the lock is released.
struct TraceMaterial {
    std::string game_key;
    std::shared_ptr<const Json> match;  // as the game tells it
    std::vector<Json> inferred_kills;   // that it doesn't tell
    SharedJson plan, quest_state;
    std::shared_ptr<const std::vector<Json>> domain_events;
};

// Tasks are judged by both kinds of events.
Json judged_events(const TraceMaterial& material) {
    // A copy, so that adding kills leaves the shared match document as it is. With 5 told events
    // and 2 inferred kills the result has 7; if the game gave no array, the kills are left out as
    // well.
    Json events = (*material.match)["events"]["Events"];
    if (events.is_array())
        for (const Json& kill : material.inferred_kills) events.push(kill);
    return Json::object({{"events", Json::object({{"Events", std::move(events)}})}});
}

void write_trace(const TraceMaterial& material, std::uint64_t now_ms) {
    const Json quest_state = told_quest_state(material.quest_state);
    const Json trace = build_quest_runtime_trace({.snapshot = judged_events(material),
                                                  .domain_events = *material.domain_events,
                                                  .plan = material.plan,
                                                  .quest_state = quest_state},
                                                 now_ms);
    if (auto written = write_quest_trace_files(material.game_key, material.plan, quest_state, trace, trace["summary"]);
        !written)
        log::warn(target, "failed to write quest runtime trace", {{"err", written.error().text()}});
}

// What the sidecar has told last, good enough or not
Json last_frame(const CoachServices& services) {
    // In smooth mode the sidecar isn't asked, and the frame stays null.
    if (settings::smooth_mode_enabled(services.settings)) return {};
    return services.sidecar.visual_evidence()["raw_hp_state"];
}

void write_inputs(const std::string& game_key, const RawRuntimeInputs& inputs,
                  const QuestCaptureState::ReportedFailures& reported) {
    const auto written = write_raw_capture_manifest(game_key, inputs);
    // The insertion succeeds just for a text that isn't in the set yet, so an error that comes
    // back three times in the same set is logged once.
    if (!written && reported->lock()->insert(written.error().text()).second)
        log::warn(target, "failed to write quest raw runtime inputs", {{"err", written.error().text()}});
}

}

void capture_quest_tick(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    if (!settings::quest_debug_flags(services.settings)) return;
    // Read before locking, so that the live state isn't held while the sidecar is asked.
    const Json frame = last_frame(services);
    std::optional<RawRuntimeInputs> inputs;
    QuestCaptureState::ReportedFailures reported;
    std::optional<TraceMaterial> material;
    std::string game_key;
    {
        const auto state = live.lock();
        QuestsState& quests = state->quests;
        game_key = quest_game_key(quests.last_quest_state, quests.current_quest_plan);
        inputs = take_new_inputs(quests.capture, tick.snapshot, frame, tick.now_ms);
        if (inputs) reported = reported_failures(quests.capture, game_key);
        // Inputs and trace are decided separately: a tick can start both tasks, one or none.
        if (is_trace_due(quests.capture, tick.now_ms))
            material = {.game_key = game_key,
                        .match = tick.match.document,
                        .inferred_kills = quests.synthetic_kills.events,
                        .plan = quests.current_quest_plan,
                        .quest_state = quests.last_quest_state,
                        .domain_events = quests.domain_events.read(tick.match, quests.observed_events())};
    }
    if (inputs)
        services.tasks.start("quest inputs", [game_key, inputs = std::move(*inputs), reported](const Scope&) {
            write_inputs(game_key, inputs, reported);
        });
    // The time is captured by value because the task may run after the tick is gone.
    if (material)
        services.tasks.start("quest trace", [material = std::move(*material), now_ms = tick.now_ms](const Scope&) {
            write_trace(material, now_ms);
        });
}

// The game key comes from the given state alone, with no plan to fall back on.
void capture_final_quest_state(const CoachServices& services, const Json& quest_state, const Json& rating) {
    if (!settings::quest_debug_flags(services.settings)) return;
    if (auto written = write_quest_final_state(quest_game_key(quest_state, {}), told_quest_state(quest_state), rating);
        !written)
        log::warn(target, "failed to write quest runtime summary trace", {{"err", written.error().text()}});
}

}
