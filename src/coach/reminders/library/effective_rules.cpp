/*
 * Merges the rules of several decks into one list. For a match, `match_candidates` filters,
 * expands and marks the rules; `merge_applied_rules` takes them as stored. Both hand them to a
 * `RuleMerge`, which drops repeats and pack rules that lose their trigger to another deck. Where
 * the player has chosen nothing, the earlier deck wins, so candidates must stay in the order that
 * `find_deck_for_champion` gives. What is kept points into the merge, so the rules are copied out
 * while it lives.
 */
#include "coach/reminders/library/effective_rules.hpp"
#include <algorithm>
#include <unordered_map>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/roles.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/packs/pack_rules.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_definition.hpp"
#include "coach/reminders/rules/rule_density.hpp"
#include "coach/reminders/rules/rule_roles.hpp"
#include "coach/reminders/rules/rule_scope.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view hear_both = "both";

// An empty view means that nothing is chosen; otherwise it is `both` or is compared with rule ids.
// It points into the library.
std::string_view choice_for(const ReminderLibrary& library, std::string_view trigger) {
    const auto found = library.conflict_choices.find(trigger);
    return found == library.conflict_choices.end() ? std::string_view() : found->second;
}

// The order of members matters: the later ones are computed from `rule`, and `from_pack` reads
// `enabled`. This happens at construction, so the marks that `stamp` adds later don't enter
// `content` or `trigger`.
struct Candidate {
    Json rule;
    const Deck* deck;
    std::string content = rule_definition_text(rule), trigger = rule_condition_signature(rule);
    bool enabled = std::as_const(rule)["enabled"].as_bool() == true;
    bool from_pack = enabled && is_plain_pack_rule(rule);
};

class RuleMerge {
public:
    enum class Repetition { never, within_deck };  // whether a deck may say the same twice

    RuleMerge(const ReminderLibrary& library, std::vector<Candidate> candidates)
        : library_(library), candidates_(std::move(candidates)) {
        // The map holds views and pointers into `candidates_`, which therefore must not change
        // after this.
        for (const Candidate& candidate : candidates_)
            if (candidate.from_pack) rivals_[candidate.trigger].push_back(&candidate);
    }

    // Rules that are switched off stay in without being compared. If decks A and B hold equal
    // content in the same scope, A's rule is kept and B's dropped; a second copy within A is
    // dropped just with `never`.
    std::vector<const Candidate*> keep(Repetition repetition) const {
        std::vector<const Candidate*> kept;
        std::unordered_map<std::string_view, std::vector<const Candidate*>> by_content;
        for (const Candidate& candidate : candidates_) {
            if (candidate.enabled) {
                auto& same = by_content[candidate.content];
                const bool is_repeated = std::ranges::any_of(same, [&](const Candidate* earlier) {
                    return same_match_scope(earlier->rule, candidate.rule) &&
                           (repetition == Repetition::never || earlier->deck != candidate.deck);
                });
                if (is_repeated || loses_to_other_deck(candidate)) continue;
                // Added only when kept, so a rule that lost its trigger can't push out an equal
                // one after it.
                same.push_back(&candidate);
            }
            kept.push_back(&candidate);
        }
        return kept;
    }

    // The rules that aren't spoken because this one is; the engine records them when it fires.
    Json suppressed_by(const Candidate& winner) const {
        Json suppressed;
        const Json& condition = only_condition(winner.rule);
        // Must be asked before `rivals_.at`: it is true just for pack rules, and the constructor
        // has listed those under their trigger, so the lookup finds an entry.
        if (!has_to_choose(winner) ||
            !one_of(condition_kind(condition), {ConditionKind::item, ConditionKind::event, ConditionKind::at_time,
                                                ConditionKind::interval, ConditionKind::objective_spawn}))
            return suppressed;
        // A rival with equal content isn't listed, as the winner already says it.
        for (const Candidate* rival : rivals_.at(winner.trigger))
            if (rival->deck != winner.deck && same_match_scope(rival->rule, winner.rule) &&
                rival->content != winner.content)
                suppressed.push(Json::object({{"ruleId", rival->rule["id"]}, {"text", rival->rule["text"]}}));
        return suppressed;
    }

private:
    bool has_to_choose(const Candidate& candidate) const {
        return candidate.from_pack && choice_for(library_, candidate.trigger) != hear_both;
    }

