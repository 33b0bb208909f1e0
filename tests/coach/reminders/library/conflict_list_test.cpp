/*
 * Two decks are compared and the conflicts read as short strings, to see which kind is reported
 * for a rule and which decks are looked at.
 */
#include "coach/reminders/library/conflict_list.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {

namespace {

// Gives "kind:rule " for each conflict, with a blank after the last one too, or the error's text
// if the request is refused.
std::string kinds(const ReminderLibrary& library, std::string_view request) {
    const auto found = find_deck_conflicts(library, parsed(request), {});
    if (!found) return found.error().text();
    std::string all;
    for (const Json& conflict : (*found)["conflicts"].items())
        all += std::string(*conflict["kind"].as_text()) + ":" + std::string(*conflict["rule"].as_text()) + " ";
    return all;
}

}

TEST(ConflictList, NamesTheFirstReasonOfEachRule) {
    const auto conflict = [](std::string_view changes, std::string_view first = R"({"origin": "plaza:a@1"})") {
        return kinds(library_of({deck("A", {stored_rule("r1", first)}), deck("B", {stored_rule("r2", changes)})}),
                     R"({"deckIds": ["A", "B"]})");
    };
    // The kinds are tried from the closest down: a rule equal in text and trigger is reported as
    // identical only, and with other words the trigger remains.
    EXPECT_EQ(conflict(R"({"origin": "plaza:b@1"})"), "identical:r2 ");
    EXPECT_EQ(conflict(R"({"origin": "plaza:b@1", "text": "Buy boots."})"), "trigger:r2 ");
    EXPECT_EQ(conflict(R"({"text": "Buy boots."})"), "");
    // A rule that is switched off conflicts with nobody, even with the same content.
    EXPECT_EQ(conflict(R"({"enabled": false})"), "");
    EXPECT_EQ(conflict(R"({"origin": "plaza:b@1", "text": "Buy boots.", "conditions": [
        {"kind": "at_time", "value": 303, "team": "my", "position": "self", "compare": "gte"}]})"),
              "similar:r2 ");
}

TEST(ConflictList, LooksAtTheDecksThatAreAskedFor) {
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")}), deck("B", {stored_rule("r2")})});
    EXPECT_EQ(kinds(library, "{}"), "");
    // Without deckIds the decks of a champion are compared, so nothing is found until both have
    // the same key.
    library.decks[0].champion_key = library.decks[1].champion_key = "Ahri";
    EXPECT_EQ(kinds(library, "{}"), "identical:r2 ");
    EXPECT_EQ(kinds(library, R"({"championKey": "Garen"})"), "");
    // A deck named twice is one deck and has no partner to conflict with.
    EXPECT_EQ(kinds(library, R"({"deckIds": ["A", "A"]})"), "");
    EXPECT_EQ(kinds(library, R"({"deckIds": [1]})"), "invalid_reminder_deck");
    EXPECT_EQ(kinds(library, R"({"deckIds": ["C"]})"), "reminder_deck_missing");
}

}
