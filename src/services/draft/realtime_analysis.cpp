/*
 * Gets one piece of draft advice out of the backend service, or none. request_realtime_analysis
 * drives Analysis, whose ask hands every attempt it is given to judge to read, then to a callback
 * that takes the answer or lets the service go on. The record of the attempt in progress lives in
 * attempt_: read starts it, and refuse adds the reason and pushes it to the caller's list, so a
 * callback may refuse only after read has run. The first-pick tests decide when an answer without
 * lane forecasts, or with no picks, still counts.
 */
#include "services/draft/realtime_analysis.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/json_in_prose.hpp"
#include "base/core/log.hpp"
#include "base/game/roles.hpp"
#include "services/draft/public_draft_view.hpp"

namespace tarnivel::draft {

namespace {

constexpr log::Target target{"tarnivel_app_lib::algo"};
// Upper bound for a "ready" first-pick answer: one to three picks pass, four make it incomplete.
constexpr std::size_t most_first_picks = 3;

class Analysis {
public:
    // Keeps references only, so scope, service, question and attempts must outlive the object.
    Analysis(const Scope& scope, backend::Service& service, const AnalysisQuestion& question, Json& attempts)
        : scope_(scope), service_(service), question_(question), attempts_(attempts) {}

    // Until an answer is taken. One that is of no use is refused; the reason stands among the attempts.
    using Take = std::function<bool(AnalysisAnswer)>;
    // The judge returns a Result to end the search and nullopt to let the service try on. That
    // Result is empty, because the answer itself has already left through take. The judge borrows
    // locals of this call and must not be kept beyond it.
    void ask(const backend::Endpoint& endpoint, const Json& body, std::string_view invalid, const Take& take) {
        const auto judge = [&](const backend::Attempt& attempt) -> std::optional<Result<Json>> {
            auto answer = read(attempt, invalid);
            return answer && take(*std::move(answer)) ? std::optional(Result<Json>()) : std::nullopt;
        };
        const auto asked =
            service_.ask(scope_, {.endpoint = endpoint, .body = body, .limit = 12s, .local_limit = 3s, .judge = judge});
        // When the scope no longer checks out, the failure is left unrecorded.
        if (asked || !scope_.check()) return;
        // Refused attempts have already left their reasons, so a general failure is added only if
        // the list is still empty or the endpoint isn't offered. The list spans both requests:
        // after an "http_status" from the first, a failure of the second that reached no attempt
        // adds nothing unless it is not_offered.
        if (asked.error().cause() == backend::not_offered || attempts_.empty()) {
            attempt_ = Json::object({{"status", nullptr}});
            refuse(asked.error().cause());
        }
    }

    void refuse(std::string_view message) {
        attempt_.set("message", message);
        attempts_.push(attempt_);
    }

    // Lane forecasts are demanded only in the draft, and even there decision lists or a complete
    // first-pick answer make up for them.
    bool is_full(const AnalysisAnswer& answer) const {
        return match_forecast_lane_count(answer.advice) > 0 || question_.in_match ||
               has_draft_decision_lists(answer.advice) || is_complete_first_pick_answer(answer.advice, question_.body);
    }

private:
    std::optional<AnalysisAnswer> read(const backend::Attempt& attempt, std::string_view invalid) {
        // Started afresh before anything can fail, so that a refusal never carries the status of
        // an earlier attempt. After a request error, status and contentType stay null.
        attempt_ = Json::object({{"url", attempt.url}, {"status", nullptr}, {"contentType", nullptr}});
        if (attempt.error) {
            log::warn(target, "algo: request error", {{"error", attempt.error->text()}, {"url", attempt.url}});
            refuse(attempt.error->text());
            return {};
        }
        attempt_.set("status", attempt.status);
        // A response without the header gets an empty text here, which tells it from a request
        // that failed and left null.
        attempt_.set("contentType", trim(find_header(attempt.headers, "Content-Type").value_or("")));
        if (!attempt.is_successful()) {
            log::warn(target, "algo: request returned non-success", {{"status", attempt.status}, {"url", attempt.url}});
            refuse("http_status");
            return {};
        }
        // The bytes are repaired before parsing, and the JSON may stand amid other text. A body
        // without a document or without the expected payload ends in the same refusal as one
        // without content.
        auto document = parse_json_in_prose(repair_utf8(attempt.body));
        auto answer = document ? unwrap_algo_payload(*std::move(document)) : std::nullopt;
        // The first-pick test is a second way in, since such an answer may rightly have an empty
        // list of picks.
        if (!answer || !(algo_payload_has_content(answer->advice) ||
                         is_complete_first_pick_answer(answer->advice, question_.body))) {
            refuse(invalid);
            return {};
        }
        answer->source_url = attempt.url;
        return answer;
    }

