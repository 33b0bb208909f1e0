#include "coach/reminders/library/deck_conflicts.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/packs/pack_rules.hpp"
#include "coach/reminders/packs/similar_triggers.hpp"
#include "coach/reminders/rules/rule_scope.hpp"

namespace tarnivel::coach {

namespace {

std::string champion_of(const Deck& deck) { return champion_key_from_alias(deck.champion_key.value_or("")); }

bool can_meet(const DeckRule& a, const DeckRule& b) {
    return decks_share_champion(a.deck, b.deck) && same_match_scope(a.rule, b.rule);
}

bool is_jungle_call(const Json& rule) { return text_of(only_condition(rule)["kind"]) == "jungle_call"; }

}

bool decks_share_champion(const Deck& a, const Deck& b) {
    const std::string of_a = champion_of(a), of_b = champion_of(b);
    return of_a.empty() || of_b.empty() || of_a == of_b;
}

bool rules_same_moment(const DeckRule& current, const DeckRule& other) {
    if (current.deck.id == other.deck.id || !can_meet(current, other)) return false;
    // Of the player's own rules, only those about calls of the jungler get into the way of a pack.
    const int from_packs = is_plain_pack_rule(current.rule) + is_plain_pack_rule(other.rule);
    const bool are_calls = is_jungle_call(current.rule) && is_jungle_call(other.rule);
    if (from_packs == 0 || (from_packs == 1 && !are_calls)) return false;
    const Json &a = only_condition(current.rule), &b = only_condition(other.rule);
    return a.is_object() && b.is_object() && conditions_same_moment(a, b);
}

bool rules_similar(const DeckRule& current, const DeckRule& other) {
    return can_meet(current, other) && other.rule["speak"].as_bool() != false &&
           is_semantic_duplicate(current.text, other.text) && triggers_compatible(current.rule, other.rule);
}

std::optional<std::size_t> first_conflicting_candidate(ConflictTest test, const DeckRule& current,
                                                       std::span<const DeckRule> candidates) {
    const auto found =
        std::ranges::find_if(candidates, [&](const DeckRule& candidate) { return test(current, candidate); });
    if (found == candidates.end()) return {};
    return static_cast<std::size_t>(found - candidates.begin());
}

}
