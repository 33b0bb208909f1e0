/*
 * Gets the plan for a complete line-up from the backend and brings it into the draft's result. A
 * request names the line-up by a digest and starts a task; the task asks, checks that the question
 * still counts, and stores and merges the answer. `state_` guards what is shared: `asking` is the
 * key of the question that counts, `known` the last plan with its key. Results that come later get
 * the known plan by the same key, without another question.
 */
#include "services/draft/lineup_strategy.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_in_prose.hpp"
#include "base/core/log.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/team_strategy_context.hpp"
#include "services/draft/draft_roles.hpp"
#include "services/draft/lineup_coach.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::draft {

namespace {

constexpr log::Target target{"tarnivel_app_lib::algo::lineup_strategy"};

// The plan that a result brings along
std::optional<Json> plan_of(const Json& result) {
    // A strategy without a line from the coach doesn't count as a plan, so the backend is still
    // asked for one.
    if (!lineup_coach_line(result)) return {};
    const Json& source = result["team_strategy"].is_object() ? result : result["dashboard"];
    // Has the shape of a backend answer, so merge_lineup_strategy can take either. All parts come
    // from one place and so belong together.
    Json plan = Json::object();
    for (const char* name : {"team_strategy", "strategy_generation", "headline"})
        if (const Json* part = source.find(name)) plan.set(name, *part);
    return plan;
}

// Marks the result as one that has to do without the backend's plan. Only the generation is
// replaced; the advice on picks stays.
std::optional<Json> without_plan(Json result) {
    if (!result.is_object()) return {};
    const Json reason = Json::object({{"mode", "rule_fallback"}, {"fallback_reason", "async_timeout_or_unavailable"}});
    result.set("strategy_generation", reason);
    if (std::as_const(result)["dashboard"].is_object()) result.member("dashboard").set("strategy_generation", reason);
    return result;
}

}

// All that the task needs, copied at the time of the request. Token, locale and game are compared
// with the current ones when the answer is there.
struct LineupStrategy::Question {
    std::string key;
    Lineup lineup;
    Json body;
    std::string token;
    std::optional<std::int64_t> game_id;
};

// Two line-ups have the same key if each side has the same champions in whatever order. There is
// no key until both sides are complete and every champion is recognized.
std::optional<std::string> LineupStrategy::key_of(const Lineup& lineup) const {
    Json champions = Json::array();
    for (const auto* side : {&lineup.allies, &lineup.enemies}) {
        std::vector<std::string> keys;
        for (const std::string& champion : *side)
            if (auto key = bridge::normalize_champion_reference(context_.bridge, champion))
                keys.push_back(*std::move(key));
        // Both counts are checked: six entries with one unknown would still give five keys.
        if (side->size() != team_size || keys.size() != team_size) return {};
        std::ranges::sort(keys);
        champions.push(keys);
    }
    // Spellings of one role share a key; a role that isn't recognized goes in as it stands.
    const auto role = normalize_draft_role(trim(lineup.role));
    // Address and token are part of the key, so a plan isn't reused for another user or another
    // backend.
    return sha256_hex(
        Json::array({std::move(champions), role ? Json(*role) : Json(lineup.role), lineup.locale,
                     service_.first_address(), settings::runtime_auth_token(context_.settings).value_or("")})
            .to_text());
}

// Leaves a result alone that has a coach's line of its own.
void LineupStrategy::add_known_plan(Json& result, const Lineup& lineup) {
    const auto key = key_of(lineup);
    if (!key || lineup_coach_line(result)) return;
    Json answer;
    {
        // The answer is copied out, so the merge runs without the lock.
        const auto state = state_.lock();
        if (!state->known || state->known->key != *key) return;
        answer = state->known->answer;
    }
    if (auto merged = merge_lineup_strategy(result, answer)) result = *std::move(merged);
}

// A result that brings its plan settles the matter without a question. Otherwise a new question
// replaces the one under way, unless it has the same key or its plan is known.
void LineupStrategy::request(const Json& result, const Json& body, const Lineup& lineup) {
    auto token = settings::runtime_auth_token(context_.settings);
    auto key = key_of(lineup);
    if (!token || !key || bridge::is_current_session_mayhem(context_.bridge)) return;

    const auto state = state_.lock();
    if (auto plan = plan_of(result)) {
        // Resetting `asking` matters as much as the stop: an answer that is already on its way
        // then finds no matching key in take.
        state->task.request_stop();
        state->asking.reset();
        state->known = Known{*std::move(key), *std::move(plan)};
        return;
    }
    if (state->asking == key || (state->known && state->known->key == *key)) return;
    state->task.request_stop();
    // Copied before the key is moved into the question below. The lock is held until the task is
    // stored, so even a fast answer can't get into take before that.
    state->asking = key;
    auto question = std::make_shared<const Question>(
        Question{*std::move(key), lineup, body, *std::move(token), bridge::current_game_id(context_.bridge)});
    // The task holds a plain `this`, so this object must outlive it; the question is shared and
    // needs no such care.
    state->task = context_.tasks.start("line-up strategy", [this, question](Scope& scope) { run(scope, *question); });
}

