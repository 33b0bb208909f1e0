#include "service/reader/reminders/reminder_reader.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "service/learning/readings.hpp"
#include "support/parsed.hpp"

namespace tarnivel::reader {
namespace {

TEST(ReminderReader, LeavesOpenWhatWasLeftOut) {
    const auto open = read_reminder(parsed(R"({"text": "remind me to ward"})"));
    EXPECT_EQ((*open)["kind"], Json("clarify"));
    EXPECT_EQ((*open)["missing"], parsed(R"([{"conditionIndex": 0, "field": "value", "unit": "秒", "min": 30,
                                             "max": 3600, "suggestions": [60, 120, 180]}])"));
    for (const char* mode : {"settings", "in_game"})
        EXPECT_EQ(reminder_reading("remind me to ward when their jungler is missing", mode),
                  "对面打野已经60秒没露头: Ward")
            << "what is usual needs no question";
}

// Others may find better words for a moment, and another moment for his words.
TEST(ReminderReader, TellsWhatHeDidNotSay) {
    const auto answer_to = [](std::string_view said) { return *read_reminder(Json::object({{"text", said}})); };
    EXPECT_EQ(answer_to("tell me when i'm level 6")["defaultFields"], parsed(R"(["text"])"));
    EXPECT_FALSE(answer_to("tell me to fight when i'm level 6").contains("defaultFields"));
    const Json unseen = answer_to("say smile when my cat sits on the keyboard");
    EXPECT_EQ(reminder_of(unseen)["conditions"], Json::array());
    EXPECT_EQ(reminder_of(unseen)["text"], Json("Smile"));
    EXPECT_TRUE(text_of(unseen["message"]).contains("can't see")) << unseen.to_text();
}

// What he wants until a moment, or forbids before it, isn't said when it has come.
TEST(ReminderReader, KnowsWhatIsOverByThen) {
    for (const char* said :
         {"make sure i don't recall before i got 1300 gold", "tell me to stay in base until i have 1300 gold"})
        EXPECT_TRUE(reminder_reading(said).ends_with("我金币至少1300")) << said;
    EXPECT_FALSE(reminder_reading("no recall till i got 1100 for lost chapter, tell me then").contains("recall"));
}

TEST(ReminderReader, TellsWhatHeWantsToKnow) {
    const std::pair<const char*, const char*> cases[] = {
        {"ask me whether mid is pushed before every dragon", "小龙刷新前60秒: Whether mid is pushed"},
        {"我死的时候提醒我按tab看看对面出了什么装备", "我阵亡: 按tab看看对面出了什么装备"},
        {"每死一次告诉我这是第几次了", "我阵亡"},
        {"我被杀的时候告诉我对面打野在哪", "我阵亡: 对面打野在哪"},
        {"回家了提醒我下一件该买什么", "我在我方高地: 下一件该买什么"},
        {"when i respawn tell me whats up next on the map", "我复活"},
        {"two minutes into the game, remind me who has the stronger level two",
         "开局120秒: Who has the stronger level two"},
        {"at 15 min tell me who on my team is fed so i can play around them", "开局900秒: Play around them"},
        {"每次小龙被打掉以后，报一下下一条几分几秒刷", "小龙被击杀"},
        {"if he has no flash tell me to kill him", "对位没有闪现: Kill him"},
    };
    for (const auto& [said, meant] : cases) EXPECT_EQ(reminder_reading(said), meant) << said;
}

// "Unless I'm low" is when it shall not come. Where he names no other moment, he means the opposite.
TEST(ReminderReader, TakesNoExceptionForTheMoment) {
    const std::pair<const char*, const char*> cases[] = {
        {"tell me to fight at level 6 unless i'm below 30% health", "也许：我到6级: Fight"},
        {"unless i'm low tell me to fight at 6", "也许：我到6级: Fight"},
        {"6级提醒我打架，除非我没蓝", "也许：我到6级: 打架"},
        {"每三分钟提醒我看小地图，死了就算了", "每隔180秒, 我存活: 看小地图"},
        {"remind me to ward every 3 min unless im dead", "每隔180秒, 我存活: Ward"},
        {"每条龙提醒我，巢虫就算了", "也许：小龙刷新前60秒｜我方拿下小龙"},
        {"don't let me fight unless baron is up", "none"},
        {"tell me to stay home unless i have 1300 gold", "none"},
        {"don't tell me to back unless i've got 1300", "也许：我金币至少1300"},
        {"remind me of every objective except grubs", "小龙刷新前60秒 or 大龙刷新前60秒 or 先锋刷新前60秒"},
        {"tell me to go in unless their jungler is missing", "对面打野30秒内在任意区域露过头: Go in"},
        {"tell me to look for picks unless its before 14 min", "开局840秒: Look for picks"},
        {"tell me to swap to sweeper but not before level 9", "我到9级: Swap to sweeper"},
        {"除了我自己有队友死了提醒我撤", "也许：我方任意英雄阵亡: 撤"},
        {"每两分钟提醒我看小地图，团战的时候别说", "也许：每隔120秒: 看小地图"},
    };
    for (const auto& [said, meant] : cases) EXPECT_EQ(reminder_reading(said), meant) << said;
}

TEST(ReminderReader, HoldsEachOfSeveralConditions) {
    const std::pair<const char*, const char*> cases[] = {
        {"my jungler is bot and their jungler is top, remind me to play safe",
         "我方打野在下半区, 对面打野30秒内在上半区露过头: Play safe"},
        {"when i die and their mid is up tell me to warn my team", "我阵亡, 敌方中单存活: Warn my team"},
        {"when i have more kills than 3 tell me to snowball", "我击杀数至少4: Snowball"},
        {"remind me to back at 8, 12 and 16 minutes", "开局480秒 or 开局720秒 or 开局960秒: Back"},
        {"对面打野不在上路提醒我推线", "对面打野30秒内在下半区露过头: 推线"},
        {"我们打野在下，对面打野在上的时候提醒我打小龙", "也许：我方打野在下半区: 打小龙"},
        {"对面打野不见的时候每30秒提醒我小心", "也许：对面打野已经60秒没露头, 也许：每隔30秒: 小心"},
        {"not before level 6 and when dragon is up remind me to fight", "我到6级, 小龙已经刷新且还没被拿: Fight"},
        {"every 2 minutes but not before 5 minutes tell me to ward", "每隔120秒, 开局300秒: Ward"},
        {"tell me to roam not before level 6", "我到6级: Roam"},
    };
    for (const auto& [said, meant] : cases) EXPECT_EQ(reminder_reading(said), meant) << said;
}

// A no, "less than" or "until" beside what the moment holds
TEST(ReminderReader, TurnsRoundWhatHeDenies) {
    const std::pair<const char*, const char*> cases[] = {
        {"if kha isnt dead tell me to ward", "也许：哪方「螳螂」存活｜哪方「螳螂」复活: Ward"},
        {"对面打野没死就提醒我别过河", "也许：敌方打野存活: 别过河"},
        {"等级不到11提醒我别单带", "我等级小于11级, 每隔120秒: 别单带"},
        {"对面盲僧没有六级提醒我入侵", "也许：敌方「盲僧」等级小于6, 也许：每隔120秒: 入侵"},
        {"say farm until i hit 11", "也许：我等级小于11级, 也许：每隔120秒: Farm"},
        {"say dont push until their jg shows", "对面打野已经60秒没露头: Dont push"},
        {"say take plates as long as its not 14 min yet", "也许：对局时间不到840秒, 每隔60秒: Take plates"},
        {"if none of them are dead tell me to wait",
         "敌方上单存活, 敌方打野存活, 敌方中单存活, 敌方射手存活, 敌方辅助存活: Wait"},
        {"warn me every 30 seconds until 6", "每隔30秒, 我等级小于6级"},
        {"every minute until 5 min tell me to check the enemy jungler",
         "也许：每隔60秒, 也许：对局时间不到300秒: Check the enemy jungler"},
        {"对面打野没死的话就提醒我别去上路", "也许：敌方打野存活: 别去上路"},
        {"if i'm not full health tell me to recall", "我的血量低于80%: Recall"},
        {"until first tower falls tell me to freeze", "防御塔被摧毁"},
        {"when my hp isnt low tell me to trade", "none"},
        {"if theres no dragon up tell me to farm", "none"},
        {"when neither of their carries is dead say wait", "none"},
        {"if their adc has fewer than 3 kills say fight", "none"},
        {"when i dont have enough gold for boots tell me to stay", "none"},
        {"对面中单没交闪提醒我别追", "none"},
        {"没推掉一塔提醒我推线", "none"},
        {"不是小龙是大龙刷新前一分钟提醒我", "none"},
    };
    for (const auto& [said, meant] : cases) EXPECT_EQ(reminder_reading(said), meant) << said;
}

TEST(ReminderReader, TurnsNothingRound) {
    const std::pair<const char*, const char*> cases[] = {
        {"when we lead by a kill difference of 5 tell me to end",
         "也许：我方全队装备价值领先敌方至少3000金｜我方活着的人比对方多至少5人: End"},
        {"对面人头差领先我们5个提醒我稳住", "也许：我方全队装备价值落后敌方至少3000金: 稳住"},
        {"我们人头比对面多5个提醒我推塔", "也许：我方全队装备价值领先敌方至少3000金: 推塔"},
        {"对面人头比我们多5个提醒我守塔", "也许：我方全队装备价值落后敌方至少3000金: 守塔"},
        {"they're ahead by 10 kills tell me to ff", "也许：我方全队装备价值落后敌方至少3000金: Ff"},
        {"人头差10个提醒我投降", "也许：全队装备经济差3000金（领先或落后待确认）｜我击杀数至少10: 投降"},
        {"if i die early, tell me to play safe", "我阵亡: Play safe"},
        {"before i die tell me to flash", "我的血量低于30%: Flash"},
        {"tell me to back when the wave is pushed up to my tower", "也许：我这路兵线正在往我方推: Back"},
        {"我们被团灭了告诉我还有多久复活", "敌方打出团灭: 还有多久复活"},
        {"when we start elder tell me to smite", "也许：我方5秒内能到小龙的至少2人, 远古龙已经刷新且还没被拿: Smite"},
        {"队友在打大龙的时候提醒我跟上", "也许：我方5秒内能到大龙的至少2人, 大龙已经刷新且还没被拿: 跟上"},
        {"对面在打大龙的时候提醒我去看", "也许：30秒内在大龙附近露过头的敌人至少2人: 去看"},
        {"打巢虫的时候提醒我留惩戒", "也许：我方5秒内能到巢虫的至少2人: 留惩戒"},
        {"when a tower falls tell me which one", "哪方防御塔被摧毁"},
        {"when i die say \"when in doubt, farm\"", "我阵亡: When in doubt, farm"},
    };
    for (const auto& [said, meant] : cases) EXPECT_EQ(reminder_reading(said), meant) << said;
}

TEST(ReminderReader, HeedsHowOftenAtMost) {
    const std::pair<const char*, std::uint64_t> cases[] = {{"血量低于30%提醒我回家，最多提醒两次", 2},
                                                           {"when i die tell me to chill, at most 3 times", 3},
                                                           {"大龙刷了提醒我打团，只提醒一次", 1},
                                                           {"一血塔没了叫我换线", 1},
                                                           {"哪边掉塔了告诉我", 0}};
    for (const auto& [said, most] : cases) {
        const Json answer = *read_reminder(Json::object({{"text", said}}));
        EXPECT_EQ(reminder_of(answer)["maxPerGame"].as_u64().value_or(0), most) << answer.to_text();
    }
}

// What he hears are whole words, and his own.
TEST(ReminderReader, MakesNoScraps) {
    const std::pair<const char*, const char*> cases[] = {
        {"对面中单往下走了就说 下路小心", "对面中单游走或消失且可能赶到我附近: 下路小心"},
        {"开局提醒我买出门装 我经常忘", "对局开始: 买出门装"},
        {"一局里死超过7次就说下把换英雄", "我死亡数至少8: 下把换英雄"},
        {"35分钟说死一次就没了啊", "开局2100秒: 死一次就没了啊"},
        {"助攻到十个的时候说辛苦了", "我助攻数至少10: 辛苦了"},
        {"炮车来了喊我一下 老是漏", "炮车波刷出"},
        {"三千块了就说还不回家你要存钱买房啊", "我金币至少3000: 还不回家你要存钱买房啊"},
        {"when i leave the base with 1000 gold stop me", "none"},
        {"ask me every 10 min if i'm breathing", "每隔600秒: If i'm breathing"},
        {"对面中单不见了跟下路说一声小心", "对面中单已经20秒没露头: 小心"},
        {"我九级之前提醒我别一直跟大家打团要补发育", "我等级小于9级, 每隔120秒: 别一直跟大家打团要补发育"},
        {"when their mid disappears tell bot lane to be careful",
         "对面中单已经20秒没露头: Tell bot lane to be careful"},
        {"when the enemy support leaves bot tell mid is in danger",
         "对面辅助游走或消失且可能赶到我附近: Tell mid is in danger"},
        {"tell me after 25 mins that one death can lose the game", "开局1500秒: One death can lose the game"},
        {"tell me when I should ward for dragon, about 1 min before", "小龙刷新前60秒"},
        {"if nobody wards drake tell me 1 min before it", "小龙刷新前60秒"},
        {"对面辅助离开下路的时候提醒我,可能去游中了", "对面辅助游走或消失且可能赶到我附近: 可能去游中了"},
        {"I always forget boots, so around eight minutes remind me to buy some if I don't have any.",
         "也许：开局480秒: Buy some"},
        {"i always buy mejais, when i have 1600 gold tell me not to buy it", "我金币至少1600: Not to buy it"},
        {"六分钟的时候问问我要不要去下路gank", "开局360秒: 我要不要去下路gank"},
        {"附近没有敌人时提醒我推塔", "none"},
        {"对面少一个人的时候叫我开团", "我方活着的人比对方多至少1人: 开团"},
        {"when we have 2 more alive tell me to fight", "我方活着的人比对方多至少2人: Fight"},
        {"人比他们少的时候提醒我别打", "我方活着的人比对方少: 别打"},
        {"every time dragon dies tell me to drink some water", "小龙被击杀: Drink some water"},
        {"when dragon spawns remind me to take it", "小龙已经刷新且还没被拿: Take it"},
        {"八分钟了还没买鞋就骂我", "也许：开局480秒"},
        {"我死了骂我两句", "我阵亡"},
        {"laugh when our yasuo dies", "我方「亚索」阵亡: Laugh"},
        {"ahri flashed, remind me in 5 minutes", "从现在起300秒"},
        {"when i'm low tell me to flash", "我的血量低于30%: Flash"},
        {"先锋拿了别忘了提醒我放 我老忘", "我方拿下先锋"},
        {"say full clear done, look for gank when i hit level 4", "我到4级: Full clear done, look for gank"},
        {"蓝不够放大的时候提醒下", "我的蓝量低于30%"},
        {"whenever we take a tower say which one", "敌方防御塔被摧毁"},
        {"我比对位强的时候提醒我打", "也许：我对位当前单挑能打过｜对位装备价值落后至少500: 打"},
        {"remind me to ask for second blue", "也许：开局400秒: Ask for second blue"},
        {"when their kayle gets to 11 tell me to back off", "敌方「天使」等级达到11: Back off"},
    };
    for (const auto& [said, meant] : cases) EXPECT_EQ(reminder_reading(said), meant) << said;
}

TEST(ReminderReader, SaysWhatNobodyCanKnowAndOffersTheNearest) {
    struct Case {
        const char *said, *told, *offered;
    };
    const Case cases[] = {
        {"tell me when my flash is back", "in 5 minutes", "none"},
        {"蓝buff刷了叫我", "五分钟后提醒我", "none"},
        {"水晶被打的时候叫我回家守啊别让我还在那刷野", "看不到", "none"},
        {"tell me when their mid hits 6 to back off", "too late", "也许：开局390秒: Back off"},
        {"够买无尽了叫我回家", "整件的价钱", "也许：我金币至少3500: 回家"},
        {"if they have 3 drakes tell me to contest", "can't count", "也许：敌方拿下小龙, 开局900秒: Contest"},
        {"remind me to use zhonyas in teamfights", "how many enemies",
         "也许：我身边看得到的敌方至少3人: Use zhonyas in teamfights"},
        {"tell me when darius has no ghost", "only keep track of Flash", "none"},
    };
    for (const Case& c : cases) {
        const auto answer = read_reminder(Json::object({{"text", c.said}}));
        ASSERT_TRUE(answer) << c.said;
        EXPECT_TRUE(text_of((*answer)["message"]).contains(c.told)) << c.said << answer->to_text();
        EXPECT_EQ(reminder_reading(c.said), c.offered);
    }
    EXPECT_FALSE(read_reminder(parsed(R"({"text": "五分钟后插眼", "mode": "in_game"})")))
        << "he may be talking to his team";
}

// What he says of when holds, or he is told that it doesn't.
TEST(ReminderReader, DropsNothingThatHeSaidOfWhen) {
    struct Case {
        const char *said, *understood, *left_out = "";
    };
    const Case cases[] = {
        {"40 seconds before dragon tell me to recall if i have 1500 gold", "也许：小龙刷新前40秒: Recall"},
        {"at 10 minutes remind me to check if i have 2000 gold", "开局600秒: Check if i have 2000 gold"},
        {"when dragon is up and i have tp tell me to be ready for it", "也许：小龙已经刷新且还没被拿: Be ready for it"},
        {"对面打野露头了告诉我他在哪里", "对面打野30秒内在任意区域露过头: 他在哪里"},
        {"还差50块就够卢登了，够了马上说", "也许：我金币至少2750"},
        {"请在五分钟后提醒我回家", "从现在起300秒: 回家"},
        {"过两分钟提醒我看看对面打野在不在", "从现在起120秒: 看看对面打野在不在"},
        {"10分钟补刀不到70就骂我", "开局600秒, 我补刀低于70"},
        {"cs under 50 at 8 min tell me to focus", "开局480秒, 我补刀低于50: Focus"},
        {"if my cs is less than 6 per min at 15 tell me to farm", "开局900秒, 我补刀低于90: Farm"},
        {"double kill, tell me to take the tower", "我连续击杀: Take the tower"},
        {"at 20 min if we're winning remind me to ward",
         "也许：开局1200秒, 也许：我方全队装备价值领先敌方至少1000金: Ward"},
        {"when first tower falls tell me to rotate mid", "防御塔被摧毁: Rotate mid"},
        {"mute chat if i die first, remind me", "none"},
        {"我们听牌了的话龙刷前一分钟叫我插眼", "也许：小龙刷新前60秒, 开局1140秒: 插眼", "龙魂最早20分钟"},
        {"a minute before elder or baron tell me to group", "远古龙刷新前60秒 or 大龙刷新前60秒: Group"},
        {"remind me to back at 1100 gold and again at 1900", "我金币至少1100 or 我金币至少1900: Back"},
        {"if karthus has his ult and im under 500 hp tell me to heal", "也许：哪方「死歌」等级达到6: Heal"},
        {"at 5 10 and 15 minutes remind me to ward", "开局300秒 or 开局600秒 or 开局900秒: Ward"},
        {"my bus is in 45 minutes so warn me when theres 15 left", "从现在起1800秒"},
        {"dont let me sit on 2000 gold", "每隔{missing_a}秒: Don't sit on 2000 gold"},
        {"tell me a minute before plates fall", "开局780秒"},
        {"after 25 minutes keep telling me to group", "开局1500秒, 每隔180秒: Group"},
        {"after every kill i get say don't chase", "我获得击杀: Don't chase"},
        {"every minute during lane say ward", "每隔60秒, 对局时间不到840秒: Ward"},
        {"20分钟大龙,19分钟的时候先叫我去做视野", "开局1140秒: 去做视野"},
        {"我比石头人高两级就喊我上", "我比对位等级高至少2级: 上", "对位"},
        {"血低于三成还不回家就骂我", "也许：我的血量低于30%"},
        {"if i haven't been in base by 8 minutes tell me to recall", "也许：开局480秒: Recall"},
        {"tell me to recall when the first cannon wave comes", "也许：炮车波刷出: Recall"},
        {"on my first death say it's fine", "我阵亡: It's fine"},
        {"my kda drops below 1, tell me to play safe", "我KDA低于1, 我死亡数至少1: Play safe"},
        {"大小龙都在的时候提醒我看大龙", "也许：小龙已经刷新且还没被拿, 也许：大龙已经刷新且还没被拿: 看大龙"},
        {"我死的比杀的多就说冷静", "也许：我KDA低于1, 我死亡数至少1: 冷静"},
        {"every 2 minutes before the first dragon comes say farm", "也许：每隔120秒: Farm"},
        {"once a minute before dragon say ward", "小龙刷新前60秒: Ward"},
        {"against zed tell me to buy armor at level 6", "我到6级, 敌方阵容有Zed: Buy armor"},
        {"tell me when they have 2 towers left", "敌方防御塔被摧毁至少9座"},
        {"when the enemy top is 2 levels up say don't fight", "我方我的位置等级比对面上单低至少2级: Don't fight"},
        {"送了三个人头提醒我缩着", "我死亡数至少3: 缩着"},
        {"推完线提醒我回家", "我这路兵线到对面塔下持续3秒: 回家"},
        {"死七次就说下把换英雄", "我死亡数至少7: 下把换英雄"},
        {"血量一半以下蓝也快没了就叫我撤", "我的血量低于50%, 我的蓝量低于30%: 撤"},
        {"对面打了两条大龙了告诉我", "也许：敌方拿下大龙, 开局1560秒", "大龙我数不了"},
        {"tell me when the enemy mid inhib comes back", "也许：敌方水晶被摧毁"},
        {"in the 12th minute say objectives over kills", "开局720秒: Objectives over kills"},
        {"我打掉的水晶快长回来了告诉我", "敌方水晶被摧毁"},
        {"对面只剩两座塔了喊我推", "敌方防御塔被摧毁至少9座: 推"},
        {"remind me before plates fall to hit the tower", "开局780秒: Hit the tower"},
        {"remind me to level up my abilities", "我到6级 or 我到11级 or 我到16级: Level up my abilities",
         "6, 11 and 16"},
        {"12分钟还没回家就说回家", "也许：开局720秒: 回家"},
        {"if i have more than 5 deaths at 15 min tell me to stay back", "也许：开局900秒｜我死亡数至少6: Stay back"},
        {"vision score under 10 at 15 min, tell me to ward", "也许：开局900秒: Ward", "that time anyway"},
        {"前四分钟没看到对面打野就提醒我别过河", "对面打野已经60秒没露头, 对局时间不到240秒: 别过河"},
        {"when i'm in base and have full hp tell me to get going", "也许：我在我方高地: Get going"},
        {"小龙刷了但是我在上路就说交传送", "也许：小龙已经刷新且还没被拿: 交传送"},
        {"when i'm low and their jungler is alive tell me to back", "我的血量低于30%, 敌方打野存活: Back"},
        {"六级之前我死了提醒我稳一点", "也许：我等级小于6级, 也许：我阵亡: 稳一点"},
        {"when their adc is dead but the support is alive and the jungler is low say go", "none"},
        {"只要我们有大龙buff就每分钟提醒我推线", "也许：我方拿下大龙: 推线", "每分钟"},
        {"every minute after we take baron tell me to push", "也许：我方拿下大龙: Push", "every minute"},
        {"when i'm dead and we have 4 alive say dont fight", "也许：我方至少1人60秒内复活: Dont fight", "i'm dead"},
        {"when my lane is pushed and their mid has no flash tell me to roam", "也许：敌方中单没有闪现: Roam",
         "my lane is pushed"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(reminder_reading(c.said), c.understood);
        const auto answer = read_reminder(Json::object({{"text", c.said}}));
        EXPECT_TRUE(text_of((*answer)["message"]).contains(c.left_out)) << answer->to_text();
    }
}

// Whose amount it is, and what it is of
TEST(ReminderReader, TellsAmountsAndTimesApart) {
    struct Case {
        const char *said, *understood;
    };
    const Case cases[] = {
        {"我方打野比对面低两级以上的时候告诉我", "也许：我方打野等级比对面打野低至少2级"},
        {"tell me when our adc has more gold than theirs", "也许：对位装备价值领先至少500"},
        {"对面ad补刀领先我们ad三十刀就叫我去下路", "也许：对位补刀落后至少30刀: 去下路"},
        {"when im two kills up remind me to freeze", "也许：我击杀数至少2: Freeze"},
        {"15分钟要是输十个人头就提醒我点投降", "也许：开局900秒｜我击杀数至少10: 点投降"},
        {"remind me to ff at 15 if we're down 10 kills", "也许：我方全队装备价值落后敌方至少3000金: Ff"},
        {"tell me to smite when drake is under 1200", "none"},
        {"小龙血量到一千二喊我惩戒", "none"},
        {"if im nasus and under 200 stacks at 15 min tell me to go farm",
         "也许：开局900秒, 也许：我方阵容有Nasus: Go farm"},
        {"if our top has been dead 3 times by 8 min tell me to go help him",
         "也许：我方上单死亡数至少3｜开局480秒: Go help him"},
        {"我们掉了三座塔还不到15分钟就喊我稳住", "我方防御塔被摧毁至少3座, 对局时间不到900秒: 稳住"},
        {"for the first 3 waves keep telling me not to fight draven",
         "对局时间不到150秒, 每隔30秒: Not to fight draven"},
        {"前三波兵别跟德莱文打，一直提醒我", "每隔{missing_a}秒: 前三波兵别跟德莱文打"},
        {"if we win a fight after 20 mins say BARON", "也许：我方活着的人比对方多至少2人: BARON"},
        {"20分钟以前不用管，大龙刷了再提醒我做视野", "也许：大龙已经刷新且还没被拿: 做视野"},
        {"提醒我看大龙 20分钟之前不用提醒", "开局1200秒: 看大龙"},
        {"六分钟之前别说，小龙刷了提醒我去", "也许：小龙已经刷新且还没被拿: 去"},
        {"我俩都掉到四分之一血的时候提醒我撤", "我的血量低于25%, 对位血量低于25%: 撤"},
        {"remind me to recall when we both drop under 25%", "也许：我的血量低于25%, 也许：对位血量低于25%: Recall"},
        {"八分钟到十四分钟每分钟提醒我吃塔皮", "也许：开局480秒, 也许：对局时间不到840秒, 也许：每隔60秒: 吃塔皮"},
        {"15分钟了我们还没推掉一座塔就喊集合", "也许：开局900秒, 也许：敌方防御塔被摧毁至多0座: 集合"},
        {"when i have 10 kills and less than 3 deaths say keep going", "none"},
        {"还没到十分钟我就0/4了就说稳住", "也许：对局时间不到600秒, 每隔60秒: 稳住"},
        {"if 3 or more of them are dead and we have 4 alive say end", "敌方至少3人60秒内复活: End"},
        {"小龙出来一分钟还没人拿就告诉我", "小龙已经刷新且还没被拿"},
        {"tell me when I'm even in cs with the enemy", "也许：对位补刀领先至少0刀"},
        {"我血比他多就喊打", "none"},
        {"对面牛头闪现在cd就跟我说", "敌方「牛头」没有闪现"},
        {"if the other mid is 1k gold richer than ours say careful mid",
         "也许：对位装备价值落后至少1000｜我方全队装备价值领先敌方至少1000金: Careful mid"},
        {"remind me every 3 minutes from 5 to 20 to ward river",
         "每隔180秒, 开局300秒, 对局时间不到1200秒: Ward river"},
        {"我和我们ad都不到三成血就喊撤", "我方射手血量低于30%, 我的血量低于30%: 撤"},
        {"if im full hp and hes under half say go", "也许：对位血量低于50%, 也许：我对位当前单挑能打过: Go"},
        {"全队都活着大龙也在就喊集合", "也许：大龙已经刷新且还没被拿: 集合"},
    };
    for (const auto& [said, understood] : cases) EXPECT_EQ(reminder_reading(said), understood) << said;
    // Who spent his Flash has it again five minutes later.
    for (const char* said : {"their mid just flashed, tell me when he has it again", "对面中单刚交闪，好了叫我",
                             "their mid has no flash, tell me as soon as he has one", "对面中单没闪，一有就告诉我"}) {
        const auto answer = read_reminder(Json::object({{"text", said}}));
        EXPECT_EQ(reminder_of(*answer)["delay"], Json(300)) << answer->to_text();
    }
    EXPECT_EQ(reminder_reading("他6分20交的闪，好了叫我"), "也许：对位没有闪现");
}

// A moment that he denies isn't taken for the moment itself.
TEST(ReminderReader, NeverTakesTheOpposite) {
    for (const char* said :
         {"tell me to group if baron isn't up", "大龙还没被拿提醒我插眼", "when i don't have 1300 gold tell me to stay",
          "血没低于三成的时候提醒我打", "if first blood hasn't happened tell me to chill"}) {
        const std::string understood = reminder_reading(said, "in_game");
        EXPECT_TRUE(understood == "none" || understood.starts_with("也许：")) << understood;
    }
    struct Case {
        const char *said, *understood;
    };
    const Case whose_deeds[] = {
        {"when their team gets an ace tell me to clear waves", "敌方打出团灭: Clear waves"},
        {"他们团灭我们之后提醒我别急着出去", "敌方打出团灭: 别急着出去"},
        {"我们把对面团灭了提醒我推塔", "我方打出团灭: 推塔"},
        {"对面小炮跳脸把我杀了就提醒我下次留e", "也许：我阵亡: 留e"},
        {"对位单杀我了就说别上头", "也许：我阵亡: 别上头"},
        {"对面中单没闪而且残血喊我上", "敌方中单没有闪现, 对面中单血量低于40%: 上"},
        {"对面辅助6级先于我们就说别上头", "也许：我到5级, 我比对位等级低至少1级: 别上头"},
        {"对面杰斯四级之前提醒我别跟他换血", "敌方「杰斯」等级小于4, 每隔120秒: 别跟他换血"},
        {"对面亚索出现在中路以外地方喊我", "也许：对面「亚索」游走或消失且可能赶到我附近｜敌方「亚索」在中路"},
        {"对面上路推过河了就叫我去抓", "也许：敌方上路压过河道至少5秒｜上路兵线正在往对面推: 去抓"},
        {"我们三个人都在下路的时候喊我过去", "也许：我方打野在下半区: 过去"},
        {"if i have two wards and dont place them remind me", "也许：每隔180秒"},
        {"i always flame when i die, remind me not to", "我阵亡"},
        {"when zed is 6 and im low tell me to leave", "哪方「劫」等级达到6, 我的血量低于30%: Leave"},
        {"门牙塔掉了就喊推水晶", "也许：我方门牙塔被摧毁｜敌方门牙塔被摧毁: 推水晶"},
        {"我追太深就拦着我", "也许：我在对面半区"},
        {"拦着我别打架", "每隔{missing_a}秒: 别打架"},
        {"hold me back if i want to dive", "每隔{missing_a}秒: Don't dive"},
        {"if my laner is 2 levels ahead of me warn me", "我比对位等级低至少2级"},
        {"three minutes before 20 minutes say get ready for baron", "也许：开局1020秒: Get ready for baron"},
        {"20分钟前三分钟说准备大龙", "也许：开局1020秒: 准备大龙"},
    };
    for (const Case& c : whose_deeds) EXPECT_EQ(reminder_reading(c.said), c.understood) << c.said;
    EXPECT_EQ(reminder_reading("大龙没了告诉我"), "大龙被击杀");
    EXPECT_EQ(reminder_reading("大龙刚死提醒我回家"), "大龙被击杀: 回家");
    EXPECT_EQ(reminder_reading("when their team gets an ace tell me to defend"), "敌方打出团灭: Defend");
    EXPECT_EQ(reminder_reading("我方中塔血量不到一半告诉我"), "none");
    EXPECT_EQ(reminder_reading("没蓝了提醒我回家"), "我的蓝量低于30%: 回家");
    EXPECT_EQ(reminder_reading("只剩一座塔提醒我守家"),
              "也许：我方防御塔被摧毁至少10座｜敌方防御塔被摧毁至少10座: 守家");
    EXPECT_EQ(reminder_reading("if everyone is alive but our jungler is dead, tell me to wait"),
              "也许：我方打野阵亡: Wait");
    EXPECT_EQ(reminder_reading("我要是身上放着两千多块还不回家，你就骂我两句"), "也许：我金币至少2000");
}

// Nobody is taken for somebody else, nor what is said of him for its like.
TEST(ReminderReader, WatchesWhomHeMeans) {
    const std::pair<const char*, const char*> cases[] = {
        {"whenever caitlyn recalls tell me to cover the bot wave", "哪方「女警」回家了: Cover the bot wave"},
        {"我家辅助回城了提醒我别上", "我方辅助回家了: 别上"},
        {"女警无尽出了就叫我跟着她", "哪方「女警」购买装备编号3031: 跟着她"},
        {"if my laner dies shout take plates", "对位阵亡: Take plates"},
        {"when bobby dies tell me to ward", "none"},
        {"if my tower gets under half tell me to stay home", "none"},
        {"only when both nocturne and sylas are visible tell me it's ok to push", "none"},
        {"tell me when ashe or lulu dies", "哪方「寒冰」阵亡 or 哪方「璐璐」阵亡"},
        {"对面AD和辅助死了提醒我推塔", "敌方AD阵亡, 敌方辅助阵亡: 推塔"},
        {"when jinx is low tell me to heal her", "哪方「金克丝」血量低于40%: Heal her"},
        {"when my support dies twice tell me to roam", "我方辅助死亡数至少2: Roam"},
        {"at 10, no, 12 minutes remind me to ward", "开局720秒: Ward"},
        {"镀层十四分钟掉，提前一分钟提醒我多点塔", "开局780秒: 多点塔"},
        {"plates fall at 14 minutes, tell me a minute before", "开局780秒: Plates fall"},
        {"对面打野三分钟来抓我，提前十秒提醒我后退", "也许：开局170秒: 后退"},
        {"对面打野三分钟来抓我，两分五十提醒我后退", "开局170秒: 后退"},
        {"remind me at 10 minutes to ward, no wait, 12", "开局720秒: Ward"},
        {"i'm bot this game, so when their jungler shows top tell me to go in", "对面打野30秒内在上半区露过头: Go in"},
        {"if i give up first blood tell me to relax", "敌方任意英雄拿到一血, 我阵亡: Relax"},
        {"对线的时候半血以下提醒我吃药", "我的血量低于50%, 对局时间不到840秒: 吃药"},
        {"对面下路两个都死了提醒我推塔", "敌方射手阵亡, 敌方辅助阵亡: 推塔"},
        {"i'm alone and past the river, tell me to go back", "none"},
        {"打团的时候别说话", "none"},
        {"十分钟以前别烦我", "none"},
        {"谁拿了小龙", "none"},
        {"remind me to ward at level 6, i mean 9", "我到9级: Ward"},
        {"when we have the baron buff tell me to stand with minions", "我方拿下大龙: Stand with minions"},
        {"取消小龙提醒", "none"},
        {"last hit", "每隔{missing_a}秒: Last hit"},
        {"when they lose dragon tell me to push", "我方拿下小龙: Push"},
        {"对面丢了大龙提醒我推", "也许：我方拿下大龙: 推"},
        {"他打不过我提醒我上", "我对位当前单挑能打过: 上"},
        {"队里有人三杀以上就喊牛逼", "也许：我方任意英雄连续击杀: 牛逼"},
        {"残血的时候提醒我回家", "我的血量低于30%: 回家"},
        {"对面上路一塔掉了告诉我", "敌方上路外塔被摧毁"},
        {"once their second tower bot is down, tell me to ward", "敌方下路二塔被摧毁: Ward"},
        {"twelve thirty, herald, ask lee", "开局750秒: Ask lee"},
    };
    for (const auto& [said, understood] : cases) EXPECT_EQ(reminder_reading(said), understood) << said;
}

// Whoever plays in the other language gets the same moment.
TEST(ReminderReader, UnderstandsBothLanguagesAlike) {
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"when their support has ult tell me to back off", "对面辅助有大招了就让我往后站"},
        {"when im on a killing spree remind me to ward", "我连杀的时候提醒我做视野"},
        {"when a teammate disconnects remind me to play safe", "有队友掉线了提醒我打稳点"},
        {"when i have more than 3 deaths tell me to chill", "我死超过三次就让我冷静点"},
        {"if the same guy kills me twice tell me to run", "被同一个人杀两次就让我跑"},
        {"if my laner levels up before me tell me to stay back", "对面比我先升级就让我往后站"},
        {"when my laner is half hp tell me to go in", "对线半血就叫我上"},
        {"after my second item tell me to group", "第二件出完提醒我抱团"},
        {"when i miss a bunch of cs tell me to focus", "漏了好多刀就让我专心点"},
        {"every couple of minutes remind me to look at the map", "过几分钟就提醒我看看地图"},
        {"if i havent seen anyone for 15 seconds say careful", "15秒没看到人就说小心"},
        {"if i haven't died by 10 min say good job", "10分钟没死就夸我"},
        {"when both of their carries are dead tell me to do baron", "对面双c死了提醒我开大龙"},
        {"their adc just flashed, remind me in 5 min that he has it again", "对面ad刚交闪，五分钟后提醒我他又有了"},
    };
    const auto moment_of = [](std::string_view said) { return moment_alone(reminder_reading(said)); };
    for (const auto& [english, chinese] : cases) EXPECT_EQ(moment_of(english), moment_of(chinese)) << english;
}

