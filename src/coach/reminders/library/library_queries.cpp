/*
 * Answers questions about a reminder library without changing it: which ids it knows, which decks
 * hold for a champion, which creator's pack a rule comes from, whether two rule lists are alike.
 * Decks are looked up through deck_by_id, and their champions are compared as the keys that
 * known_key makes, so that different spellings of one champion can meet. The creator pack queries
 * narrow down step by step, from the deck's kind to its pack id to the rules inside. Deck pointers
 * handed out point into the library that was passed in, so they must not outlive it or a change to
 * its list of decks.
 */
#include "coach/reminders/library/library_queries.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/rules/rule_branches.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t longest_deck_name = 80;

// An absent champion and one whose alias yields an empty key both become none, so callers have a
// single case to test.
std::optional<std::string> known_key(std::optional<std::string_view> champion) {
    std::string key = champion ? champion_key_from_alias(*champion) : std::string();
    return key.empty() ? std::nullopt : std::optional(std::move(key));
}

bool has_logic(const Json& rule) { return rule.contains("conditionLogic"); }

// A rule is meant when its own id equals either given id, or when one of its branches goes by
// rule_id, bare or derived from the rule's id. The logical id is not tried on branches. Empty ids
// match nothing, and a rule without an id is not found through its branches either.
bool names_rule(const Json& rule, std::string_view rule_id, std::string_view logical_rule_id) {
    const auto id = rule["id"].as_text();
    if (id && !id->empty() && (*id == rule_id || *id == logical_rule_id)) return true;
    return id && !rule_id.empty() && std::ranges::any_of(rule["branches"].items(), [&](const Json& branch) {
               const auto branch_id = branch["id"].as_text();
               return branch_id && (*branch_id == rule_id || derived_branch_id(*id, *branch_id) == rule_id);
           });
}

// The champions that the player himself must have for a condition to hold
void add_own_champions(const Json& rule, std::set<std::string_view>& champions) {
    // With conditionLogic the plain list doesn't tell which conditions must hold, so it can't
    // prove whom the player has.
    if (has_logic(rule)) return;
    for (const Json& condition : rule["conditions"].items()) {
        if (condition_kind(condition) != ConditionKind::roster || text_of(condition["team"]) != "my") continue;
        if (const auto key = normalize_champion_key_text(text_of(condition["championKey"]))) champions.insert(*key);
    }
}

}

RuleIds library_rule_ids(const ReminderLibrary& library) {
    RuleIds ids;
    walk_library_rules(library, [&](const Json& rule, const Deck*) {
        // Rules without an id as text are left out.
        if (const auto id = rule["id"].as_text()) ids.emplace(*id);
    });
    return ids;
}

RuleIds library_known_ids(const ReminderLibrary& library) {
    RuleIds ids = library_rule_ids(library);
    // A branch is entered under the id derived from its rule's id and its own, not under its bare
    // id.
    walk_library_rules(library, [&](const Json& rule, const Deck*) {
        for (const Json& branch : rule["branches"].items())
            ids.insert(derived_branch_id(text_of(rule["id"]), text_of(branch["id"])));
    });
    return ids;
}

bool library_uses_condition_logic(const ReminderLibrary& library) {
    bool uses = false;
    walk_library_rules(library, [&](const Json& rule, const Deck*) {
        // The walk can't be stopped early, so an earlier hit is carried along and spares the
        // checks on later rules.
        uses = uses || has_logic(rule) || std::ranges::any_of(rule["branches"].items(), has_logic);
    });
    return uses;
}

// Gives the first deck with this id, or null.
const Deck* deck_by_id(const ReminderLibrary& library, std::string_view id) {
    const auto found = std::ranges::find(library.decks, id, &Deck::id);
    return found == library.decks.end() ? nullptr : &*found;
}

Result<Json> find_library_deck(const ReminderLibrary& library, DeckId id) {
    // No id is a valid question, about the loose rules; an id that no deck has is a failure.
    if (!id) return library.loose_rules;
    const Deck* deck = deck_by_id(library, *id);
    if (!deck) return fail("reminder_deck_missing");
    return deck->rules;
}

// Decks made for the champion come before the general ones, and applied ones before the rest. If G
// (general) and A are applied, and A and B are the champion's, the answer is A, B, G; with that
// champion's book disabled it is G alone.
std::vector<const Deck*> find_deck_for_champion(const ReminderLibrary& library,
                                                std::optional<std::string_view> champion) {
    std::vector<const Deck*> applied, found;
    // Applied ids that no deck has any more are passed over. The order of the applied list is
    // kept.
    for (const std::string& id : library.applied_deck_ids)
        if (const Deck* deck = deck_by_id(library, id)) applied.push_back(deck);
    const auto key = known_key(champion);
    // Without a recognised champion nothing is filtered: applied decks of any champion stay, and
    // disabled books aren't looked at.
    if (!key) return applied;

    const auto take = [&](const Deck* deck) {
        // An applied deck of the champion turns up in both loops below; its first place counts.
        if (std::ranges::find(found, deck) == found.end()) found.push_back(deck);
    };
    if (std::ranges::find(library.disabled_champion_books, *key) == library.disabled_champion_books.end()) {
        for (const Deck* deck : applied)
            if (deck_champion_key(*deck) == key) take(deck);
        for (const Deck& deck : library.decks)
            if (deck_champion_key(deck) == key) take(&deck);
    }
    // This asks for the raw field, not the recognised key: a deck with a champion that can't be
    // recognised is not taken for a general one.
    for (const Deck* deck : applied)
        if (!deck->champion_key) take(deck);
    return found;
}

bool deck_counts_in_matches(const ReminderLibrary& library, DeckId id) {
    const Deck* deck = id ? deck_by_id(library, *id) : nullptr;
    return deck && (deck->champion_key ||
                    std::ranges::find(library.applied_deck_ids, deck->id) != library.applied_deck_ids.end());
}

