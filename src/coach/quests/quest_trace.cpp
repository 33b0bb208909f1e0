/*
 * Explains for the events of a match whether a task holds them, and if not, why. TaskRows first
 * turns the events that the tasks hold into rows and collects their domain keys; ignored_events
 * then checks the domain events against those keys and gives a reason for the ones left over,
 * followed by named raw events that no domain event refers to. The plan, the events, the rows and
 * the rating go into one record. The inputs are only read.
 */
#include "coach/quests/quest_trace.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/laning.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/match_ids.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/phase_rating.hpp"
#include "coach/quests/quest_grades.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/quests/twin_record.hpp"

namespace tarnivel::coach {

namespace {

using Texts = std::set<std::string, std::less<>>;

// Null stands in for anything that isn't an object, so the loops over its members run zero times.
const Json& tasks_of(const Json& record) {
    static const Json none;
    const Json* tasks = first_member(record, {"tasksById", "tasks_by_id"});
    return tasks && tasks->is_object() ? *tasks : none;
}

// Serves domain events and the events in tasks alike, which is what lets ignored_events compare
// them. A text in the evidence wins; anything else there falls back to the event's own domain key.
// A plain "dedupeKey" counts only inside the evidence, not on the event itself.
std::string_view domain_dedupe_key_of(const Json& event) {
    const Json* key =
        first_member(event["evidence"], {"domainDedupeKey", "domain_dedupe_key", "dedupeKey", "dedupe_key"});
    return key && key->is_text() ? text_of(*key) : json_first_string(event, {"domainDedupeKey", "domain_dedupe_key"});
}

Json summary_of_raw(const Json& event) {
    // A domain event without a raw event gets null here instead of a summary full of blanks.
    if (!event.is_object()) return {};
    Json summary = Json::object({{"assisters", member_or(event, {"Assisters", "assisters"}, Json::array())},
                                 {"team", member_or(event, {"Team", "team"})}});
    set_both(summary, "eventName", "event_name", json_first_string(event, {"EventName", "eventName"}));
    set_both(summary, "sourceEventId", "source_event_id", event_id_of(event));
    set_both(summary, "eventTime", "event_time", event_time_of(event));
    set_both(summary, "killerName", "killer_name",
             json_first_string(event, {"KillerName", "killerName", "killer_name"}));
    set_both(summary, "victimName", "victim_name",
             json_first_string(event, {"VictimName", "victimName", "victim_name"}));
    set_both(summary, "turretKilled", "turret_killed",
             member_or(event, {"TurretKilled", "turretKilled", "turret_killed"}));
    return summary;
}

Json summary_of_domain(const Json& event) {
    Json summary = Json::object(
        {{"raw", summary_of_raw(event["raw"])}, {"domain", event["domain"]}, {"evidence", event["evidence"]}});
    set_both(summary, "eventType", "event_type", domain_event_type(event));
    set_both(summary, "domainDedupeKey", "domain_dedupe_key", domain_dedupe_key_of(event));
    return summary;
}

Json summary_of_task(const std::string& id, const Json& task) {
    // Of the completion methods only the ids are kept, in the order in which they come.
    Json methods = Json::array();
    for (const Json& method : task_completion_methods(task).items())
        methods.push(json_first_string(method, {"id", "methodId", "method_id"}));
    Json summary = Json::object({{"name", json_first_string(task, {"name"})}});
    set_both(summary, "taskId", "task_id", id);
    set_both(summary, "taskType", "task_type", json_first_string(task, {"taskType", "task_type"}));
    set_both(summary, "compactLine", "compact_line", json_first_string(task, {"compactLine", "compact_line"}));
    set_both(summary, "completionMethodIds", "completion_method_ids", methods);
    return summary;
}

Json summary_of_plan(const Json& plan) {
    const Json& tasks = tasks_of(plan);
    Json summaries = Json::array(), groups = Json::array();
    for (const auto& [id, task] : tasks.members()) summaries.push(summary_of_task(id, task));
    const Json phase_groups = member_or(plan, {"phaseGroups", "phase_groups"});
    for (const Json& group : phase_groups.items()) {
        // push hands back the stored element, so the fields below are written straight into the
        // array; the reference must not be used after the next push.
        Json& summary = groups.push(Json::object({{"label", group["label"]}}));
        set_both(summary, "phaseId", "phase_id", member_or(group, {"phaseId", "phase_id"}));
        set_both(summary, "timeWindow", "time_window", member_or(group, {"timeWindow", "time_window"}));
        set_both(summary, "activeTaskIds", "active_task_ids",
                 member_or(group, {"activeTaskIds", "active_task_ids"}, Json::array()));
    }
    Json summary = Json::object({{"tasks", std::move(summaries)}});
    set_both(summary, "planId", "plan_id", member_or(plan, {"planId", "plan_id"}));
    set_both(summary, "plannerVersion", "planner_version", member_or(plan, {"plannerVersion", "planner_version"}));
    set_both(summary, "taskCount", "task_count", tasks.size());
    set_both(summary, "phaseGroups", "phase_groups", groups);
    return summary;
}

// One row for each event that a task holds. The keys of all are collected.
class TaskRows {
public:
    explicit TaskRows(const Json& quest_state) {
        // rows and keys have their initial values before this body runs, although they are
        // declared below it.
        for (const auto& [id, task] : tasks_of(quest_state).members()) add_task(id, task);
    }
    Json rows = Json::array();
    Texts keys;

private:
    void add_task(const std::string& id, const Json& task) {
        const Json thresholds = member_or(task, {"gradeThresholds", "grade_thresholds"});
        // The threshold for "s" caps the progress shown; without one, or with a negative one, the
        // cap is 0 and progress stays 0 in every row of the task.
        const std::int64_t most = std::max<std::int64_t>(threshold_value(thresholds, "s").value_or(0), 0);
        std::int64_t total = 0;
        const Json progress = member_or(task, {"progressEvents", "progress_events"});
        for (const Json& event : progress.items()) {
            const std::int64_t points = std::max<std::int64_t>(
                json_first_integer(event, {"scorePoints", "score_points", "points"}).value_or(0), 0);
            // With a cap of 100, events of 60 and 70 points give 0 to 60, then 60 to 100. The
            // total itself goes on to 130, so a third event shows 100 to 100, while each row keeps
            // its full points.
            const std::int64_t before = std::min(most, total);
            // A sum too large for 64 bits stays at the limit instead of overflowing.
            total = saturating_add(total, points);
            Json& row = add_row(id, event, "hard_progress", points, before, std::min(most, total));
            set_both(row, "scorePoints", "score_points", points);
        }
        // Soft events earn nothing; their rows stand at the progress reached after all the hard
        // ones, whatever order they happened in.
        const Json soft = member_or(task, {"softEvents", "soft_events"});
        for (const Json& event : soft.items())
            add_row(id, event, "soft_event", 0, std::min(most, total), std::min(most, total))
                .set("reason", event["reason"]);
    }

