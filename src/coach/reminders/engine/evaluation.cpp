#include "coach/reminders/engine/evaluation.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/reminders/conditions/condition_fields.hpp"
#include "coach/reminders/engine/custom_notices.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/game_rules.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/rule_check.hpp"
#include "coach/reminders/engine/rule_evaluation.hpp"
#include "coach/reminders/texts/rule_metrics.hpp"
#include "coach/reminders/texts/rule_players.hpp"
#include "coach/reminders/texts/rule_text.hpp"
#include "coach/reminders/texts/value_sources.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t topic_spacing_ms = 15'000;
constexpr std::size_t most_openings = 3;
constexpr std::string_view any_role = "PRACTICE_ANY";

bool is_opening(const Json& rule) {
    return std::ranges::any_of(rule["conditions"].items(),
                               [](const Json& condition) { return text_of(condition["kind"]) == "opening_once"; });
}

std::optional<std::string> rule_topic(const Json& rule) {
    const auto topic = rule["topic"].as_text();
    return topic ? std::optional(std::string(*topic)) : std::nullopt;
}

// What is for a certain moment comes first, the earliest before the others.
std::pair<int, std::int64_t> candidate_order_key(const Json& rule) {
    const auto conditions = rule["conditions"].items();
    if (conditions.size() != 1) return {2, 0};
    const std::string_view kind = text_of(conditions[0]["kind"]);
    const double value = conditions[0]["value"].as_f64().value_or(0) * 1000;
    if (kind == "at_time") return {0, static_cast<std::int64_t>(value)};
    return kind == "objective_spawn" ? std::pair(1, -static_cast<std::int64_t>(value)) : std::pair(2, std::int64_t{0});
}

std::uint64_t cooldown_ms_of(const Json& rule) {
    const double ms = std::ceil(rule["cooldownSec"].as_f64().value_or(0) * 1000);
    return ms > 0 ? static_cast<std::uint64_t>(ms) : 0;
}

class ReminderRules {
public:
    ReminderRules(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player)
        : state_(state), pass_(pass), player_(player) {}

    std::vector<Json> evaluate() {
        if (!take_rules()) return {};
        choose_candidates();
        const auto rules = pass_.rules.items();
        for (const std::size_t index : state_.candidates) consider(rules[index]);
        state_.pending_phase.reset();
        flush_pending_custom_notices(
            state_, pass_.rules, firing(),
            [](auto, auto) { return missing<"reminders: lines that were just spoken", bool>(); }, notices_);
        release_expired_pending_fires(state_, pass_.now_ms);
        return std::move(notices_);
    }

private:
    Firing firing() const { return {pass_.now_ms, player_.game_time}; }

    // The check of a whole library takes a while; it is made when something has changed.
    bool take_rules() {
        if (state_.rules_snapshot != pass_.rules) {
            state_.rules_snapshot = pass_.rules;
            state_.rules_valid = validate_reminder_rules(pass_.rules).has_value();
            state_.role_key.reset();
            state_.compiled_logic.clear();
            for (const Json& rule : pass_.rules.items())
                if (auto logic = check_condition_logic(rule); logic && *logic)
                    state_.compiled_logic.insert_or_assign(std::string(text_of(rule["id"])), std::move(**logic));
            if (state_.rules_valid) reconcile_rule_state(state_, pass_.rules);
        }
        return state_.rules_valid;
    }

    void choose_candidates() {
        const std::string_view key = pass_.role == "UNKNOWN" ? any_role : pass_.role;
        if (state_.role_key == key) return;
        state_.role_key = key;
        state_.candidates.clear();
        const auto rules = pass_.rules.items();
        for (std::size_t index = 0; index < rules.size(); ++index)
            if (key == any_role || rule_applies_to_role(rules[index], pass_.role)) state_.candidates.push_back(index);
        std::ranges::stable_sort(state_.candidates, {},
                                 [&](std::size_t index) { return candidate_order_key(rules[index]); });
    }

    void consider(const Json& rule) {
        if (rule.contains("matchScope") && !is_in_scope(rule)) return;
        const std::string id(text_of(rule["id"]));
        const bool is_new = notice_first_pass(rule, id);
        const auto values = rule_value_sources(state_, rule, pass_.snapshot, player_.entry, pass_.role, pass_.evidence);
        const RuleOutcome outcome = evaluate_rule_conditions(state_, pass_, player_, rule);
        if (!fires(rule, outcome, is_new) || rule["enabled"].as_bool() != true || !is_within_limits(rule, id)) return;

        const auto text = values ? text_of_rule(rule, outcome, *values) : std::nullopt;
        const bool shows = !rule["light"].is_null() || !rule["sound"].is_null() || !rule["capsule"].is_null();
        if (!text && !shows) {
            state_.last_match.insert_or_assign(id, false);
            return;
        }
        fire(rule, id, outcome, text.value_or(""));
    }

