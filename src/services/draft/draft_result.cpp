/*
 * Prepares what pages get during a draft: the stored analysis, relabelled for the present
 * question, and a payload on the draft's progress. A provisional result that carries another
 * request key is first cut down to an empty pending one. Whatever remains then gets the current
 * pick and key, both at its top and in its dashboard. The functions work on the values handed in
 * and share no state.
 */
#include "services/draft/draft_result.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::draft {

namespace {

void empty_lists(Json& document) {
    for (const char* name : {"top_picks", "alternatives", "trap_list"}) document.set(name, Json::array());
    document.set("match_forecast", nullptr);
}

// A member of the dashboard's meta data counts before the result's own.
const Json& meta_of(const Json& result) {
    // The reference points into `result`, which must outlive it.
    const Json* meta = result["dashboard"].find("meta");
    return meta ? *meta : result["meta"];
}

// Both conditions are needed: a result that isn't provisional is kept even under another key, and
// a provisional one with key "a" is dropped only when something other than "a" is asked.
bool is_for_another_question(const Json& result, std::string_view request_key) {
    const Json* scope = result["dashboard"]["meta"].find("lineup_scope");
    if (!scope) scope = &result["meta"]["lineup_scope"];
    return scope->as_text() == "provisional" && result["request_key"].as_text() != request_key;
}

// Starts from a new document, so nothing of the old advice but the role and the meta data gets
// through.
Json pending_result(const Json& old) {
    Json meta = meta_of(old).is_object() ? meta_of(old) : Json::object();
    meta.set("candidate_status", "pending");
    // The dashboard gets a copy here, because `meta` is moved into the result below.
    Json dashboard = Json::object({{"meta", meta}});
    empty_lists(dashboard);
    Json result = Json::object({{"_role", old["_role"]},
                                {"meta", std::move(meta)},
                                {"my_roles", Json::object()},
                                {"enemy_roles", Json::object()},
                                {"dashboard", std::move(dashboard)}});
    empty_lists(result);
    return result;
}

// Goes down through nested recommendations too, so that no level keeps an earlier pick.
void set_pick(Json& document, const CurrentPick& pick) {
    document.set("selected_pick", pick.selected_pick);
    document.set("selected_context", pick.selected_context);
    if (std::as_const(document)["bp_recommendation"].is_object()) set_pick(document.member("bp_recommendation"), pick);
}

}

// The old key must be compared before the new one is written over it. A result that isn't an
// object, such as null, becomes an empty one and still gets pick, key and dashboard.
Json finalize_algo_result(Json result, const CurrentPick& pick, std::string_view request_key) {
    if (!result.is_object()) result = Json::object();
    if (is_for_another_question(result, request_key)) result = pending_result(result);
    set_pick(result, pick);
    for (const char* name : {"request_key", "requestKey"}) result.set(name, request_key);
    if (!std::as_const(result)["dashboard"].is_object()) result.set("dashboard", Json::object());
    set_pick(result.member("dashboard"), pick);
    return result;
}

Json build_draft_session_payload(const DraftProgress& progress) {
    const bool allies_are_there = progress.allies >= team_size;
    // Falls back only when no role is set: an empty text in `focused_role` counts as one.
    const std::string_view focused = progress.focused_role ? *progress.focused_role : progress.detected_role;
    // With five allies and three enemies known, the two ally flags are true and `allLocked` is
    // false.
    return Json::object({{"allLocked", allies_are_there && progress.enemies >= team_size},
                         {"myHeroLocked", allies_are_there},
                         {"allyLocked", allies_are_there},
                         {"laneConfirmed", true},
                         {"laneConfirmedAt", nullptr},
                         {"pendingClassicAutoAnalyze", true},
                         {"classicAutoAnalyzeDeadlineAt", nullptr},
                         {"bpFocusedRole", focused},
                         {"detectedUserRole", progress.detected_role},
                         {"allyVisibleCount", progress.allies},
                         {"enemyVisibleCount", progress.enemies},
                         {"gamePhase", "ChampSelect"},
                         {"modeKind", "ranked_bp"},
                         {"sessionKey", progress.session_key},
                         {"trainingChallengePrompt", progress.training_challenge},
                         {"training_challenge_prompt", progress.training_challenge}});
}

}
