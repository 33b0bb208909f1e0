#pragma once
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "coach/reminders/library/library.hpp"

// Questions about a library. A deck is named by its id; none means the rules that belong to no deck.
namespace tarnivel::coach {

// Every rule of the library: those of each deck, then the loose ones. The step is called with the rule and its deck,
// which is null for a loose rule.
template <class Step>
void walk_library_rules(const ReminderLibrary& library, Step step) {
    for (const Deck& deck : library.decks)
        for (const Json& rule : deck.rules.items()) step(rule, &deck);
    for (const Json& rule : library.loose_rules.items()) step(rule, static_cast<const Deck*>(nullptr));
}

using RuleIds = std::set<std::string, std::less<>>;
RuleIds library_rule_ids(const ReminderLibrary& library);
RuleIds library_known_ids(const ReminderLibrary& library);  // also of each branch: the player's choices may name either
bool library_uses_condition_logic(const ReminderLibrary& library);

using DeckId = std::optional<std::string_view>;
const Deck* deck_by_id(const ReminderLibrary& library, std::string_view id);
Result<Json> find_library_deck(const ReminderLibrary& library, DeckId id);  // its rules, or "reminder_deck_missing"

// The decks that hold in a match with this champion, in the order in which their rules count; without one all that are
// applied.
std::vector<const Deck*> find_deck_for_champion(const ReminderLibrary& library,
                                                std::optional<std::string_view> champion);
std::optional<std::string> deck_champion_key(const Deck& deck);
bool deck_counts_in_matches(const ReminderLibrary& library, DeckId id);  // it is applied, or a champion's

// Whether a lesson about a champion takes part; `deck` is null for a loose one.
bool book_rule_enabled(const ReminderLibrary& library, const Deck* deck, const Json& rule);

// Decks of a creator's pack belong to their author: the player only switches their rules on and off.
bool deck_is_creator_pack(const Deck& deck);
bool library_deck_is_creator_pack(const ReminderLibrary& library, DeckId id);
std::optional<std::string> deck_creator_pack_id(const Deck& deck);
std::optional<std::string> creator_pack_holding_rule(const ReminderLibrary& library, std::string_view rule_id,
                                                     std::string_view logical_rule_id);
std::optional<std::string> creator_pack_of_rule(const ReminderLibrary& library, const Json& rule);
std::optional<std::string> creator_pack_of_rule_ref(const ReminderLibrary& library, const Json& reference);

// Whether two lists hold the same rules in the same order, whatever is switched on
bool same_rule_lists(const Json& a, const Json& b);
Json rule_without_enable_flags(Json rule);

Result<std::string> validate_deck_name(const Json& name);  // trimmed, or "invalid_reminder_deck_name"
std::optional<std::string_view> normalize_champion_key_text(std::string_view name);

// The champion that a pack is for: the only one of its scope, else, unless only that counts, the only one whom the
// conditions of its rules expect the player to have.
enum class PackChampion { of_scope, of_scope_or_rules };
std::optional<std::string_view> pack_scope_champion(const Json& entry, const Json& rules, PackChampion source);

// Where rules came from that this player saved from reviews: each with its `rule` and `game`
std::vector<Json> review_source_entries(const ReminderLibrary& library, std::string_view account_key,
                                        std::string_view user_scope_key);

}