// The stop alone wouldn't do: clearing `asking` also turns down an answer that has just arrived.
void LineupStrategy::forget() {
    const auto state = state_.lock();
    state->task.request_stop();
    state->asking.reset();
    state->known.reset();
}

std::optional<Json> LineupStrategy::ask(const Scope& scope, const Question& question) const {
    // An attempt is accepted only if its body can be parsed and has a team strategy; a successful
    // status isn't enough. For the rest, nothing is returned.
    const auto judge = [](const backend::Attempt& attempt) -> std::optional<Result<Json>> {
        if (attempt.error) {
            log::debug(target, "algo_lineup_strategy: request error",
                       {{"err", attempt.error->text()}, {"url", attempt.url}});
        } else if (!attempt.is_successful()) {
            log::debug(target, "algo_lineup_strategy: non-success status",
                       {{"status", attempt.status}, {"url", attempt.url}});
        } else if (auto answer = parse_json_in_prose(repair_utf8(attempt.body));
                   answer && (*answer)["team_strategy"].is_object()) {
            return *std::move(answer);
        }
        return {};
    };
    auto answer = service_.ask(scope, {.endpoint = backend::endpoint::lineup_strategy,
                                       .body = question.body,
                                       .limit = 120s,
                                       .connect_limit = 5s,
                                       .on_behalf_of = question.token,
                                       .judge = judge});
    return answer ? std::optional(*std::move(answer)) : std::nullopt;
}

// Game ids are compared only when both are known. A question asked without an id still counts in
// game 7, but one asked in game 6 doesn't.
bool LineupStrategy::still_counts(const Question& question) const {
    const auto game_id = bridge::current_game_id(context_.bridge);
    const GamePhase phase = bridge::current_raw_gameflow_phase(context_.bridge);
    return !bridge::is_current_session_mayhem(context_.bridge) &&
           settings::runtime_auth_token(context_.settings) == question.token &&
           settings::client_locale_from_settings(context_.settings) == question.lineup.locale &&
           is_drafting_or_playing(phase) && (!question.game_id || !game_id || question.game_id == game_id);
}

void LineupStrategy::run(const Scope& scope, const Question& question) {
    const auto answer = ask(scope, question);
    // Nothing is released here: request and forget have already changed `asking` when they stop a
    // task.
    if (scope.stopping()) return;
    const bool in_draft = bridge::current_raw_gameflow_phase(context_.bridge) == GamePhase::champ_select;
    if (answer && still_counts(question)) return take(question, *answer);
    // Only a draft's result is marked as lacking a plan. The release below then lets the same
    // line-up be asked about again.
    if (!answer && in_draft && still_counts(question)) results_.change(without_plan);
    release(question.key);
}

// The key is compared and the plan stored under one lock, so an outdated answer can't replace a
// newer one. The lock is gone before results are read or published.
void LineupStrategy::take(const Question& question, const Json& answer) {
    {
        const auto state = state_.lock();
        if (state->asking != question.key) return;  // another line-up has taken its place
        state->asking.reset();
        state->known = Known{question.key, answer};
    }
    const Lineup& lineup = question.lineup;
    const GamePhase phase = bridge::current_raw_gameflow_phase(context_.bridge);
    const Json result = results_.current();
    // The answer brings no overview of its own here, so it is taken from the present result, first
    // from the dashboard.
    const Json* overview = result["dashboard"].find("overview");
    const Json strategy = Json::object({{"overview", overview ? *overview : result["overview"]},
                                        {"team_strategy", answer["team_strategy"]},
                                        {"strategy_generation", answer["strategy_generation"]}});
    const bool stored =
        bridge::store_team_strategy_context(context_.bridge, strategy, lineup.allies, lineup.enemies, lineup.role);
    log::info(
        target, "algo_lineup_strategy: cross-phase result applied",
        {{"stored", stored}, {"phase", game_phase_label(phase)}, {"ready", answer["ready"].as_bool().value_or(false)}});
    // Once the draft is over, the published result stays as it is and only the stored context has
    // the plan. The merge uses the result that `change` hands in, since the one read above may be
    // outdated by now.
    if (phase == GamePhase::champ_select)
        results_.change([&](Json current) { return merge_lineup_strategy(std::move(current), answer); });
}

void LineupStrategy::release(const std::string& key) {
    const auto state = state_.lock();
    // A question that ends late must not clear the key of the one that replaced it.
    if (state->asking == key) state->asking.reset();
}

}
