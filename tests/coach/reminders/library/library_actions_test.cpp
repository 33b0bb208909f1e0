/*
 * Runs requests, written as the JSON text an action arrives in, against a small library and checks
 * both the answer and what changed. Each request goes through act(), which applies it to a copy
 * and keeps the copy only on success. An accepted request has one of two outcomes, depending on
 * whether the execution epoch moved, since that is how a running match learns to take other rules.
 * One table covers answers to single requests, and the later tests run several in a row on the
 * same library.
 */
#include "coach/reminders/library/library_actions.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

Json lesson(std::string_view id) {
    // The line s1 is bound to Ahri twice, by the card's book and by its roster condition. An edit
    // that moves the card to another champion has to deal with both.
    return stored_rule(id, R"({"teachingOrigin": "imported", "championBook": {"ownChampion": "Ahri"},
        "teachingCardSource": "Fight at six.", "branches": [
            {"id": "s1", "text": "Fight now.", "enabled": true, "cooldownSec": 30, "op": "and",
             "teachingSubtitle": "Fight at six", "sourceText": "Fight at six.", "sourceSentence": 1, "conditions": [
                {"kind": "roster", "team": "my", "position": "any", "compare": "gte", "championKey": "Ahri"}]}]})");
}

// A and B are on, C is a champion's, and P belongs to a creator.
ReminderLibrary small_library() {
    ReminderLibrary library = library_of({deck("A", {stored_rule("a1"), lesson("l1")}), deck("B"),
                                          deck("C", {stored_rule("c1")}), deck("P", {stored_rule("p1")})});
    // Only A and B are switched on by hand, so a change to C or P shows whether a deck counts in a
    // match for some other reason.
    library.applied_deck_ids = {"A", "B"};
    library.decks[2].champion_key = "Ahri";
    // This source is what makes P read-only for renaming and for replacing its rules. Deleting it
    // or marking one of its rules as mastered is still allowed.
    library.decks[3].source = parsed(fmt::format(
        R"({{"kind": "creator_pack", "packId": "coach", "entryId": "e", "revision": 1, "contentHash": "{:0>64}"}})",
        0));
    library.loose_rules = Json::array({stored_rule("x1")});
    return library;
}

// What an action did: why it failed, else "ok", or "match" when a running match must take other rules.
std::string act(ReminderLibrary& library, std::string_view request) {
    // The request works on a copy, so a refused one leaves the caller's library as it was, and a
    // test can go on using it after an error.
    ReminderLibrary changed = library;
    const auto done = apply_library_action(changed, parsed(request));
    if (!done) return done.error().text();
    // Compared before the copy is moved into place, because afterwards the old epoch is gone.
    const bool on_match = changed.execution_epoch != library.execution_epoch;
    library = std::move(changed);
    return on_match ? "match" : "ok";
}