    // The player's choice speaks, else the deck that comes first.
    bool loses_to_other_deck(const Candidate& candidate) const {
        if (!has_to_choose(candidate)) return false;
        const std::string_view choice = choice_for(library_, candidate.trigger);
        const Candidate* winner = nullptr;
        // The first rival in the same scope leads until the chosen one turns up. With rivals r3 of
        // deck A and r7 of deck B and the choice r7, r3 leads first, then r7 replaces it, so r3
        // loses. If the chosen id isn't among them, r3 stays the winner.
        for (const Candidate* rival : rivals_.at(candidate.trigger)) {
            if (!same_match_scope(rival->rule, candidate.rule)) continue;
            const bool is_chosen = !choice.empty() && text_of(rival->rule["id"]) == choice;
            if (is_chosen || !winner) winner = rival;
            if (is_chosen) break;
        }
        // Decks are compared, not rules: a deck that wins a trigger keeps its other rules for it
        // too.
        return winner && winner->deck != candidate.deck;
    }

    const ReminderLibrary& library_;
    const std::vector<Candidate> candidates_;
    std::unordered_map<std::string_view, std::vector<const Candidate*>> rivals_;  // by trigger, in their order
};

// A champion missing on either side fits. Both names are turned into keys first, so that two
// spellings of one champion can match.
bool fits(const Json& rule, const RuleSelection& selection) {
    const auto own = rule["matchScope"]["ownChampion"].as_text();
    return (!own || !selection.champion ||
            champion_key_from_alias(*own) == champion_key_from_alias(*selection.champion)) &&
           rule_tier_allowed(rule, selection.density) &&
           (!is_match_role_label(selection.role) || rule_applies_to_role(rule, selection.role));
}

void stamp(Candidate& candidate, const ReminderLibrary& library) {
    const auto& overrides = library.builtin_overrides;
    const bool overrides_builtin = std::ranges::find(overrides, text_of(candidate.rule["id"])) != overrides.end();
    candidate.rule.set("_packDeckId", candidate.deck->id);
    candidate.rule.set("_deckEpoch", library.execution_epoch);
    candidate.rule.set("_builtinOverride", overrides_builtin);
    if (choice_for(library, candidate.trigger) == hear_both) candidate.rule.set("_packBoth", true);
}

std::vector<Candidate> match_candidates(const ReminderLibrary& library, const RuleSelection& selection) {
    std::vector<Candidate> candidates;
    for (const Deck* deck : find_deck_for_champion(library, selection.champion)) {
        for (const Json& stored : deck->rules.items()) {
            // Lessons that the player has imported come in by another way.
            if (stored["enabled"].as_bool() != true || text_of(stored["teachingOrigin"]) == "imported") continue;
            for (Json& rule : expand_rule_branches(stored)) {
                if (!fits(rule, selection)) continue;
                // The reference from `emplace_back` is used at once, before a further call can
                // move the elements.
                stamp(candidates.emplace_back(std::move(rule), deck), library);
            }
        }
    }
    return candidates;
}

}

Json resolve_effective_rules(const ReminderLibrary& library, const RuleSelection& selection) {
    const RuleMerge merge(library, match_candidates(library, selection));
    Json rules = Json::array();
    for (const Candidate* kept : merge.keep(RuleMerge::Repetition::never)) {
        Json& rule = rules.push(kept->rule);
        if (Json suppressed = merge.suppressed_by(*kept); !suppressed.empty())
            rule.set("_packSuppressed", std::move(suppressed));
    }
    return rules;
}

Json merge_applied_rules(const ReminderLibrary& library) {
    std::vector<Candidate> candidates;
    for (const Deck* deck : find_deck_for_champion(library, {}))
        for (const Json& rule : deck->rules.items()) candidates.emplace_back(rule, deck);
    // These candidates are neither expanded nor stamped, so the list shows the rules as the decks
    // store them.
    const RuleMerge merge(library, std::move(candidates));
    Json rules = Json::array();
    for (const Candidate* kept : merge.keep(RuleMerge::Repetition::within_deck)) rules.push(kept->rule);
    return rules;
}

}
