#include "coach/guidance/status_light.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"
#include "coach/context/task_lane.hpp"

namespace tarnivel::coach {

namespace {

enum class Subject { gank, objective };

std::string_view tone_of(const Json& verdict) {
    struct Colour {
        std::string_view name, tone;
    };
    constexpr Colour colours[] = {{"blue", "stable"}, {"green", "go"}, {"yellow", "prepare"}, {"red", "danger"}};
    const std::string_view tone = json_first_string(verdict, {"tone", "status"});
    if (one_of(tone, {"prepare", "danger", "stable", "go"})) return tone;
    const auto* colour = std::ranges::find(colours, json_first_string(verdict, {"color"}), &Colour::name);
    return colour == std::end(colours) ? std::string_view() : colour->tone;
}

std::string_view reason_of(const Json& verdict) {
    const Json& reason = first_present_key(verdict, {"reasons", "reason"});
    return text_of(reason.is_array() ? reason[0] : reason);
}

bool is_about(std::string_view kind, Subject subject) {
    return subject == Subject::gank ? kind.starts_with("gank") || kind == "countergank" : kind.starts_with("objective");
}

// Null when there is no verdict, or one about something else.
Json jungle_verdict_status_light(const Json& state, const Json& given, std::string_view lane, Subject subject) {
    const Json& verdict =
        given.is_object() ? given : first_present_key(state, {"selectedVerdict", "selected_verdict", "selected"});
    const std::string_view kind = json_first_string(verdict, {"kind"}), tone = tone_of(verdict),
                           state_key = json_first_string(verdict, {"stateKey", "state_key"});
    if (!is_about(kind, subject) || tone.empty()) return {};
    if (!lane.empty() && normalize_lane(json_first_string(verdict, {"lane"})) != lane) return {};
    return Json::object({{"tone", tone},
                         {"copyId", verdict["copyId"]},
                         {"situation", verdict["situation"]},
                         {"options", verdict["options"]},
                         {"label", json_first_string(verdict, {"label", "short"})},
                         {"short", json_first_string(verdict, {"short", "label"})},
                         {"source", "jungle_live_verdict"},
                         {"kind", kind},
                         {"lane", json_first_string(verdict, {"lane"})},
                         {"objective", json_first_string(verdict, {"objective"})},
                         {"confidence", json_first_string(verdict, {"confidence"})},
                         {"stateKey", state_key},
                         {"state_key", state_key},
                         {"reason", reason_of(verdict)}});
}

// Null when the decision lacks its wording.
Json resource_decision_light(const Json& state) {
    const Json& decision = first_present_key(state, {"resourceDecision", "resource_decision"});
    const std::size_t options = decision["options"].size();
    if (!decision["copyId"].is_text() || !decision["situation"].is_text() || !decision["options"].is_array() ||
        options < 2 || options > 3 || !decision.contains("tone"))
        return {};
    return Json::object({{"tone", decision["tone"]},
                         {"copyId", decision["copyId"]},
                         {"situation", decision["situation"]},
                         {"options", decision["options"]},
                         {"label", decision["situation"]},
                         {"short", join(texts_of(decision["options"]), " · ")},
                         {"source", "jungle_live_state.resource_decision"},
                         {"kind", "objective_decision"}});
}

Json task_runtime_status_light(std::string_view status, std::string_view label, bool is_muted) {
    std::string_view tone = is_muted ? "muted" : "stable";
    if (one_of(status, {"failed", "unavailable"})) {
        tone = "danger";
        label = "不可用";
    } else if (status == "observing") {
        tone = "prepare";
        label = "观察中";
    } else if (status == "completed") {
        tone = "stable";
        label = "已结算";
    }
    return Json::object({{"tone", tone},
                         {"label", label},
                         {"short", label},
                         {"source", "task_runtime_fallback"},
                         {"kind", "task_runtime"},
                         {"lane", ""},
                         {"objective", ""},
                         {"confidence", ""},
                         {"stateKey", status},
                         {"state_key", status},
                         {"reason", ""}});
}

std::string_view lane_of(const QuestTaskLight& task) {
    if (!task.lane.empty()) return task.lane;
    return lane_of_task_key(task.key).value_or("");
}

bool is_about_objectives(const QuestTaskLight& task) {
    return task.kind == "resource_plan" || one_of(task.key, {"first_dragon", "crossmap_trade", "early_resources",
                                                             "grubs_advantage", "resource_loss_minimization"});
}

}

bool status_light_eligible(const Json& bubble) {
    if (!bubble.is_object()) return false;
    if (normalize_role(json_first_string(bubble, {"role", "focusRole", "focus_role"})) != "SUPPORT") return true;
    const std::string state = ascii_lower(json_first_string(bubble, {"stateKey", "state_key", "state"}));
    return ascii_lower(json_first_string(bubble, {"source"})).contains("support") ||
           ascii_lower(json_first_string(bubble, {"schemaVersion", "schema_version"})).contains("support_status") ||
           state.starts_with("support_") ||
           one_of(state, {"low_health", "lane_stable", "roam_prepare", "adc_lane_risk", "roam_window_go",
                          "objective_prepare", "bot_side_roam_risk", "objective_with_lane", "river_facecheck_risk",
                          "overriver_clear_map_risk", "overriver_inferred_jungle_risk"});
}

Json status_light_lane_keys(const QuestTaskLight& task, const Json& jungle_state, const Json& verdict) {
    const std::string_view lane = lane_of(task);
    Json light = lane.empty() ? Json() : jungle_verdict_status_light(jungle_state, verdict, lane, Subject::gank);
    if (light.is_null() && is_about_objectives(task)) {
        light = jungle_verdict_status_light(jungle_state, verdict, {}, Subject::objective);
        if (light.is_null()) light = resource_decision_light(jungle_state);
    }
    if (!light.is_null()) return light;
    const bool is_planned = task.kind == "level_spike_gank" && !one_of(task.status, {"unavailable", "failed"});
    return is_planned ? task_runtime_status_light("active", "计划中", true)
                      : task_runtime_status_light(task.status, task.label, task.is_muted);
}

}
