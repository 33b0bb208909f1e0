#pragma once
#include <vector>
#include "coach/reminders/library/library.hpp"
#include "coach/reminders/packs/similar_texts.hpp"
#include "coach/reminders/packs/similar_triggers.hpp"
#include "coach/reminders/rules/rule_scope.hpp"

// Decks that hold together can speak at the same moment, or say the same in other words. The player is asked about that
// when he puts them side by side; these are the questions behind it.
namespace tarnivel::coach {

// A rule with what it is compared by. That takes far longer to make than to compare.
struct DeckRule {
    const Deck& deck;
    const Json& rule;
    std::string champion;  // of the deck; empty when it is for all
    RuleScope scope;
    RuleTriggers triggers;
    SimilarityProfile text;
    bool from_pack, is_jungle_call, speaks;

    DeckRule(const Deck& of_deck, const Json& given);
};

bool rules_can_meet(const DeckRule& a, const DeckRule& b);  // in one match

// The other rule belongs to another deck, fires at the same moment, and one of the two came with a pack.
bool rules_same_moment(const DeckRule& current, const DeckRule& other);
// It may belong to the same deck.
bool rules_similar(const DeckRule& current, const DeckRule& other);

// Of candidates that lie in one list, the first there that passes; null for none
template <class Rule, class Test>
const Rule* first_conflicting_candidate(const std::vector<const Rule*>& candidates, Test test) {
    const Rule* first = nullptr;
    for (const Rule* candidate : candidates)
        if ((!first || candidate < first) && test(*candidate)) first = candidate;
    return first;
}

}
