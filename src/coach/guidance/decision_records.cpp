/*
 * Describes what the coach sent out as events for the recording of the match. Each builder takes
 * the common envelope, directly or through emitted_event, adds a block with the content of its
 * kind, and ends with a claim policy that says what the event proves and what it doesn't. The
 * builders only return the event; record_runtime_decision_event passes it on to the calibration
 * and the recording. Times come in as seconds of the game and stand in the envelope as whole
 * milliseconds. Calls for the growth measurement take a separate way, through
 * record_native_jungle_call.
 */
#include "coach/guidance/decision_records.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "coach/context/match_record.hpp"
#include "coach/guidance/event_payloads.hpp"
#include "platform/web_view/application.hpp"
#include "services/telemetry/calibration/status_calibration.hpp"
#include "services/telemetry/growth/growth_sync.hpp"

namespace tarnivel::coach {

namespace {

// Which status was taken away; documents inside it would only be a copy of the match.
Json status_version_summary(const Json& version) {
    // Only plain values are copied. A key that is missing or holds an object or a list is left
    // out, so the summary can be empty but not null.
    Json summary = Json::object();
    for (const char* key : {"epoch", "revision", "issuedAtMs"})
        if (const Json* value = version.find(key); value && !value->is_object() && !value->is_array())
            summary.set(key, *value);
    return summary;
}

// The fields of a status light that go into an event; others are left out. Built once, at the
// first use, and shared by the quest, its tasks and the teamfight taskbar.
const PayloadKeys& light_keys() {
    static const PayloadKeys keys({"tone", "label", "source", "state", "kind", "lane", "objective", "deliveryStatus"});
    return keys;
}

Json status_light_in(const Json& payload) {
    return project_payload_keys(json_first_present(payload, {"statusLight", "status_light"}), light_keys(), 2);
}

// The start of an event made from a JSON payload. The time is looked for in the given places in
// order and may be a number or text; 12.5 becomes 12500. Without a time it is 0, so a 0 in the
// event can also mean that the time wasn't known.
Json emitted_event(const RuntimeEventKind& kind, const Json& payload, Keys places_of_time) {
    const auto seconds = json_f64_or_text(json_first_present(payload, places_of_time));
    Json event = runtime_decision_event_envelope(kind, "emitted", game_time_ms(seconds.value_or(0)));
    event.set("role", event_role(payload, ""));
    return event;
}

// Null for a task without an id
Json quest_task_entry(const Json& task) {
    // Only these fields of the progress are kept; whatever else a task stores there stays out of
    // the recording.
    static const PayloadKeys progress({"current", "target", "completed"});
    const std::string_view id = json_first_present_string(task, {"taskId", "task_id"});
    if (id.empty()) return {};
    return Json::object({{"task_id", id},
                         {"task_type", json_first_present(task, {"taskType", "task_type"})},
                         {"status", task["status"]},
                         {"progress", project_payload_keys(task["progress"], progress, 2)},
                         {"raw_score", json_first_present(task, {"rawScore", "raw_score"})},
                         {"rating_score", json_first_present(task, {"ratingScore", "rating_score"})},
                         {"grade", task["grade"]},
                         {"status_light", status_light_in(task)}});
}

Json recorded_tasks(const Json& quest_state) {
    constexpr std::size_t most_tasks = 10;
    Json::Items tasks;
    // Takes the tasks in the order in which the object lists them. The limit is checked against
    // the entries made, so tasks that are skipped for want of an id don't use up places.
    for (const auto& [id, task] : json_first_present(quest_state, {"tasksById", "tasks_by_id"}).members()) {
        if (tasks.size() == most_tasks) break;
        if (Json entry = quest_task_entry(task); !entry.is_null()) tasks.push_back(std::move(entry));
    }
    return tasks;
}

// They come task by task, so that the latest aren't the last.
Json latest_progress_events(const Json& quest_state) {
    constexpr std::size_t most_events = 12;
    const std::span<const Json> all =
        json_first_present(quest_state, {"recentProgressEvents", "recent_progress_events"}).items();
    // A copy, because the list in the quest state is read-only and has to be sorted here.
    Json::Items events(all.begin(), all.end());
    // Ascending by time, and events of the same time keep their order. An event without a readable
    // time counts as 0, so it moves to the front and is among the first to be dropped.
    std::ranges::stable_sort(events, {}, [](const Json& event) {
        return json_f64_or_text(json_first_present(event, {"gameTimeSec", "game_time_sec", "gameTime", "game_time"}))
            .value_or(0);
    });
    // Cuts at the front, where the oldest are after sorting: of 15 events the first 3 go and the
    // last 12 stay.
    if (events.size() > most_events) events.erase(events.begin(), events.end() - most_events);
    // The same limit is passed on, so that the list isn't shortened a second time from a different
    // number.
    return sanitize_payload_value(Json(std::move(events)), 4, most_events);
}

}

// The part that all events share. The time quality and the degradation are fixed statements, not
// measured for the single event. The role isn't set here, so each builder has to add it, as
// emitted_event does for those that go through it.
Json runtime_decision_event_envelope(const RuntimeEventKind& kind, std::string_view delivery_status,
                                     std::uint64_t game_time_ms) {
    return Json::object({
        {"schemaVersion", "runtime_decision_event_v1"},
        {"eventKind", kind.name},
        {"category", kind.category},
        {"logicalPath", kind.logical_path},
        {"deliveryStatus", delivery_status},
        {"sourceSchema", kind.source_schema},
        {"authorityTier", kind.authority_tier},
        {"epistemicScope", kind.epistemic_scope},
        {"gameTime", game_time_ms},
        {"timeQuality",
         Json::object({{"clockSource", "live_client_game_time"}, {"sourceCadenceMs", 1000}, {"uncertaintyMs", 1000}})},
        {"degradation", Json::object({{"higherPriorityMissing", Json::array()}, {"reason", nullptr}, {"used", false}})},
    });
}

Json build_live_guidance_runtime_event(const Json& tip, std::string_view trigger) {
    static constexpr RuntimeEventKind kind{
        "live_guidance_emitted",   "guidance_delivery", "runtime/guidance/frontend_event",
        "live_guidance_update_v1", "display_transport", "advice_record"};
    // The tip's own trigger goes before the caller's, as it does in build_coach_note.
    const std::string_view own_trigger = json_first_present_string(tip, {"trigger"});
    Json event = emitted_event(kind, tip, {"gameTime", "game_time"});
    // The values are copied under one spelling, whichever the tip used. The bound task is looked
    // for in the tip first and then, by path, in the note inside it. The strategy is bounded by
    // the sanitizer because it may be a whole document.
    event.set("guidance",
              Json::object(
                  {{"trigger", own_trigger.empty() ? trigger : own_trigger},
                   {"priority_key", json_first_present(tip, {"priorityKey", "priority_key"})},
                   {"source", json_first_present(tip, {"guidanceSource", "guidance_source", "source"})},
                   {"mainline_phase", json_first_present(tip, {"mainlinePhase", "mainline_phase"})},
                   {"bound_task_id", json_first_present(tip, {"boundTaskId", "bound_task_id", "/coachNote/boundTaskId",
                                                              "/coach_note/bound_task_id"})},
                   {"text", json_first_present(tip, {"primaryTip", "primary_tip", "text"})},
                   {"strategy_decision",
                    sanitize_payload_value(json_first_present(tip, {"strategyDecision", "strategy_decision"}), 4, 8)},
                   {"status", event_status_block(tip)}}));
    event.set("authorityFrameId", authority_frame_id_of(tip));
    // Sending a tip isn't proof that it was drawn, seen or followed. Whoever evaluates the
    // recording must not read more into the event than the first entry.
    event.set("claimPolicy", Json::object({{"provesAdviceEventEmitted", true},
                                           {"provesRendered", false},
                                           {"provesUserAttention", false},
                                           {"provesPlayerFollowedAdvice", false}}));
    return event;
}

Json build_quest_runtime_state_event(const Json& quest_state) {
    static constexpr RuntimeEventKind kind{"quest_runtime_emitted",        "quest_runtime_state",
                                           "runtime/quest/frontend_event", "quest_runtime_state_v1",
                                           "derived_runtime_state",        "runtime_state"};
    // For parts that are taken over as documents: looks up either spelling and bounds the result,
    // so that a long list in the quest state can't swell the recording.
    const auto part = [&](Keys places, std::size_t most_items) {
        return sanitize_payload_value(json_first_present(quest_state, places), 4, most_items);
    };
    Json event = emitted_event(kind, quest_state, {"gameTime", "game_time"});
    // The tasks and the progress events have their own functions, since they are selected and not
    // just cut. The soft events and the challenge are only bounded.
    event.set(
        "questRuntimeState",
        Json::object({{"state", quest_state["state"]},
                      {"current_phase_id", json_first_present(quest_state, {"currentPhaseId", "current_phase_id"})},
                      {"selected_task_id", json_first_present(quest_state, {"selectedTaskId", "selected_task_id"})},
                      {"status_light", status_light_in(quest_state)},
                      {"tasks", recorded_tasks(quest_state)},
                      {"recent_progress_events", latest_progress_events(quest_state)},
                      {"recent_soft_events", part({"recentSoftEvents", "recent_soft_events"}, 8)},
                      {"training_challenge", part({"trainingChallenge", "training_challenge"}, 8)}}));
    event.set("claimPolicy", Json::object({{"provesRuntimeStateEmitted", true},
                                           {"provesFrontendRendered", false},
                                           {"provesUserAttention", false}}));
    return event;
}

Json build_teamfight_runtime_event(const Json& taskbar) {
    static constexpr RuntimeEventKind kind{"teamfight_taskbar_emitted",        "teamfight_surface",
                                           "runtime/teamfight/frontend_event", "teamfight_taskbar_v1",
                                           "derived_episode_surface",          "guidance_surface"};
    // The trigger's time goes before the taskbar's own, so the event is dated by what set the
    // teamfight off. The entries with a slash are paths into the nested object.
    Json event =
        emitted_event(kind, taskbar, {"/trigger/gameTimeSec", "/trigger/game_time_sec", "gameTime", "game_time"});
    event.set("teamfight",
              Json::object(
                  {{"episode_id", json_first_present(taskbar, {"episodeId", "episode_id"})},
                   {"state", taskbar["state"]},
                   {"trigger", sanitize_payload_value(taskbar["trigger"], 3, 8)},
                   {"fight_readiness",
                    sanitize_payload_value(json_first_present(taskbar, {"fightReadiness", "fight_readiness"}), 3, 8)},
                   {"status_light", status_light_in(taskbar)},
                   {"teamfight_role", json_first_present(taskbar, {"teamfightRole", "teamfight_role"})},
                   {"active_task_ids",
                    sanitize_payload_value(json_first_present(taskbar, {"activeTaskIds", "active_task_ids"}), 2, 6)}}));
    // The event shows which taskbar was sent, not that an evaluator scored the fight or that the
    // player looked at it.
    event.set("claimPolicy", Json::object({{"provesTaskbarEventEmitted", true},
                                           {"provesRuntimeEvaluatorScored", false},
                                           {"provesUserAttention", false}}));
    return event;
}

// Needs a clear that has a time, which the caller must check first, as value() doesn't fall back
// to 0 like emitted_event. The source is a struct and not a payload, so the envelope is filled
// directly, with "cleared" as its delivery status.
Json build_status_clear_runtime_event(const StatusClear& clear) {
    static constexpr RuntimeEventKind kind{
        "status_cleared",          "runtime_delivery",  "runtime/status/frontend_event",
        "live_guidance_update_v1", "display_transport", "frontend_event"};
    Json event = runtime_decision_event_envelope(kind, "cleared", game_time_ms(clear.game_time.value()));
    // Brought into one form, so that " jungle " and "JUNGLE" are recorded as the same role.
    event.set("role", ascii_upper(trim(clear.role)));
    event.set("reason", trim(clear.reason));
    event.set("statusVersion", status_version_summary(clear.status_version));
    event.set("claimPolicy", Json::object({{"provesFrontendClearEventEmitted", true},
                                           {"provesRendered", false},
                                           {"provesUserAttention", false}}));
    return event;
}

void record_runtime_decision_event(const bridge::ServiceContext& context, Json event) {
    // The calibration is optional and is skipped when the application doesn't manage one. It has
    // to look at the event before the event is moved into the recording below.
    if (auto* calibration = context.application.managed().find<telemetry::StatusCalibration>())
        calibration->observe_decision(event);
    // A null event isn't recorded, so a builder's result can be passed in without a check.
    if (!event.is_null()) keep_decision_event(context, std::move(event));
}

std::uint64_t game_time_ms(double game_time) {
    // Rounded to the nearest millisecond and held at 0 from below. Without that bound a negative
    // time such as -0.5 would turn from -500 into a huge number in the unsigned type.
    return static_cast<std::uint64_t>(std::max<std::int64_t>(rounded_i64(game_time * 1000), 0));
}

void record_native_jungle_call(const bridge::ServiceContext& context, std::int64_t game_id, double game_time,
                               const Json& call) {
    // Does nothing when growth isn't being managed. The time is handed over in the unit it came
    // in, not converted to milliseconds as for the events.
    if (auto* growth = context.application.managed().find<telemetry::GrowthSync>())
        growth->note_coach_call(game_id, call, game_time);
}

}
