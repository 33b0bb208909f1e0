/*
 * Checks the calls that change a library's rules: saving a whole list, adding one rule and moving
 * one between decks. The tests build a small library, make the edit on it or on a copy, then look
 * at the error text, the rule ids and the lists of choices that refer to rules by id. Two rules
 * run through them: a refused edit leaves the rules as they were, and choices follow the rules
 * they name. An empty deck id stands for the loose rules, which belong to no deck.
 */
#include "coach/reminders/library/library_edits.hpp"
#include <gmock/gmock.h>
#include <limits>
#include "coach/reminders/library/rules.hpp"
#include "coach/reminders/rules/rule_branches.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The highest value an epoch can hold, so that a move which has to raise it cannot succeed.
constexpr std::uint64_t last_number = std::numeric_limits<std::uint64_t>::max();

// "r1 r2": the ids of a deck's rules
std::string ids(const ReminderLibrary& library, DeckId deck) {
    std::string all;
    // The list is kept in a local because the loop below runs over its items. The deck has to
    // exist, since the result is unwrapped without a check.
    const Json rules = find_library_deck(library, deck).value();
    for (const Json& rule : rules.items()) all += (all.empty() ? "" : " ") + std::string(*rule["id"].as_text());
    return all;
}

// A save replaces the whole list: A holds r1 before and only r2 afterwards.
TEST(LibraryEdits, SaveTheRulesOfOneDeckOrNone) {
    const ReminderLibrary before = library_of({deck("A", {stored_rule("r1")}), deck("B")});
    struct Case {
        DeckId deck;
        Json rules;
        const char *error, *saved;
    };
    // An empty deck id saves the loose rules. Ids must be unique across the library, so B may not
    // take r1 while A has it. Members meant for a session, such as sessionOnly or _deckEpoch, are
    // refused in a saved rule, and an unknown op is refused with an error of its own.
    const Case cases[] = {
        {"A", Json::array({stored_rule("r2")}), "", "r2"},
        {{}, Json::array({stored_rule("r2")}), "", "r2"},
        {"gone", Json::array(), "reminder_deck_missing", ""},
        {"B", Json::array({stored_rule("r1")}), "duplicate_or_temporary_saved_rule", ""},
        {"A", Json::array({stored_rule("r2", R"({"sessionOnly": true})")}), "invalid_saved_reminders", ""},
        {"A", Json::array({stored_rule("r2", R"({"_deckEpoch": 1})")}), "invalid_saved_reminders", ""},
        {"A", Json::array({stored_rule("r2", R"({"op": "xor"})")}), "invalid_reminder", ""},
    };
    for (const Case& c : cases) {
        ReminderLibrary library = before;
        EXPECT_EQ(outcome(save_deck_reminders(library, c.deck, c.rules)), c.error) << c.rules.to_text();
        // Comparing the whole library, not just the deck, shows that a refused save has written
        // nothing at all.
        if (*c.error)
            EXPECT_EQ(library, before) << c.error;
        else
            EXPECT_EQ(ids(library, c.deck), c.saved);
    }
}

// In a deck whose source is a creator's pack the player may switch rules on and off, but may
// neither reword them nor move them out. The same rewording passes once the caller asks for
// CreatorDecks::editable.
TEST(LibraryEdits, ACreatorsRulesAreOnlySwitched) {
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    library.decks[0].source = Json::object({{"kind", "creator_pack"},
                                            {"packId", "pack"},
                                            {"entryId", "e"},
                                            {"revision", 1},
                                            {"contentHash", std::string(64, 'a')}});
    const Json edited = Json::array({stored_rule("r1", R"({"text": "Other"})")});
    EXPECT_EQ(outcome(save_deck_reminders(library, "A", edited)), "creator_pack_read_only");
    EXPECT_EQ(outcome(move_rule_between_decks(library, "A", {}, "r1")), "creator_pack_read_only");
    // Only enabled differs from the stored r1 here, which is the one kind of change that gets
    // through by default.
    EXPECT_EQ(outcome(save_deck_reminders(library, "A", Json::array({stored_rule("r1", R"({"enabled": false})")}))),
              "");
    EXPECT_EQ(outcome(save_deck_reminders(library, "A", edited, CreatorDecks::editable)), "");
}

// Saving a list without r1 has to remove r1 from the favorites, the overrides, the deck's mastered
// rules and the conflict choices. Otherwise these would keep ids that lead nowhere.
TEST(LibraryEdits, ForgetChoicesAboutRulesThatAreGone) {
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1"), stored_rule("r2")})});
    const std::string one(64, '1'), two(64, '2'), three(64, '3');
    library.favorite_rule_ids = library.builtin_overrides = library.decks[0].mastered_rule_ids = {"r1", "r2"};
    library.conflict_choices = {{one, "r1"}, {two, "r2"}, {three, "both"}};
    ASSERT_EQ(outcome(save_deck_reminders(library, "A", Json::array({stored_rule("r2")}))), "");
    EXPECT_THAT(library.favorite_rule_ids, ElementsAre("r2"));
    EXPECT_THAT(library.builtin_overrides, ElementsAre("r2"));
    EXPECT_THAT(library.decks[0].mastered_rule_ids, ElementsAre("r2"));
    // The choice "both" names no rule, so it outlives the removal of r1.
    EXPECT_THAT(library.conflict_choices, ElementsAre(std::pair(two, "r2"), std::pair(three, "both")));
}

