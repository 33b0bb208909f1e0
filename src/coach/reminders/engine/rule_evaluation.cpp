#include "coach/reminders/engine/rule_evaluation.hpp"
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/conditions/alive.hpp"
#include "coach/reminders/conditions/condition_checks.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"
#include "coach/reminders/conditions/minion_waves.hpp"
#include "coach/reminders/conditions/objective_spawns.hpp"
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/conditions/team_difference.hpp"
#include "coach/reminders/texts/event_captures.hpp"
#include "coach/reminders/texts/rule_players.hpp"

namespace tarnivel::coach {

namespace {

struct ConditionOutcome {
    Truth truth = Truth::unknown;
    std::optional<Truth> alone;  // where it is something else when nothing is asked beside it
    bool is_level = false;       // a state that lasts; else something that happens
    std::optional<std::string> evidence;
    bool first_pass = false;
    Json facts = Json::object();
    const Json* player = nullptr;  // whom it is about
};

class ConditionEvaluation {
public:
    ConditionEvaluation(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player,
                        const Json& rule)
        : state_(state),
          pass_(pass),
          player_(player),
          rule_(rule),
          is_single_(rule["conditions"].size() == 1),
          joins_all_(rule["op"].as_text() == "and" || rule.contains("conditionLogic")) {}

    ConditionOutcome run(const Json& condition, std::size_t index) {
        key_ = fmt::format("{}:{}", text_of(rule_["id"]), index);
        const std::string_view kind = text_of(condition["kind"]);
        if (kind == "event") return event(condition);
        if (kind == "interval") return {.truth = interval(condition)};
        if (kind == "game_phase") return {.truth = truth_of(text_of(condition["phase"]) == state_.pending_phase)};
        if (kind == "opening_once") return {.truth = opening_once()};
        if (kind == "reviewed_teaching") return {.truth = truth_of(rule_["_reviewedOpening"].is_object())};
        if (kind == "objective_spawn") return objective_spawn(condition, index);
        if (kind == "at_time") return {.truth = at_time(condition), .is_level = true};
        if (kind == "before_time")
            return {.truth = truth_of(condition["value"].as_f64().value_or(0) > player_.game_time), .is_level = true};
        if (kind == "team_diff") return {.truth = team_diff(condition), .is_level = true};
        if (kind == "structure_state") return structure_state(condition);
        if (kind == "cannon_wave") return cannon_wave(condition);
        if (kind == "stat" || kind == "death" || kind == "respawn" || kind == "item")
            return of_players(condition, kind);
        const Truth now = evaluate_situation_condition(condition, pass_.snapshot, pass_.evidence, pass_.role);
        const bool must_last = kind == "alive_diff" || kind == "alive_lead_ending";
        return {.truth = must_last ? lasting(now) : now, .is_level = true};
    }

private:
    std::optional<bool> remembered() const {
        const auto found = state_.value_memory.find(key_);
        return found == state_.value_memory.end() ? std::nullopt : found->second.as_bool();
    }
    Truth remember(bool value) {
        state_.value_memory.insert_or_assign(key_, value);
        return truth_of(value);
    }

    // Two kills that are traded within a second are no advantage.
    Truth lasting(Truth now) {
        constexpr std::int64_t settles_after_ms = 1000, longest_gap_ms = 1500;
        const std::string key = key_ + ":lasting";
        if (now == Truth::no) state_.value_memory.erase(key);
        if (now != Truth::yes) return now;
        const std::int64_t at = std::llround(player_.game_time * 1000);
        Json& seen = state_.value_memory[key];
        const auto last = std::as_const(seen)["last"].as_i64();
        if (!last || at < *last || at - *last > longest_gap_ms) seen = Json::object({{"since", at}});
        seen.set("last", at);
        return at - std::as_const(seen)["since"].as_i64().value_or(at) >= settles_after_ms ? Truth::yes
                                                                                           : Truth::unknown;
    }

    // What had happened before the rule was first seen doesn't count.
    ConditionOutcome event(const Json& condition) {
        const auto events = snapshot_events(pass_.snapshot);
        const auto latest = latest_event_id(events);
        const auto cursor = state_.value_memory.find(key_);
        const auto since = cursor == state_.value_memory.end() ? std::nullopt : cursor->second.as_f64();
        if (latest) state_.value_memory.insert_or_assign(key_, *latest);
        ConditionOutcome outcome{.truth = Truth::no};
        if (!since || !latest || *since > *latest) return outcome;
        std::vector<const Json*> actors;
        for (const Json& player : snapshot_all_players(pass_.snapshot))
            if (is_subject(player, condition)) actors.push_back(&player);
        const auto players = snapshot_all_players(pass_.snapshot);
        const Json* found = find_matching_event(*since, events, condition, {players, player_.team, actors});
        if (!found) return outcome;
        outcome.truth = Truth::yes;
        outcome.facts = event_capture_params(*found, acting_team(*found, players), player_.team, players);
        if (const auto objective = event_objective_key(*found)) outcome.facts.set("objective", *objective);
        return outcome;
    }