TEST(ReminderReader, TakesSettingsApart) {
    const auto reminder_in = [](std::string_view said) {
        return reminder_of(read_reminder(Json::object({{"text", said}})).value_or(Json()));
    };
    Json read = reminder_in("我到六级提醒我检查位置；冷却两分钟，延迟5秒");
    EXPECT_EQ(read, parsed(R"({"conditions": ["我到6级"], "operator": "and", "text": "检查位置", "cooldown": 120,
                               "delay": 5, "sessionOnly": false})"));
    read = reminder_in("remind me to ward at level 6, only once, just this game");
    EXPECT_EQ(read, parsed(R"({"conditions": ["我到6级"], "operator": "and", "text": "Ward", "maxPerGame": 1,
                               "sessionOnly": true})"));
    EXPECT_EQ(reminder_in("我复活二十秒后提醒我买眼")["delay"], Json(20u));
    EXPECT_EQ(reminder_in("remind me 2 minutes after baron spawns to group")["delay"], Json(120u));
    EXPECT_EQ(reminder_in("each time dragon dies set a reminder 4 min later to ward")["delay"], Json(240u));
    EXPECT_EQ(reminder_in("tell me to defend when our inhib respawns")["delay"], Json(300u));
    EXPECT_EQ(reminder_in("our inhib back up = tell me")["delay"], Json(300u));
    EXPECT_EQ(reminder_in("对面水晶还有二十秒重生，催我们打最后一波")["delay"], Json(280u));
    EXPECT_EQ(reminder_in("when the baron buff runs out tell me to go back home")["delay"], Json(160u));
    for (std::string_view once : {"第一次回家提醒我买鞋", "第一条小龙刷新前一分钟提醒我做视野",
                                  "30 seconds before the first dragon remind me to ward"})
        EXPECT_EQ(reminder_in(once)["maxPerGame"], Json(1)) << once;
    EXPECT_FALSE(reminder_in("every 2 minutes remind me of the first dragon").contains("maxPerGame"));
    EXPECT_FALSE(reminder_in("小龙刷新前一分钟提醒我做视野").contains("maxPerGame"));
}

TEST(ReminderReader, TakesAnyText) {
    for (std::string_view said :
         {"", " ", "，", "提醒我", "remind me", "\xff\xfe", "1", "a", "提醒我提醒我提醒我", "提醒我要",
          "remind me to to", "please remind me please", "cooldown 2 minutes", "冷却两分钟"})
        EXPECT_EQ(reminder_reading(said), "none") << said;
    EXPECT_EQ(reminder_reading("when zed is 6 warn me about their"), "哪方「劫」等级达到6") << "cut off";
    EXPECT_EQ(reminder_reading(replace_all(std::string(400, 'a'), "a", "我死")), "none");
    EXPECT_EQ(reminder_reading("remind me to ward" + replace_all(std::string(16, 'a'), "a", " unless i die")), "none")
        << "and he doesn't wait for it";
}

}
}
