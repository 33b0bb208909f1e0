/*
 * Checks how a user's dismissal of recommendations is kept for a week, and how a recommended rule
 * is saved into a deck without doubling one that is there.
 */
#include "coach/reminders/library/recommendations.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {
namespace {

// 7 days of 86,400,000 ms each.
constexpr std::uint64_t week_ms = 604'800'000;

TEST(Recommendations, ArentWantedForAWeek) {
    const ReviewIdentity lena{"riot:p", "tarnivel:lena"}, mia{"riot:q", "tarnivel:mia"};
    // Text in place of the stored list is taken as an empty list.
    Json dismissals = with_recommendation_dismissed("no list", lena, 1000);
    dismissals = with_recommendation_dismissed(dismissals, mia, 2000);
    // Lena's second dismissal replaces her first and goes to the end: two entries, hers at index
    // 1.
    dismissals = with_recommendation_dismissed(dismissals, lena, 3000);
    ASSERT_EQ(dismissals.size(), 2u) << dismissals.to_text();
    EXPECT_EQ(dismissals[1]["untilMs"], Json(3000 + week_ms));
    // Mia's entry ends at exactly 2000 + week_ms and is dropped at that moment, leaving Lena's
    // renewed one.
    EXPECT_EQ(with_recommendation_dismissed(dismissals, lena, 2000 + week_ms).size(), 1u) << "hers is over";
}

TEST(Recommendations, AreKeptOnce) {
    const Json wanted = stored_rule("r1", R"({"text": "Leave.", "origin": "postgame_recommendation"})");
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    const auto saved = save_recommended_rule(library, "A", wanted).value();
    EXPECT_FALSE(saved.was_present);
    EXPECT_TRUE(saved.rule_id.starts_with("postgame-")) << "another rule has its id";
    EXPECT_EQ(library.decks[0].rules.size(), 2u);

    // The saved rule is found again although its id is no longer "r1".
    const auto again = save_recommended_rule(library, "A", wanted).value();
    EXPECT_TRUE(again.was_present);
    EXPECT_EQ(again.rule_id, saved.rule_id);
    EXPECT_EQ(library.decks[0].rules.size(), 2u);

    // A rule of the user's with the same text is adopted: it keeps its id "mine" and takes on the
    // recommendation's origin.
    library = library_of({deck("A", {stored_rule("mine", R"({"text": "Leave."})")})});
    EXPECT_EQ(save_recommended_rule(library, "A", wanted).value().rule_id, "mine");
    EXPECT_EQ(std::as_const(library.decks[0].rules)[0]["origin"], Json("postgame_recommendation"));
    EXPECT_EQ(save_recommended_rule(library, "B", wanted).error().text(), "reminder_deck_missing");
}

}
}
