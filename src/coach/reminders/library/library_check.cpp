/*
 * Judges a whole library after it was read or changed, and answers with the code of the first rule
 * that it breaks. The teaching lists and the document come first, then the decks, then the rules.
 * The rules yield a set of known ids, against which conflict choices, overrides and favorite rules
 * are tested, so that set must be complete before those tests run. Nothing is repaired here.
 */
#include "coach/reminders/library/library_check.hpp"
#include <algorithm>
#include <array>
#include <unordered_set>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/rules/champion_books.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// largest_library is 2 << 20, or 2,097,152, and is compared with the size of the written JSON.
constexpr std::size_t most_disabled_books = 256, most_disabled_cards = 1024, largest_library = 2 << 20,
                      most_mastered_rules = 200, digest_length = 64, card_digest_length = 24;
constexpr std::array<std::string_view, 6> rank_presets{"silver", "gold", "platinum", "emerald", "diamond", "master"};

bool is_digest(std::string_view text) { return is_hex(text, digest_length); }

bool holds_nothing_twice(const std::vector<std::string>& texts) {
    // Equal texts fall together in the set: [a, b, a] leaves 2 of 3, so the sizes differ.
    return std::unordered_set<std::string_view>(texts.begin(), texts.end()).size() == texts.size();
}

template <class Test>
bool all_rules(const ReminderLibrary& library, Test test) {
    bool holds = true;
    // The walk isn't stopped early, but after the first failure the test is no longer called. That
    // matters to check_all_rules, whose test also adds ids.
    walk_library_rules(library, [&](const Json& rule, const Deck*) { holds = holds && test(rule); });
    return holds;
}

// Teaching

bool is_book_owner(const std::string& owner) {
    // An alias is refused even if it names a real champion: the stored owner must already be the
    // key that the lookup gives.
    return owner == "general" || (!owner.empty() && champion_key_from_alias(owner) == owner);
}

bool teaching_is_valid(const ReminderLibrary& library) {
    const auto &books = library.disabled_champion_books, &cards = library.disabled_builtin_teaching_cards;
    return books.size() <= most_disabled_books && cards.size() <= most_disabled_cards &&
           std::ranges::all_of(books, is_book_owner) && std::ranges::all_of(cards, is_teaching_card_id) &&
           all_rules(library, [](const Json& rule) {
               return text_of(rule["teachingOrigin"]) != "imported" ||
                      is_valid_champion_book_condition(rule["championBook"]);
           });
}

// The document as a whole

bool is_review_source(const ReviewSource& source) {
    // A game id that can't be parsed becomes 0, so "abc" is refused just like "0".
    return is_rule_id(source.rule_id) && parse_u64(source.game_id).value_or(0) != 0 &&
           settings::is_known_player(source.account_key, source.user_scope_key);
}

bool document_is_valid(const ReminderLibrary& library) {
    const std::string& tag = library.schema_version;
    const bool is_fingerprinted = library.legacy_fingerprint && is_digest(*library.legacy_fingerprint);
    // v2 needs no fingerprint, v3 and v4 do, and condition logic needs v4. A v3 library without a
    // digest of 64 digits fails, and so does the v1 tag.
    return (tag == library_v2 || ((tag == library_v3 || tag == library_v4) && is_fingerprinted)) &&
           (tag == library_v4 || !library_uses_condition_logic(library)) &&
           json_text_size(reminder_library_json(library)) <= largest_library &&
           std::ranges::all_of(library.review_sources, is_review_source);
}

// Decks

bool is_absent_or_canonical(const std::optional<std::string>& champion) {
    return !champion || normalize_champion_key_text(*champion) == *champion;
}

bool is_deck(const Deck& deck) {
    return is_rule_id(deck.id) && validate_deck_name(deck.name) && (!deck.champion_key || deck.id != default_deck_id) &&
           is_absent_or_canonical(deck.champion_key) && is_absent_or_canonical(deck.cover_champion) &&
           (!deck.rank_preset || is_rank_preset(*deck.rank_preset)) &&
           deck.mastered_rule_ids.size() <= most_mastered_rules;
}

bool are_builtins(const std::vector<std::string>& families) {
    // Kept in a local because find and end must speak of the same list.
    const auto known = settings::system_reminder_ids();
    return holds_nothing_twice(families) && std::ranges::all_of(families, [&](const std::string& family) {
               return std::ranges::find(known, family) != known.end();
           });
}

bool is_pack_source(const Json& source) {
    if (!is_digest(text_of(source["contentHash"]))) return false;
    const std::string_view kind = text_of(source["kind"]);
    // A missing or unreadable revision counts as 0 and so as not revised; the first valid one is
    // 1.
    const bool is_revised = source["revision"].as_u64().value_or(0) >= 1;
    const bool has_entry = is_rule_id(text_of(source["entryId"]));
    if (kind == "plaza") return has_entry && is_revised;
    if (kind == "creator_pack") return has_entry && is_revised && is_creator_pack_id(text_of(source["packId"]));
    if (kind == "official") return is_rule_id(text_of(source["id"])) && is_revised;
    // A "code" source needs nothing beyond the content hash checked above, and a kind not named
    // here is refused.
    return kind == "code";
}

