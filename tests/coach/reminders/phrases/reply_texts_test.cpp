/*
 * Chinese replies are turned into English by recognising whole sentences, with the player's own
 * words carried over untouched. An unknown text gives nothing, which the table writes as an empty
 * string.
 */
#include "coach/reminders/phrases/reply_texts.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(ReplyTexts, AreToldInEnglish) {
    struct Case {
        std::string_view text, english;  // none: it isn't ours
    };
    // The full stop belongs to the sentence, so the second row is refused. Text after a known
    // opening sentence is kept as it is, but an unknown reason after 没设成 isn't. Of an added
    // reminder only the part behind the arrow is told.
    const Case cases[] = {
        {"提醒已保存。", "Reminder saved."},
        {"提醒已保存", ""},
        {"旧草稿没有保存。提醒已保存。", "The old draft wasn't saved. Reminder saved."},
        {"旧草稿没有保存。XYZ", "The old draft wasn't saved. XYZ"},
        {"没设成：要说领先还是落后。赛后可以在本局提醒里补齐。",
         "Not set: say ahead or behind. You can finish it after the match in this match's reminders."},
        {"没设成：第2个条件没听明白。赛后可以在本局提醒里补齐。",
         "Not set: didn't understand condition 2. You can finish it after the match in this match's reminders."},
        {"没设成：XYZ。赛后可以在本局提醒里补齐。", ""},
        {"第三个条件没听明白", ""},
        {"第2条", "#2"},
        {"第2条：检查视野", "#2: 检查视野"},
        {"‘隐身’现在判断不了", "\"隐身\" can't be read yet"},
        {"已添加本局提醒：打野六级 → 检查视野（冷却30秒，延迟5秒）",
         "Reminder added for this match: 检查视野 (30s cooldown, 5s delay)"},
        {"已更新本局提醒：我到六级 → Ward（小心）", "Reminder updated for this match: Ward（小心）"},
        {"已添加本局提醒：打野六级", ""},
        {"冷却30秒，延迟5秒", "30s cooldown, 5s delay"},
        {"冷却：30秒", ""},
        {"", ""},
    };
    for (const Case& c : cases) EXPECT_EQ(authoring_message(c.text).value_or(""), c.english) << c.text;
}

}
}
