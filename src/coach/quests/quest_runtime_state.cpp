/*
 * Builds the running form of the quest state from one tick. The first phase group of the plan
 * names the active tasks; each is worked out by build_task_progress from the same TaskTick, and
 * ActiveTasks gathers the records, short lines and events. The light that sums up the tasks is
 * then chosen from the short lines. A plan without active ids or tasks leaves early through
 * quest_planner_status.
 */
#include "coach/quests/quest_runtime_state.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/match_fields.hpp"
#include "coach/context/game_key.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/quests/quest_status.hpp"
#include "coach/quests/task_events.hpp"
#include "coach/quests/task_progress.hpp"
#include "coach/quests/twin_record.hpp"

namespace tarnivel::coach {

namespace {

// The jungler is worth clearly more than the other one in a team that is worth clearly less, or the reverse: what he
// does then says little.
bool is_jungler_apart_from_team(const QuestTick& tick) {
    // A team lead of -1500 with an own lead of 700 sets him apart: both reach their limits and the
    // signs differ. With a team lead of 1500 the signs agree, so he counts as part of the team.
    constexpr double clear_team_lead = 1200, clear_own_lead = 600;
    if (quest_plan_role(tick.plan) != "JUNGLE") return false;
    const double team_lead = team_power_diff(tick.match);
    const LivePlayer *me = tick.match.me(), *opponent = tick.match.enemy_in(MatchRole::jungle);
    // Both pointers have to be checked before the two players are valued below.
    if (std::abs(team_lead) < clear_team_lead || !me || !opponent) return false;
    const double own_lead = player_power_score(*me) - player_power_score(*opponent);
    return std::abs(own_lead) >= clear_own_lead && (own_lead > 0) != (team_lead > 0);
}

int tone_priority(std::string_view tone) {
    if (one_of(tone, {"red", "rose", "danger"})) return 50;
    if (one_of(tone, {"go", "good", "green"})) return 40;
    if (one_of(tone, {"wait", "amber", "yellow", "prepare"})) return 30;
    if (one_of(tone, {"blue", "cyan", "info", "stable"})) return 20;
    // An unknown or empty tone gets 0, which summary_status_light never picks because it starts
    // from 0 and wants more.
    return one_of(tone, {"muted", "disabled"}) ? 10 : 0;
}

// The most pressing light; one that only repeats its task's state sums up nothing.
const Json& summary_status_light(const Json& compact_lines) {
    static const Json none;
    const Json* most = &none;
    int highest = 0;
    for (const Json& line : compact_lines.items()) {
        const Json& light = line["statusLight"];
        const int priority = tone_priority(json_first_string(light, {"tone", "status"}));
        // Only a higher priority replaces the light, so the first of equals stays: with amber, red
        // and rose, 30 gives way to 50, and rose with 50 is passed over.
        if (priority <= highest || json_first_string(light, {"source"}) == "task_runtime_fallback") continue;
        most = &light;
        highest = priority;
    }
    return *most;
}

Json compact_line(std::string_view task_id, const Json& record) {
    const Json& slot = record["slot"];
    TwinRecord line;
    line.set("taskId", "task_id", task_id);
    line.set("slot", slot);
    line.set("label", slot.as_text() == "backup" ? "备用" : "任务");
    line.set("text", record["compactLine"]);
    line.set("status", record["status"]);
    line.set("statusLight", "status_light", record["statusLight"]);
    return line.json();
}

// The tasks of the plan's current phase, and what becomes of them together
class ActiveTasks {
public:
    void add(const std::string& task_id, Json record) {
        // The events and the short line are taken from the record before it is moved into records;
        // afterwards its contents could no longer be relied on.
        collect(record["progressEvents"], progress_events);
        collect(record["softEvents"], soft_events);
        compact_lines.push(compact_line(task_id, record));
        records.set(task_id, std::move(record));
    }