    std::optional<std::string> text_of_rule(const Json& rule, const RuleOutcome& outcome, const Json& values) {
        RuleMatchDetails details{.params = outcome.facts.empty() ? RuleMatchDetails::none : outcome.facts,
                                 .metrics = metrics_of(rule),
                                 .matched_player = outcome.player,
                                 .game_time = player_.game_time,
                                 .current_gold = pass_.snapshot["activePlayer"]["currentGold"].as_f64()};
        if (const auto objective = outcome.facts["objective"].as_text()) details.objective = *objective;
        if (outcome.player) details.return_seconds = lane_return_seconds(*outcome.player, pass_.evidence, player_.team);
        auto text = render_custom_rule_text(rule, details, {values, pass_.evidence, player_.team, pass_.is_english});
        return text && text->empty() ? std::nullopt : std::move(text);
    }

    // Most passes need none, and all rules of one share them.
    const Json& metrics_of(const Json& rule) {
        if (!text_of(rule["text"]).contains('{')) return RuleMatchDetails::none;
        if (!metrics_) metrics_ = rule_metrics(pass_, player_.entry);
        return *metrics_;
    }

    // For one champion or against one other
    static bool is_in_scope(const Json&) { return missing<"reminders: rules for certain champions", bool>(); }

    // An edited rule was forgotten when the rules came in.
    bool notice_first_pass(const Json& rule, const std::string& id) {
        if (state_.rule_texts.contains(id)) return false;
        state_.rule_texts.emplace(id, rule.to_text());
        return true;
    }

    bool fires(const Json& rule, const RuleOutcome& outcome, bool is_new) const {
        if (outcome.matched != Truth::yes) return false;
        const bool is_phase =
            state_.pending_phase && std::ranges::any_of(rule["conditions"].items(), [&](const Json& c) {
                return text_of(c["kind"]) == "game_phase" && text_of(c["phase"]) == *state_.pending_phase;
            });
        const bool may_enter =
            is_phase || !is_new || outcome.new_evidence || outcome.first_pass || rule["_reviewedOpening"].is_object();
        const bool is_news = outcome.new_evidence || outcome.pulse || outcome.rising;
        return may_enter && is_news && (!outcome.signature || outcome.new_evidence);
    }

    bool is_within_limits(const Json& rule, const std::string& id) {
        const auto count = state_.fire_counts.find(id);
        const std::uint64_t fired = count == state_.fire_counts.end() ? 0 : count->second;
        if (const auto most = rule["maxPerGame"].as_u64(); most && fired >= *most) return false;
        if (is_opening(rule) && other_openings(id) >= most_openings) {
            refuse(rule, id, "opening_limit");
            return false;
        }
        const auto last = state_.last_fire_ms.find(id);
        const bool cools_down = last != state_.last_fire_ms.end() && pass_.now_ms < last->second + cooldown_ms_of(rule);
        return !topic_spacing_blocks(rule, id) && !cools_down;
    }

    std::size_t other_openings(const std::string& id) const {
        return static_cast<std::size_t>(std::ranges::count_if(pass_.rules.items(), [&](const Json& rule) {
            const auto count = state_.fire_counts.find(text_of(rule["id"]));
            return text_of(rule["id"]) != id && count != state_.fire_counts.end() && count->second > 0 &&
                   is_opening(rule);
        }));
    }

    // Once for each rule
    void refuse(const Json& rule, const std::string& id, std::string_view reason) {
        const std::string key = id + ":opening-limit";
        if (!state_.value_memory.emplace(key, true).second) return;
        state_.voice_verdicts.push_back(Json::object(
            {{"ruleId", rule["id"]}, {"text", rule["text"]}, {"gameTime", player_.game_time}, {"reason", reason}}));
    }

    // Different rules about the same thing don't follow each other at once; branches of one rule may come together.
    bool topic_spacing_blocks(const Json& rule, const std::string& id) {
        std::erase_if(state_.topic_fires,
                      [&](const TopicFire& fire) { return pass_.now_ms >= fire.fired_ms + topic_spacing_ms; });
        const auto topic = rule_topic(rule);
        const auto logical = rule["_logicalRuleId"].as_text();
        return topic && std::ranges::any_of(state_.topic_fires, [&](const TopicFire& fire) {
                   const bool is_sibling = logical && fire.logical_rule_id == *logical && fire.fired_ms == pass_.now_ms;
                   return fire.topic == *topic && fire.rule_id != id && !is_sibling;
               });
    }

