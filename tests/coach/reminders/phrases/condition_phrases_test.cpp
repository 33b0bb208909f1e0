/*
 * Chinese condition phrases are read into the Json conditions that rules use, and the tables pair
 * each phrase with its exact result or with a refusal. One shared helper runs the tables; they
 * differ in whether a row lists only what departs from a default condition or spells out the
 * whole. The remaining tests cover the smaller readers for counts, durations, quotes, questions
 * and bottom-lane subjects. Refusals matter as much as readings: a phrase that is nearly right
 * must give nothing instead of a guess.
 */
#include "coach/reminders/phrases/condition_phrases.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/subject_phrases.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// One row of a table. Both views point at string literals, so rows can be copied freely.
struct Case {
    std::string_view phrase, condition;  // none: it can't be read
};

// About the player himself unless the condition says otherwise
Json own(std::string_view changes) { return changed(own_condition("?"), changes); }

// Runs one table. made turns the condition text of a row into the full expected condition: own
// lays it over the player's default condition, parsed takes it as it stands. Both sides are
// compared as text, so a field too many fails just as a missing one does.
void expect_readings(std::span<const Case> cases, Json (*made)(std::string_view)) {
    for (const Case& c : cases) {
        const auto condition = parse_condition_phrase(c.phrase);
        // The message is put together only when the expectation fails, and then there is a
        // condition to print.
        if (c.condition.empty())
            EXPECT_FALSE(condition) << c.phrase << " gives " << condition->to_text();
        else
            EXPECT_EQ(condition.value_or(Json()).to_text(), made(c.condition).to_text()) << c.phrase;
    }
}

