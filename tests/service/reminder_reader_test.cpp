/*
 * Checks read_reminder, which turns a plain English sentence into conditions and a text, or gives
 * nothing when it can't. reading() flattens the result into one string, so that a whole reading is
 * compared at once. The last check looks at what is reported as missing when a sentence leaves a
 * number open.
 */
#include "service/reminder_reader.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::service {
namespace {

// "PHRASE, PHRASE: TEXT", with what joins them where it isn't "and"
std::string reading(std::string_view text, std::string_view mode = "settings") {
    const auto read = read_reminder(Json::object({{"text", text}, {"mode", mode}}));
    if (!read) return "none";
    const Json& reading = std::as_const(*read)["spec"];
    std::vector<std::string> phrases;
    for (const Json& phrase : reading["conditions"].items()) phrases.emplace_back(*phrase.as_text());
    return fmt::format("{}: {}", join(phrases, reading["operator"] == Json("or") ? " or " : ", "),
                       *reading["text"].as_text());
}

// Numbers are converted to seconds, so "a minute before" becomes 60. A vague "for a while" isn't
// guessed at but leaves the gap {missing_a}. A condition that isn't understood, a sentence that
// asks for no reminder, Chinese and empty text all give "none".
TEST(ReminderReader, UnderstandsPlainEnglish) {
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"Remind me to ward at level six.", "我到6级: Ward"},
        {"remind me to check the map every 2 minutes", "每隔120秒: Check the map"},
        {"When I hit level 6, remind me to go in", "我到6级: Go in"},
        {"remind me to ward when their jungler hasn't shown for 90 seconds", "对面打野已经90秒没露头: Ward"},
        {"remind me to ward when their jungler hasn't shown for a while", "对面打野已经{missing_a}秒没露头: Ward"},
        {"remind me to group a minute before dragon spawns", "小龙刷新前60秒: Group"},
        {"remind me to fight when the enemy support dies and I have 1300 gold", "敌方辅助阵亡, 我金币至少1300: Fight"},
        {"remind me to recall if my health is below 30% or my mana drops under 20",
         "我的血量低于30% or 我的蓝量低于20%: Recall"},
        {"remind me to smile when they are sad", "none"},
        {"take dragon?", "none"},
        {"我到六级提醒我插眼", "none"},
        {"", "none"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(reading(text), expected) << text;
    EXPECT_EQ(reading("remind me to ward when their jungler is missing", "in_game"), "none") << "nobody can be asked";

    // conditionIndex counts from 0 and points at the condition with the gap. The question carries
    // its own limits, 15 to 300 seconds, and every suggestion lies between them.
    const auto open = read_reminder(parsed(R"({"text": "remind me to ward when their jungler is gone"})"));
    EXPECT_EQ((*open)["missing"], parsed(R"([{"conditionIndex": 0, "field": "seconds", "unit": "秒", "min": 15,
                                             "max": 300, "suggestions": [60, 90, 120]}])"));
}

}
}