    void fire(const Json& rule, const std::string& id, const RuleOutcome& outcome, const std::string& text) {
        const auto last = state_.last_fire_ms.find(id);
        PendingFire pending{.rule_id = id,
                            .rule_text = state_.rule_texts[id],
                            .fired_ms = pass_.now_ms,
                            .cooldown_ms = cooldown_ms_of(rule)};
        if (last != state_.last_fire_ms.end()) pending.previous_fire_ms = last->second;
        state_.last_fire_ms.insert_or_assign(id, pass_.now_ms);
        if (outcome.signature) state_.cycle_signatures.insert_or_assign(id, *outcome.signature);

        const std::size_t before = notices_.size();
        rule_delivery_fields(state_, rule, text, firing(), notices_);
        if (notices_.size() > before) complete_notice(rule);
        if (const auto topic = rule_topic(rule)) {
            const auto logical = rule["_logicalRuleId"].as_text();
            state_.topic_fires.push_back(
                {*topic, id, logical ? std::optional(std::string(*logical)) : std::nullopt, pass_.now_ms});
        }
        if (rule_takes_receipts(rule)) await_receipt(rule, std::move(pending), notices_.size() > before);
    }

    void complete_notice(const Json& rule) {
        Json& notice = notices_.back();
        if (!rule["_logicalRuleId"].is_text()) return;
        notice.set("logicalRuleId", rule["_logicalRuleId"]);
        notice.set("branchId", rule["_branchId"]);
        remember_notice(state_, notice);
    }

    void await_receipt(const Json& rule, PendingFire pending, bool has_notice) {
        constexpr std::uint64_t delayed_window_ms = 3000;
        pending.until_ms = pass_.now_ms + rule["delaySec"].as_u64().value_or(0) * 1000 + delayed_window_ms;
        if (has_notice) {
            const Json& notice = notices_.back();
            pending.until_ms = notice["expiresAtMs"].as_u64().value_or(pending.until_ms);
            pending.event_key = text_of(notice["eventKey"]);
        }
        const Json& fired = state_.session_fires.back();
        register_pending_fire(state_, std::string(text_of(fired["fireId"])), std::move(pending));
    }

    ReminderEngineState& state_;
    const ReminderPass& pass_;
    const PassPlayer& player_;
    std::optional<Json> metrics_;
    std::vector<Json> notices_;
};

// In the usual mode for players whose role is known; in practice for everybody.
bool is_watched_match(const ReminderPass& pass) {
    const bool is_mode = one_of(pass.snapshot["gameData"]["gameMode"], {"CLASSIC", "PRACTICETOOL"});
    const bool has_role = one_of(Json(pass.role), {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"});
    return is_mode && !pass.game_id.empty() &&
           (has_role || (pass.role == "UNKNOWN" && is_practice_like_game(pass.snapshot)));
}

// The memory is one match's. A clock that goes far back means another one.
void follow_match(ReminderEngineState& state, const ReminderPass& pass, double game_time) {
    constexpr double longest_step_back = 30;
    const bool went_back = state.last_game_time && *state.last_game_time > game_time + longest_step_back;
    if (state.game_id != pass.game_id || went_back) {
        ReminderEngineState fresh;
        fresh.game_id = pass.game_id;
        fresh.current_phase = std::move(state.current_phase);
        fresh.pending_phase = std::move(state.pending_phase);
        state = std::move(fresh);
    }
    state.last_role = pass.role;
    state.last_game_time = game_time;
    state.last_now_ms = pass.now_ms;
}

}

std::vector<Json> evaluate_reminder_rules(ReminderEngineState& state, const ReminderPass& pass) {
    const auto game_time = snapshot_game_time(pass.snapshot);
    if (!game_time || !std::isfinite(*game_time) || *game_time < 0 || !is_watched_match(pass)) return {};
    follow_match(state, pass, *game_time);
    prune_notice_memory(state, pass.now_ms);
    const Json* entry = active_player_roster_entry_by(pass.snapshot, pass.evidence);
    if (!entry || !is_side(text_of((*entry)["team"]))) return {};
    const PassPlayer player{*entry, text_of((*entry)["team"]), *game_time};
    return ReminderRules(state, pass, player).evaluate();
}

}