TEST(ConditionPhrases, AboutPlayersAndEvents) {
    // Subject and measure must fit together: the player's gold can be read but not that of his mid
    // laner, and levels work for his own team but not for an enemy. 死亡 is a state and gives
    // isDead, while 阵亡 is an event and gives death. Being behind turns both the comparison and the
    // sign, so 落后至少15刀 becomes lte -15. 我方被团灭 names the losing side, but byTeam names the one that
    // did it, hence enemy. Words left over, as 了 after a quoted item, spoil the whole phrase.
    const Case cases[] = {
        {"我到六级", R"({"kind": "stat", "metric": "level", "value": 6})"},
        {"当我升到6级时", R"({"kind": "stat", "metric": "level", "value": 6})"},
        {"我升到6", R"({"kind": "stat", "metric": "level", "value": 6})"},
        {"我等级达到6", R"({"kind": "stat", "metric": "level", "value": 6})"},
        {"我方中单等级至少六级", R"({"kind": "stat", "metric": "level", "position": "MID", "value": 6})"},
        {"敌方中单等级达到6", ""},
        {"我金币大于1300", R"({"kind": "stat", "metric": "gold", "compare": "gt", "value": 1300})"},
        {"我方中单金币大于1300", ""},
        {"我KDA低于2.5", R"({"kind": "stat", "metric": "kda", "compare": "lt", "value": 2.5})"},
        {"我KDA低于一点", ""},
        {"我预计返线至少30秒", R"({"kind": "stat", "metric": "lane_return", "value": 30})"},
        {"对面打野死亡", R"({"kind": "stat", "metric": "isDead", "team": "enemy", "position": "JUNGLE", "value": 1})"},
        {"对面打野阵亡", R"({"kind": "death", "team": "enemy", "position": "JUNGLE"})"},
        {"敌方打野复活", R"({"kind": "respawn", "team": "enemy", "position": "JUNGLE"})"},
        {"我复活", R"({"kind": "respawn"})"},
        {"敌方我复活", ""},
        {"敌方辅助购买「狂徒铠甲」",
         R"({"kind": "item", "team": "enemy", "position": "SUPPORT", "nameContains": "狂徒铠甲"})"},
        {"敌方辅助购买「狂徒铠甲」了", ""},
        {"敌方辅助购买成装", ""},
        {"敌方辅助购买中娅沙漏",
         R"({"kind": "item", "team": "enemy", "position": "SUPPORT", "nameContains": "中娅沙漏"})"},
        {"敌方辅助买了什么大件都告诉我", ""},
        {"我买了装备编号3068", R"({"kind": "item", "itemId": 3068})"},
        {"每隔两分钟", R"({"kind": "interval", "value": 120})"},
        {"对局时间不到10分钟", R"({"kind": "before_time", "compare": "lte", "value": 600})"},
        {"开局5分钟时", R"({"kind": "at_time", "value": 300})"},
        {"小龙刷新前30秒", R"({"kind": "objective_spawn", "objective": "dragon", "value": 30})"},
        {"峡谷先锋刷新前30秒", ""},
        {"敌方中路外塔被摧毁",
         R"({"kind": "structure_state", "team": "enemy", "lane": "MID", "tier": "outer", "metric": "turrets_lost",
             "value": 1})"},
        {"我方下路水晶掉了",
         R"({"kind": "structure_state", "lane": "BOT", "tier": "any", "metric": "inhib_open", "value": 1})"},
        {"敌方防御塔被摧毁",
         R"({"kind": "structure_state", "team": "enemy", "lane": "any", "tier": "any", "metric": "turrets_lost",
             "value": 1})"},
        {"敌方防御塔被摧毁至少2座",
         R"({"kind": "structure_state", "team": "enemy", "lane": "any", "tier": "any", "metric": "turrets_lost",
             "value": 2})"},
        {"敌方防御塔被摧毁至少2", ""},
        {"我方水晶被摧毁",
         R"({"kind": "structure_state", "lane": "any", "tier": "any", "metric": "inhib_open", "value": 1})"},
        {"对位阵亡", R"({"kind": "death", "team": "enemy"})"},
        {"对位复活", R"({"kind": "respawn", "team": "enemy"})"},
        {"对位没有闪现", R"({"kind": "flash_down", "team": "enemy"})"},
        {"敌方中单没有闪现", R"({"kind": "flash_down", "team": "enemy", "position": "MID"})"},
        {"我方中单没有闪现", ""},
        {"对位带点燃", R"({"kind": "roster", "team": "enemy", "summoner": "ignite"})"},
        {"敌方中单带点燃", ""},
        {"敌方辅助购买「重伤装备」这类装备",
         R"({"kind": "item", "team": "enemy", "position": "SUPPORT", "category": "anti_heal"})"},
        {"敌方辅助购买「好装备」这类装备", ""},
        {"当对局开始时", R"({"kind": "game_phase", "phase": "InProgress"})"},
        {"对局开始了", ""},
        {"发生一血", R"({"kind": "event", "event": "FirstBlood", "actorFilter": false})"},
        {"我方拿下小龙", R"({"kind": "event", "event": "DragonKill", "byTeam": "my", "actorFilter": false})"},
        {"敌方拿下炼狱龙",
         R"({"kind": "event", "event": "DragonKill", "byTeam": "enemy", "dragonType": "fire", "actorFilter": false})"},
        {"炼狱龙被击杀", R"({"kind": "event", "event": "DragonKill", "dragonType": "fire", "actorFilter": false})"},
        {"我方被团灭", R"({"kind": "event", "event": "Ace", "byTeam": "enemy", "actorFilter": false})"},
        {"对位补刀落后至少15刀", R"({"kind": "team_diff", "metric": "cs", "compare": "lte", "value": -15})"},
        {"我比对位等级高至少2级", R"({"kind": "team_diff", "metric": "level", "value": 2,
             "my": [{"position": "any", "weight": 1}], "enemy": [{"position": "any", "weight": 1}]})"},
        {"我比对位等级低至少2级", R"({"kind": "team_diff", "metric": "level", "compare": "lte", "value": -2,
             "my": [{"position": "any", "weight": 1}], "enemy": [{"position": "any", "weight": 1}]})"},
        {"我比对位等级高至少18级", ""},
        {"我比对位等级高至少2", ""},
        {"我方全队装备价值落后敌方至少3000金",
         R"({"kind": "team_diff", "metric": "item_gold", "compare": "lte", "value": -3000,
             "my": [{"position": "team", "weight": 1}], "enemy": [{"position": "team", "weight": 1}]})"},
        {"我方上单和中单的补刀总和领先敌方上单和中单至少20刀",
         R"({"kind": "team_diff", "metric": "cs", "value": 20,
             "my": [{"position": "TOP", "weight": 1}, {"position": "MID", "weight": 1}],
             "enemy": [{"position": "TOP", "weight": 1}, {"position": "MID", "weight": 1}]})"},
        {"", ""},
        {"资源判断：baron:wait", ""},
        {"资源判断：tower:go", ""},
    };
    // These conditions share the team, position and comparison of the default, so a row names them
    // only where the phrase changes them, as with team for an enemy.
    expect_readings(cases, own);
}