    Truth interval(const Json& condition) {
        const double length = condition["value"].as_f64().value_or(0);
        if (length <= 0) return Truth::no;
        // The clock may go back a little.
        const auto before = state_.value_memory.find(key_);
        const double seen = before == state_.value_memory.end() ? 0 : before->second.as_f64().value_or(0);
        return truth_of(note_number_rise(state_, key_, std::max(seen, std::floor(player_.game_time / length))));
    }

    // Stays true when the clock goes back a little.
    Truth at_time(const Json& condition) {
        return remember(player_.game_time >= condition["value"].as_f64().value_or(0) || remembered().value_or(false));
    }

    Truth opening_once() const {
        constexpr double opening_ends = 90;
        const auto fired = state_.fire_counts.find(text_of(rule_["id"]));
        return truth_of(player_.game_time < opening_ends && (fired == state_.fire_counts.end() || fired->second == 0));
    }

    // Once true, it takes a clear step back to become false: figures near the limit go up and down.
    Truth team_diff(const Json& condition) {
        const auto difference = team_diff_value(condition, pass_.snapshot, player_.entry, pass_.role, pass_.evidence);
        if (!difference) return Truth::unknown;
        const std::string_view metric = text_of(condition["metric"]), compare = text_of(condition["compare"]);
        const double unit = metric == "cs" ? 3 : metric == "level" ? 1 : 100;
        const double band = remembered().value_or(false) ? unit * difference->scale : 0;
        const double value = condition["value"].as_f64().value_or(0);
        const double limit = compare == "lte" ? value + band : value - band;
        return remember(compare == "abs_gte" ? std::abs(difference->value) >= std::max(limit, 1.0)
                                             : compare_numbers(difference->value, limit, compare));
    }

    ConditionOutcome structure_state(const Json& condition) {
        StructureState found = evaluate_structure_state(condition, pass_.snapshot, player_.team, player_.game_time);
        return {.truth = found.matches,
                .is_level = true,
                .facts = found.matches == Truth::yes ? std::move(found.facts) : Json::object()};
    }

    ConditionOutcome cannon_wave(const Json& condition) {
        const CannonWaveResult found = evaluate_cannon_wave(condition, pass_.snapshot, player_.game_time);
        ConditionOutcome outcome{.truth = truth_of(found.matches), .is_level = true};
        if (found.matches == true) outcome.facts.set("wave", found.wave);
        return outcome;
    }

    bool is_clause_of_its_own(std::size_t index) const {
        const auto logic = state_.compiled_logic.find(text_of(rule_["id"]));
        return logic != state_.compiled_logic.end() &&
               std::ranges::find(logic->second, 1u << index) != logic->second.end();
    }

    ConditionOutcome objective_spawn(const Json& condition, std::size_t index) {
        ConditionOutcome outcome{.is_level = joins_all_};
        const auto spawn = objective_timer_spawn(pass_.objective_cycles, pass_.game_id, text_of(condition["objective"]),
                                                 player_.game_time, pass_.now_ms);
        if (!spawn) return outcome;
        const auto previous = state_.value_memory.find(key_);
        const bool is_first = previous == state_.value_memory.end();
        const bool is_alone = is_single_ || is_clause_of_its_own(index);
        SpawnWindow window = objective_spawn_window(condition, *spawn, player_.game_time,
                                                    is_first ? Json() : previous->second, is_alone);
        if (window.matches == Truth::unknown) return outcome;
        outcome.first_pass = is_first && is_single_ && window.matches == Truth::yes;
        const bool leads = joins_all_ && std::as_const(window.state)["passed"].as_bool() == true &&
                           spawn->at > player_.game_time &&
                           spawn_lead_meets_min_value(condition, spawn->at, player_.game_time);
        if (leads || window.matches == Truth::yes) {
            outcome.facts.set("spawn_in", std::max(spawn->at - player_.game_time, 0.0));
            outcome.facts.set("objective", spawn->objective);
        }
        if (leads) outcome.evidence = fmt::format("{}:{}", spawn->objective, spawn->at);
        outcome.truth = leads ? Truth::yes : window.matches;
        outcome.alone = window.matches;
        state_.value_memory.insert_or_assign(key_, std::move(window.state));
        return outcome;
    }

