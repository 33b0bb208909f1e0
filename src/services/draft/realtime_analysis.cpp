#include "services/draft/realtime_analysis.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/json_in_prose.hpp"
#include "base/core/log.hpp"
#include "base/game/roles.hpp"
#include "services/draft/backend_question.hpp"
#include "services/draft/public_draft_view.hpp"

namespace tarnivel::draft {

namespace {

constexpr log::Target target{"tarnivel_app_lib::algo"};
constexpr std::size_t most_first_picks = 3;

HttpLimits limits_for(const std::string& url) {
    const auto parsed = Url::parse(url);
    return {.total = parsed && parsed->is_loopback() ? 3s : 12s};
}

class Analysis {
public:
    Analysis(const Scope& scope, HttpClient& http, const AnalysisQuestion& question, Json& attempts)
        : scope_(scope), http_(http), question_(question), attempts_(attempts) {}

    // One question to one address. Nothing when the answer is of no use; the reason stands among the attempts.
    std::optional<AnalysisAnswer> ask(const std::string& url, const Json& body, std::string_view invalid) {
        const auto response = post_algo_json(scope_, http_, url, body, question_.token, limits_for(url));
        attempt_ = Json::object({{"url", url}, {"status", nullptr}, {"contentType", nullptr}});
        if (!response) {
            log::warn(target, "algo: request error", {{"error", response.error().text()}, {"url", url}});
            return refuse(response.error().text());
        }
        attempt_.set("status", response->status);
        attempt_.set("contentType", trim(response->header("Content-Type").value_or("")));
        if (!response->ok()) {
            log::warn(target, "algo: request returned non-success", {{"status", response->status}, {"url", url}});
            return refuse("http_status");
        }
        auto document = parse_json_in_prose(repair_utf8(response->body));
        auto answer = document ? unwrap_algo_payload(*std::move(document)) : std::nullopt;
        if (!answer || !(algo_payload_has_content(answer->advice) ||
                         is_complete_first_pick_answer(answer->advice, question_.body)))
            return refuse(invalid);
        answer->source_url = url;
        return answer;
    }

    std::nullopt_t refuse(std::string_view message) {
        attempt_.set("message", message);
        attempts_.push(attempt_);
        return std::nullopt;
    }

    bool is_full(const AnalysisAnswer& answer) const {
        return match_forecast_lane_count(answer.advice) > 0 || question_.in_match ||
               has_draft_decision_lists(answer.advice) || is_complete_first_pick_answer(answer.advice, question_.body);
    }

private:
    const Scope& scope_;
    HttpClient& http_;
    const AnalysisQuestion& question_;
    Json& attempts_;
    Json attempt_;  // the last one
};

Json analyze_body(const Json& asked) {
    const auto member_or = [&](std::string_view name, const char* otherwise) {
        const Json* value = asked.find(name);
        return value ? *value : Json(otherwise);
    };
    Json body = Json::object({{"mode", "bp"},
                              {"enable_ai", false},
                              {"myHero", member_or("myHero", "None")},
                              {"enemyHero", member_or("enemyHero", "None")},
                              {"rank", member_or("rank", "Platinum")}});
    for (const char* name : {"locale", "myTeam", "enemyTeam", "userRole", "myLaneAssignments", "enemyLaneAssignments",
                             "stylePreference", "context"})
        body.set(name, asked[name]);
    return body;
}

bool asks_for_first_pick(const Json& body) {
    const Json &context = body["context"], &first = context["firstPick"], &draft = context["draftContext"];
    const std::int64_t active = draft["active_action_count"].as_i64().value_or(0);
    return is_match_role_label(text_of(body["userRole"])) && first["schemaVersion"].as_text() == "bp_first_pick_v1" &&
           first["gamePhase"].as_text() == "ChampSelect" && first["role"] == body["userRole"] &&
           one_of(first["roleSource"], {"user_selection", "lcu_assigned_position"}) &&
           draft_cell(first["localPlayerCellId"]) && draft["action_type"].as_text() == "PICK" &&
           one_of(draft["next_side"], {"ALLY", "BOTH"}) && active >= 1 && active <= 10 &&
           context["selectedAssessmentOnly"].as_bool() != true && one_of(text_of(body["myHero"]), {"", "None"}) &&
           body["myTeam"].is_array() && body["myTeam"].empty();
}

bool names_different_heroes(const Json& picks) {
    std::set<std::string_view> heroes;
    return std::ranges::all_of(picks.items(), [&](const Json& pick) {
        const std::string_view key = text_of(pick["hero"]["key"]);
        return !trim(key).empty() && heroes.insert(key).second;
    });
}

}

bool is_complete_first_pick_answer(const Json& advice, const Json& body) {
    const Json &meta = advice["meta"], &picks = advice["top_picks"];
    if (!asks_for_first_pick(body) || meta["draft_mode"].as_text() != "first_pick" ||
        meta["lineup_scope"].as_text() != "confirmed_only" || meta["requested_role"] != body["userRole"] ||
        !advice.contains("selected_pick") || !advice["selected_pick"].is_null() || !picks.is_array())
        return false;
    if (meta["candidate_status"].as_text() == "unavailable") return picks.empty();
    return meta["candidate_status"].as_text() == "ready" && !picks.empty() && picks.size() <= most_first_picks &&
           names_different_heroes(picks);
}

std::optional<AnalysisAnswer> request_realtime_analysis(const Scope& scope, HttpClient& http,
                                                        const settings::Settings& settings,
                                                        const AnalysisQuestion& question, Json& attempts) {
    Analysis analysis(scope, http, question, attempts);
    std::optional<AnalysisAnswer> without_lanes;
    for (const std::string& url : backend_candidate_urls(settings, "/api/algo/realtime")) {
        if (!scope.check()) return without_lanes;
        auto answer = analysis.ask(url, question.body, "invalid_algo_payload");
        if (!answer) continue;
        if (analysis.is_full(*answer)) return answer;
        analysis.refuse("algo_payload_without_lanes");
        if (!without_lanes) without_lanes = std::move(answer);
    }
    if (without_lanes) {
        log::warn(target, "algo: using realtime payload without lane forecast", {{"url", without_lanes->source_url}});
        without_lanes->source_url += " (no-lane-forecast)";
        return without_lanes;
    }

    if (question.in_match || question.token.empty() || question.body["myTeam"].empty()) return {};
    const Json body = analyze_body(question.body);
    for (const std::string& url : backend_candidate_urls(settings, "/api/analyze")) {
        if (!scope.check()) return {};
        if (auto answer = analysis.ask(url, body, "invalid_analyze_payload")) {
            answer->source_url += " (analyze-fallback)";
            return answer;
        }
    }
    return {};
}

}