TEST(ConditionPhrases, AboutTeamsAndWhoLives) {
    // Numbers have limits: a lead of six living players can't be, as a team has five. Where a
    // phrase gives the same time twice, both must agree, so 10 and 12 seconds are refused.
    // 对方人数比我方多 is turned round to the player's side and becomes lte -1. 不是 is written as a count
    // of at most 0. A whole team that respawns needs a count or a champion, and 6级起 is understood
    // for the player's own team only. Some of these phrases take digits alone: 至少2个 is read, 至少两个
    // isn't.
    const Case cases[] = {
        {"我方活着的人比对方多至少2人", R"({"kind": "alive_advantage", "value": 2})"},
        {"我方活着的人比对方多至少6人", ""},
        {"我方活着的人比对方少", R"({"kind": "alive_diff", "compare": "lte", "value": -1, "withinSeconds": 0})"},
        {"我方活着人数减对方人数至少-1人", R"({"kind": "alive_diff", "value": -1, "withinSeconds": 0})"},
        {"算上10秒内复活的，对方人数比我方多",
         R"({"kind": "alive_diff", "compare": "lte", "value": -1, "withinSeconds": 10})"},
        {"我方人数优势10秒内就没了（现在人多，算上10秒内复活的就不再多）",
         R"({"kind": "alive_lead_ending", "seconds": 10})"},
        {"我方人数优势10秒内就没了（现在人多，算上12秒内复活的就不再多）", ""},
        {"敌方30秒内拆过我方的塔或水晶", R"({"kind": "recent_structure_kill", "team": "enemy", "seconds": 30})"},
        {"敌方121秒内拆过我方的塔或水晶", ""},
        {"我身边看得到的敌方至少3人", R"({"kind": "nearby_count", "metric": "visible_enemies", "value": 3})"},
        {"我身边我方至少2人（含自己）", R"({"kind": "nearby_count", "metric": "allies", "value": 2})"},
        {"我身边我方至少2", ""},
        {"我在对面高地", R"({"kind": "base_area", "team": "enemy"})"},
        {"敌方阵容有留人英雄", ""},
        {"敌方打野存活", R"({"kind": "life_state", "team": "enemy", "position": "JUNGLE", "dead": false})"},
        {"存活", R"({"kind": "life_state", "dead": false})"},
        {"敌方至少2人10秒内复活",
         R"({"kind": "respawn_within", "team": "enemy", "position": "any", "compare": "lte", "value": 10, "count": 2})"},
        {"我10秒内复活", R"({"kind": "respawn_within", "compare": "lte", "value": 10, "count": 1})"},
        {"敌方10秒内复活", ""},
        {"敌方「阿狸」10秒内复活", R"({"kind": "respawn_within", "team": "enemy", "position": "any", "compare": "lte",
                                       "value": 10, "count": 1, "championKey": "ahri"})"},
        {"敌方「阿狸」死亡", R"({"kind": "stat", "metric": "isDead", "team": "enemy", "position": "any", "value": 1,
                                 "championKey": "ahri"})"},
        {"敌方「谁也不是」死亡", ""},
        {"敌方阵容有带传送的英雄", R"({"kind": "roster", "team": "enemy", "position": "any", "summoner": "teleport"})"},
        {"我方阵容有远程支援英雄（6级起）",
         R"({"kind": "roster", "position": "any", "category": "fast_arrival", "minLevel": 6})"},
        {"敌方阵容有远程支援英雄（6级起）", ""},
        {"敌方阵容里有硬控的英雄至少2个",
         R"({"kind": "roster", "team": "enemy", "position": "any", "tag": "cc", "count": 2})"},
        {"敌方阵容里有硬控的英雄至少2个（6级起）", ""},
        {"我方阵容里有硬控的英雄至少2个（6级起）",
         R"({"kind": "roster", "position": "any", "tag": "cc", "count": 2, "minLevel": 6})"},
        {"敌方阵容里有硬控的英雄至少两个", ""},
        {"我方打野是能开团的英雄", R"({"kind": "roster", "position": "JUNGLE", "tag": "engage"})"},
        {"我方打野不是能开团的英雄",
         R"({"kind": "roster", "position": "JUNGLE", "tag": "engage", "compare": "lte", "count": 0})"},
        {"敌方阵容里后期强势的英雄至多1个", R"({"kind": "roster", "team": "enemy", "position": "any", "phase": "late",
                                                "strength": "strong", "compare": "lte", "count": 1})"},
        {"敌方阵容里后期发力的英雄至多1个", ""},
    };
    // A phrase may also leave out its subject: 存活 alone is about the player himself, because the
    // default condition fills the gap.
    expect_readings(cases, own);
}

