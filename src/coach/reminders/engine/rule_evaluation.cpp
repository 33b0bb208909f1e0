/*
 * Evaluates the conditions of one rule and joins them into an outcome: whether the rule holds,
 * what is new about it and what it speaks of. Rules with compiled logic are judged clause by
 * clause, the others by their op over all conditions. What is new comes from a comparison with the
 * engine state; joining updates the last matches and the flags there, but only reads the evidence
 * signatures and fires. A rule is therefore to be evaluated once for each pass, as a second run
 * would compare it with itself.
 */
#include "coach/reminders/engine/rule_evaluation.hpp"
#include <algorithm>
#include <array>
#include <bit>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/conditions/condition_evaluation.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view matched_lanes = "_matched_lanes";  // of a condition on any lane: all those that fit

using Conditions = std::span<const ConditionOutcome>;

// Those that the clause names
std::vector<const ConditionOutcome*> in_clause(Conditions conditions, std::uint8_t clause) {
    // A clause is a bit mask over the conditions' positions: 5, binary 101, names the first and
    // the third. The pointers lead into the caller's conditions and last no longer than those.
    std::vector<const ConditionOutcome*> named;
    for (std::size_t i = 0; i < conditions.size(); ++i)
        if (clause >> i & 1) named.push_back(&conditions[i]);
    return named;
}

// The lanes on which all of them hold; none when they aren't about lanes.
std::optional<std::vector<std::string_view>> common_lanes(Conditions conditions, std::uint8_t clause) {
    std::optional<std::vector<std::string_view>> lanes;
    for (const ConditionOutcome* condition : in_clause(conditions, clause)) {
        const Json& matched = condition->facts[matched_lanes];
        if (!matched.is_array()) continue;
        // Starts from all three lanes at the first condition that has some, then keeps what they
        // share: top and mid against mid and bot leaves mid. The result can be empty, which isn't
        // the same as none.
        if (!lanes) lanes = {"top", "mid", "bot"};
        const auto fits = matched.items();
        std::erase_if(*lanes, [&](std::string_view lane) { return std::ranges::find(fits, Json(lane)) == fits.end(); });
    }
    return lanes;
}

Truth all_of(Conditions conditions, std::uint8_t clause) {
    Truth joined = Truth::yes;
    for (const ConditionOutcome* condition : in_clause(conditions, clause)) {
        // A condition that makes up the whole clause may have another verdict for standing alone.
        const Truth truth =
            std::has_single_bit(clause) ? condition->alone.value_or(condition->truth) : condition->truth;
        // A no wins over an earlier unknown, so the loop can't stop at the unknown.
        if (truth == Truth::no) return Truth::no;
        if (truth == Truth::unknown) joined = Truth::unknown;
    }
    const auto lanes = joined == Truth::yes ? common_lanes(conditions, clause) : std::nullopt;
    // Conditions that each hold, but on different lanes, don't hold together.
    return lanes && lanes->empty() ? Truth::no : joined;
}

Truth any_of(Conditions conditions) {
    Truth joined = Truth::no;
    for (const ConditionOutcome& condition : conditions) {
        if (condition.truth == Truth::yes) return Truth::yes;
        if (condition.truth == Truth::unknown) joined = Truth::unknown;
    }
    return joined;
}

void take_facts(RuleOutcome& outcome, const ConditionOutcome& condition) {
    for (const Json::Member& fact : condition.facts.members())
        if (fact.key != matched_lanes) outcome.facts.set(fact.key, fact.value);
    // Player and item are taken from the same condition, so that the item isn't paired with
    // somebody else.
    if (!outcome.player) {
        outcome.player = condition.player;
        outcome.item = condition.item;
    }
    if (!outcome.jungle_call) outcome.jungle_call = condition.jungle_call;
    if (!outcome.event_key) outcome.event_key = condition.event_key;
    if (!condition.resource_evidence.is_null()) outcome.resource_evidence.push_back(condition.resource_evidence);
}

// Joins the condition outcomes of one rule in one pass. It holds references and a view into the
// caller's data, so it mustn't outlive them, and join is to be called once because it changes the
// state.
class RuleConditions {
public:
    RuleConditions(ReminderEngineState& state, const ReminderPass& pass, const Json& rule, Conditions conditions)
        : state_(state), pass_(pass), rule_(rule), id_(text_of(rule["id"])), conditions_(conditions) {}

    RuleOutcome join() {
        const auto logic = state_.compiled_logic.find(id_);
        if (logic != state_.compiled_logic.end()) return by_logic(logic->second);

        const bool needs_all = rule_["op"].as_text() == "and";
        // Has to come before collect, which turns a new branch into a pulse.
        has_new_branch_ = note_branches();
        RuleOutcome outcome;
        outcome.matched = needs_all ? all_of(conditions_, all()) : any_of(conditions_);
        // Leaves last_match untouched, so yes, unknown, yes isn't a second rise.
        if (outcome.matched == Truth::unknown) return outcome;
        collect(outcome, all(), needs_all);
        const bool holds = outcome.matched == Truth::yes;
        // The first sight of a rule is only its baseline.
        const auto before = state_.last_match.find(id_);
        const bool held = before == state_.last_match.end() || before->second;
        state_.last_match.insert_or_assign(id_, holds);
        // Under "or", a rise needs a true condition that wasn't latched. A rule made only of
        // events never rises; those come through as a pulse.
        const bool is_news = needs_all || std::ranges::any_of(conditions_, [](const ConditionOutcome& condition) {
                                 return condition.truth == Truth::yes && !condition.was_latched;
                             });
        outcome.rising = holds && !held && is_news && std::ranges::any_of(conditions_, &ConditionOutcome::is_level);
        return outcome;
    }

private:
    // Three conditions give 7. The eight bits have room for eight conditions.
    std::uint8_t all() const { return static_cast<std::uint8_t>((1u << conditions_.size()) - 1); }

