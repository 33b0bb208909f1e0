/*
 * Makes the form of the quest state that says why there are no tasks, and compares two states for
 * what a reader would notice. Each code is looked up in a table of messages, and the fields that
 * tell of tasks are filled with null or empty values.
 */
#include "coach/quests/quest_status.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/match_fields.hpp"
#include "coach/quests/twin_record.hpp"

namespace tarnivel::coach {

namespace {

struct Reason {
    std::string_view code, message;
};
constexpr std::string_view no_tasks = "本局任务暂不可用";
// The first entry also answers for codes that aren't listed, so it has to stay first.
constexpr Reason reasons[] = {
    {"planner_error", no_tasks},
    {"auth_required", "请先登录后查看本局任务"},
    {"phase_expired", "前期任务阶段已结束"},
    {"backend_unavailable", "任务规划服务暂时不可用"},
    {"not_offered", "对局任务需要 Tarnivel 在线服务"},
    {"low_confidence", no_tasks},
    {"unsupported_role", no_tasks},
    {"unsupported_queue", no_tasks},
    {"missing_fact_pack", no_tasks},
    {"disabled_by_feature_flag", no_tasks},
    {"insufficient_runtime_data", no_tasks},
};

const Reason& reason_of(std::string_view code) {
    const Reason* found = std::ranges::find(reasons, code, &Reason::code);
    // An unlisted code such as "abc" is reported as "planner_error" with its message; the code
    // that was passed in doesn't reach the state.
    return found == std::end(reasons) ? reasons[0] : *found;
}

}

Json quest_planner_status(std::string_view role, double game_time, std::string_view code, const Json& plan,
                          std::uint64_t now_ms) {
    const Reason& reason = reason_of(code);
    Json state = Json::object({
        {"role", role},
        {"state", "unavailable"},
        {"unavailable", Json::object({{"reason", reason.code}, {"message", reason.message}})},
        {"overlay", Json::object({{"mode", "compact"}, {"selectedIndex", 0}, {"selected_index", 0}})},
    });
    set_both(state, "schemaVersion", "schema_version", "quest_runtime_state_v1");
    set_both(state, "planId", "plan_id", member_or(plan, {"planId", "plan_id"}));
    set_both(state, "gameId", "game_id", member_or(plan, {"gameId", "game_id"}));
    set_both(state, "gameTime", "game_time", game_time);
    set_both(state, "updatedAt", "updated_at", now_ms);
    // Null, empty arrays and empty objects keep these keys present in both spellings, so a reader
    // finds no tasks rather than missing fields.
    set_both(state, "currentPhaseId", "current_phase_id", Json());
    set_both(state, "compactLines", "compact_lines", Json::array());
    set_both(state, "selectedTaskId", "selected_task_id", Json());
    set_both(state, "tasksById", "tasks_by_id", Json::object());
    set_both(state, "recentProgressEvents", "recent_progress_events", Json::array());
    set_both(state, "recentSoftEvents", "recent_soft_events", Json::array());
    set_both(state, "aiMethodsByTaskId", "ai_methods_by_task_id", Json::object());
    return state;
}

bool is_same_quest_state(const Json& state, const Json& other) {
    // gameTime and updatedAt are left out because they move on with time alone and would make two
    // ticks differ. The light that sums up the tasks is left out too, but it is taken from
    // compactLines, which is compared.
    constexpr std::string_view noticed[][2] = {{"state", "state"},
                                               {"schemaVersion", "schema_version"},
                                               {"unavailable", "unavailable"},
                                               {"currentPhaseId", "current_phase_id"},
                                               {"selectedTaskId", "selected_task_id"},
                                               {"compactLines", "compact_lines"},
                                               {"tasksById", "tasks_by_id"},
                                               {"questKnowledgeContext", "quest_knowledge_context"},
                                               {"aiMethodsByTaskId", "ai_methods_by_task_id"},
                                               {"trainingChallenge", "training_challenge"}};
    return std::ranges::all_of(noticed, [&](const auto& keys) {
        // Either spelling will do on each side, so a state with only "compact_lines" can equal one
        // with only "compactLines".
        return first_present_key(state, {keys[0], keys[1]}) == first_present_key(other, {keys[0], keys[1]});
    });
}

}
