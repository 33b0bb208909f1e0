/*
 * Runs one pass of the reminder rules over the live match and returns the notices. The entry
 * function first brings the remembered match, events and rules up to date, then builds the
 * readings and lets the opening queue run. ReminderRules then takes the candidates in order,
 * evaluates their conditions against memory from earlier passes, and hands on those that are both
 * allowed in and news. Delayed notices and expired fires come last. What must survive a pass lives
 * in the shared state; the rest ends with the pass.
 */
#include "coach/reminders/engine/evaluation.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/rule_metrics.hpp"
#include "coach/reminders/conditions/rule_players.hpp"
#include "coach/reminders/conditions/watched_player.hpp"
#include "coach/reminders/engine/current_rules.hpp"
#include "coach/reminders/engine/custom_notices.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/evaluation_context.hpp"
#include "coach/reminders/engine/match_memory.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/opening_queue.hpp"
#include "coach/reminders/engine/rule_firing.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/rules/champion_books.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/reminders/rules/rule_roles.hpp"
#include "coach/reminders/texts/rule_text.hpp"
#include "coach/reminders/texts/value_sources.hpp"

namespace tarnivel::coach {

namespace {

// Stands in for the role when it is unknown; then every enabled rule is a candidate.
constexpr std::string_view any_role = "PRACTICE_ANY";

// What is for a certain moment comes first, the earliest before the others.
std::pair<int, std::int64_t> candidate_order_key(const Json& rule) {
    // The lower pair goes first. An at_time rule for second 90 gives {0, 90000}. An
    // objective_spawn rule with 60 gives {1, -60000} and so precedes one with 30. The rest tie at
    // {2, 0} and keep their order through the stable sort.
    const auto conditions = rule["conditions"].items();
    if (conditions.size() != 1) return {2, 0};
    const ConditionKind kind = condition_kind(conditions[0]);
    const std::int64_t at = rounded_i64(conditions[0]["value"].as_f64().value_or(0) * 1000);
    if (kind == ConditionKind::at_time) return {0, at};
    return kind == ConditionKind::objective_spawn ? std::pair(1, -at) : std::pair(2, std::int64_t{0});
}

ReminderPass with_readings(ReminderPass pass, const Json& readings) {
    // Only the address is kept, so the readings must outlive the returned pass.
    pass.readings = &readings;
    return pass;
}

TrackerResult track(ReminderEngineState& state, const ReminderPass& pass) {
    return track_champions(state.champion_tracking, {.match = pass.match,
                                                     .evidence = pass.receipt,
                                                     .now_ms = pass.now_ms,
                                                     .game_id = pass.game_id,
                                                     .session_key = state.scope_key});
}

class ReminderRules {
public:
    ReminderRules(FiringPass& firing) : firing_(firing), state_(firing.state), pass_(firing.pass) {}

    void evaluate() {
        take_waiting_call();
        choose_candidates();
        const auto rules = pass_.rules.items();
        for (const std::size_t index : state_.candidates) consider(rules[index], state_.rule_versions[index]);
        // Cleared only after all candidates have been considered, since may_enter compares their
        // phase conditions with it.
        state_.pending_phase.reset();
        // The delayed ones first: a missed one gives its charge back before its fire is forgotten.
        flush_pending_custom_notices(state_, pass_.rules, {pass_.now_ms, firing_.player.game_time}, firing_.notices);
        release_expired_pending_fires(state_, pass_.now_ms);
    }

private:
    // A call that had to wait for the one before goes to the rule that wanted to say it.
    void take_waiting_call() {
        auto due = poll_jungle_follow_up(state_.jungle_calls, pass_.reading("currentCall"), pass_.now_ms);
        if (!due) return;
        const auto rules = pass_.rules.items();
        const auto rule = std::ranges::find_if(rules, [&](const Json& each) {
            return each["id"].as_text() == due->follow_up.rule_id && each["enabled"].as_bool() == true &&
                   is_in_scope(each);
        });
        // The rule may have been removed, turned off or put out of scope while the call waited.
        // The call is then recorded as skipped.
        if (due->is_stale || rule == rules.end()) return drop_waiting_call(due->follow_up);
        waiting_ = std::move(due->follow_up);
        // A copy, so that only the rule that waited sees the call as an event; the others keep the
        // readings of the pass.
        readings_with_call_ = *pass_.readings;
        readings_with_call_.set("callEvent", waiting_->call);
    }
    void drop_waiting_call(const JungleCallPacing::FollowUp& waiting) {
        record_jungle_call_event(state_, {waiting.call, waiting.rule_id, "jungle_call_follow_up_stale", "skipped",
                                          firing_.player.game_time});
    }