    Json records = Json::object(), compact_lines = Json::array();
    std::vector<Json> progress_events, soft_events;

private:
    static void collect(const Json& events, std::vector<Json>& all) {
        all.insert(all.end(), events.items().begin(), events.items().end());
    }
};

Json game_id_of(const QuestTick& tick) {
    const Json &snapshot = tick.match.told(), &game = snapshot["gameData"], &plan = tick.plan;
    // What the game told comes before the plan, and null rather than an empty text stands for no
    // id.
    const std::string id = first_meaningful_text(
        {game["gameId"], game["game_id"], snapshot["gameId"], snapshot["game_id"], plan["gameId"], plan["game_id"]});
    return id.empty() ? Json() : Json(id);
}

}

Json build_quest_runtime_state(const QuestTick& tick) {
    const Json& plan = tick.plan;
    const Json& phase = first_present_key(plan, {"phaseGroups", "phase_groups"})[0];
    const Json &planned = first_present_key(plan, {"tasksById", "tasks_by_id"}),
               &active_ids = first_present_key(phase, {"activeTaskIds", "active_task_ids"});
    // Ids without tasks are no use, nor tasks without ids, so either gap gives the unavailable
    // form with "planner_error".
    if (active_ids.items().empty() || planned.members().empty())
        return quest_planner_status(quest_plan_role(plan), tick.game_time, "planner_error", plan, tick.now_ms);

    const TaskTick task_tick{.match = tick.match,
                             .domain_events = tick.domain_events,
                             .game_time = tick.game_time,
                             .active_task_ids = active_ids,
                             .is_observing = is_jungler_apart_from_team(tick),
                             .previous_state = tick.previous_state,
                             .jungle_state = tick.jungle_state,
                             .jungle_status = tick.jungle_status,
                             .lane_pressure = tick.lane_pressure,
                             .client_context = tick.client_context,
                             .screen = tick.screen};
    ActiveTasks tasks;
    // Ids that the plan has no task for are passed over, so there can be fewer records than active
    // ids.
    for (const Json& id : active_ids.items())
        if (const Json* task = planned.find(text_of(id)))
            tasks.add(std::string(text_of(id)), build_task_progress(*task, task_tick));

    const std::string_view first_id = text_of(active_ids[0]);
    // Only the first active id can be selected: when the plan has no task for it, nothing is
    // selected, even if the second id is known.
    const bool is_first_known = !first_id.empty() && planned.contains(first_id);
    TwinRecord state;
    state.set("schemaVersion", "schema_version", "quest_runtime_state_v1");
    state.set("planId", "plan_id", first_present_key(plan, {"planId", "plan_id"}));
    state.set("gameId", "game_id", game_id_of(tick));
    state.set("role", quest_plan_role(plan));
    state.set("state", "available");
    state.set("unavailable", nullptr);
    state.set("difficulty", member_or(plan, {"difficulty"}, "standard"));
    state.set("difficultyLabel", "difficulty_label", member_or(plan, {"difficultyLabel", "difficulty_label"}, "标准"));
    state.set("questKnowledgeContext", "quest_knowledge_context",
              first_present_key(plan, {"questKnowledgeContext", "quest_knowledge_context"}));
    state.set("gameTime", "game_time", tick.game_time);
    state.set("updatedAt", "updated_at", tick.now_ms);
    state.set("currentPhaseId", "current_phase_id", member_or(phase, {"phaseId", "phase_id"}, early_plan));
    // summary_status_light returns a reference into the lines, so it has to be used before the
    // next line moves them away.
    state.set("statusLight", "status_light", summary_status_light(tasks.compact_lines));
    state.set("compactLines", std::move(tasks.compact_lines));
    state.set("selectedTaskId", "selected_task_id", is_first_known ? Json(first_id) : Json());
    state.set("tasksById", std::move(tasks.records));
    // The events of all tasks are joined first, so that an event held by two tasks is seen twice
    // by the deduplication.
    state.set("recentProgressEvents", Json(dedupe_task_events(std::move(tasks.progress_events))));
    state.set("recentSoftEvents", Json(dedupe_task_events(std::move(tasks.soft_events))));
    state.set("aiMethodsByTaskId", "ai_methods_by_task_id", Json::object());
    // The keys inside these nested objects are written out in both spellings by hand, here and in
    // stateFlags.
    state.set("overlay", Json::object({{"mode", "compact"}, {"selectedIndex", 0}, {"selected_index", 0}}));
    state.set("stateFlags", Json::object({{"isObserving", task_tick.is_observing},
                                          {"is_observing", task_tick.is_observing},
                                          {"taskSwitchPending", false},
                                          {"task_switch_pending", false}}));
    return state.json();
}

}