// Branches are referred to by an id derived from the rule's id and their own. The clean-up after a
// save must count these ids as existing, or choices about branches would be lost with the next
// save.
TEST(LibraryEdits, KeepChoicesAboutBranches) {
    Json branched = stored_rule("r1");
    branched.set("branches", Json::array({stored_rule("a"), stored_rule("b")}));
    ReminderLibrary library = library_of({deck("A", {branched})});
    const std::string a = derived_branch_id("r1", "a"), b = derived_branch_id("r1", "b"), trigger(64, '1');
    library.favorite_rule_ids = library.builtin_overrides = {a, b};
    library.conflict_choices = {{trigger, a}};
    // Only the loose rules are saved here, yet the choices concern a rule in deck A. They stay
    // because the clean-up looks at the whole library and not just at the list being saved.
    ASSERT_EQ(outcome(save_deck_reminders(library, {}, Json::array({stored_rule("l")}))), "");
    EXPECT_THAT(library.favorite_rule_ids, ElementsAre(a, b));
    EXPECT_THAT(library.builtin_overrides, ElementsAre(a, b));
    EXPECT_THAT(library.conflict_choices, ElementsAre(std::pair(trigger, a)));

    // With branch a gone, its derived id goes from the overrides, and the conflict choice that
    // named it goes too, while b stays.
    branched.set("branches", Json::array({stored_rule("b")}));
    ASSERT_EQ(outcome(save_deck_reminders(library, "A", Json::array({branched}))), "");
    EXPECT_THAT(library.builtin_overrides, ElementsAre(b));
    EXPECT_THAT(library.conflict_choices, IsEmpty());
}

// Rules with conditionLogic need a newer document, so the save itself moves the library from v2 to
// v4 and gives it the fingerprint it lacked.
TEST(LibraryEdits, RulesWithLogicRaiseTheDocumentsVersion) {
    ReminderLibrary library = library_of({deck("A")});
    library.schema_version = library_v2;
    library.legacy_fingerprint.reset();
    Json rule = stored_rule("r1", R"({"conditionLogic": {"op": "and", "items": [0, 1]}})");
    // The logic refers to conditions 0 and 1 by position, so the rule's single condition is copied
    // to give it a second one.
    rule.member("conditions").push(std::as_const(rule)["conditions"][0]);
    ASSERT_EQ(outcome(save_deck_reminders(library, "A", Json::array({rule}))), "");
    EXPECT_EQ(library.schema_version, library_v4);
    EXPECT_EQ(library.legacy_fingerprint, std::string(64, '0'));
}

// Adding returns the id under which the reminder can be found: the new rule's own, or that of an
// equal rule already in the deck. Here r2 equals r1 except for its id, so r1 comes back and the
// deck stays as it was.
TEST(LibraryEdits, AddNoRuleTwice) {
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    EXPECT_EQ(add_rule_to_deck(library, "A", stored_rule("r2")), "r1") << "the same reminder";
    EXPECT_EQ(ids(library, "A"), "r1");
    // Switched off and bound to the session, the otherwise equal rule is taken in beside r1.
    EXPECT_EQ(add_rule_to_deck(library, "A", stored_rule("r2", R"({"enabled": false, "sessionOnly": true})")), "r2");
    EXPECT_EQ(ids(library, "A"), "r1 r2");
    EXPECT_EQ(outcome(add_rule_to_deck(library, "A", Json::object())), "invalid_reminder");
    EXPECT_EQ(outcome(add_rule_to_deck(library, "B", stored_rule("r3"))), "reminder_deck_missing");
}

// A moved rule keeps its id, so favorites, overrides and conflict choices must come through
// unchanged.
TEST(LibraryEdits, MoveARuleWithAllThatWasChosenForIt) {
    ReminderLibrary before = library_of({deck("A", {stored_rule("r1"), stored_rule("r2", R"({"text": "B"})")}),
                                         deck("B", {stored_rule("r3", R"({"text": "B"})")}), deck("C")});
    before.applied_deck_ids = {"C"};
    before.favorite_rule_ids = before.builtin_overrides = {"r1"};
    before.conflict_choices = {{std::string(64, '1'), "r1"}};
    struct Case {
        const char* rule;
        DeckId to;
        const char *error, *moved;
        std::uint64_t epoch;
    };
    // Only C is applied, so only the move into it raises the epoch, from 0 to 1. Moving r1 within
    // A changes nothing. r3 is not in A, the deck moved from, and r2 says the same as r3, which B
    // already has.
    const Case cases[] = {
        {"r1", "B", "", "r3 r1", 0},
        {"r1", {}, "", "r1", 0},
        {"r1", "C", "", "r1", 1},
        {"r1", "A", "", "r1 r2", 0},
        {"r3", "B", "reminder_source_missing", "r3", 0},
        {"r2", "B", "reminder_target_duplicate", "r3", 0},
    };
    for (const Case& c : cases) {
        ReminderLibrary library = before;
        EXPECT_EQ(outcome(move_rule_between_decks(library, "A", c.to, c.rule)), c.error) << c.rule;
        EXPECT_EQ(ids(library, c.to), c.moved) << c.rule;
        EXPECT_EQ(library.execution_epoch, c.epoch) << c.rule;
        EXPECT_EQ(library.favorite_rule_ids, before.favorite_rule_ids) << c.rule;
        EXPECT_EQ(library.builtin_overrides, before.builtin_overrides) << c.rule;
        EXPECT_EQ(library.conflict_choices, before.conflict_choices) << c.rule;
    }
    ReminderLibrary library = before;
    library.execution_epoch = last_number;
    // The epoch cannot go beyond its highest value, so the move into the applied deck is refused,
    // and r1 must still be in A afterwards.
    EXPECT_EQ(outcome(move_rule_between_decks(library, "A", "C", "r1")), "reminder_revision_exhausted");
    EXPECT_EQ(ids(library, "A"), "r1 r2");
}

}
}
