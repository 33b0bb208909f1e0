#include "coach/reminders/authoring/usual_words.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/phrases/condition_phrases.hpp"

namespace tarnivel::coach {
namespace {

TEST(UsualWords, NameWhatHasHappened) {
    struct Case {
        std::vector<const char*> phrases;
        const char *en, *zh;
        std::uint64_t delay = 0;
    };
    const Case cases[] = {
        {{"我方「蒙多」等级达到11"}, "Dr. Mundo is level 11", "蒙多11级了"},
        {{"我到6级"}, "You're level 6", "你6级了"},
        {{"敌方「飞机」购买装备编号3078"}, "Corki has Trinity Force", "飞机出了三相之力"},
        {{"敌方任意英雄购买「中娅沙漏」这类装备"}, "{champion} has Zhonya's Hourglass", "{champion}出了中娅沙漏"},
        {{"敌方「尼菈」阵亡", "敌方「莫甘娜」阵亡"}, "Nilah is dead; Morgana is dead", "尼菈死了，莫甘娜死了"},
        {{"对面辅助已经20秒没露头", "敌方阵容有芮尔"}, "Rell is missing", "芮尔不见了"},
        {{"对面中单已经20秒没露头"}, "Their mid laner is missing", "对面中单不见了"},
        {{"我方水晶被摧毁"}, "Our inhibitor is back", "我们的水晶重生了", 300},
        {{"敌方水晶被摧毁"}, "Their inhibitor is back soon", "对面的水晶快重生了", 270},
        {{"对面打野30秒内在下半区露过头"}, "Their jungler is near {place}", "对面打野在{place}露头"},
        {{"大龙刷新前60秒"}, "Baron coming soon", "大龙快刷新了"},
        {{"开局840秒"}, "It's 14:00", "14分钟了"},
        {{"开局165秒"}, "It's 2:45", "2分45秒了"},
        {{"我的血量低于30%"}, "", ""},
        {{"对位击杀数至少1"}, "", ""},
    };
    for (const Case& c : cases) {
        Json conditions = Json::array();
        for (const char* phrase : c.phrases) conditions.push(parse_condition_phrase(phrase).value());
        EXPECT_EQ(usual_words(conditions, c.delay, "en-US").value_or(""), c.en) << c.phrases.front();
        EXPECT_EQ(usual_words(conditions, c.delay, "zh-CN").value_or(""), c.zh) << c.phrases.front();
    }
    EXPECT_EQ(words_of_likely_event("哪方「天使」等级达到16", "en-US"), "Kayle may be level 16");
}

}
}
