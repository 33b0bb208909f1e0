/*
 * Checks how a lesson's branch becomes a rule of a match, and which differences between two books
 * count when they are told apart.
 */
#include "coach/reminders/rules/reminder_books.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(ReminderBooks, ASentenceOfTheProgramsOwnLessonsIsARuleOfAMatch) {
    const Json lesson = parsed(R"({"id": "book", "teachingOrigin": "builtin_opening", "championBook": {}})"),
               rule = expand_book_branch(lesson, parsed(R"({"id": "one", "text": "Ward."})")).value();
    // The rule keeps the branch's id and also records it as _branchId, with the lesson's id as
    // _logicalRuleId. The text is doubled as sourceText. A branch without an id yields no rule.
    EXPECT_EQ(rule, parsed(R"({"id": "one", "text": "Ward.", "sourceText": "Ward.", "_logicalRuleId": "book",
                               "_branchId": "one", "championBook": {}, "teachingOrigin": "builtin_opening"})"));
    EXPECT_FALSE(expand_book_branch(lesson, parsed(R"({"text": "Ward."})")));
}

TEST(ReminderBooks, AreToldApartByTextAndChampions) {
    const Json ahri = parsed(R"({"ownChampion": "Ahri"})");
    // Neither the part after "@" nor the case of the champion's name changes the digest, while a
    // missing champion does.
    EXPECT_EQ(book_identity_digest("base@1", ahri),
              book_identity_digest("base@2", parsed(R"({"ownChampion": "ahri"})")));
    EXPECT_NE(book_identity_digest("base", ahri), book_identity_digest("base", Json::object()));
}

}
}