TEST(ConditionPhrases, AboutTheMapAndTheJungle) {
    // Phrases here are matched as a whole, so a 请 in front is enough for a refusal. Units are
    // needed: 炮车波刷出30秒 is read and 炮车波刷出30 isn't, while no number at all means 0. A bracketed
    // ending can carry meaning, as the one that sets selfNearby to true; without it the field is
    // still there, as false. Lanes are in lower case in these conditions, unlike the upper-case
    // ones of structure_state. Roaming can be asked of the enemy support but not of the jungler,
    // who has phrases of his own.
    const Case cases[] = {
        {"资源判断：baron:go", R"({"kind": "resource_call", "objective": "baron", "call": "go"})"},
        {"炮车波刷出", R"({"kind": "cannon_wave", "value": 0})"},
        {"炮车波刷出30秒", R"({"kind": "cannon_wave", "value": 30})"},
        {"炮车波刷出30", ""},
        {"开局说一次", R"({"kind": "opening_once", "team": "my", "position": "self", "compare": "gte"})"},
        {"我刚出高地", R"({"kind": "self_left_home"})"},
        {"下路兵线正在往对面推", R"({"kind": "wave_moving", "lane": "bot", "state": "toward_them"})"},
        {"中间兵线正在往对面推", ""},
        {"大龙已经刷新且还没被拿", R"({"kind": "objective_state", "objective": "baron", "state": "up"})"},
        {"小龙45秒内刷新",
         R"({"kind": "objective_state", "objective": "dragon", "state": "spawn_within", "value": 45})"},
        {"小龙四十五秒内刷新", ""},
        {"我方射手在对面半区", R"({"kind": "ally_area", "position": "ADC", "area": "enemy_half"})"},
        {"我这路兵线到对面塔下持续3秒",
         R"({"kind": "lane_wave", "lane": "self", "state": "their_turret", "holdSeconds": 3})"},
        {"我对位当前单挑能打过", R"({"kind": "duel_odds", "target": "opponent", "result": "favorable"})"},
        {"10秒内能赶到我身边的我方（含我）至多2人",
         R"({"kind": "local_count", "compare": "ally_total_lte", "horizonSeconds": 10, "value": 2})"},
        {"20秒内在小龙附近露过头的敌人至少3人",
         R"({"kind": "enemy_sighted_area", "area": "dragon", "compare": "gte", "value": 3, "withinSeconds": 20})"},
        {"对面辅助游走或消失且可能赶到我附近",
         R"({"kind": "enemy_role_unseen", "team": "enemy", "position": "SUPPORT", "mode": "roam"})"},
        {"对面打野游走或消失且可能赶到我附近", ""},
        {"对位已经30秒没露头", R"({"kind": "enemy_role_unseen", "team": "enemy", "position": "self", "seconds": 30})"},
        {"对位血量低于30%", R"({"kind": "enemy_vitals", "position": "self", "value": 30})"},
        {"60秒没露头的敌人至少3人", R"({"kind": "enemy_unseen_count", "compare": "gte", "value": 3, "seconds": 60})"},

        {"打野判断：小龙这波别打",
         R"({"kind": "jungle_call", "call": "objective_risk", "lane": "any", "objective": "dragon"})"},
        {"打野判断：上路能抓", R"({"kind": "jungle_call", "call": "gank", "lane": "top", "objective": "any"})"},
        {"打野判断：差不多能抓",
         R"({"kind": "jungle_call", "call": "gank_almost", "lane": "any", "objective": "any"})"},
        {"打野判断：小龙资源能打",
         R"({"kind": "jungle_call", "call": "objective_go", "lane": "any", "objective": "dragon"})"},
        {"打野判断：资源能打", R"({"kind": "jungle_call", "call": "objective_go", "lane": "any", "objective": "any"})"},
        {"打野判断：野区能抓", ""},
        {"对面打野30秒内在我方打野另一侧露过头",
         R"({"kind": "enemy_jungler_seen", "withinSeconds": 30, "area": "away_from_ally_jungler"})"},
        {"对面打野30秒内在中路露过头", R"({"kind": "enemy_jungler_seen", "withinSeconds": 30, "area": "mid"})"},
        {"对面打野已经90秒没露头", R"({"kind": "enemy_jungler_unseen", "seconds": 90})"},
        {"对面打野已经10秒没露头", ""},
        {"请对面打野已经90秒没露头", ""},
        {"对面打野最快20秒能到我（按30秒内的露头算）",
         R"({"kind": "enemy_jungler_reach", "seconds": 20, "target": "self", "maxAge": 30})"},
        {"敌方上路压过河道至少10秒（且我在能赶到的半区）",
         R"({"kind": "lane_over_river", "side": "enemy", "lane": "top", "holdSeconds": 10, "selfNearby": true})"},
        {"敌方上路压过河道至少10秒",
         R"({"kind": "lane_over_river", "side": "enemy", "lane": "top", "holdSeconds": 10, "selfNearby": false})"},
        {"我方辅助回家了", R"({"kind": "ally_lane_state", "position": "SUPPORT", "metric": "home", "value": 0})"},
        {"我方中路血量低于40%", R"({"kind": "ally_lane_state", "position": "MID", "metric": "health", "value": 40})"},
        {"我方20秒内能到小龙的至少3人",
         R"({"kind": "objective_reach", "seconds": 20, "objective": "dragon", "count": 3})"},
        {"我20秒内能到上路", R"({"kind": "self_travel", "seconds": 20, "target": "top"})"},
        {"我能在小龙刷新前赶到", R"({"kind": "self_arrive_before_spawn", "objective": "dragon"})"},
        {"我的蓝量低于30%", R"({"kind": "self_vitals", "metric": "resource", "value": 30})"},
        {"我方射手等级比对面打野高至少2级",
         R"({"kind": "team_diff", "metric": "level", "team": "my", "position": "self", "compare": "gte", "value": 2,
             "my": [{"position": "ADC", "weight": 1}], "enemy": [{"position": "JUNGLE", "weight": 1}]})"},
        {"我方打野等级比对面打野低至少2级",
         R"({"kind": "team_diff", "metric": "level", "team": "my", "position": "self", "compare": "lte", "value": -2,
             "my": [{"position": "JUNGLE", "weight": 1}], "enemy": [{"position": "JUNGLE", "weight": 1}]})"},
        {"我方我的位置等级比对面打野高至少1级",
         R"({"kind": "team_diff", "metric": "level", "team": "my", "position": "self", "compare": "gte", "value": 1,
             "my": [{"position": "any", "weight": 1}], "enemy": [{"position": "JUNGLE", "weight": 1}]})"},
    };
    // Most of these conditions have no team, position or comparison. Laying them over the default
    // would add those fields and make the expected text wrong, so each row spells out its
    // condition in full, even where it equals the default, as for opening_once.
    expect_readings(cases, parsed);
}