std::optional<std::string> deck_champion_key(const Deck& deck) { return known_key(deck.champion_key); }

// The rule's own switch must be exactly true; a missing one counts as off. Beyond that, rules of a
// general deck need the deck to be applied unless they are bookIndependent, while loose rules and
// those of a champion's deck don't. Disabled champion books are not considered here.
bool book_rule_enabled(const ReminderLibrary& library, const Deck* deck, const Json& rule) {
    return rule["enabled"].as_bool() == true &&
           (!deck || deck->champion_key || rule["bookIndependent"].as_bool() == true ||
            std::ranges::find(library.applied_deck_ids, deck->id) != library.applied_deck_ids.end());
}

bool deck_is_creator_pack(const Deck& deck) {
    return deck.source && text_of(std::as_const(*deck.source)["kind"]) == "creator_pack";
}

bool library_deck_is_creator_pack(const ReminderLibrary& library, DeckId id) {
    const Deck* deck = id ? deck_by_id(library, *id) : nullptr;
    return deck && deck_is_creator_pack(*deck);
}

std::optional<std::string> deck_creator_pack_id(const Deck& deck) {
    if (!deck_is_creator_pack(deck)) return {};
    const std::string_view id = text_of(std::as_const(*deck.source)["packId"]);
    // A creator's deck with a malformed packId still counts as a creator's pack, but has no id to
    // give and so is skipped when a rule's pack is looked for.
    return is_creator_pack_id(id) ? std::optional(std::string(id)) : std::nullopt;
}

std::optional<std::string> creator_pack_holding_rule(const ReminderLibrary& library, std::string_view rule_id,
                                                     std::string_view logical_rule_id) {
    if (rule_id.empty() && logical_rule_id.empty()) return {};
    for (const Deck& deck : library.decks) {
        auto pack = deck_creator_pack_id(deck);
        // The first deck in library order that holds the rule decides.
        if (pack && std::ranges::any_of(deck.rules.items(),
                                        [&](const Json& rule) { return names_rule(rule, rule_id, logical_rule_id); }))
            return pack;
    }
    return {};
}

std::optional<std::string> creator_pack_of_rule(const ReminderLibrary& library, const Json& rule) {
    return creator_pack_holding_rule(library, text_of(rule["id"]), text_of(rule["logicalRuleId"]));
}

// A reference keeps the rule's id under ruleId, where the rule itself has it under id.
std::optional<std::string> creator_pack_of_rule_ref(const ReminderLibrary& library, const Json& reference) {
    return creator_pack_holding_rule(library, text_of(reference["ruleId"]), text_of(reference["logicalRuleId"]));
}

// Works on its own copy, so the caller's rule keeps its switches. Branches lose only "enabled";
// whatever else they hold still counts in a comparison.
Json rule_without_enable_flags(Json rule) {
    if (!rule.is_object()) return rule;
    rule.erase("enabled");
    rule.erase("bookIndependent");
    if (std::as_const(rule)["branches"].is_array())
        for (Json& branch : rule.member("branches").items())
            if (branch.is_object()) branch.erase("enabled");
    return rule;
}

// Order matters and switches don't: a on, b off equals a off, b off, but not b, a. Two values that
// aren't arrays are never the same, even if equal. Ids are compared first, which spares copying
// the rules when they already differ.
bool same_rule_lists(const Json& a, const Json& b) {
    return a.is_array() && b.is_array() &&
           std::ranges::equal(a.items(), b.items(), [](const Json& one, const Json& other) {
               return one["id"] == other["id"] && rule_without_enable_flags(one) == rule_without_enable_flags(other);
           });
}

Result<std::string> validate_deck_name(const Json& name) {
    const std::string_view trimmed = trim(text_of(name));
    // The length is taken after trimming and in characters: 80 of them between spaces pass, 81
    // fail.
    if (trimmed.empty() || count_characters(trimmed) > longest_deck_name) return fail("invalid_reminder_deck_name");
    return std::string(trimmed);
}

std::optional<std::string_view> normalize_champion_key_text(std::string_view name) {
    const std::string_view trimmed = trim(name);
    return trimmed.empty() ? std::nullopt : canonical_champion_key(trimmed);
}

// One champion named in the scope settles it, even if the name isn't recognised; the rules are not
// asked then. Several named champions give none.
std::optional<std::string_view> pack_scope_champion(const Json& entry, const Json& rules, PackChampion source) {
    const auto named = entry["scope"]["championKeys"].items();
    if (named.size() == 1) return normalize_champion_key_text(text_of(named.front()));
    if (!named.empty() || source == PackChampion::of_scope) return {};

    // A set, so that a champion whom many rules expect counts once. Rules expecting A, A and
    // nobody give A; A and B give none.
    std::set<std::string_view> champions;
    for (const Json& rule : rules.items()) {
        // The rule and its branches are looked at separately, so a rule skipped for its
        // conditionLogic can still contribute through its branches.
        add_own_champions(rule, champions);
        for (const Json& branch : rule["branches"].items()) add_own_champions(branch, champions);
    }
    return champions.size() == 1 ? std::optional(*champions.begin()) : std::nullopt;
}

std::vector<Json> review_source_entries(const ReminderLibrary& library, std::string_view account_key,
                                        std::string_view user_scope_key) {
    std::vector<Json> entries;
    // Both keys must match, which keeps other accounts' sources out of the answer.
    for (const ReviewSource& source : library.review_sources)
        if (source.account_key == account_key && source.user_scope_key == user_scope_key)
            entries.push_back(Json::object({{"rule", source.rule_id}, {"game", source.game_id}}));
    return entries;
}

}