    void choose_candidates() {
        const std::string_view key = pass_.role == MatchRole::unknown ? any_role : match_role_label(pass_.role);
        // Candidates are indices into the rule list and are kept between passes while the role key
        // stays the same, so they hold only for the list they were built from.
        if (state_.role_key == key) return;
        state_.role_key = key;
        state_.candidates.clear();
        const auto rules = pass_.rules.items();
        for (std::size_t index = 0; index < rules.size(); ++index)
            if (rules[index]["enabled"].as_bool() == true &&
                (key == any_role || rule_applies_to_role(rules[index], match_role_label(pass_.role))))
                state_.candidates.push_back(index);
        std::ranges::stable_sort(state_.candidates, {},
                                 [&](std::size_t index) { return candidate_order_key(rules[index]); });
    }

    // For one champion, or against one other
    bool is_in_scope(const Json& rule) {
        const Json* scope = rule.find("matchScope");
        if (!scope) return true;
        if (!book_) book_ = build_reminder_book_context(pass_.game_id, pass_.match, pass_.role);
        return match_reminder_book_condition(*book_, *scope).verdict == BookVerdict::matches;
    }

    void consider(const Json& rule, const std::string& version) {
        // Out of scope the version isn't recorded, so a rule that comes into scope for the first
        // time still gets its baseline pass.
        if (!is_in_scope(rule)) return;
        const std::string id(text_of(rule["id"]));
        const bool has_waited = waiting_ && waiting_->rule_id == id;
        const bool is_new = is_new_version(id, version);
        // The call was meant for another version of the rule. Returning before begin_anew leaves
        // the present version unrecorded, so the next pass still treats the rule as new.
        if (is_new && has_waited) return drop_waiting_call(*waiting_);
        if (is_new) begin_anew(id, version);

        const auto values = rule_value_sources(state_, rule, pass_.match, pass_.role);
        // Both choices are lasting objects and not temporaries, which matters because the pass
        // keeps only a pointer to the chosen one.
        const ReminderPass pass = with_readings(pass_, has_waited ? readings_with_call_ : *pass_.readings);
        const RuleOutcome outcome = evaluate_rule_conditions(state_, pass, firing_.player, rule);
        // Progress is noted before the checks that may end here, so it follows the conditions even
        // when nothing fires. After them, a rule with words also needs its value sources, while
        // one without words can go on without a line.
        note_progress(rule, id, outcome);
        if (!may_enter(rule, outcome, is_new) || !is_news(rule, outcome) || (has_words(rule) && !values)) return;
        const FiringRule firing{.rule = rule,
                                .id = id,
                                .version = version,
                                .outcome = outcome,
                                .has_waited = has_waited,
                                .line = line_of(rule, outcome, values),
                                .merged = lines_of_merged(rule, outcome, values)};
        if (may_fire(firing_, firing)) fire_rule(firing_, firing);
    }

    bool is_new_version(const std::string& id, const std::string& version) const {
        const auto known = state_.rule_texts.find(id);
        return known == state_.rule_texts.end() || known->second != version;
    }
    void begin_anew(const std::string& id, const std::string& version) {
        forget_conditions(state_, id);
        state_.rule_texts.insert_or_assign(id, version);
    }

    // How far the player is with what a rule teaches
    void note_progress(const Json& rule, const std::string& id, const RuleOutcome& outcome) {
        // A teaching pack rule with sources stores whether all its conditions hold now, so the
        // entry can turn back to false. Pack rules without sources and opening-book rules lose an
        // earlier entry, and other rules are left alone.
        const bool is_of_pack = is_teaching_pack_rule_id(id);
        if (is_of_pack && rule["teachingSources"].is_array())
            state_.teaching_progress.insert_or_assign(id, outcome.all_hold);
        else if (is_of_pack || id.starts_with("opening-book-"))
            state_.teaching_progress.erase(id);
    }

    // The first sight of a rule is only its baseline.
    bool may_enter(const Json& rule, const RuleOutcome& outcome, bool is_new) const {
        // Truth that is not a clear yes stops here. A rule added while its condition already holds
        // would otherwise fire at once for something old, so a new one needs its pending phase,
        // new evidence, a first pass or a reviewed opening.
        if (outcome.matched != Truth::yes) return false;
        const bool is_of_phase =
            state_.pending_phase && std::ranges::any_of(rule["conditions"].items(), [&](const Json& condition) {
                return condition_kind(condition) == ConditionKind::game_phase &&
                       text_of(condition["phase"]) == *state_.pending_phase;
            });
        return is_of_phase || !is_new || outcome.new_evidence || outcome.first_pass ||
               rule["_reviewedOpening"].is_object();
    }

