#pragma once
#include <optional>
#include <span>
#include "coach/reminders/library/library.hpp"
#include "coach/reminders/packs/similar_texts.hpp"

// Decks that hold together can speak at the same moment, or say the same in other words. The player is asked about that
// when he puts them side by side; these are the questions behind it.
namespace tarnivel::coach {

struct DeckRule {
    const Deck& deck;
    const Json& rule;
    const SimilarityProfile& text;  // of the rule's own text
};

bool decks_share_champion(const Deck& a, const Deck& b);  // a deck without one is for all

// The other rule belongs to another deck, fires at the same moment, and one of the two came with a pack.
bool rules_same_moment(const DeckRule& current, const DeckRule& other);
// It may belong to the same deck.
bool rules_similar(const DeckRule& current, const DeckRule& other);

// The place of the first that passes
using ConflictTest = bool (*)(const DeckRule& current, const DeckRule& other);
std::optional<std::size_t> first_conflicting_candidate(ConflictTest test, const DeckRule& current,
                                                       std::span<const DeckRule> candidates);

}
