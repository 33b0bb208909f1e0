/*
 * Tests two deck rules against each other: can they hold in one match, do they fire at the same
 * moment, do they say the same. The constructor prepares champion, scope, triggers and text once,
 * for use in many comparisons. `rules_can_meet` is a condition of both other tests.
 */
#include "coach/reminders/library/deck_conflicts.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/packs/pack_rules.hpp"

namespace tarnivel::coach {

// A rule without `speak` counts as speaking. Deck and rule are held by reference and must outlive
// this object.
DeckRule::DeckRule(const Deck& of_deck, const Json& given)
    : deck(of_deck),
      rule(given),
      champion(deck.champion_key ? champion_key_from_alias(*deck.champion_key) : std::string()),
      scope(rule),
      triggers(rule),
      text(build_similarity_profile(text_of(rule["text"]))),
      from_pack(is_plain_pack_rule(rule)),
      is_jungle_call(condition_kind(only_condition(rule)) == ConditionKind::jungle_call),
      speaks(rule["speak"].as_bool() != false) {}

bool rules_can_meet(const DeckRule& a, const DeckRule& b) {
    return (a.champion.empty() || b.champion.empty() || a.champion == b.champion) && same_match_scope(a.scope, b.scope);
}

bool rules_same_moment(const DeckRule& current, const DeckRule& other) {
    // Of the player's own rules, only those about calls of the jungler get into the way of a pack.
    const int from_packs = current.from_pack + other.from_pack;
    const bool are_calls = current.is_jungle_call && other.is_jungle_call;
    // Two pack rules (sum 2) go on to the next tests, a mixed pair (sum 1) just when both are
    // jungle calls.
    if (from_packs == 0 || (from_packs == 1 && !are_calls)) return false;
    if (current.deck.id == other.deck.id || !rules_can_meet(current, other)) return false;
    const Json &a = only_condition(current.rule), &b = only_condition(other.rule);
    return a.is_object() && b.is_object() && conditions_same_moment(a, b);
}

bool rules_similar(const DeckRule& current, const DeckRule& other) {
    return other.speaks && triggers_compatible(current.triggers, other.triggers) && rules_can_meet(current, other) &&
           is_semantic_duplicate(current.text, other.text);
}

}
