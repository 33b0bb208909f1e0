/*
 * Sends one question and turns its outcome into a published result. analyse announces the
 * question, runs the request in a task of its own and meanwhile keeps comparing the question with
 * the present draft, so that an answer overtaken by events is dropped. The task writes its answer
 * and the list of attempts into locals of analyse, which therefore may not return before the task
 * is joined. take or report_failure then leaves answered_, or failed_ and retry_at_, for the next
 * pass to judge by.
 */
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/bridge/team_strategy_context.hpp"
#include "services/draft/draft_algorithm.hpp"
#include "services/draft/draft_champions.hpp"
#include "services/draft/draft_result.hpp"
#include "services/draft/draft_roles.hpp"
#include "services/draft/realtime_analysis.hpp"

// One question to the backend about the draft, from its announcement to its answer.
namespace tarnivel::draft {

namespace {

constexpr log::Target target{"tarnivel_app_lib::algo"};
// The limit covers the whole request with all its attempts. The shorter interval is roughly how
// long a change of the draft can go unnoticed while the request runs.
constexpr Duration analysis_limit = 15s, between_checks = 100ms;
constexpr Duration retry_after = 8s, retry_after_refusal = 30s;

Json champion_keys(const bridge::BridgeState& state, const std::vector<std::string>& champions) {
    Json keys = Json::array();
    for (const std::string& champion : champions) keys.push(champion_key_of(state, champion));
    return keys;
}

Json champion_keys(const bridge::BridgeState& state, const RoleMap& roles) {
    Json keys = Json::object();
    for (const auto& [role, champion] : roles) keys.set(role, champion_key_of(state, champion));
    return keys;
}

// The player's pick, as pages show it until it has been judged
CurrentPick current_pick(const bridge::BridgeState& state, const DraftRequestInput& input) {
    if (!input.own_pick) return {};
    const auto& [champion, role] = *input.own_pick;
    const DraftTeams& teams = input.teams;
    // A pick without a role, or a role in which no enemy is known, ends up at end() and gives a
    // null enemy key.
    const auto enemy = role ? teams.enemies.roles.find(*role) : teams.enemies.roles.end();
    const Json enemy_key = enemy == teams.enemies.roles.end() ? Json() : Json(champion_key_of(state, enemy->second));
    const Json context = Json::object({{"champion_key", champion_key_of(state, champion)},
                                       {"role", role},
                                       {"enemy_laner", enemy_key},
                                       {"my_team", champion_keys(state, teams.allies.champions)},
                                       {"enemy_team", champion_keys(state, teams.enemies.champions)},
                                       {"my_roles", champion_keys(state, teams.allies.roles)},
                                       {"enemy_roles", champion_keys(state, teams.enemies.roles)}});
    // Null and not zero, so that a pick still waiting for its scores can't be taken for one that
    // scored badly.
    const Json scores = Json::object(
        {{"lane_dominance", nullptr}, {"game_impact", nullptr}, {"synergy", nullptr}, {"comp_fit", nullptr}});
    return {.selected_pick = Json::object({{"hero", champion_reference(state, champion)},
                                           {"scoring_status", "pending"},
                                           {"scoring_reason", "refreshing_context"},
                                           {"total_score", nullptr},
                                           {"score_breakdown", scores},
                                           {"raw_metrics", Json::object()},
                                           {"matchup_role", role},
                                           {"matchup_enemy", enemy_key},
                                           {"selected_context", context}}),
            .selected_context = context};
}

std::string_view top_pick_name(const Json& result) {
    const std::string_view name = first_nonempty_text(result["top_picks"][0]["hero"], {"name_cn", "name", "key"});
    return name.empty() ? "?" : name;
}

// One such attempt among several is enough for the published error to carry the reason.
bool was_not_offered(const Json& attempts) {
    return std::ranges::any_of(attempts.items(),
                               [](const Json& attempt) { return attempt["message"] == backend::not_offered; });
}

// Whether anybody was asked at all: else the log knows why there is no answer.
bool is_news(const Json& attempts) {
    return std::ranges::any_of(attempts.items(), [](const Json& attempt) {
        return attempt["message"] != backend::not_offered && attempt["message"] != backend::unavailable;
    });
}

// 401 and 403 mean that the server was reached and turned the request down, so asking again soon
// is unlikely to help. One of them among the attempts is enough.
bool was_refused(const Json& attempts) {
    return std::ranges::any_of(attempts.items(), [](const Json& attempt) {
        const auto status = attempt["status"].as_i64();
        return status == 401 || status == 403;
    });
}

}

// Pages hear of a draft session only outside a match; the stored result gets the pending pick and
// the new key in both cases.
void DraftAlgorithm::tell_beginning(const Analysis& analysis) {
    const DraftRequestInput& input = analysis.input;
    if (!input.in_match) {
        const std::string draft = bridge::ensure_draft_session_id(context_.bridge);
        // The challenge follows the position that the client assigned. The role of the question,
        // which may be a focused one, serves only when there is none.
        const auto assigned = local_player_assigned_position(input.session);
        Json challenge = followers_.challenge_prompt(draft, assigned.value_or(input.role));
        bridge::emit_to_all(context_.application, "draft-session-update",
                            build_draft_session_payload({.allies = input.teams.allies.champions.size(),
                                                         .enemies = input.teams.enemies.champions.size(),
                                                         .detected_role = analysis.own_role,
                                                         .focused_role = analysis.focus_role,
                                                         .session_key = draft,
                                                         .training_challenge = std::move(challenge)}));
    }
    const CurrentPick pick = current_pick(context_.bridge, input);
    // Starts from the stored result and not from an empty one, so what finalize_algo_result keeps
    // of it stays on view until the answer comes.
    results_.change([&](Json stored) { return finalize_algo_result(std::move(stored), pick, analysis.key); });
}

void DraftAlgorithm::analyse(const Scope& scope, const Analysis& analysis) {
    // Cleared before anything else, because from here on the stored result carries the new key. If
    // the draft goes from A to B and back to A while B is being asked, A no longer counts as
    // answered and is asked again.
    answered_.reset();
    tell_beginning(analysis);
    const DraftRequestInput& input = analysis.input;
    const Json body = build_draft_request_body(input);
    log::info(target, "algo: requesting BP analysis",
              {{"api_base", analysis.client.api_base},
               {"my_team", body["myTeam"]},
               {"enemy_team", body["enemyTeam"]},
               {"user_role", input.role},
               {"style", input.style}});

    // These locals are declared before the task and the guard that joins it. Destruction runs the
    // other way round, so they outlive the task that writes to them.
    Json attempts = Json::array();
    std::optional<AnalysisAnswer> answer;
    Signal ended;
    const Task request = context_.tasks.start("draft analysis request", [&](const Scope& own) {
        // Declared first in the task, so it runs last, after answer and attempts are written, and
        // also when the request throws. Without it the loop below would go on waiting for a
        // request that has ended.
        AtExit tell([&] { ended.raise(); });
        // If this limit runs out without an answer, an entry of its own is added to the attempts,
        // so that the failure report shows the timeout.
        const Scope limited = own.within(analysis_limit);
        answer = request_realtime_analysis(limited, service_, {body, input.in_match}, attempts);
        if (!answer && !limited.check())
            attempts.push(Json::object({{"message", "bp_total_timeout"}, {"status", nullptr}}));
    });
    // Covers the early returns: an outdated request is told to stop and then waited for, as it
    // still refers to body, answer and attempts.
    AtExit stop([&] {
        request.request_stop();
        request.join();
    });
    // The draft goes on meanwhile; an answer to what it was before is of no use.
    while (!ended.wait(scope.within(between_checks)))
        if (scope.stopping() || !is_current(analysis)) return;
    // The draft may have changed since the last check, and a request that ends within the first
    // interval hasn't been checked at all.
    if (!is_current(analysis)) return;
    // The signal is raised from inside the task, so the task may still be on its way out. After
    // the join nothing else touches answer and attempts, and they can be moved.
    request.join();
    if (answer)
        take(analysis, *std::move(answer), body);
    else
        report_failure(analysis, std::move(attempts));
}

// In a match the result is just published. In a draft it is also completed with a known plan,
// stored as evidence and team strategy, and followed by a request for the line-up plan.
void DraftAlgorithm::take(const Analysis& analysis, AnalysisAnswer answer, const Json& body) {
    const DraftRequestInput& input = analysis.input;
    if (!answer.coach_voice().empty()) log::info(target, "algo: lineup_coach_voice_received");
    Json result = build_algo_result(std::move(answer), {analysis.key, input.role, input.style});
    log::info(
        target, "algo: BP result received, broadcasting",
        {{"role", input.role}, {"top_pick", top_pick_name(result)}, {"lane_count", max_forecast_lane_count(result)}});
    // From now on asks_in_vain holds this key back, and tell_followers hands out the stored result
    // with it.
    answered_ = analysis.key;
    failed_.reset();
    if (input.in_match) return results_.publish(std::move(result));

    const auto& [allies, enemies] = input.teams;
    // Takes own_role and not input.role, so focusing on another role doesn't change which line-up
    // the plan is for.
    const Lineup lineup{allies.champions, enemies.champions, analysis.own_role, input.locale};
    // Precedes the evidence, the team strategy and the publishing, so that all three work with the
    // completed result.
    lineup_.add_known_plan(result, lineup);
    bridge::ingest_runtime_evidence(context_.bridge, result, "algo_realtime");
    bridge::store_team_strategy(context_.bridge, result, lineup.allies, lineup.enemies, lineup.role);
    // Not moved as in the match case, since the request below still needs the result.
    results_.publish(result);
    // After it is stored: a quick plan must find the result that it belongs to.
    lineup_.request(result, body, lineup);
}

void DraftAlgorithm::report_failure(const Analysis& analysis, Json attempts) {
    // A single 401 or 403 gives a pause of 30 s, any other failure 8 s. It is worked out here,
    // before attempts is moved into the result.
    const Duration pause = was_refused(attempts) ? retry_after_refusal : retry_after;
    failed_ = analysis.key;
    retry_at_ = context_.bridge.clock().now() + pause;
    if (is_news(attempts))
        log::warn(target, "algo: all BP endpoints failed", {{"attempts", attempts}, {"retry_after_ms", pause / 1ms}});
    const std::string& style = analysis.input.style;
    // The error takes the place of the stored result under the key of its question, so older
    // advice isn't shown as the answer to it.
    Json result = Json::object({{"error", true},
                                {"message", "算法接口暂不可用：实时推荐与登录兜底都没有返回可用数据"},
                                {"request_key", analysis.key},
                                {"requestKey", analysis.key},
                                {"style_preference", style},
                                {"stylePreference", style},
                                {"_role", analysis.input.role},
                                {"attempts", std::move(attempts)}});
    // attempts has been moved by now and has to be read from the result.
    if (was_not_offered(std::as_const(result)["attempts"])) result.set("reason", backend::not_offered);
    results_.publish(std::move(result));
}

}