    static bool is_news(const Json& rule, const RuleOutcome& outcome) {
        // A missing op counts as joining by any, where one definite condition can stand in for a
        // settled outcome. There must also be new evidence, a pulse or a rise. An outcome with a
        // signature accepts only new evidence: if it is rising but brings none, it isn't news.
        const bool joins_any = rule["op"].as_text() != "and" && !rule.contains("conditionLogic");
        return (outcome.settled || (joins_any && outcome.any_definite)) &&
               (outcome.new_evidence || outcome.pulse || outcome.rising) &&
               (!outcome.signature || outcome.new_evidence);
    }

    // A rule's text with what this one has found out
    std::optional<std::string> line_of(const Json& rule, const RuleOutcome& outcome,
                                       const std::optional<Json>& values) {
        if (!values) return {};
        const PassPlayer& player = firing_.player;
        RuleMatchDetails details{.params = outcome.facts.empty() ? RuleMatchDetails::none : outcome.facts,
                                 .metrics = metrics_of(rule),
                                 .matched_player = outcome.player,
                                 .matched_item = outcome.item,
                                 .jungle_call = outcome.jungle_call,
                                 .game_time = player.game_time,
                                 .current_gold = pass_.match.own.gold};
        if (const auto objective = outcome.facts["objective"].as_text()) details.objective = *objective;
        if (outcome.player) details.return_seconds = lane_return_seconds(*outcome.player);
        auto text = render_custom_rule_text(rule, details, *values, pass_.is_english);
        // An empty text becomes no line, so callers have just one case to test for.
        return text && text->empty() ? std::nullopt : std::move(text);
    }
    Json lines_of_merged(const Json& rule, const RuleOutcome& outcome, const std::optional<Json>& values) {
        Json lines = Json::array();
        // The merged rules are rendered with the outcome and values of the rule that stands for
        // them and are not evaluated themselves. Those that yield no text are left out.
        for (const Json& other : rule["_packSuppressed"].items())
            if (const auto line = line_of(other, outcome, values))
                lines.push(Json::object({{"ruleId", other["ruleId"]}, {"text", *line}}));
        return lines;
    }

    // Most passes need none, and all rules of one share them.
    const Json& metrics_of(const Json& rule) {
        if (!text_of(rule["text"]).contains('{')) return RuleMatchDetails::none;
        if (!metrics_) metrics_ = rule_metrics(pass_);
        return *metrics_;
    }

    FiringPass& firing_;
    ReminderEngineState& state_;
    const ReminderPass& pass_;
    std::optional<ReminderBookContext> book_;
    std::optional<JungleCallPacing::FollowUp> waiting_;
    // Filled only when waiting_ is set.
    Json readings_with_call_;
    std::optional<Json> metrics_;
};

// In the usual mode for players whose role is known; in practice for everybody.
bool is_watched_match(const ReminderPass& pass) {
    const LiveMatch& match = pass.match;
    const bool is_mode = match.mode == GameMode::classic || match.mode == GameMode::practice_tool;
    return is_mode && !pass.game_id.empty() && (pass.role != MatchRole::unknown || match.is_practice_like());
}

}

std::vector<Json> evaluate_reminder_rules(ReminderEngineState& state, const ReminderPass& pass) {
    const LiveMatch& match = pass.match;
    // Nothing in the state has been touched yet at this return. The one for an unknown player or
    // team comes later, after the match has been followed and the notice memory pruned.
    if (!match.game_time || !is_watched_match(pass)) return {};
    follow_match(state, pass, *match.game_time);
    prune_notice_memory(state, pass.now_ms);
    if (!match.me() || match.own_team == Team::unknown) return {};

    const PassPlayer player = watch_player(match);
    follow_events(state, player, pass.now_ms);
    const bool are_rules_valid = take_reminder_rules(state, pass.rules);
    const TrackerResult tracked = track(state, pass);
    const Json context = build_evaluation_context(state, pass, player, tracked.candidates);
    // Refers to the local context, which has to live until the rules have been evaluated.
    ReminderPass complete = with_readings(pass, context);
    complete.tracks = tracked.admitted;
    // The opening queue runs before the rules and even when they are invalid. It gets the pass as
    // it came in, without the built context or the tracks. Invalid rules also mean that delayed
    // notices and expired fires aren't handled in this pass.
    FiringPass firing{state, complete, player, run_opening_queue(state, pass, player), {}};
    if (are_rules_valid) ReminderRules(firing).evaluate();
    return std::move(firing.notices);
}

}
