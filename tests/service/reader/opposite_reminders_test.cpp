#include <gtest/gtest.h>
#include "service/learning/readings.hpp"

namespace tarnivel::reader {
namespace {

// The sentences of each pair differ in one thing alone, and speak of opposite moments, or of other people. "?" is where
// he is asked, or hears that nobody can know it.
TEST(Reminders, AreNeverTurnedIntoTheirOpposite) {
    struct Pair {
        const char *one, *its_moment, *other, *others_moment;
    };
    const Pair pairs[] = {
        {"when kayn kills our adc say focus kayn", "我方AD阵亡", "when our adc kills kayn say focus kayn",
         "哪方「凯隐」阵亡"},
        {"if our jungler kills someone say nice", "我方打野击杀数至少1", "if someone kills our jungler say nice",
         "我方打野阵亡"},
        {"他被我杀了提醒我推线", "我获得击杀", "我被他杀了提醒我推线", "我阵亡"},
        {"凯隐杀了我们ad提醒我集火他", "我方AD阵亡", "我们ad杀了凯隐提醒我集火他", "哪方「凯隐」阵亡"},
        {"拿到一血夸我一下", "我拿到一血", "丢了一血安慰我一下", "敌方任意英雄拿到一血"},
        {"tell me when baron is up", "大龙已经刷新且还没被拿", "tell me when baron is taken", "大龙被击杀"},
        {"remind me to ward top side when drake is taken by them", "敌方拿下小龙",
         "remind me to ward top side when drake is taken by us", "我方拿下小龙"},
        {"if he has no flash and is low say kill", "对位没有闪现, 对位血量低于40%",
         "if he's low and i have more hp say fight", "对位血量低于40%"},
        {"when i have no flash and their jungler is visible warn me", "?",
         "when he has no flash and their jungler is near say kill", "对位没有闪现, 对面打野游走或消失且可能赶到我附近"},
        {"我没闪而且对面打野露头了提醒我小心", "?", "他没闪而且对面打野在附近喊杀",
         "对位没有闪现, 对面打野游走或消失且可能赶到我附近"},
        {"when their adc is dead but the support is alive say engage", "?",
         "when their adc is alive but the support is dead say engage", "?"},
        {"对面ad死了但是辅助还活着喊我上", "?", "对面ad活着但是辅助死了喊我上", "?"},
        {"when our mid is dead and theirs is alive tell me to stay back", "?",
         "when our mid is alive and theirs is dead tell me to stay back", "?"},
        {"我们中单死了对面中单活着提醒我别打", "?", "我们中单活着对面中单死了提醒我别打", "?"},
        {"劫死了但是盲僧活着喊我小心", "?", "劫活着但是盲僧死了喊我小心", "?"},
        {"if i gank remind me to sweep", "我身边看得到的敌方至少1人", "if i get ganked remind me to sweep",
         "对面打野最快14秒能到我（按5秒内的露头算）"},
        {"女警六级了我又残血的话让我回家", "哪方「女警」等级达到6, 我的血量低于30%", "女警六级了又残血的话让我回家",
         "哪方「女警」等级达到6, 对面「女警」血量低于40%"},
        {"remind me to leave lane at 9:30", "开局570秒", "remind me to leave at 9:30 tonight", "?"},
        {"if nobody is missing tell me to push", "15秒没露头的敌人至多1人", "if everybody is missing tell me to push",
         "30秒没露头的敌人至少5人"},
        {"劫不在视野里提醒我别单带", "对面「劫」已经20秒没露头", "劫在视野里提醒我别单带", "?"},
        {"对面上单不在线上提醒我", "对面上单游走或消失且可能赶到我附近", "对面上单在线上提醒我",
         "敌方上单预计返线不超过5秒"},
        {"remind me to check map when their mid is not mid", "?", "remind me to check map when their mid is mid",
         "敌方中单预计返线不超过5秒"},
        {"when their jungler shows bot tell me to invade", "对面打野30秒内在下半区露过头",
         "when our jungler shows bot tell me to invade", "我方打野在下半区"},
        {"when we're 5 and they're 4 say fight", "我方活着的人比对方多至少1人", "when we're 4 and they're 5 say fight",
         "我方活着的人比对方少至少1人"},
        {"when the numbers are in our favor say go", "?", "when the numbers are in their favor say go", "?"},
        {"when they have 3 alive and baron is up say rush", "敌方至少2人60秒内复活, 大龙已经刷新且还没被拿",
         "when we have 3 alive and baron is up say rush", "我方至少2人60秒内复活, 大龙已经刷新且还没被拿"},
        {"if nobody on our team is dead say fight",
         "我方上单存活, 我方打野存活, 我方中单存活, 我方射手存活, 我方辅助存活",
         "if nobody on their team is dead say fight",
         "敌方上单存活, 敌方打野存活, 敌方中单存活, 敌方射手存活, 敌方辅助存活"},
        {"我们没人死就喊打", "我方上单存活, 我方打野存活, 我方中单存活, 我方射手存活, 我方辅助存活", "对面没人死就喊打",
         "敌方上单存活, 敌方打野存活, 敌方中单存活, 敌方射手存活, 敌方辅助存活"},
        {"when he isn't 6 yet and i am say go", "我到6级, 我比对位等级高至少1级", "when i'm not 6 yet and he is say go",
         "?"},
        {"if i'm level 6 and he's still 5 say all in", "我到6级, 我比对位等级高至少1级",
         "if he's level 6 and i'm still 5 say all in", "我到5级, 我比对位等级低至少1级"},
        {"他比我晚到六喊我打", "我到6级, 我比对位等级高至少1级", "他比我早到六喊我打",
         "我到5级, 我比对位等级低至少1级"},
        {"once their darius is 6 say no more trades", "敌方「诺手」等级达到6",
         "until their darius is 6 say no more trades", "敌方「诺手」等级小于6, 每隔120秒"},
        {"诺手到六之后提醒我别换血", "哪方「诺手」等级达到6", "诺手到六之前提醒我别换血",
         "哪方「诺手」等级小于6, 每隔120秒"},
        {"我0杠3了提醒我稳", "我死亡数至少3, 我击杀数低于1", "他0杠3了提醒我稳", "对位死亡数至少3, 对位击杀数低于1"},
        {"when i lose my tower tell me to roam", "我方防御塔被摧毁", "when he loses his tower tell me to roam",
         "敌方防御塔被摧毁"},
        {"if our adc has 0 kills at 15 say play for top", "开局900秒, 我方AD击杀数低于1",
         "if their adc has 0 kills at 15 say play for top", "开局900秒, 敌方AD击杀数低于1"},
        {"in the first 5 minutes say ward when jungler is missing", "对面打野已经60秒没露头, 对局时间不到300秒",
         "after the first 5 minutes say ward when jungler is missing", "对面打野已经60秒没露头, 开局300秒"},
        {"when 3 of them are top and im bot say push", "?", "when 3 of them are bot and im bot say push", "?"},
        {"before level 9 remind me to farm", "我等级小于9级, 每隔120秒",
         "not before level 9, but then remind me to split", "我到9级"},
        {"八分钟之前每两分钟提醒我补刀", "对局时间不到480秒, 每隔120秒",
         "八分钟之前别让我游走，八分钟之后每两分钟提醒我去下路", "开局480秒, 每隔120秒"},
        {"还没六级提醒我别打架", "我等级小于6级, 每隔120秒", "还没六级别打架，之后每两分钟提醒我打架",
         "我到6级, 每隔120秒"},
        {"前三分钟每分钟提醒我别打架", "对局时间不到180秒, 每隔60秒", "前三分钟别让我打架，三分钟以后提醒我找机会",
         "开局180秒"},
        {"when his health is less than half say fight", "对位血量低于50%",
         "when his health is less than half of mine say fight", "?"},
        {"before level 6 remind me not to fight", "我等级小于6级, 每隔120秒",
         "before level 6 dont fight, then remind me every 2 min to fight", "我到6级, 每隔120秒"},
        {"every 2 minutes until minute 10 say farm", "每隔120秒, 对局时间不到600秒",
         "every 2 minutes until baron spawns say farm", "?"},
        {"when two of them are dead say baron", "敌方至少2人60秒内复活",
         "when fewer than two of them are dead say wait", "?"},
        {"我们活着的不到三个人喊我别开团", "我方至少3人60秒内复活", "对面活着的不到三个人喊我开团",
         "敌方至少3人60秒内复活"},
        {"when everybody of them is missing say back", "30秒没露头的敌人至少5人",
         "when no one of them is missing say push", "15秒没露头的敌人至多1人"},
        {"对面死了两个喊我打大龙", "敌方至少2人60秒内复活", "对面死的人少于两个喊我等等", "?"},
        {"对面有大龙buff的时候提醒我别打", "敌方拿下大龙", "对面没有大龙buff的时候提醒我打", "?"},
        {"when both of their carries are dead tell me to go", "敌方射手阵亡, 敌方中单阵亡",
         "when neither of their carries is dead tell me to wait", "?"},
        {"at first blood say focus", "发生一血", "before first blood say play safe", "?"},
        {"their top has no flash say dive", "敌方上单没有闪现", "their top has no flash and no teleport say dive", "?"},
        {"有大龙buff的时候提醒我推塔", "我方拿下大龙", "没有大龙buff的时候提醒我守塔", "?"},
        {"when we have no mid tower say stay home", "我方中路防御塔被摧毁", "when they have no mid tower say roam",
         "敌方中路防御塔被摧毁"},
        {"亚索血少于一半喊我上", "对面「亚索」血量低于50%", "我血少于一半喊我撤", "我的血量低于50%"},
        {"我比对面上单高一级喊我去上路", "我方我的位置等级比对面上单高至少1级", "我比对位高一级喊我打",
         "我比对位等级高至少1级"},
        {"对面打野露头了，他死了提醒我推线", "敌方打野阵亡", "他死了提醒我推线", "对位阵亡"},
        {"their jungler shows top, when he dies say invade", "对面打野30秒内在上半区露过头, 敌方打野阵亡",
         "our jungler is top, when he dies say back off", "我方打野阵亡"},
        {"when i'm more than 20 cs behind tell me to farm", "对位补刀落后至少20刀",
         "when i'm more than 20 cs ahead tell me to roam", "对位补刀领先至少20刀"},
        {"对面死了超过两个人提醒我推塔", "敌方至少3人60秒内复活", "我们死了超过两个人提醒我别打",
         "我方至少3人60秒内复活"},
        {"对面中塔还在就提醒我别压过河", "?", "对面中塔掉了提醒我去游走", "敌方中路防御塔被摧毁"},
        {"tell me to back off if i'm below half hp and zed is alive", "?", "tell me to back off if i'm below half hp",
         "我的血量低于50%"},
        {"when i'm level 6 and my laner has flash tell me to wait", "?",
         "when i'm level 6 and my laner has no flash tell me to go in", "我到6级, 对位没有闪现"},
        {"when their top dies ping me to split, when he's back ping me to leave", "?",
         "when their top dies ping me to split", "敌方上单阵亡"},
        {"when zed dies remind me to push and when he is back tell me to play safe", "?",
         "when zed dies remind me to push", "哪方「劫」阵亡"},
        {"every 90 seconds ward river if i'm not dead", "每隔90秒, 我存活", "ward river if i'm dead", "我阵亡"},
        {"小龙刷新前一分钟，如果我还活着就提醒我占视野", "?", "每两分钟，如果我活着就提醒我看小地图",
         "每隔120秒, 我存活"},
        {"提醒我猥琐点直到六级", "我等级小于6级, 每隔120秒", "六级提醒我打他", "我到6级"},
        {"30 seconds before baron say ward", "大龙刷新前30秒", "30 seconds before the cannon wave say shove", "?"},
    };
    const auto expect = [](std::string_view said, std::string_view meant) {
        const std::string reading = reminder_reading(said);
        if (meant == "?")
            EXPECT_TRUE(reading == "none" || reading.starts_with(perhaps)) << said << ": " << reading;
        else
            EXPECT_EQ(moment_alone(reading), meant) << said;
    };
    for (const auto& [one, its_moment, other, others_moment] : pairs) {
        expect(one, its_moment);
        expect(other, others_moment);
    }
}

}
}