Result<> check_decks(const std::vector<Deck>& decks) {
    std::unordered_set<std::string_view> ids;
    for (const Deck& deck : decks) {
        // insert reports false for an id seen before, so of the decks a, b, a the third one fails.
        if (!is_deck(deck) || !ids.insert(deck.id).second) return fail("invalid_reminder_deck");
        if (!are_builtins(deck.builtins)) return fail("invalid_pack_builtins");
        if (deck.source && !is_pack_source(*deck.source)) return fail("invalid_pack_source");
    }
    return {};
}

// Rules

using KnownIds = std::unordered_set<std::string>;

// The caller passes the same set for every deck and for the loose rules, so a rule id must be
// unique in the whole library, not just in its deck. Branches are refused under the v2 tag.
Result<> check_rules(const Json& rules, std::string_view tag, KnownIds& known) {
    TRY(validate_reminder_rules(rules));
    for (const Json& rule : rules.items())
        if (is_temporary_rule(rule) || (tag == library_v2 && rule.contains("branches")) ||
            !known.emplace(text_of(rule["id"])).second)
            return fail("duplicate_or_temporary_saved_rule");
    return {};
}

Result<KnownIds> check_all_rules(const ReminderLibrary& library) {
    KnownIds known;
    for (const Deck& deck : library.decks) TRY(check_rules(deck.rules, library.schema_version, known));
    TRY(check_rules(library.loose_rules, library.schema_version, known));
    // Runs after all rule ids are in the set, so a branch id that equals a rule's id is found
    // wherever that rule stands.
    const bool branches_are_new = all_rules(library, [&](const Json& rule) {
        return std::ranges::all_of(rule["branches"].items(), [&](const Json& branch) {
            return known.insert(derived_branch_id(text_of(rule["id"]), text_of(branch["id"]))).second;
        });
    });
    if (!branches_are_new) return fail("duplicate_or_temporary_saved_rule");
    // Holds rule ids and derived branch ids alike, so a favorite or a conflict choice may name a
    // single branch.
    return known;
}

}

Result<> validate_reminder_library(const ReminderLibrary& library) {
    if (!teaching_is_valid(library)) return fail("invalid_teaching_book");
    if (!document_is_valid(library)) return fail("invalid_reminder_library");
    TRY(check_decks(library.decks));
    const auto& applied = library.applied_deck_ids;
    const auto is_deck_id = [&](const std::string& id) { return deck_by_id(library, id) != nullptr; };
    if (!holds_nothing_twice(applied) || !std::ranges::all_of(applied, is_deck_id))
        return fail("reminder_deck_missing");

    const KnownIds known = TRY(check_all_rules(library));
    const auto is_known = [&](const std::string& id) { return known.contains(id); };
    // The key must be a digest, and the value either "both" or an id from the set above.
    const auto is_choice = [&](const auto& choice) {
        return is_digest(choice.first) && (choice.second == "both" || is_known(choice.second));
    };
    if (!std::ranges::all_of(library.conflict_choices, is_choice) ||
        !std::ranges::all_of(library.builtin_overrides, is_known))
        return fail("invalid_pack_conflict_choice");

    const auto &rules = library.favorite_rule_ids, &templates = library.favorite_template_ids;
    // Favorite templates need only a well-formed id here; whether the template exists is asked
    // when it is marked, in favor_template.
    if (!holds_nothing_twice(rules) || !std::ranges::all_of(rules, is_known) || !holds_nothing_twice(templates) ||
        !std::ranges::all_of(templates, is_rule_id))
        return fail("invalid_reminder_favorite");
    return {};
}

bool is_rank_preset(std::string_view name) { return std::ranges::find(rank_presets, name) != rank_presets.end(); }

bool is_teaching_card_id(std::string_view id) {
    // The prefix is cut off and the rest must be 24 hex digits, so an "opening-book-" id is 13 +
    // 24 = 37 characters long.
    for (const std::string_view start : {"opening-book-", "situation-book-"})
        if (id.starts_with(start)) return is_hex(id.substr(start.size()), card_digest_length);
    return false;
}

bool is_temporary_rule(const Json& rule) {
    // Only the rule's own members are looked at: a key such as "_x" at the top makes it temporary,
    // while one inside a nested value doesn't.
    return rule["sessionOnly"].as_bool() == true ||
           std::ranges::any_of(rule.members(), [](const Json::Member& each) { return each.key.starts_with('_'); });
}

}
