/*
 * Changes rule lists and what refers to them, in memory only. Edits of rules work on a copy:
 * `replace_rules` checks and exchanges the list of one deck, and `finish_edit` drops stale
 * references, checks the whole and only then overwrites the caller's library. A move does two
 * replacements before one `finish_edit`. None of the edits here raises the revision, which is left
 * to callers of `bump_revision`.
 */
#include "coach/reminders/library/library_edits.hpp"
#include <algorithm>
#include <limits>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/library_check.hpp"
#include "coach/reminders/rules/rule_bounds.hpp"
#include "coach/reminders/rules/rule_definition.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"

namespace tarnivel::coach {

namespace {

// The rule of the list that is the same reminder, switched on or off alike
const Json* find_equal_rule(const Json& rules, const Json& rule) {
    // The result points into `rules`, so it must be used before that list changes.
    const Json definition = rule_definition(rule);
    for (const Json& each : rules.items())
        if (each["enabled"] == rule["enabled"] && rule_definition(each) == definition) return &each;
    return nullptr;
}

// No id means the loose rules. An id that no deck has is passed over silently; `replace_rules`
// looks the deck up before it comes here.
void set_rules(ReminderLibrary& library, DeckId id, Json rules) {
    if (!id) {
        library.loose_rules = std::move(rules);
        return;
    }
    const auto deck = std::ranges::find(library.decks, *id, &Deck::id);
    if (deck != library.decks.end()) deck->rules = std::move(rules);
}

// A library that is at this version already keeps its fingerprint.
void raise_to_v4(ReminderLibrary& library) {
    if (library.schema_version == library_v4) return;
    library.schema_version = library_v4;
    library.legacy_fingerprint = std::string(64, '0');  // until it is stored
}

void keep_only(std::vector<std::string>& ids, const RuleIds& known) {
    std::erase_if(ids, [&](const std::string& id) { return !known.contains(id); });
}

// Refuses at the largest number instead of wrapping round to 0, since a repeated number could pass
// for an older state. 41 becomes 42.
Result<> count_up(std::uint64_t& number) {
    if (number == std::numeric_limits<std::uint64_t>::max()) return fail("reminder_revision_exhausted");
    ++number;
    return {};
}

// Whether the library as a whole still holds together is for finish_edit.
Result<> replace_rules(ReminderLibrary& library, DeckId deck, Json rules, CreatorDecks creator_decks) {
    // The stored list serves twice: for the check of the bounds and to see whether a creator pack
    // was changed.
    const Json stored = TRY(find_library_deck(library, deck));
    TRY(check_reminder_numeric_bounds(rules, stored));
    // Normalised before the comparison, so rules that differ only in how they were written don't
    // count as an edit. Saving a creator pack unchanged therefore succeeds.
    rules = TRY(normalize_reminder_rules(std::move(rules)));
    if (creator_decks == CreatorDecks::protected_from_edits && library_deck_is_creator_pack(library, deck) &&
        !same_rule_lists(stored, rules))
        return fail("creator_pack_read_only");
    if (std::ranges::any_of(std::as_const(rules).items(), is_temporary_rule)) return fail("invalid_saved_reminders");
    set_rules(library, deck, std::move(rules));
    // Asked after the new rules are in place, because they may be what brings condition logic into
    // the library.
    if (library_uses_condition_logic(library)) raise_to_v4(library);
    return {};
}

Result<> finish_edit(ReminderLibrary& library, ReminderLibrary changed) {
    // Pruning goes first: a removed rule may still be a favourite or a conflict choice, and the
    // check should see the library without such leftovers.
    prune_library_references(changed);
    TRY(validate_reminder_library(changed));
    library = std::move(changed);
    return {};
}

}

Result<> save_deck_reminders(ReminderLibrary& library, DeckId deck, Json rules, CreatorDecks creator_decks) {
    ReminderLibrary changed = library;
    TRY(replace_rules(changed, deck, std::move(rules), creator_decks));
    return finish_edit(library, std::move(changed));
}

Result<std::string> add_rule_to_deck(ReminderLibrary& library, DeckId deck, Json rule) {
    Json rules = TRY(find_library_deck(library, deck));
    // An equal rule ends the call here, with its own id and no change to the library.
    if (const Json* equal = find_equal_rule(rules, rule)) return std::string(text_of((*equal)["id"]));
    const auto id = std::as_const(rule)["id"].as_text();
    if (!id) return fail("invalid_reminder");
    // Copied now because `rule` is moved into the list below.
    std::string added(*id);
    rule.erase("sessionOnly");
    rules.push(std::move(rule));
    TRY(save_deck_reminders(library, deck, std::move(rules)));
    return added;
}

Result<> move_rule_between_decks(ReminderLibrary& library, DeckId from, DeckId to, std::string_view rule_id) {
    if (library_deck_is_creator_pack(library, from) || library_deck_is_creator_pack(library, to))
        return fail("creator_pack_read_only");
    Json source = TRY(find_library_deck(library, from));
    Json::Items left = source.take_items();
    Json target = TRY(find_library_deck(library, to));
    const auto has_id = [&](const Json& rule) { return rule["id"].as_text() == rule_id; };
    const auto found = std::ranges::find_if(left, has_id);
    if (found == left.end()) return fail("reminder_source_missing");
    // A move within one deck succeeds without a change, but only after the rule has been found
    // there.
    if (from == to) return {};
    // Must come before the push, or the rule would find itself.
    if (find_equal_rule(target, *found)) return fail("reminder_target_duplicate");
    // Copied before the erasing, which makes `found` invalid.
    target.push(*found);
    std::erase_if(left, has_id);

    // Finished only when the rule is in its new place: until then nothing that was chosen for it may be forgotten.
    ReminderLibrary changed = library;
    TRY(replace_rules(changed, from, std::move(left), CreatorDecks::protected_from_edits));
    TRY(replace_rules(changed, to, std::move(target), CreatorDecks::protected_from_edits));
    // Moves between decks that don't count in matches leave the epoch alone.
    if (deck_counts_in_matches(library, from) || deck_counts_in_matches(library, to))
        TRY(bump_execution_epoch(changed));
    return finish_edit(library, std::move(changed));
}

Result<> add_review_source(ReminderLibrary& library, ReviewSource source) {
    if (!library_rule_ids(library).contains(source.rule_id)) return fail("reminder_source_missing");
    ReminderLibrary changed = library;
    // One source is kept for a rule, account and user scope together. Saving the rule again from a
    // later match replaces the entry; another account's entry for the same rule stays.
    std::erase_if(changed.review_sources, [&](const ReviewSource& known) {
        return known.rule_id == source.rule_id && known.account_key == source.account_key &&
               known.user_scope_key == source.user_scope_key;
    });
    changed.review_sources.push_back(std::move(source));
    raise_to_v4(changed);
    TRY(validate_reminder_library(changed));
    library = std::move(changed);
    return {};
}

void prune_library_references(ReminderLibrary& library) {
    const RuleIds known = library_known_ids(library);
    keep_only(library.favorite_rule_ids, known);
    keep_only(library.builtin_overrides, known);
    // "both" is no rule id, so such a choice is kept whatever rules are gone.
    std::erase_if(library.conflict_choices,
                  [&](const auto& choice) { return choice.second != "both" && !known.contains(choice.second); });
    for (Deck& deck : library.decks) {
        // Mastered rules are held against their own deck, not the whole library: when a rule moves
        // from deck A to B, its id leaves A's list although the library still knows it.
        RuleIds own;
        for (const Json& rule : std::as_const(deck.rules).items()) own.emplace(text_of(rule["id"]));
        keep_only(deck.mastered_rule_ids, own);
    }
}

Result<> bump_execution_epoch(ReminderLibrary& library) { return count_up(library.execution_epoch); }
Result<> bump_revision(ReminderLibrary& library) { return count_up(library.revision); }

}
