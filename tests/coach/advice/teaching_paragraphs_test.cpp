/*
 * Checks when a lesson paragraph may be spoken and what a question about the current level gets
 * from the lesson. The game situation is a small JSON signal: either the loading object or one
 * made by at_level, with a level and a game time. The first test asks about single paragraphs, the
 * second about a whole queue, where the list of eligible ids and the one best text are chosen by
 * different rules.
 */
#include "coach/advice/teaching_paragraphs.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

const Json loading = parsed(R"({"loading": true})");
// The text in changes is laid over level and game time 300, so a case can move the clock or add
// fields such as selfKeystone.
Json at_level(std::uint64_t level, std::string_view changes = "{}") {
    return changed(Json::object({{"level", level}, {"gameTime", 300.0}}), changes);
}

TEST(TeachingParagraphs, EachHasItsMoment) {
    struct Case {
        const char* paragraph;
        Json signal;
        bool is_eligible;
    };
    // The paragraph timed ends at 300, which is also the default game time of at_level. The end
    // itself is already too late: 300 is refused and 299.9 accepted.
    const char *early = R"({"kind": "level", "levels": [1, 2]})", *second = R"({"kind": "level", "levels": [2]})",
               *late = R"({"kind": "level", "levels": [6]})",
               *timed = R"({"kind": "topic", "validUntilGameTime": 300})",
               *ignite = R"({"kind": "topic", "requires": {"opponentSummonerSpell": 14}})",
               *unknown = R"({"kind": "topic", "requires": {"weather": null}})",
               *keystone = R"({"kind": "topic", "requires": {"selfKeystone": 8112}})",
               *plan = R"({"id": "voice-plan", "kind": "overview"})",
               *lineup = R"({"id": "lineup-voice", "kind": "overview"})",
               *third = R"({"kind": "topic", "minimumLevel": 3})";
    // While loading, a level paragraph has to include level 1; the impossible level 19, a higher
    // minimumLevel or even an empty requires rules it out. In the match, a paragraph for level 2
    // is welcome at level 1 and over at level 3, unless a validUntilGameTime still ahead keeps it.
    // One for level 6 still holds at level 11. An unknown requirement refuses the paragraph, and
    // so does a keystone written as 8112.0.
    const Case cases[] = {
        {early, loading, true},
        {second, loading, false},
        {R"({"kind": "level", "levels": [1, 19]})", loading, false},
        {R"({"kind": "level", "levels": [1], "minimumLevel": 2})", loading, false},
        {R"({"kind": "level", "levels": [1], "requires": {}})", loading, false},
        {plan, loading, true},
        {lineup, loading, true},
        {lineup, at_level(1), false},
        {second, at_level(1), true},
        {second, at_level(3), false},
        {late, at_level(4), false},
        {late, at_level(11), true},
        {R"({"kind": "level", "levels": []})", at_level(1), false},
        {R"({"kind": "level", "levels": [2], "validUntilGameTime": 301})", at_level(4), true},
        {timed, at_level(1), false},
        {timed, at_level(1, R"({"gameTime": 299.9})"), true},
        {third, at_level(2), false},
        {third, at_level(3), true},
        {third, at_level(19), false},
        {ignite, at_level(1, R"({"opponentSummonerSpells": [4, 14]})"), true},
        {ignite, at_level(1), false},
        {keystone, at_level(1, R"({"selfKeystone": 8112})"), true},
        {keystone, at_level(1, R"({"selfKeystone": 8112.0})"), false},
        {unknown, at_level(1), false},
    };
    for (const Case& c : cases) {
        Json paragraph = parsed(c.paragraph);
        // With a voice text set, a refusal can only come from the paragraph's conditions and the
        // signal.
        paragraph.set("voiceText", "x");
        EXPECT_EQ(paragraph_eligible(paragraph, Json::array({paragraph}), c.signal), c.is_eligible)
            << c.paragraph << c.signal.to_text();
    }
    // Only the second paragraph has a voice text here, so the first is refused although the table
    // accepts it while loading.
    const Json silent = Json::array({parsed(plan), changed(parsed(lineup), R"({"voiceText": "x"})")});
    EXPECT_FALSE(paragraph_eligible(silent[0], silent, loading)) << "a lesson that is only to be read";
    EXPECT_TRUE(paragraph_eligible(silent[1], silent, loading));
}

TEST(TeachingParagraphs, QuestionsGetWhatTheLessonSaysOfThisLevel) {
    const Json queue = parsed(R"({"cardId": "c1", "revision": 3, "champion": "Ahri", "paragraphs": [
        {"id": "p1", "kind": "level", "levels": [1, 2, 3], "text": "first"},
        {"id": "p2", "kind": "level", "levels": [3], "text": "second"},
        {"id": "p3", "kind": "level", "levels": [3], "text": "third"},
        {"id": "p5", "kind": "level", "levels": [5], "text": " "},
        {"id": "p6", "kind": "level", "levels": [6], "text": "sixth"},
        {"id": "p7", "kind": "level", "levels": [6, 7], "text": "seventh"}, {"id": "t", "kind": "topic"}]})");
    struct Case {
        std::uint64_t level;
        const char* ids;
        std::optional<std::string> text;
    };
    // Nothing counts a level early here: level 2 does not list p2. Among several texts the later
    // one wins, as p3 does at level 3. The blank text of p5 gives no text at all instead of
    // falling back to level 3. At level 9 only p6 is still eligible, yet the text is that of p7,
    // so it is not picked from the eligible ids alone.
    const Case cases[] = {{2, R"(["p1"])", "first"},        {3, R"(["p1","p2","p3"])", "third"},
                          {5, R"(["p5"])", std::nullopt},   {6, R"(["p6","p7"])", "seventh"},
                          {7, R"(["p6","p7"])", "seventh"}, {9, R"(["p6"])", "seventh"}};
    for (const Case& c : cases) {
        EXPECT_EQ(opening_card_of(queue, at_level(c.level))["eligibleParagraphIds"].to_text(), c.ids) << c.level;
        EXPECT_EQ(best_level_text(queue, at_level(c.level)), c.text) << c.level;
    }
    EXPECT_EQ(best_level_text(queue, loading), std::nullopt);
    // The card is built even without a level: fields the queue lacks become null and the id list
    // stays empty.
    EXPECT_EQ(opening_card_of(queue, loading),
              parsed(R"({"cardId": "c1", "revision": 3, "champion": "Ahri", "opponent": null, "role": null,
                         "lane_judgment": null, "cooldown_claims": null, "eligibleParagraphIds": []})"));
}

}
}
