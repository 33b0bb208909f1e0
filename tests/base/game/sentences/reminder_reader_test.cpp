#include "base/game/sentences/reminder_reader.hpp"
#include "base/core/json_fields.hpp"
#include "support/sentences.hpp"

namespace tarnivel {
namespace {

TEST(ReminderReader, LeavesOpenWhatWasLeftOut) {
    const auto open = read_reminder(parsed(R"({"text": "remind me to ward when their jungler is gone"})"));
    EXPECT_EQ((*open)["kind"], Json("clarify"));
    EXPECT_EQ((*open)["missing"], parsed(R"([{"conditionIndex": 0, "field": "seconds", "unit": "秒", "min": 15,
                                             "max": 300, "suggestions": [60, 90, 120]}])"));
    EXPECT_EQ(reminder_reading("remind me to ward when their jungler is missing", "in_game"), "none")
        << "who plays can't be asked";
}

TEST(ReminderReader, SaysWhatNobodyCanKnow) {
    for (const auto& [said, told] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
             {"五分钟后提醒我插眼", "开局15分钟"}, {"tell me when their mid hits 6", "enemy levels"}}) {
        const auto answer = read_reminder(Json::object({{"text", said}}));
        ASSERT_TRUE(answer) << said;
        EXPECT_TRUE(text_of((*answer)["message"]).contains(told)) << said;
    }
    EXPECT_FALSE(read_reminder(parsed(R"({"text": "五分钟后插眼"})"))) << "he may be talking to his team";
}

TEST(ReminderReader, TakesAnyText) {
    for (std::string_view said : {"", " ", "，", "提醒我", "remind me", "\xff\xfe", "1", "a", "提醒我提醒我提醒我"})
        EXPECT_EQ(reminder_reading(said), "none") << said;
    EXPECT_EQ(reminder_reading(replace_all(std::string(400, 'a'), "a", "我死")), "none");
}

}
}