TEST(ConditionPhrases, NumbersInWords) {
    struct Number {
        std::string_view text;
        std::int64_t value;  // -1: none
    };
    // -1 can stand for none because negative counts are refused anyway, as the row with -3 shows.
    // 一百五 is refused, since in speech it means 150 and not 105; 一百零五 and 一百二十 leave no doubt. Tens
    // and units must come once and in order, and a number too long for 64 bits gives none instead
    // of wrapping round.
    const Number counts[] = {
        {"12", 12},     {"+7", 7},    {"-3", -1},   {"十", 10},       {"十五", 15},      {"二十", 20},
        {"九十九", 99}, {"两", 2},    {"零", 0},    {"两百", 200},    {"一百零五", 105}, {"一百二十", 120},
        {"一百五", -1}, {"十零", -1}, {"零十", -1}, {"二十二十", -1}, {"", -1},          {"99999999999999999999", -1}};
    for (const auto& [text, value] : counts) EXPECT_EQ(read_count(text).value_or(-1), value) << text;
    // Minutes and seconds add up, so 1分30秒 is 60 + 30 = 90. A bare number is no duration. The last
    // row has a count that still fits into 64 bits, but not once it is multiplied by 60, so the
    // overflow has to be caught at that step.
    const Number durations[] = {{"两分钟", 120},
                                {"1分30秒", 90},
                                {"90秒", 90},
                                {"三十秒钟", 30},
                                {"1分半", -1},
                                {"30", -1},
                                {"9223372036854775807分钟", -1}};
    for (const auto& [text, value] : durations) EXPECT_EQ(read_seconds(text).value_or(-1), value) << text;
}

