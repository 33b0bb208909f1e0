/*
 * Holds the sentence reader to what it returns for typed requests in English and Chinese. A
 * sentence goes in as a JSON object with a text and sometimes a mode; what comes out is a question
 * about a missing value, a message that the request can't be met, a finished spec, or nothing.
 * Most checks look into read_reminder's JSON, while the shorter ones use reminder_reading, whose
 * text is "none" when there is no reminder.
 */
#include "base/game/sentences/reminder_reader.hpp"
#include "base/core/json_fields.hpp"
#include "support/sentences.hpp"

namespace tarnivel {
namespace {

TEST(ReminderReader, LeavesOpenWhatWasLeftOut) {
    const auto open = read_reminder(parsed(R"({"text": "remind me to ward when their jungler is gone"})"));
    EXPECT_EQ((*open)["kind"], Json("clarify"));
    // The condition is understood but for its length, so the answer names the gap by the
    // condition's place in the list, here 0, together with the range and suggestions a form needs
    // to ask for it.
    EXPECT_EQ((*open)["missing"], parsed(R"([{"conditionIndex": 0, "field": "seconds", "unit": "秒", "min": 15,
                                             "max": 300, "suggestions": [60, 90, 120]}])"));
    EXPECT_EQ(reminder_reading("remind me to ward when their jungler is missing", "in_game"), "none")
        << "who plays can't be asked";
}

TEST(ReminderReader, SaysWhatNobodyCanKnow) {
    // These requests are understood but can't be met, so they must give a message and not an empty
    // result, which would look like ordinary talk.
    for (const auto& [said, told] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
             {"五分钟后提醒我插眼", "开局15分钟"}, {"tell me when their mid hits 6", "enemy levels"}}) {
        const auto answer = read_reminder(Json::object({{"text", said}}));
        ASSERT_TRUE(answer) << said;
        EXPECT_TRUE(text_of((*answer)["message"]).contains(told)) << said;
    }
    // Without the words that ask for a reminder, and in a game, the same five minutes give no
    // answer at all.
    EXPECT_FALSE(read_reminder(parsed(R"({"text": "五分钟后插眼", "mode": "in_game"})")))
        << "he may be talking to his team";
}

TEST(ReminderReader, TakesSettingsApart) {
    // A sentence that isn't read becomes a null spec, so it fails the comparison instead of
    // stopping the test. The result is returned by value because the object it is taken from ends
    // with the call.
    const auto reminder_of = [](std::string_view said) {
        return read_reminder(Json::object({{"text", said}})).value_or(Json()).member("spec");
    };
    // Numbers in words and digits both become seconds: 两分钟 is 120 and 5秒 is 5. What remains after
    // the settings are cut out is the text.
    Json read = reminder_of("我到六级提醒我检查位置；冷却两分钟，延迟5秒");
    EXPECT_EQ(read, parsed(R"({"conditions": ["我到6级"], "operator": "and", "text": "检查位置", "cooldown": 120,
                               "delay": 5, "sessionOnly": false})"));
    // The condition is written in Chinese whatever the sentence's language, and settings that
    // weren't mentioned are absent from the spec, not zero.
    read = reminder_of("remind me to ward at level 6, only once, just this game");
    EXPECT_EQ(read, parsed(R"({"conditions": ["我到6级"], "operator": "and", "text": "Ward", "maxPerGame": 1,
                               "sessionOnly": true})"));
    EXPECT_EQ(reminder_of("我复活二十秒后提醒我买眼")["delay"], Json(20u));
    EXPECT_EQ(reminder_of("remind me 2 minutes after baron spawns to group")["delay"], Json(120u));
    // Asking for the first of something limits the reminder to one per game without "only once"
    // being said.
    for (std::string_view once : {"第一次回家提醒我买鞋", "第一条小龙刷新前一分钟提醒我做视野",
                                  "30 seconds before the first dragon remind me to ward"})
        EXPECT_EQ(reminder_of(once)["maxPerGame"], Json(1)) << once;
    // Here "first" belongs to the reminder's text and not to its condition, so it must not limit a
    // repeating reminder.
    EXPECT_FALSE(reminder_of("every 2 minutes remind me of the first dragon").contains("maxPerGame"));
    EXPECT_FALSE(reminder_of("小龙刷新前一分钟提醒我做视野").contains("maxPerGame"));
}

TEST(ReminderReader, SaysInHisLanguageWhatHeLeftOut) {
    // Neither sentence says what to be reminded of, so the event itself has to appear in the
    // reading, in the language of the request.
    for (const auto& [said, text] : {std::pair("when baron’s up lmk", ": Baron is up"), {"大龙刷了喊我", "大龙"}})
        EXPECT_TRUE(reminder_reading(said).contains(text)) << reminder_reading(said);
}

TEST(ReminderReader, TakesAnyText) {
    // Fragments, bare request words and bytes that aren't UTF-8 must all end in "none", not in a
    // reminder with an empty text.
    for (std::string_view said : {"", " ", "，", "提醒我", "remind me", "\xff\xfe", "1", "a", "提醒我提醒我提醒我",
                                  "提醒我要", "remind me to to", "please remind me please"})
        EXPECT_EQ(reminder_reading(said), "none") << said;
    // 400 repetitions of a condition with no request around them make a long input that still has
    // to come back as "none".
    EXPECT_EQ(reminder_reading(replace_all(std::string(400, 'a'), "a", "我死")), "none");
}

}
}
