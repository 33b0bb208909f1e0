/*
 * Checks the ready-made sentences, in English and Chinese, for reminders whose conditions are
 * given as Chinese phrases. Each phrase goes through parse_condition_phrase, the results are
 * gathered in one array, and usual_words turns that array, the delay and the either flag into a
 * sentence. The expectations therefore depend on the phrase parser as well as on the wording.
 * Likely events take a shorter way, straight from the phrase text to the words.
 */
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
        // Says that one condition is enough. The same two deaths then give "{champion} is dead"
        // instead of both names, since either may be the one that happened.
        bool is_either = false;
    };
    // Names in braces stay in the sentence as placeholders. The delay changes what is said: a
    // fallen inhibitor "is back" after 300 seconds but "is back soon" after 270. So does the lead
    // time: 60 seconds before a spawn is "soon", 30 is said as a number, and 1 counts as "just
    // spawned". Game time is split into minutes and seconds, so 165 becomes 2:45. In the last case
    // two unlike conditions joined by "either" have no common sentence.
    const Case cases[] = {
        {{"我方「蒙多」等级达到11"}, "Dr. Mundo is level 11", "蒙多11级了"},
        {{"我到6级"}, "You're level 6", "你6级了"},
        {{"我击杀数至少1"}, "You have a kill", "你拿到人头了"},
        {{"敌方「飞机」购买装备编号3078"}, "Corki has Trinity Force", "飞机出了三相之力"},
        {{"敌方任意英雄购买「中娅沙漏」这类装备"}, "{champion} has Zhonya's Hourglass", "{champion}出了中娅沙漏"},
        {{"敌方AD购买「第一件传说装备」这类装备"}, "Their ADC has {item}", "对面射手出了{item}"},
        {{"敌方「尼菈」阵亡", "敌方「莫甘娜」阵亡"}, "Nilah is dead; Morgana is dead", "尼菈死了，莫甘娜死了"},
        {{"敌方「尼菈」阵亡", "敌方「莫甘娜」阵亡"}, "{champion} is dead", "{champion}死了", 0, true},
        {{"对面辅助已经20秒没露头", "敌方阵容有芮尔"}, "Rell is missing", "芮尔不见了"},
        {{"对面中单已经20秒没露头"}, "Their mid laner is missing", "对面中单不见了"},
        {{"30秒没露头的敌人至少2人", "我这路兵线正在往对面推"},
         "2 enemies are missing; The wave is pushing towards them",
         "对面2个人不见了，兵线往对面推了"},
        {{"敌方门牙塔被摧毁"}, "Their nexus turret is down", "对面的门牙塔没了"},
        {{"我方防御塔被摧毁"}, "We've lost a turret", "我们掉塔了"},
        {{"敌方防御塔被摧毁至少3座"}, "They've lost 3 turrets", "对面掉了3座塔"},
        {{"我方中路水晶被摧毁"}, "Our mid inhibitor is back", "我们的中路水晶重生了", 300},
        {{"敌方水晶被摧毁"}, "Their inhibitor is back soon", "对面的水晶快重生了", 270},
        {{"对面打野30秒内在下半区露过头"}, "Their jungler is near {place}", "对面打野在{place}露头"},
        {{"我方打野在下半区"}, "Our jungler is bot side", "我方打野在下半区"},
        {{"大龙刷新前60秒"}, "Baron coming soon", "大龙快刷新了"},
        {{"小龙刷新前30秒"}, "Dragon in 30 seconds", "小龙还有30秒刷新"},
        {{"我方射手血量低于40%", "我方阵容有璐璐"}, "Our ADC is low", "我方射手血不多了"},
        {{"河蟹刷新前1秒"}, "Scuttle just spawned", "河蟹刷新了"},
        {{"大龙刷新前60秒", "先锋刷新前60秒"}, "{objective} coming soon", "{objective}快刷新了", 0, true},
        {{"小龙被击杀"}, "{side} took Dragon", "{side}拿了小龙"},
        {{"发生一血"}, "{killer} got first blood", "{killer}拿了一血"},
        {{"敌方AD没有闪现"}, "Their ADC has Flash again", "对面射手闪现好了", 300},
        {{"开局840秒"}, "It's 14:00, plates are gone", "14分钟了，塔皮没了"},
        {{"开局165秒"}, "It's 2:45", "2分45秒了"},
        {{"开局600秒", "我补刀低于70"}, "You only have {my_cs} CS", "你才补了{my_cs}刀"},
        {{"我补刀至少100", "我补刀至少200"}, "You have {my_cs} CS", "你补到{my_cs}刀了", 0, true},
        {{"我比对位等级低至少2级"}, "You're 2 levels behind", "你等级落后2级"},
        {{"我方全队装备价值落后敌方至少1金"}, "We're behind in gold", "我们经济落后了"},
        {{"我方活着的人比对方少至少2人"}, "We're 2 players down", "我们少2个人"},
        {{"敌方至少4人60秒内复活"}, "4 of them are dead", "对面死了4个"},
        {{"我10秒内复活"}, "You're back in 10 seconds", "你还有10秒复活"},
        {{"我方射手血量低于40%"}, "Our ADC is low", "我方射手血不多了"},
        {{"我的血量低于30%"}, "Your health is low", "你血不多了"},
        {{"我对对面打野当前单挑打不过"}, "You'd lose to their jungler", "你打不过对面打野"},
        {{"敌方阵容里有硬控的英雄至少2个"}, "Watch out for {tag_names}", "小心{tag_names}"},
        {{"我身边我方至多1人"}, "You're on your own", "你落单了"},
        {{"我阵亡", "大龙刷新前60秒"}, "", "", 0, true},
    };
    for (const Case& c : cases) {
        Json conditions = Json::array();
        for (const char* phrase : c.phrases) conditions.push(parse_condition_phrase(phrase).value());
        const UsualMoment moment{conditions, c.is_either, c.delay};
        // No words at all count as an empty text, which is how the table expects a moment without
        // a usual sentence.
        EXPECT_EQ(usual_words(moment, "en-US").value_or(""), c.en) << c.phrases.front();
        EXPECT_EQ(usual_words(moment, "zh-CN").value_or(""), c.zh) << c.phrases.front();
    }
    // The phrase leaves the side open, so the sentence names none and says "may be" instead of
    // "is".
    EXPECT_EQ(words_of_likely_event("哪方「天使」等级达到16", "en-US"), "Kayle may be level 16");
    // Of two phrases parted by the bar only the first is put into words.
    EXPECT_EQ(words_of_likely_event("哪方「日女」等级达到2｜我到2级", "en-US"), "Leona may be level 2");
}

}
}