    // The first way to hold that is new decides.
    RuleOutcome by_logic(const LogicClauses& clauses) {
        std::optional<RuleOutcome> chosen;
        for (const std::uint8_t clause : clauses) {
            const Truth holds = all_of(conditions_, clause);
            if (holds == Truth::unknown) continue;
            const std::string key = fmt::format("{}:condition-path:{}", id_, clause);
            const bool rises = note_flag_rise(state_, key, holds == Truth::yes);
            // The flag is noted above even when a clause was already chosen. Otherwise a second
            // way that began in this pass would look new in the next.
            if (holds != Truth::yes || chosen) continue;
            RuleOutcome outcome{.matched = Truth::yes, .rising = rises, .clause = clause};
            collect(outcome, clause, true);
            if (rises || outcome.pulse || outcome.new_evidence) chosen = std::move(outcome);
        }
        // When a clause holds but nothing about it is new, this is the default outcome, whose
        // matched is unknown rather than yes.
        return chosen.value_or(RuleOutcome());
    }

    void collect(RuleOutcome& outcome, std::uint8_t clause, bool needs_all) {
        for (const ConditionOutcome* condition : in_clause(conditions_, clause)) {
            outcome.settled &= !condition->is_waiting;
            outcome.any_definite |= condition->is_decided;
            outcome.pulse |= !condition->is_level && condition->truth == Truth::yes;
            outcome.first_pass |= condition->first_pass;
            if (condition->truth == Truth::yes) take_facts(outcome, *condition);
        }
        outcome.all_level = std::ranges::all_of(conditions_, &ConditionOutcome::is_level);
        // The front is the first shared lane in the order top, mid, bot.
        if (const auto lanes = needs_all ? common_lanes(conditions_, clause) : std::nullopt; lanes && !lanes->empty())
            outcome.facts.set("lane", lanes->front());
        outcome.pulse |= has_new_branch_;
        // Reads outcome.pulse, so it has to follow the lines that set it.
        weigh_evidence(outcome, clause, needs_all);
        outcome.shows_evidence = !outcome.resource_evidence.empty() && (!has_new_branch_ || speaks_of_evidence());
    }

    // Ways to hold that stand beside each other, such as those of several packs, are news each for itself.
    bool note_branches() {
        if (!rule_["_logicalRuleId"].is_text() || rule_["op"].as_text() != "or") return false;
        bool has_new = false;
        for (std::size_t i = 0; i < conditions_.size(); ++i) {
            const ConditionOutcome& condition = conditions_[i];
            // Events aren't states that can rise, an unknown leaves the branch's flag as it was,
            // and conditions with a call are told apart by their signature in weigh_evidence.
            if (!condition.is_level || condition.truth == Truth::unknown || condition.call) continue;
            has_new |= note_flag_rise(state_, fmt::format("{}:independent:{}", id_, i), condition.truth == Truth::yes);
        }
        return has_new;
    }

    void weigh_evidence(RuleOutcome& outcome, std::uint8_t clause, bool needs_all) const {
        std::set<std::string> evidence, calls;
        for (const ConditionOutcome* condition : in_clause(conditions_, clause)) {
            if (condition->objective) evidence.insert(*condition->objective);
            if (condition->call) calls.insert(*condition->call);
        }
        const auto last = state_.cycle_signatures.find(id_);
        auto is_new = [&](const std::string& signature) {
            return last == state_.cycle_signatures.end() || last->second != signature;
        };
        // Where one condition is enough, a call that was told before mustn't keep the others from being told.
        if (needs_all || (is_new(joined(calls)) && !outcome.pulse)) evidence.merge(calls);
        if (evidence.empty()) return;
        // The sets are sorted, so the same evidence gives the same signature in whatever order the
        // conditions stand: b and a become "a|b".
        outcome.signature = joined(evidence);
        const auto fire = state_.evidence_fires.find(id_);
        // A suppressed fire may be repeated until its time runs out, as long as the evidence is
        // the same. That counts as new even if the cycle already has this signature.
        outcome.redelivery = fire != state_.evidence_fires.end() && fire->second.suppressed &&
                             pass_.now_ms < fire->second.until_ms && fire->second.signature == outcome.signature;
        outcome.new_evidence = outcome.redelivery || is_new(*outcome.signature);
    }

    static std::string joined(const std::set<std::string>& keys) {
        return tarnivel::join({keys.begin(), keys.end()}, "|");
    }

    bool speaks_of_evidence() const {
        return std::ranges::any_of(std::array{"{objective}", "{pit}", "{eta}", "{allies}", "{enemies}"},
                                   [&](const char* word) { return text_of(rule_["text"]).contains(word); });
    }

    ReminderEngineState& state_;
    const ReminderPass& pass_;
    const Json& rule_;
    const std::string id_;
    Conditions conditions_;
    // Stays false for rules with logic, whose clauses have flags of their own.
    bool has_new_branch_ = false;
};

}

RuleOutcome evaluate_rule_conditions(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player,
                                     const Json& rule) {
    const ConditionContext context{pass, player};
    std::vector<ConditionOutcome> conditions;
    ConditionEvaluation evaluation(state, context, rule);
    for (const Json& condition : rule["conditions"].items())
        conditions.push_back(evaluation.run(condition, conditions.size()));
    RuleOutcome outcome = RuleConditions(state, pass, rule, conditions).join();
    // Looks at the whole rule, so one with logic can match by a single clause and still have this
    // false.
    outcome.all_hold = std::ranges::all_of(
        conditions, [](const ConditionOutcome& condition) { return condition.truth == Truth::yes; });
    return outcome;
}

}