    Json& add_row(const std::string& id, const Json& event, std::string_view kind, std::int64_t points,
                  std::int64_t before, std::int64_t after) {
        const std::string_view key = domain_dedupe_key_of(event);
        // An empty key is left out, since otherwise a domain event without a key would pass for
        // one that a task holds.
        if (!key.empty()) keys.emplace(key);
        Json& row = rows.push(Json::object(
            {{"kind", kind}, {"points", points}, {"label", event["label"]}, {"evidence", event["evidence"]}}));
        set_both(row, "matchedTaskId", "matched_task_id", id);
        set_both(row, "methodId", "method_id", json_first_string(event, {"methodId", "method_id"}));
        set_both(row, "dedupeKey", "dedupe_key", json_first_string(event, {"dedupeKey", "dedupe_key"}));
        set_both(row, "domainDedupeKey", "domain_dedupe_key", key);
        set_both(row, "dedupeResult", "dedupe_result", "kept");
        set_both(row, "progressBefore", "progress_before", before);
        set_both(row, "progressAfter", "progress_after", after);
        return row;
    }
};

// Some tasks count from a certain time on, in their lane.
bool comes_too_early(const Json& plan, std::string_view lane, double time) {
    // With lane "mid" and time 300, a task "mid_level6_a" that counts from 360 makes this true,
    // while "top_level6_a" doesn't. One such task is enough, and a task without a start time is
    // taken to count from 0.
    return !lane.empty() && std::ranges::any_of(tasks_of(plan).members(), [&](const Json::Member& task) {
        const Json from = member_or(task.value, {"minGameTimeSec", "min_game_time_sec"});
        return task.key.contains("level6") && task.key.starts_with(fmt::format("{}_", lane)) &&
               from.as_f64().value_or(0) > time;
    });
}

// Empty for one that has become a task's progress.
std::string_view why_ignored(const Json& event, const Json& plan, const Texts& task_keys) {
    // The first check that fails names the reason, and the lookup among the tasks' keys comes
    // last. So an event that a task holds is still listed if its identity or lane isn't settled.
    // The keys of soft events are among task_keys too.
    const std::string_view type = domain_event_type(event), lane = json_first_string(event, {"lane"});
    const Json& evidence = event["evidence"];
    const Json& identity = evidence["identityResolution"];
    if (type == "soft_opportunity") return "soft_only";

    const bool needs_participant = one_of(type, {"objective_taken", "champion_kill_participated"});
    if (needs_participant && text_of(identity["participantKey"]).empty()) return "identity_unresolved";
    if (type == "tower_taken" && text_of(evidence["teamId"]).empty()) return "identity_unresolved";
    // Comparing with true makes a missing flag fail just like false, here and in the checks below.
    if (type == "objective_taken" && evidence["allyObjective"].as_bool() != true) return "enemy_objective_taken";
    if (type == "tower_taken" && evidence["laneResolved"].as_bool() != true) return "lane_identity_unresolved";
    if (type == "champion_kill_participated") {
        if (lane.empty()) return "lane_identity_unresolved";
        if (identity["resolved"].as_bool() != true) return "identity_unresolved";
        if (evidence["playerParticipated"].as_bool() != true) return "player_not_participated";
        if (comes_too_early(plan, lane, domain_event_time(event))) return "precondition_not_met";
    }
    return task_keys.contains(domain_dedupe_key_of(event)) ? "" : "no_matching_task";
}

std::string_view why_unsupported(const Json& event) {
    // An event at exactly laning_ends still counts as inside the phase.
    const auto time = event_time_of(event);
    return !time ? "missing_required_fields" : *time > laning_ends ? "event_outside_phase" : "unsupported_raw_event";
}

Json ignored_events(const QuestTraceInputs& inputs, const Texts& task_keys) {
    const bool is_unavailable = !text_of(inputs.quest_state["unavailable"]["reason"]).empty();
    Json rows = Json::array();
    Texts seen_keys, used_events;
    for (const Json& event : inputs.domain_events) {
        const std::string_view key = domain_dedupe_key_of(event);
        // Recorded for every domain event, whether it ends up listed or not, so that the raw event
        // behind it isn't reported a second time below.
        used_events.emplace(json_first_string(event, {"sourceEventId", "source_event_id"}));
        // Of two events with the same key, the first is judged by itself and the second is a
        // duplicate. Events without a key never count as repeated. An unavailable state outranks
        // both.
        const bool is_repeated = !key.empty() && !seen_keys.emplace(key).second;
        const std::string_view reason = is_unavailable ? "unavailable"
                                        : is_repeated  ? "duplicate_dedupe_key"
                                                       : why_ignored(event, inputs.plan, task_keys);
        if (!reason.empty()) rows.push(summary_of_domain(event)).set("reason", reason);
    }
    for (const Json& event : snapshot_events(inputs.snapshot)) {
        const std::string id = event_id_of(event);
        const std::string_view name = json_first_string(event, {"EventName", "eventName"});
        if (name.empty() || used_events.contains(id)) continue;
        Json& row = rows.push(Json::object({{"reason", why_unsupported(event)}, {"raw", summary_of_raw(event)}}));
        set_both(row, "rawEventName", "raw_event_name", name);
        set_both(row, "sourceEventId", "source_event_id", id);
    }
    return rows;
}

}

Json build_quest_runtime_trace(const QuestTraceInputs& inputs, std::uint64_t now_ms) {
    // Has to come before ignored_events below, which needs the keys collected here.
    TaskRows tasks(inputs.quest_state);
    Json raw = Json::array(), domain = Json::array();
    for (const Json& event : snapshot_events(inputs.snapshot)) raw.push(summary_of_raw(event));
    for (const Json& event : inputs.domain_events)
        set_both(domain.push(summary_of_domain(event)), "sourceEventId", "source_event_id",
                 json_first_string(event, {"sourceEventId", "source_event_id"}));

    Json trace = Json::object(
        {{"plan", summary_of_plan(inputs.plan)}, {"summary", build_quest_phase_rating(inputs.quest_state)}});
    set_both(trace, "schemaVersion", "schema_version", "quest_runtime_trace_v1");
    set_both(trace, "generatedAt", "generated_at", now_ms);
    set_both(trace, "gameId", "game_id", quest_game_key(inputs.quest_state, inputs.plan));
    set_both(trace, "rawEvents", "raw_events", raw);
    set_both(trace, "domainEvents", "domain_events", domain);
    set_both(trace, "runtimeEvents", "runtime_events", tasks.rows);
    set_both(trace, "ignoredEvents", "ignored_events", ignored_events(inputs, tasks.keys));
    return trace;
}

}