    // "self" on the other side is the lane's opponent.
    bool is_subject(const Json& player, const Json& condition) const {
        const bool is_ally = text_of(player["team"]) == player_.team;
        if (is_ally != (text_of(condition["team"]) == "my")) return false;
        std::string_view position = text_of(condition["position"]);
        if (position == "any") return true;
        if (position == "self") {
            if (is_ally) return &player == &player_.entry || player == player_.entry;
            position = pass_.role;
        }
        return assigned_lane_label(player, is_ally, pass_.evidence) == position;
    }

    // One player for whom it holds is enough.
    ConditionOutcome of_players(const Json& condition, std::string_view kind) {
        // A lone figure is watched for its step over the limit; beside others it is a state.
        ConditionOutcome outcome{.is_level = kind == "stat" ? !is_single_ : kind == "item" && is_single_};
        bool has_subject = false, has_unknown = false;
        for (const Json& player : snapshot_all_players(pass_.snapshot)) {
            if (!is_subject(player, condition)) continue;
            has_subject = true;
            const Truth truth = of_player(condition, kind, player);
            has_unknown |= truth == Truth::unknown;
            if (truth == Truth::yes && std::exchange(outcome.truth, Truth::yes) != Truth::yes) outcome.player = &player;
        }
        if (outcome.truth != Truth::yes && has_subject && !has_unknown) outcome.truth = Truth::no;
        return outcome;
    }

    Truth of_player(const Json& condition, std::string_view kind, const Json& player) {
        const std::string player_key = fmt::format("{}:{}", key_, player_name(player));
        if (kind == "stat") return stat(condition, player, player_key);
        if (kind == "item") {
            missing<"reminders: purchases of players">();
            return Truth::unknown;
        }
        return life(player, player_key, kind == "respawn");
    }

    static std::string player_name(const Json& player) {
        const std::string_view name = first_nonempty_text(player, {"riotId", "riotIdGameName"});
        return name.empty() ? player_champion_key(player) : std::string(name);
    }

    std::optional<double> figure_of(const Json& player, std::string_view metric, std::string_view team) const {
        const Json& scores = player["scores"];
        if (metric == "level") return team == "enemy" ? std::nullopt : player["level"].as_f64();
        if (metric == "gold") return pass_.snapshot["activePlayer"]["currentGold"].as_f64();
        if (metric == "isDead") {
            const auto dead = is_dead(player);
            return dead ? std::optional(*dead ? 1.0 : 0.0) : std::nullopt;
        }
        if (metric == "lane_return") return lane_return_seconds(player, pass_.evidence, player_.team);
        if (metric != "kda") return scores[metric].as_f64();
        const auto kills = scores["kills"].as_f64(), deaths = scores["deaths"].as_f64(),
                   assists = scores["assists"].as_f64();
        return kills && deaths && assists ? std::optional((*kills + *assists) / std::max(*deaths, 1.0)) : std::nullopt;
    }

    Truth stat(const Json& condition, const Json& player, const std::string& player_key) {
        const std::string_view metric = text_of(condition["metric"]);
        const auto value = figure_of(player, metric, text_of(condition["team"]));
        if (!value) return Truth::unknown;
        const bool passed = metric == "isDead" ? *value >= 1
                                               : compare_numbers(*value, condition["value"].as_f64().value_or(0),
                                                                 text_of(condition["compare"]));
        return truth_of(is_single_ ? note_flag_rise(state_, player_key, passed) : passed);
    }

    Truth life(const Json& player, const std::string& player_key, bool wants_respawn) {
        const auto dead = is_dead(player);
        if (!dead) return Truth::unknown;
        if (!wants_respawn) return truth_of(note_flag_rise(state_, player_key, *dead));
        if (*dead) {
            note_flag_rise(state_, player_key, false);
            return Truth::no;
        }
        const auto timer = player["respawnTimer"].as_f64();
        if (!timer || *timer > 0 || player["observed"]["respawnTimer"].as_bool() == false) return Truth::unknown;
        return truth_of(note_flag_rise(state_, player_key, true));
    }