TEST(ConditionPhrases, QuotesAndWhatStandsAround) {
    // The quote must open the text and be closed. The second half comes without the comma that
    // joined it to the first.
    EXPECT_EQ(unquote("「检查视野」，冷却两分钟"), (TextHalves{"检查视野", "冷却两分钟"}));
    EXPECT_FALSE(unquote("把「检查视野」"));
    EXPECT_FALSE(unquote("「检查视野"));
    // Punctuation and spaces go only at the two ends; the comma inside stays, as it separates
    // parts of the phrase.
    EXPECT_EQ(normalize_phrase("，六级，十级。 "), "六级，十级");
    EXPECT_EQ(normalize_phrase("，。 "), "");
    // The frame 当…的时候 says nothing about the condition itself, so it is taken off and only the
    // middle is left.
    EXPECT_EQ(condition_phrase_core("当在河道的时候"), "在河道");

    // Either a question word at the start or 吗 at the end is enough for a question, and a plain
    // request has neither.
    EXPECT_TRUE(is_question_text("为什么要插眼"));
    EXPECT_TRUE(is_question_text("他到六级了吗"));
    EXPECT_FALSE(is_question_text("六级提醒我"));

    // This sentence marks a gold difference whose direction the player has yet to give. The amount
    // may reach 100000; one more, an empty amount or a sign makes it a different text.
    EXPECT_TRUE(gold_direction_pending("对位装备经济差100000金（领先或落后待确认）"));
    for (const char* other : {"100001", "", "+5"})
        EXPECT_FALSE(gold_direction_pending(fmt::format("对位装备经济差{}金（领先或落后待确认）", other))) << other;

    // The bottom lane is two players, so one phrase becomes two: the AD carry first, then the
    // support. 当 and 时 are dropped and 对面 becomes 敌方, which leaves each phrase in the form that
    // the parser reads.
    const auto players = split_bottom_lane_subject("当对面下路死亡时");
    // Asserted, not merely expected: the next lines index both players and must not run if one is
    // missing.
    ASSERT_EQ(players.size(), 2u);
    EXPECT_EQ(players[0].phrase, "敌方AD死亡");
    EXPECT_EQ(players[1].player, "敌方辅助");
}

}
}