TEST(LibraryActions, TellWhetherARunningMatchIsTouched) {
    struct Case {
        const char *request, *outcome;
    };
    // An action that changes nothing in play answers ok: switching on A again, giving the applied
    // decks in their present order, or setting C to "ahri", which is read as the Ahri it already
    // has. Deleting C answers match although it isn't among the applied decks, because a
    // champion's deck can take part by itself. A value for enabled that isn't a boolean counts as
    // true, so "no" switches P on. A null deckId is accepted as a change, while a number is
    // refused.
    const Case cases[] = {
        {R"({"action": "unknown"})", "invalid_reminder_library_action"},
        {R"({"action": "apply", "deckId": "A"})", "ok"},
        {R"({"action": "apply", "deckId": "P", "enabled": "no"})", "match"},
        {R"({"action": "apply", "deckId": "A", "enabled": false})", "match"},
        {R"({"action": "apply", "deckId": null})", "match"},
        {R"({"action": "apply", "deckId": 1})", "invalid_reminder_deck"},
        {R"({"action": "apply", "deckId": "Z"})", "reminder_deck_missing"},
        {R"({"action": "create", "deckId": "N", "name": " New "})", "ok"},
        {R"({"action": "create", "deckId": "A", "name": "New"})", "invalid_reminder_deck"},
        {R"({"action": "create", "deckId": "a b", "name": "New"})", "invalid_reminder_deck"},
        {R"({"action": "create", "deckId": "N", "name": "  "})", "invalid_reminder_deck_name"},
        {R"({"action": "create", "deckId": "N", "name": "New", "championKey": "Nobody"})", "invalid_reminder_deck"},
        {R"({"action": "rename", "deckId": "P", "name": "New"})", "creator_pack_read_only"},
        {R"({"action": "delete", "deckId": "P"})", "ok"},
        {R"({"action": "delete", "deckId": "C"})", "match"},
        {R"({"action": "delete"})", "reminder_deck_missing"},
        {R"({"action": "reorder", "deckIds": ["A", "B"]})", "ok"},
        {R"({"action": "reorder", "deckIds": ["B", "A"]})", "match"},
        {R"({"action": "reorder", "deckIds": ["A", "A"]})", "invalid_reminder_deck_order"},
        {R"({"action": "set_deck_champion", "deckId": "C", "championKey": "ahri"})", "ok"},
        {R"({"action": "set_deck_cover", "deckId": "A", "coverChampion": 1})", "invalid_reminder_deck"},
        {R"({"action": "set_deck_preset", "deckId": "A", "rankPreset": "Gold"})", "invalid_reminder_deck"},
        {R"({"action": "set_deck_preset", "deckId": "A", "rankPreset": "gold"})", "ok"},
        {R"({"action": "set_deck_preset", "deckId": "A", "rules": []})", "match"},
        {R"({"action": "set_deck_preset", "deckId": "P", "rules": []})", "creator_pack_read_only"},
        {R"({"action": "favorite_rule", "ruleId": "gone", "favorite": true})", "reminder_source_missing"},
        {R"({"action": "favorite_template", "templateId": "level-six", "favorite": true})", "ok"},
        {R"({"action": "favorite_template", "templateId": "level-7", "favorite": true})", "invalid_reminder_favorite"},
        {R"({"action": "set_rule_mastered", "deckId": "P", "ruleId": "p1", "mastered": true})", "ok"},
        {R"({"action": "conflict_choices"})", "match"},
        {R"({"action": "conflict_choices", "choices": {"x": 1}})", "invalid_pack_conflict_choice"},
        {R"({"action": "set_champion_book_enabled", "bookId": "ahri", "enabled": true})", "ok"},
        {R"({"action": "set_champion_book_enabled", "bookId": "ahri", "enabled": false})", "match"},
        {R"({"action": "set_champion_book_enabled", "bookId": "nobody", "enabled": false})", "invalid_teaching_book"},
        {R"({"action": "set_builtin_teaching_enabled", "cardId": "opening-book-x", "enabled": true})",
         "invalid_teaching_book"},
    };
    for (const Case& c : cases) {
        // Built anew for every request, so no case depends on the ones before it.
        ReminderLibrary library = small_library();
        EXPECT_EQ(act(library, c.request), c.outcome) << c.request;
    }
    ReminderLibrary last = small_library();
    // The largest 64-bit value. Switching on P has to raise the epoch, which would wrap round to
    // 0, so the action is refused.
    last.execution_epoch = std::uint64_t(-1);
    EXPECT_EQ(act(last, R"({"action": "apply", "deckId": "P"})"), "reminder_revision_exhausted");
}