    const Scope& scope_;
    backend::Service& service_;
    const AnalysisQuestion& question_;
    Json& attempts_;
    Json attempt_;  // the last one
};

// Builds the smaller body for the fallback request. The defaults stand in only for members that
// are absent; one that is present is passed on as it is, even if null.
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

// True only if the request itself is for a first pick: the player has a lane and no champion, his
// team's list is an empty array, and it is his side's turn. The firstPick block must have the very
// texts that build_first_pick_context writes, so the two have to change together.
bool asks_for_first_pick(const Json& body) {
    const Json &context = body["context"], &first = context["firstPick"], &draft = context["draftContext"];
    // A missing count becomes 0 and then fails the range of 1 to 10 below.
    const std::int64_t active = draft["active_action_count"].as_i64().value_or(0);
    return is_match_role_label(text_of(body["userRole"])) && first["schemaVersion"].as_text() == "bp_first_pick_v1" &&
           first["gamePhase"].as_text() == "ChampSelect" && first["role"] == body["userRole"] &&
           one_of(first["roleSource"], {"user_selection", "lcu_assigned_position"}) &&
           draft_cell(first["localPlayerCellId"]) && draft["action_type"].as_text() == "PICK" &&
           one_of(draft["next_side"], {"ALLY", "BOTH"}) && active >= 1 && active <= 10 &&
           context["selectedAssessmentOnly"].as_bool() != true && one_of(text_of(body["myHero"]), {"", "None"}) &&
           body["myTeam"].is_array() && body["myTeam"].empty();
}

// An empty list passes, so the caller has to rule it out first. The set holds views into picks,
// which must stay unchanged meanwhile.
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
    // The selected_pick member must be present and null: leaving it out isn't the same as saying
    // that nothing is selected. The role answered must equal the role asked for.
    if (!asks_for_first_pick(body) || meta["draft_mode"].as_text() != "first_pick" ||
        meta["lineup_scope"].as_text() != "confirmed_only" || meta["requested_role"] != body["userRole"] ||
        !advice.contains("selected_pick") || !advice["selected_pick"].is_null() || !picks.is_array())
        return false;
    // "unavailable" is complete only with no picks, "ready" only with one to three different ones;
    // another status is never complete.
    if (meta["candidate_status"].as_text() == "unavailable") return picks.empty();
    return meta["candidate_status"].as_text() == "ready" && !picks.empty() && picks.size() <= most_first_picks &&
           names_different_heroes(picks);
}

std::optional<AnalysisAnswer> request_realtime_analysis(const Scope& scope, backend::Service& service,
                                                        const AnalysisQuestion& question, Json& attempts) {
    Analysis analysis(scope, service, question, attempts);
    // An answer in found ends the search, while without_lanes is held back in case nothing better
    // comes.
    std::optional<AnalysisAnswer> found, without_lanes;
    analysis.ask(backend::endpoint::draft_advice, question.body, "invalid_algo_payload", [&](AnalysisAnswer answer) {
        if (analysis.is_full(answer)) {
            found = std::move(answer);
            return true;
        }
        // Recorded as refused even though this answer may be returned in the end, so the attempts
        // show why the search went on.
        analysis.refuse("algo_payload_without_lanes");
        // Only the first such answer is kept; later ones don't replace it.
        if (!without_lanes) without_lanes = std::move(answer);
        return false;
    });
    // With the scope ended there is no second request, and an answer that was held back is
    // returned without the warning or the mark on its source.
    if (found || !scope.check()) return found ? found : without_lanes;
    if (without_lanes) {
        log::warn(target, "algo: using realtime payload without lane forecast", {{"url", without_lanes->source_url}});
        // The mark is part of the text of source_url, so from here on it is no longer a plain
        // address.
        without_lanes->source_url += " (no-lane-forecast)";
        return without_lanes;
    }

    // The fallback is for the draft alone and needs at least one entry in myTeam. It isn't reached
    // when an answer without lanes was held back.
    if (question.in_match || question.body["myTeam"].empty()) return {};
    // Here whatever passes read is taken at once, with no test for lane forecasts.
    analysis.ask(backend::endpoint::draft_analysis, analyze_body(question.body), "invalid_analyze_payload",
                 [&](AnalysisAnswer answer) {
                     found = std::move(answer);
                     found->source_url += " (analyze-fallback)";
                     return true;
                 });
    return found;
}

}
