/*
 * Checks which texts may be spoken, and how a player's edits of a lesson's lines are applied to
 * the lesson in place.
 */
#include "coach/reminders/rules/spoken_text.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/rules/reminder_books.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(SpokenText, IsShortAndMeantForTheEar) {
    const Json wave = parsed(R"([{"kind": "lane_wave"}])");
    EXPECT_EQ(speakable_rule_text(" 检查视野 ", {}), "检查视野");
    // A placeholder is allowed if a condition of the rule can fill it. The lane_wave supplies
    // {lane} but not {jungler}, and without conditions neither would be filled.
    EXPECT_EQ(speakable_rule_text("去{lane}支援", wave), "去{lane}支援");
    EXPECT_FALSE(speakable_rule_text("去{lane}支援", {}));
    EXPECT_FALSE(speakable_rule_text("去{jungler}支援", wave));
    EXPECT_TRUE(speakable_rule_text(std::string(40, 'a'), {}));
    EXPECT_FALSE(speakable_rule_text(std::string(41, 'a'), {}));
    // Far below the limit of 40, so this one is refused for its wording.
    EXPECT_FALSE(speakable_rule_text("需要结合小地图判断", {}));
    EXPECT_FALSE(speakable_rule_text(" ", {}));
}

TEST(SpokenText, OfALessonIsThePlayersToChange) {
    Json lesson = parsed(R"({"branches": [{"id": "a", "text": "Ward.", "speak": true, "conditions": []}]})");
    const auto say = [&](std::string_view line) {
        return apply_teaching_line_edits(
            lesson, Json::array({Json::object({{"id", "a"}, {"subtitle", "Place a ward."}, {"spoken", line}})}));
    };
    EXPECT_TRUE(say(" Place a ward now. "));
    // The text takes the spoken line, trimmed, and not the subtitle given with it.
    EXPECT_EQ(std::as_const(lesson)["branches"][0]["text"], Json("Place a ward now."));
    EXPECT_EQ(say(std::string(41, 'a')).error().text(), "invalid_teaching_book");
    // A refused edit leaves the lesson as the last good one made it.
    EXPECT_EQ(std::as_const(lesson)["branches"][0]["text"], Json("Place a ward now."));
}

}
}
