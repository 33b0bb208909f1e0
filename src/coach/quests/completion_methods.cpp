/*
 * Reads the completion methods that a task carries and answers questions about one of them by its
 * id: whether it is there, what it demands, what it is worth and how sure it is. The lookups share
 * task_completion_methods, which takes either spelling of the key, and give null or an empty value
 * where nothing is found. Points come in three steps: the task's explicit score, the table here,
 * then the method's plain points. The last functions make display lines and trimmed entries out of
 * methods.
 */
#include "coach/quests/completion_methods.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"
#include "coach/quests/quest_grades.hpp"

namespace tarnivel::coach {

namespace {

struct MethodPoints {
    std::string_view id;
    std::int64_t points;
};
// Ids are matched exactly and searched one after the other, so the order has no effect on the
// result. A number changed here reaches each task that doesn't give scorePoints itself, even where
// its method lists other points.
constexpr MethodPoints usual_points[] = {
    {"adc_cs_lead_minute", 1},
    {"mid_cs_lead_minute", 1},
    {"top_cs_lead_minute", 1},
    {"adc_cs_not_behind_minute", 1},
    {"mid_cs_not_behind_minute", 1},
    {"top_cs_not_behind_minute", 1},
    {"jungle_not_behind_minute", 1},
    {"adc_cs_deficit_hold_minute", 1},
    {"mid_cs_deficit_hold_minute", 1},
    {"top_cs_deficit_hold_minute", 1},
    {"support_clean_death_window", 1},
    {"adc_level_not_behind_minute", 1},
    {"mid_level_not_behind_minute", 1},
    {"top_level_not_behind_minute", 1},
    {"jungle_carry_sustain_minute", 1},
    {"jungle_level_not_behind_minute", 1},
    {"jungle_economy_not_behind_minute", 1},
    {"no_low_quality_death_clean_minute", 1},
    {"bot_plate", 2},
    {"mid_plate", 2},
    {"top_plate", 2},
    {"adc_bot_plate", 2},
    {"top_lead_resource_window", 3},
    {"mid_lead_resource_window", 3},
    {"adc_lead_resource_window", 3},
    {"crossmap_camps", 5},
    {"resource_trade_counter_jungle", 5},
    {"adc_level_even_8", 8},
    {"adc_level_even_14", 8},
    {"adc_level_lead_14", 8},
    {"adc_cs_proxy_lead_8", 8},
    {"adc_cs_proxy_lead_14", 8},
    {"jungle_level_lead_14", 8},
    {"jungle_cs_proxy_lead_8", 8},
    {"jungle_cs_proxy_lead_14", 8},
    {"counter_jungle_camp", 8},
    {"sidewave_pick", 10},
    {"crossmap_grubs", 10},
    {"early_grubs_group", 10},
    {"resource_loss_minimized", 10},
    {"support_safe_scaling_no_bad_death", 10},
    {"safe_scaling_no_bad_death", 10},
    {"no_bad_death", 10},
    {"death_traded_value", 10},
    {"mid_first_tower", 12},
    {"top_first_tower", 12},
    {"bot_first_tower", 12},
    {"adc_bot_first_tower", 12},
    {"roam_kill_assist", 12},
    {"kill_enemy_jungle", 12},
    {"support_grubs_presence", 12},
    {"support_herald_presence", 12},
    {"spike_play_kill", 15},
    {"adc_bot_solo_kill", 15},
    {"top_lane_solo_kill", 15},
    {"mid_lane_solo_kill", 15},
    {"mid_side_lane_solo_kill", 15},
    {"support_dragon_presence", 15},
};

// The table has to come before the patterns: "kill_enemy_jungle" is worth 12 there, but also
// begins with "kill_", which would give it 10. An id that fits neither has no usual worth.
std::optional<std::int64_t> usual_method_points(std::string_view id) {
    const auto* found = std::ranges::find(usual_points, id, &MethodPoints::id);
    if (found != std::end(usual_points)) return found->points;
    // Covers the ids with a minute at their end, such as "jungle_level_even_8" and
    // "jungle_level_even_14".
    if (id.starts_with("jungle_level_even")) return 8;
    if (id.starts_with("early_dragon_") || id.starts_with("kill_") || id.contains("_kill_")) return 10;
    return {};
}

// Of the methods with this id, the first that gives a number
template <class Reader>
std::optional<std::int64_t> first_number(const Json& task, std::string_view id, const Reader& read) {
    // Goes on after a method with the right id but no number, so a second one with the same id can
    // still supply it. find_completion_method stops at the first.
    for (const Json& method : task_completion_methods(task).items())
        if (first_nonempty_text(method, {"id"}) == id)
            if (auto number = read(method)) return number;
    return {};
}

// The texts of the first key that holds a list, even an empty one
std::vector<std::string> first_list(const Json& method, Keys keys) {
    const auto* key = std::ranges::find_if(keys, [&](std::string_view each) { return method[each].is_array(); });
    return key == keys.end() ? std::vector<std::string>() : texts_of(method[*key]);
}

}

// Callers keep working on the returned reference, so the task has to outlive its use.
const Json& task_completion_methods(const Json& task) {
    return first_present_key(task, {"completionMethods", "completion_methods"});
}

const Json& find_completion_method(const Json& task, std::string_view method_id) {
    // Static, because a reference to it is returned and must stay valid after the call.
    static const Json none;
    // A method without an id reads as an empty text too, and an empty method_id would match it.
    if (method_id.empty()) return none;
    const auto methods = task_completion_methods(task).items();
    const auto found =
        std::ranges::find(methods, method_id, [](const Json& method) { return first_nonempty_text(method, {"id"}); });
    return found == methods.end() ? none : *found;
}

// An element that carries no fields isn't a method, and neither is the null of a failed search.
bool has_task_completion_method(const Json& task, std::string_view method_id) {
    return find_completion_method(task, method_id).is_object();
}

// The order of method_ids decides, not that of the task's list: asked for "a" then "b", it gives
// "a" even if the task lists "b" first. The view that comes back points into the caller's words.
std::optional<std::string_view> first_task_method(const Json& task, Words method_ids) {
    const auto* found =
        std::ranges::find_if(method_ids, [&](std::string_view id) { return has_task_completion_method(task, id); });
    return found == method_ids.end() ? std::nullopt : std::optional(*found);
}

std::vector<std::string> method_target_roles(const Json& method) {
    std::vector<std::string> roles;
    for (const std::string& text : first_list(method, {"targetRoles", "target_roles"})) {
        const auto role = normalize_role(text);
        // A role that normalize_role doesn't know is kept in upper case. If it were dropped, a
        // method with that role alone would end up with an empty list, which means that it demands
        // nothing.
        roles.push_back(role ? std::string(*role) : ascii_upper(text));
    }
    return roles;
}

std::vector<std::string> method_target_lanes(const Json& method) {
    std::vector<std::string> lanes = first_list(method, {"targetLanes", "target_lanes"});
    for (std::string& lane : lanes) lane = ascii_lower(lane);
    return lanes;
}

std::optional<double> completion_method_min_game_time(const Json& method) {
    return json_first_number({method["minGameTimeSec"], method["min_game_time_sec"]});
}

// A method "bot_plate" with points 5 is worth 2, since the table goes before plain points; with
// scorePoints 5 it is worth 5. An id that neither the table nor the patterns know takes its plain
// points, or has no worth if those are missing too.
std::optional<std::int64_t> method_score_points(const Json& task, std::string_view method_id) {
    if (method_id.empty()) return {};
    const auto own = first_number(task, method_id, [](const Json& method) {
        return first_lenient_integer({method["scorePoints"], method["score_points"]});
    });
    if (own) return own;
    if (auto usual = usual_method_points(method_id)) return usual;
    return first_number(task, method_id, [](const Json& method) { return method["points"].as_i64(); });
}

std::string method_confidence_label(const Json& task, std::string_view method_id) {
    // The task's own label wins, even for the methods below that otherwise count as medium.
    const std::string_view own = first_nonempty_text(find_completion_method(task, method_id),
                                                     {"confidenceLabel", "confidence_label", "confidence"});
    if (!own.empty()) return ascii_lower(own);
    const bool rests_on_estimates =
        one_of(method_id, {"jungle_cs_proxy_lead_8", "jungle_cs_proxy_lead_14", "jungle_carry_sustain_minute"});
    return rests_on_estimates ? "medium" : "";
}

// Only "points" is read here, and a missing number shows as 0: a method with just the label "X"
// becomes "+0 X". Methods without a label are passed over.
std::vector<std::string> completion_method_texts(const Json& methods) {
    std::vector<std::string> texts;
    for (const Json& method : methods.items())
        if (const std::string_view label = first_nonempty_text(method, {"label"}); !label.empty())
            texts.push_back(fmt::format("+{} {}", method["points"].as_i64().value_or(0), label));
    return texts;
}

// Takes more spellings than the lookups above, which know a method by "id" alone, and writes a
// single one. Without any number of points the entry says 0.
std::optional<Json> completion_method_entry(const Json& method) {
    if (!method.is_object()) return {};
    return Json::object(
        {{"id", json_first_string(method, {"id", "methodId", "method_id"})},
         {"label", json_first_string(method, {"label", "name"})},
         {"scorePoints", json_first_integer(method, {"scorePoints", "score_points", "points"}).value_or(0)}});
}

// A number or an object is refused rather than turned into text, so that first_of skips it without
// counting it.
std::optional<Json> json_string_value(const Json& reason) {
    return reason.is_text() ? std::optional(reason) : std::nullopt;
}

}
