/*
 * Reads tasks and the records of the tick before, accepting each field in camelCase or snake_case.
 * A failed lookup gives null or an empty optional, so callers can chain lookups without checking
 * each step. The functions that return a Json reference point into their argument or at a shared
 * null, so the argument must outlive the result.
 */
#include "coach/quests/task_lookups.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/match_fields.hpp"
#include "coach/quests/runtime_events.hpp"

namespace tarnivel::coach {

namespace {

struct Meaning {
    std::string_view text, meaning;
};
constexpr Meaning roles_by_prefix[] = {{"top_", "TOP"}, {"mid_", "MID"}, {"adc_", "ADC"}};
constexpr Meaning resource_modes[] = {{"early_resources", "chain"},
                                      {"bot_objective_presence", "chain"},
                                      {"crossmap_trade", "trade"},
                                      {"resource_loss_minimization", "loss_minimization"}};

template <std::size_t count>
std::optional<std::string_view> meaning_of(std::string_view text, const Meaning (&table)[count]) {
    const auto* found = std::ranges::find(table, text, &Meaning::text);
    if (found == std::end(table)) return {};
    return found->meaning;
}

const Json& object_or_null(const Json& value) {
    // Static, because a reference to it is returned and has to stay valid after the call.
    static const Json none;
    return value.is_object() ? value : none;
}

}

TaskKind task_kind(const Json& task) {
    return {json_first_string(task, {"taskId", "task_id"}), json_first_string(task, {"taskType", "task_type"})};
}

std::optional<std::string_view> task_lane_role(std::string_view task_id) {
    // The underscore is part of the prefix: "top_not_behind" gives "top_" and so "TOP", while
    // "lane_phase_early" gives "lane" and no role. Ids shorter than four characters are fine, and
    // match nothing.
    return meaning_of(task_id.substr(0, 4), roles_by_prefix);
}

TaskWindow task_window(const Json& task, TaskWindow otherwise) {
    const Json& own = first_present_key(task, {"activeWindow", "active_window"});
    // Each end falls back by itself, so a task that names just a start keeps the default end.
    return {.start = json_first_number({own["startSec"], own["start_sec"]}).value_or(otherwise.start),
            .end = json_first_number({own["endSec"], own["end_sec"]}).value_or(otherwise.end)};
}

std::optional<std::int64_t> task_lane_cs_diff(std::string_view task_id, const LiveMatch& match) {
    const auto role = match_role_named(task_lane_role(task_id).value_or(""));
    const LivePlayer *me = match.me(), *opponent = match.enemy_in(role);
    return me && opponent ? Duel{*me, *opponent, role}.creep_lead() : std::nullopt;
}

const Json& previous_task_record(const Json& quest_state, std::string_view task_id) {
    return first_present_key(quest_state, {"tasksById", "tasks_by_id"})[task_id];
}

const Json& task_lane_scenario(const Json& task) {
    return object_or_null(first_present_key(task, {"laneScenario", "lane_scenario"}));
}

const Json& task_lane_scenario_demoted(const Json& record) {
    return first_present_key(record, {"laneScenarioDemoted", "lane_scenario_demoted"});
}

const Json& cs_deficit_track(const Json& record) {
    return object_or_null(first_present_key(record, {"csDeficitTrack", "cs_deficit_track"}));
}

std::optional<std::int64_t> cs_marker_minute(double game_time) {
    constexpr double minute = 60, first = 180, last = 840;
    // Written as a negation so that a time that is not a number gives no marker either.
    if (!(game_time >= first)) return {};
    // At 250 seconds the marker is 240; at 1000 it would be 960 but is held at 840, so from then
    // on the marker no longer moves.
    return static_cast<std::int64_t>(std::min(std::floor(game_time / minute) * minute, last));
}

// Tries the plan's own mode, then the task id, then hints in the type or name; an unknown mode in
// the plan falls through to the next step. The result views a literal or the table, not the local
// lowercased string, which is gone on return.
std::optional<std::string_view> default_resource_mode(const Json& task, std::string_view task_id) {
    const std::string named = ascii_lower(json_first_string(task, {"resourceMode", "resource_mode"}));
    for (std::string_view mode : {"loss_minimization", "chain", "trade"})
        if (named == mode) return mode;
    if (auto mode = meaning_of(task_id, resource_modes)) return mode;
    const bool is_about_resources = ascii_lower(task_kind(task).type).contains("resource") ||
                                    json_first_string(task, {"name"}).contains("前期资源");
    return is_about_resources ? std::optional<std::string_view>("chain") : std::nullopt;
}

}