TEST(LibraryActions, ChangeWhatTheyName) {
    ReminderLibrary library = small_library();
    // The champion's name is matched loosely and stored as its key. A deck given to a champion
    // also leaves the applied decks, so only A remains.
    act(library, R"({"action": "set_deck_champion", "deckId": "B", "championKey": "monkey king"})");
    EXPECT_THAT(library.applied_deck_ids, ElementsAre("A"));
    EXPECT_EQ(library.decks[1].champion_key, "MonkeyKing");

    // In a deck that is switched on, mastering a rule disables it and so touches the match. The
    // same action on P in the table above is merely ok.
    EXPECT_EQ(act(library, R"({"action": "set_rule_mastered", "deckId": "A", "ruleId": "a1", "mastered": true})"),
              "match");
    EXPECT_EQ(std::as_const(library).decks[0].rules[0]["enabled"], false);
    EXPECT_THAT(library.decks[0].mastered_rule_ids, ElementsAre("a1"));

    // One favourite is a loose rule and the other lives in A, so deleting A has to remove just the
    // second.
    act(library, R"({"action": "favorite_rule", "ruleId": "x1", "favorite": true})");
    act(library, R"({"action": "favorite_rule", "ruleId": "a1", "favorite": true})");
    act(library, R"({"action": "delete", "deckId": "A"})");
    EXPECT_THAT(library.favorite_rule_ids, ElementsAre("x1")) << "the other went with its deck";
    // B left when it got a champion and A is now deleted, so no applied id may point at a deck
    // that is gone.
    EXPECT_THAT(library.applied_deck_ids, IsEmpty());
}

TEST(LibraryActions, EditThePlayersLessons) {
    ReminderLibrary library = small_library();
    // Starts from a request that is valid as it stands and lays the given fields over it, so each
    // call below differs from a good edit in one field only.
    const auto edit = [&](std::string_view more) {
        return act(library, changed(parsed(R"({"action": "edit_teaching_card", "deckId": "A", "ruleId": "l1",
            "championBook": {"ownChampion": "Zed"}, "lines": [{"id": "s1", "subtitle": " All in ", "spoken": null}]})"),
                                    more)
                                .to_text());
    };
    // The rule exists in A but is no lesson, which is answered as if it were missing.
    EXPECT_EQ(edit(R"({"ruleId": "a1"})"), "reminder_source_missing");
    EXPECT_EQ(edit(R"({"championBook": {"ownChampion": "Nobody"}})"), "invalid_teaching_book");
    EXPECT_EQ(edit(R"({"lines": []})"), "invalid_teaching_book");
    // The card has only the line s1. A request that names another is taken as written against an
    // older state of the card.
    EXPECT_EQ(edit(R"({"lines": [{"id": "s2", "subtitle": "x"}]})"), "reminders_changed");
    // The unchanged request goes through. The deck is switched on, yet the answer is ok, so
    // editing a lesson doesn't move the epoch.
    EXPECT_EQ(edit("{}"), "ok");
    // The card is a copy and line refers into that copy, so both keep their values while later
    // actions change the library.
    const Json card = std::as_const(library).decks[0].rules[1], &line = card["branches"][0];
    EXPECT_EQ(card["championBook"], parsed(R"({"ownChampion": "Zed"})"));
    // The subtitle was sent with spaces around it and is stored trimmed.
    EXPECT_EQ(card["text"], "All in") << "what lists show of it";
    // A null for spoken turns speech off for the line.
    EXPECT_EQ(line["speak"], false);
    EXPECT_EQ(line["conditions"][0]["kind"], "opening_once") << "no longer for the champion it was for";

    EXPECT_EQ(act(library, R"({"action": "set_teaching_card_enabled", "deckId": "A", "ruleId": "l1",
                               "enabled": false})"),
              "ok");
    // Switching a single card by hand marks it as independent of its book.
    EXPECT_EQ(std::as_const(library).decks[0].rules[1]["bookIndependent"], true);
    EXPECT_EQ(act(library, R"({"action": "delete_teaching_card", "deckId": "A", "ruleId": "l1"})"), "ok");
    // Only a1 is left in the deck.
    EXPECT_EQ(library.decks[0].rules.size(), 1);
}

}
}