    ReminderEngineState& state_;
    const ReminderPass& pass_;
    const PassPlayer& player_;
    const Json& rule_;
    const bool is_single_, joins_all_;
    std::string key_;
};

Truth all_of(std::span<const ConditionOutcome> conditions, std::uint8_t clause) {
    Truth joined = Truth::yes;
    for (std::size_t i = 0; i < conditions.size(); ++i) {
        if (!(clause >> i & 1)) continue;
        const Truth truth =
            std::has_single_bit(clause) ? conditions[i].alone.value_or(conditions[i].truth) : conditions[i].truth;
        if (truth == Truth::no) return Truth::no;
        if (truth == Truth::unknown) joined = Truth::unknown;
    }
    return joined;
}

Truth any_of(std::span<const ConditionOutcome> conditions) {
    Truth joined = Truth::no;
    for (const ConditionOutcome& condition : conditions) {
        if (condition.truth == Truth::yes) return Truth::yes;
        if (condition.truth == Truth::unknown) joined = Truth::unknown;
    }
    return joined;
}

void collect(RuleOutcome& outcome, const ReminderEngineState& state, const Json& rule,
             std::span<const ConditionOutcome> conditions, std::uint8_t clause) {
    std::set<std::string> evidence;
    for (std::size_t i = 0; i < conditions.size(); ++i) {
        const ConditionOutcome& condition = conditions[i];
        if (!(clause >> i & 1)) continue;
        for (const Json::Member& fact : condition.facts.members()) outcome.facts.set(fact.key, fact.value);
        if (!outcome.player && condition.truth == Truth::yes) outcome.player = condition.player;
        if (condition.evidence) evidence.insert(*condition.evidence);
        outcome.pulse |= !condition.is_level && condition.truth == Truth::yes;
        outcome.first_pass |= condition.first_pass;
    }
    if (evidence.empty()) return;
    outcome.signature = join({evidence.begin(), evidence.end()}, "|");
    const auto last = state.cycle_signatures.find(text_of(rule["id"]));
    outcome.new_evidence = last == state.cycle_signatures.end() || last->second != *outcome.signature;
}

// The first way to hold that is new decides.
RuleOutcome by_logic(ReminderEngineState& state, const Json& rule, const LogicClauses& clauses,
                     std::span<const ConditionOutcome> conditions) {
    std::optional<RuleOutcome> chosen;
    for (const std::uint8_t clause : clauses) {
        const Truth holds = all_of(conditions, clause);
        if (holds == Truth::unknown) continue;
        const std::string key = fmt::format("{}:condition-path:{}", text_of(rule["id"]), clause);
        const bool rises = note_flag_rise(state, key, holds == Truth::yes);
        if (holds != Truth::yes || chosen) continue;
        RuleOutcome outcome{.matched = Truth::yes, .rising = rises};
        collect(outcome, state, rule, conditions, clause);
        if (rises || outcome.pulse || outcome.new_evidence) chosen = std::move(outcome);
    }
    return chosen.value_or(RuleOutcome());
}

}

bool note_flag_rise(ReminderEngineState& state, const std::string& key, bool value) {
    const auto before = state.value_memory.find(key);
    const bool was_false = before != state.value_memory.end() && before->second.as_bool() == false;
    state.value_memory.insert_or_assign(key, value);
    return value && was_false;
}

bool note_number_rise(ReminderEngineState& state, const std::string& key, double value) {
    const auto before = state.value_memory.find(key);
    const auto last = before == state.value_memory.end() ? std::nullopt : before->second.as_f64();
    state.value_memory.insert_or_assign(key, value);
    return last && value > *last;
}

RuleOutcome evaluate_rule_conditions(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player,
                                     const Json& rule) {
    std::vector<ConditionOutcome> conditions;
    ConditionEvaluation evaluation(state, pass, player, rule);
    for (const Json& condition : rule["conditions"].items())
        conditions.push_back(evaluation.run(condition, conditions.size()));

    const std::string id(text_of(rule["id"]));
    if (const auto logic = state.compiled_logic.find(id); logic != state.compiled_logic.end())
        return by_logic(state, rule, logic->second, conditions);

    const std::uint8_t all = static_cast<std::uint8_t>((1u << conditions.size()) - 1);
    RuleOutcome outcome{.matched = rule["op"].as_text() == "and" ? all_of(conditions, all) : any_of(conditions)};
    if (outcome.matched == Truth::unknown) return outcome;
    collect(outcome, state, rule, conditions, all);
    const bool holds = outcome.matched == Truth::yes;
    // The first sight of a rule is only its baseline.
    const auto before = state.last_match.find(id);
    const bool held = before == state.last_match.end() || before->second;
    state.last_match.insert_or_assign(id, holds);
    outcome.rising = holds && !held && std::ranges::any_of(conditions, &ConditionOutcome::is_level);
    return outcome;
}

}
