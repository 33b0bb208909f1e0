/*
 * Checks which libraries the validation accepts and which error it gives for the others. Every
 * case starts from the same valid library, applies one change to it and compares the outcome,
 * where an empty text means that nothing was wrong. The accepted changes sit at the edge of what
 * is allowed, and many have a counterpart just past that edge among the faults, such as 200 and
 * 201 mastered rules. The order of the checks matters as well, since only the first fault is
 * reported.
 */
#include "coach/reminders/library/library_check.hpp"
#include <gtest/gtest.h>
#include <functional>
#include "coach/reminders/library/rules.hpp"
#include "coach/reminders/rules/rule_branches.hpp"

namespace tarnivel::coach {
namespace {

using Change = std::function<void(ReminderLibrary&)>;

// Has the form that content hashes and the keys of conflict choices need, which is 64 hex digits.
const std::string digest(64, 'a');

ReminderLibrary good_library() {
    // The ids r1, r2 and l are all different, as ids must be unique across the decks and the loose
    // rules together. The cases rely on them by name.
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")}), deck("B")});
    const Json::Items branches{stored_rule("b")};
    library.loose_rules = Json::array({stored_rule("l")});
    library.decks[1].rules = Json::array({stored_rule("r2")});
    // With a branch in r2 the cases can refer to a derived branch id and can damage a rule below
    // its top level.
    library.decks[1].rules.item(0).set("branches", Json(branches));
    return library;
}

std::string fault_after(const Change& change) {
    // A new library for each change, so faults can't add up.
    ReminderLibrary library = good_library();
    change(library);
    return outcome(validate_reminder_library(library));
}

Change set_source(const char* source) {
    // Keeps only the pointer, so the text has to outlive the returned change. The string literals
    // passed here do.
    return [source](ReminderLibrary& library) { library.decks[0].source = parsed(source); };
}

TEST(LibraryCheck, AcceptsAllThatALibraryMayHold) {
    const Change changes[] = {
        [](ReminderLibrary&) {},
        [](ReminderLibrary& l) {
            l.decks[0].id = "legacy-default";
            l.decks[0].cover_champion = "Ahri";
            // The deck was renamed, so the applied ids have to follow, or they would name a deck
            // that doesn't exist.
            l.applied_deck_ids = {"legacy-default"};
        },
        [](ReminderLibrary& l) { l.decks[0].mastered_rule_ids.assign(200, "r1"); },
        [](ReminderLibrary& l) {
            // Each built-in may be listed once; a repeated or unknown name is refused in the other
            // test.
            l.decks[0].builtins = {"resources", "returns", "flash", "opening", "opponents", "supply"};
            l.decks[0].rank_preset = "gold";
        },
        [](ReminderLibrary& l) {
            // A choice may name a branch by its derived id, not just a whole rule.
            l.conflict_choices = {{digest, derived_branch_id("r2", "b")}};
        },
        [](ReminderLibrary& l) {
            l.conflict_choices = {{digest, "both"}};
        },
        [](ReminderLibrary& l) {
            // A source may outlive its rule, so "gone" is fine here, although favourites and
            // choices must name a rule that exists. A leading plus in the game id is accepted too.
            l.review_sources = {{"gone", "+42", "riot:p", "tarnivel:u"}};
        },
        [](ReminderLibrary& l) {
            l.disabled_champion_books = {"general", "ahri"};
            // The part behind the prefix needs 24 hex digits; 23 are refused below.
            l.disabled_builtin_teaching_cards = {"opening-book-" + std::string(24, 'F')};
        },
        [](ReminderLibrary& l) {
            l.schema_version = library_v2;
            // The older schema may lack the fingerprint, which the current one requires. The rules
            // of B, with their branch, are removed as well, because the library with them is
            // refused under this schema.
            l.legacy_fingerprint.reset();
            l.decks[1].rules = Json::array();
        },
        [](ReminderLibrary& l) {
            // What a source must carry depends on its kind: these two share the content hash, and
            // the rest of their fields differ.
            l.decks[0].source =
                Json::object({{"kind", "plaza"}, {"contentHash", digest}, {"entryId", "e"}, {"revision", 1}});
            l.decks[1].source = Json::object({{"kind", "code"}, {"contentHash", digest}, {"clipEntryId", 7}});
        },
    };
    // The difference of the two addresses is the position in the array, which tells the failing
    // change apart, as the changes have no names.
    for (const Change& change : changes) EXPECT_EQ(fault_after(change), "") << &change - changes;
}

TEST(LibraryCheck, NamesTheFirstFault) {
    struct Case {
        const char* error;
        Change change;
    };
    const auto with_logic = [](ReminderLibrary& l) {
        // Even an empty conditionLogic counts as present. It is put in a branch, so the check has
        // to look below the rule itself.
        l.decks[1].rules.item(0).member("branches").item(0).set("conditionLogic", Json());
    };
    const auto with_game = [](const char* game) {
        // The game id is captured by value because the returned change is called after with_game
        // has ended.
        return [game](ReminderLibrary& l) { l.review_sources = {{"r1", game, "riot:p", "tarnivel:u"}}; };
    };
    // The oversized name of 2 << 20, or 2097152, characters is reported for the library and the
    // one of 81 for the deck, so the total size is checked before the names. The game id
    // 18446744073709551616 is one more than 64 bits can hold. A deck's champion has to be written
    // as its key, Ahri, whereas the disabled books use lower case. Rules with session or
    // underscore fields are refused because such fields belong to a running match and must not be
    // saved.
    const Case cases[] = {
        {"invalid_teaching_book", [](ReminderLibrary& l) { l.disabled_champion_books = {"Ahri"}; }},
        {"invalid_teaching_book", [](ReminderLibrary& l) { l.disabled_champion_books = {""}; }},
        {"invalid_teaching_book", [](ReminderLibrary& l) { l.disabled_champion_books.assign(257, "general"); }},
        {"invalid_teaching_book",
         [](ReminderLibrary& l) { l.disabled_builtin_teaching_cards = {"opening-book-" + std::string(23, 'F')}; }},
        {"invalid_reminder_library", [](ReminderLibrary& l) { l.schema_version = library_v1; }},
        {"invalid_reminder_library", [](ReminderLibrary& l) { l.legacy_fingerprint = std::string(63, '0'); }},
        {"invalid_reminder_library", [](ReminderLibrary& l) { l.legacy_fingerprint = std::string(64, 'g'); }},
        {"invalid_reminder_library", [](ReminderLibrary& l) { l.legacy_fingerprint.reset(); }},
        {"invalid_reminder_library",
         [&](ReminderLibrary& l) {
             // The field is added first and the schema then set back to v3, which doesn't allow
             // it.
             with_logic(l);
             l.schema_version = library_v3;
         }},
        {"invalid_reminder_library", [](ReminderLibrary& l) { l.decks[0].name = std::string(2 << 20, 'x'); }},
        {"invalid_reminder_library", with_game("0")},
        {"invalid_reminder_library", with_game("-1")},
        {"invalid_reminder_library", with_game("+")},
        {"invalid_reminder_library", with_game("12a")},
        {"invalid_reminder_library", with_game("18446744073709551616")},
        {"invalid_reminder_deck", [](ReminderLibrary& l) { l.decks[1].id = "A"; }},
        {"invalid_reminder_deck", [](ReminderLibrary& l) { l.decks[1].name = std::string(81, 'x'); }},
        {"invalid_reminder_deck", [](ReminderLibrary& l) { l.decks[1].name = " "; }},
        {"invalid_reminder_deck", [](ReminderLibrary& l) { l.decks[1].champion_key = "ahri"; }},
        {"invalid_reminder_deck", [](ReminderLibrary& l) { l.decks[1].rank_preset = "iron"; }},
        {"invalid_reminder_deck", [](ReminderLibrary& l) { l.decks[1].mastered_rule_ids.assign(201, "r1"); }},
        {"invalid_reminder_deck",
         [](ReminderLibrary& l) {
             // The id alone is accepted in the test above. It's the champion that this deck may
             // not have.
             l.decks[0].id = "legacy-default";
             l.decks[0].champion_key = "Ahri";
         }},
        {"invalid_pack_builtins",
         [](ReminderLibrary& l) {
             l.decks[0].builtins = {"flash", "flash"};
         }},
        {"invalid_pack_builtins", [](ReminderLibrary& l) { l.decks[0].builtins = {"other"}; }},
        {"invalid_pack_source", set_source(R"({"kind": "code", "contentHash": "a1"})")},
        {"invalid_pack_source",
         [](ReminderLibrary& l) {
             // The hash is good here, so the fault lies in the other fields: a revision of 0,
             // where the accepted source above has 1.
             l.decks[0].source =
                 Json::object({{"kind", "official"}, {"contentHash", digest}, {"id", "x"}, {"revision", 0}});
         }},
        {"reminder_deck_missing",
         [](ReminderLibrary& l) {
             // A exists, but an applied deck may be listed only once, and a repetition gives the
             // same error as an unknown id.
             l.applied_deck_ids = {"A", "A"};
         }},
        {"reminder_deck_missing", [](ReminderLibrary& l) { l.applied_deck_ids = {"C"}; }},
        {"invalid_reminders", [](ReminderLibrary& l) { l.loose_rules = Json::object(); }},
        {"duplicate_or_temporary_saved_rule",
         [](ReminderLibrary& l) { l.loose_rules = Json::array({stored_rule("r1")}); }},
        {"duplicate_or_temporary_saved_rule",
         [](ReminderLibrary& l) { l.loose_rules.item(0).set("sessionOnly", true); }},
        {"duplicate_or_temporary_saved_rule", [](ReminderLibrary& l) { l.loose_rules.item(0).set("_deckEpoch", 1); }},
        {"duplicate_or_temporary_saved_rule", [](ReminderLibrary& l) { l.schema_version = library_v2; }},
        {"invalid_pack_conflict_choice",
         [](ReminderLibrary& l) {
             // The key is well formed, so it is the value that fails: it has to be "both" or the
             // id of a rule in the library.
             l.conflict_choices = {{digest, "gone"}};
         }},
        {"invalid_pack_conflict_choice",
         [](ReminderLibrary& l) {
             // The reverse case, with an allowed value under a key that is no digest.
             l.conflict_choices = {{"key", "both"}};
         }},
        {"invalid_pack_conflict_choice", [](ReminderLibrary& l) { l.builtin_overrides = {"gone"}; }},
        {"invalid_reminder_favorite",
         [](ReminderLibrary& l) {
             // The rule exists, so this fails for the repetition alone. Mastered rules, by
             // contrast, may repeat.
             l.favorite_rule_ids = {"r1", "r1"};
         }},
        {"invalid_reminder_favorite", [](ReminderLibrary& l) { l.favorite_rule_ids = {"gone"}; }},
        {"invalid_reminder_favorite", [](ReminderLibrary& l) { l.favorite_template_ids = {"a b"}; }},
    };
    for (const Case& c : cases) EXPECT_EQ(fault_after(c.change), c.error) << &c - cases;
}

}
}
