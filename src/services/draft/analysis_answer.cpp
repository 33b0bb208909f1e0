#include "services/draft/analysis_answer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_in_prose.hpp"
#include "services/draft/metric_rows.hpp"

namespace tarnivel::draft {

namespace {

const Json* lanes_of(const Json& advice) {
    return first_member(advice["match_forecast"], {"lanes", "matchups", "lane_forecast"});
}

std::optional<Json> as_object(const Json& value) {
    if (value.is_object()) return value;
    auto parsed = value.is_text() ? parse_json_in_prose(text_of(value)) : std::nullopt;
    return parsed && parsed->is_object() ? std::move(parsed) : std::nullopt;
}

void add_members(Json& object, const Json& members) {
    for (const auto& [name, value] : members.members()) object.set(name, value);
}

std::optional<Json> normalize_dashboard(const Json& dashboard, const Json& parent) {
    if (!dashboard.is_object()) return {};
    Json advice = dashboard;
    add_members(advice, dashboard["bp_recommendation"]);
    for (const char* name :
         {"match_forecast", "overview", "kpis", "meta", "draft_decision", "selected_pick", "selected_context"})
        if (const Json* value = parent.find(name); value && !advice.contains(name)) advice.set(name, *value);
    for (const char* name : {"top_picks", "alternatives", "trap_list"}) {
        const Json& own = std::as_const(advice)[name];
        if ((!own.is_array() || own.empty()) && parent[name].is_array()) advice.set(name, parent[name]);
    }
    return advice;
}

std::optional<AnalysisAnswer> answer_in(Json envelope) {
    for (const char* name : {"dashboard", "bp_recommendation"})
        if (auto advice = normalize_dashboard(envelope[name], envelope))
            return AnalysisAnswer{"", std::move(envelope), *std::move(advice)};
    if (!first_member(envelope, {"top_picks", "selected_pick", "kpis", "match_forecast", "overview", "draft_decision"}))
        return {};
    Json advice = envelope;
    return AnalysisAnswer{"", std::move(envelope), std::move(advice)};
}

void normalize_rows(Json& advice) {
    if (advice.contains("selected_pick"))
        advice.set("selected_pick", normalize_matchup_row(std::as_const(advice)["selected_pick"]));
    if (std::as_const(advice)["top_picks"].is_array())
        for (Json& pick : advice.member("top_picks").items()) pick = normalize_matchup_row(std::move(pick));

    const Json* lanes = lanes_of(advice);
    if (!lanes) return;
    Json normalized = *lanes;
    for (Json& lane : normalized.items()) lane = normalize_role_metric_row(std::move(lane), {});
    if (lanes->is_object())
        for (const auto& [role, lane] : lanes->members()) normalized.set(role, normalize_role_metric_row(lane, role));
    advice.member("match_forecast").set("lanes", std::move(normalized));
}

void label(Json& object, const AnalysisLabels& labels) {
    for (const char* name : {"request_key", "requestKey"}) object.set(name, labels.request_key);
    for (const char* name : {"style_preference", "stylePreference"}) object.set(name, labels.style);
}

}

std::string_view AnalysisAnswer::coach_voice() const {
    for (const Json* document : {&advice, &envelope})
        if (const auto voice = trim(text_of(document->at_pointer("/team_strategy/lineup_coach/voice"))); !voice.empty())
            return voice;
    return {};
}

std::optional<AnalysisAnswer> unwrap_algo_payload(Json answer) {
    if (answer.is_text())
        if (auto parsed = parse_json_in_prose(text_of(answer))) answer = *std::move(parsed);
    if (const Json* result = first_member(std::as_const(answer)["results"], {"bp", "algo", "result"}))
        if (auto inner = as_object(*result)) answer = *std::move(inner);
    if (!answer.is_object()) return {};

    if (auto found = answer_in(answer)) return found;
    for (const char* name : {"data", "result", "payload"})
        if (auto envelope = as_object(std::as_const(answer)[name]))
            if (auto found = answer_in(*std::move(envelope))) return found;
    return {};
}

bool has_draft_decision_lists(const Json& advice) {
    const Json& decision = advice["draft_decision"];
    return std::ranges::any_of(Keys{"recommended_bans", "likely_enemy_picks"},
                               [&](std::string_view name) { return !decision[name].items().empty(); });
}

bool algo_payload_has_content(const Json& advice) {
    return !advice["top_picks"].items().empty() || has_draft_decision_lists(advice) ||
           advice["selected_pick"].is_object() || first_member(advice, {"kpis", "match_forecast", "overview"});
}

std::size_t match_forecast_lane_count(const Json& advice) {
    const Json* lanes = lanes_of(advice);
    return lanes ? lanes->size() : 0;
}

std::size_t max_forecast_lane_count(const Json& result) {
    return std::max(match_forecast_lane_count(result), match_forecast_lane_count(result["dashboard"]));
}

Json build_algo_result(AnalysisAnswer answer, const AnalysisLabels& labels) {
    Json& advice = answer.advice;
    normalize_rows(advice);
    Json result = std::move(answer.envelope);
    add_members(result, advice);
    label(result, labels);
    result.set("_role", labels.role);

    const Json& given = std::as_const(advice)["meta"];
    Json meta = given.is_object() ? given : Json::object();
    label(meta, labels);
    meta.set("style", labels.style);
    meta.set("requested_role", labels.role);
    if (!answer.source_url.empty()) meta.set("source_url", answer.source_url);
    advice.set("meta", std::move(meta));
    result.set("dashboard", std::move(advice));
    return result;
}

}
