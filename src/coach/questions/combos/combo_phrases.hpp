/*
 * Word lists against which a player's question about combos is matched, grouped by what a hit
 * tells: no ultimate, another combo, a kill line, the enemy's damage, a change to the last combo.
 * Several lists overlap, and short phrases are contained in longer ones of other lists, so one hit
 * often doesn't settle the meaning. The arrays are constants with internal linkage, so the header
 * can be included in several source files.
 */
#pragma once
#include <string_view>

// What players say about combos. Chinese questions are compared without blanks, in upper case; English ones as
// upper-case words with a blank on both sides of each.
namespace tarnivel::coach::phrases {

using Phrase = std::string_view;

// The player does without his ultimate. In Chinese, somebody else's may be meant: see says_without_r.
constexpr Phrase without_r[] = {"不用R",  "不交R",   "不放R", "别算R",  "不用大", "不交大",   "不放大",
                                "别算大", "没有大",  "没大",  "没有R",  "没R",    "大招没好", "大还没好",
                                "大没好", "R还没好", "R没好", "大在CD", "R在CD"};
// The outer blanks keep words whole: " WITHOUT R " isn't found in " WITHOUT RED ". For the same
// reason " WITHOUT ULT " doesn't cover " WITHOUT ULTIMATE ", and both are listed.
constexpr Phrase without_r_in_english[] = {
    " WITHOUT R ",        " WITHOUT MY R ",        " WITHOUT ULT ",   " WITHOUT MY ULT ",
    " WITHOUT ULTIMATE ", " WITHOUT MY ULTIMATE ", " I HAVE NO ULT ", " I HAVE NO R ",
};

// Behind the letter of an ability
constexpr Phrase missed[] = {"没打中", "没命中", "空了", "没中", "打空", "被躲", "MISS", "空"};

// As the whole question, once a combo was told
constexpr Phrase another[] = {"换一套",   "换个连招",    "换一套连招",    "另一套",   "其他连招",    "别的连招",
                              "另一个",   "再来一个",    "再来一套",      "再说一个", "说另一个",    "下一个",
                              "还有别的", "还有其他的",  "换一个",        "换个",     "换一种",      "再换一套",
                              "再换一个", "再来",        "还有",          "还有没有", "有别的",      "有没有别的",
                              "ANOTHER",  "ANOTHER ONE", "ANOTHER COMBO", "NEXT",     "THE NEXT ONE"};
// The phrases for doing without R stand in without_r as well; here they are complete answers, like
// the ones with "想听", "要听" or "听" in front.
constexpr Phrase kind_of_combo[] = {"短连招",       "短打",       "纯技能",       "只用技能",     "最大伤害",
                                    "最大伤害连招", "最快",       "快速击杀",     "最少动作",     "示例连招",
                                    "不用R",        "不交R",      "不放R",        "不用大",       "不交大",
                                    "不放大",       "想听短连招", "要听短连招",   "听短连招",     "想听纯技能",
                                    "要听纯技能",   "听纯技能",   "想听最大伤害", "要听最大伤害", "听最大伤害"};
// "再说一个", "说另一个" and "下一个" are in `another` too, so a match with one of them doesn't tell a plain
// yes from a wish for the next combo.
constexpr Phrase yes[] = {"好",     "好的", "好啊", "好吧",       "好好", "要",     "要的",     "可以",     "可以啊",
                          "可以的", "嗯",   "嗯嗯", "嗯嗯嗯",     "行",   "行啊",   "想",       "想听",     "要听",
                          "说",     "说吧", "来",   "来吧",       "OK",   "没问题", "再说一个", "说另一个", "下一个",
                          "继续",   "YES",  "YEAH", "YES PLEASE", "SURE", "PLEASE", "GO ON"};

// "能秒" is also part of "他能秒我", and " KILL " of " KILL ME ", so a hit doesn't tell whose damage is
// meant.
constexpr Phrase asks_for_damage[] = {"多少伤害", "伤害多少",   "打多少", "多少血", "斩杀",
                                      "秒杀",     "能秒",       "打得过", "蓝量",   "耗蓝",
                                      " DAMAGE ", " HOW MUCH ", " KILL ", " DEAL ", " DEALS "};
// Of a combo, these tell which one he wants.
constexpr Phrase most_damage[] = {" MOST DAMAGE ", " HIGHEST DAMAGE ", " MAX DAMAGE ", " MAXIMUM DAMAGE ",
                                  " BEST DAMAGE "};
// Each of these contains " DEAL " or " DEALS ", so such a question hits asks_for_damage as well,
// although it may be asking for a combo.
constexpr Phrase deals_most[] = {" DEALS MOST ", " DEALS THE MOST ", " DEAL MOST ", " DEAL THE MOST "};
// Here "the max damage" is a figure, unless he asks which combo.
constexpr Phrase combos_figure[] = {" COMBO DO ",  " COMBO DOES ",   " COMBO DEALS ",    " COMBO CAN ",
                                    " DAMAGE MY ", " DAMAGE OF MY ", " DAMAGE FROM MY ", " WITH MY COMBO "};
// " WHICH COMBO DOES THE MOST DAMAGE " contains " COMBO DOES " from combos_figure, but " WHICH "
// shows that he wants a combo and not a number.
constexpr Phrase which_one[] = {" WHICH ", " WHAT COMBO "};
// Some are single characters that turn up in many sentences, such as "说" in "说另一个", so they say
// little without a further hint.
constexpr Phrase asks[] = {"什么", "怎么", "如何", "顺序", "推荐", "教", "说", "给", "有哪些", "哪套", "哪一套"};
// No phrase in these lists has an apostrophe: "what's my combo" fits " WHATS MY COMBO " only once
// its apostrophe is dropped.
constexpr Phrase asks_which_combo[] = {" WHICH COMBO ",    " WHAT COMBO ",  " WHAT IS MY COMBO ",
                                       " WHATS MY COMBO ", " A COMBO ",     " BEST COMBO ",
                                       " HOW DO I COMBO ", " COMBO ORDER ", " COMBOS "};

// The English entries have no outer blanks, so a question that still has its padding equals none
// of them; kill_line has " DOES IT KILL " with blanks for a search inside the text.
constexpr Phrase this_combo[] = {
    "这套伤害多少",     "这套多少伤害",          "这套能打多少", "这套打多少",  "这套斩杀线",     "这套斩杀线多少",
    "这套斩杀线是多少", "这套多少血能秒",        "这套能秒",     "加点燃",      "加上点燃",       "带点燃",
    "带上点燃",         "HOW MUCH DOES IT DEAL", "DOES IT KILL", "WITH IGNITE", "AND WITH IGNITE"};
constexpr Phrase this_combos_damage[] = {"伤害", "斩杀", "多少血", "能秒", "打多少"};

constexpr Phrase kill_line[] = {
    "斩杀线",         "斩杀血量",        "斩杀阈值",      "秒杀线",       "多少血能秒",     "多少血能杀",
    "几成血能秒",     "几成血能杀",      "几成能秒",      "几成能杀",     "能秒",           "能打死",
    "能杀掉",         "能杀死",          "能击杀",        " CAN I KILL ", " DOES IT KILL ", " WILL IT KILL ",
    " DO I KILL ",    " COMBO KILL ",    " COMBO KILLS ", " KILL LINE ",  " HOW LOW ",      " WHAT HEALTH ",
    " WHICH HEALTH ", " KILL THRESHOLD "};
constexpr Phrase kills_although_missed[] = {"能杀", "能带走"};
// With `kills`, this covers wordings that kill_line lacks: "多少血可以杀" contains none of its phrases,
// but has "多少血" and "杀".
constexpr Phrase health[] = {"多少血", "几成血"};
constexpr Phrase kills[] = {"秒", "杀", "斩"};
constexpr Phrase percent[] = {"几成", "百分", "%", " PERCENT "};

// Some entries contain phrases of enemys_damage, such as "对面一套打我" in "对面一套打我多少", so both lists can
// match one question.
constexpr Phrase with_their_abilities[] = {"算上他的技能",     "算上他技能",       "算上对面技能",  "算上对面的技能",
                                           "算上对方技能",     "算上对方的技能",   "加上他的技能",  "加上对面技能",
                                           "加上对方技能",     "考虑他的技能",     "考虑对面技能",  "考虑对方技能",
                                           "对面一套打我多少", "对方一套打我多少", "他一套打我多少"};
constexpr Phrase enemys[] = {"他", "他的", "他用", "对面", "对面的", "对面用", "对方", "对方的", "对方用", "敌人"};
// Each contains "斩杀线", which is in kill_line, so a hit there doesn't yet show that the player's
// own combo is meant.
constexpr Phrase enemys_kill_line[] = {"对面斩杀线", "对面的斩杀线", "对方斩杀线", "对方的斩杀线",
                                       "他的斩杀线", "他斩杀线",     "敌人斩杀线"};
constexpr Phrase enemys_damage[] = {"对面一套打我", "对方一套打我",   "他一套打我",     "敌人一套打我", "对面一套多少",
                                    "对方一套多少", "他一套多少",     "对面技能打我",   "对方技能打我", "他的技能打我",
                                    "他能打我多少", "对面能打我多少", "对方能打我多少", "他能秒我",     "对面能秒我",
                                    "对方能秒我",   "他能杀我",       "对面能杀我",     "对方能杀我",   "他能打死我",
                                    "对面能打死我", "算上对面技能",   "算上对方技能",   "算上他的技能", " KILL ME ",
                                    " KILLS ME ",   " BURST ME ",     " ONE SHOT ME ",  " DEAL TO ME ", " DO TO ME "};
constexpr Phrase about_damage[] = {"打我", "伤害", "多少"};
constexpr Phrase opponents[] = {"对面", "对方", "敌人", "他"};
constexpr Phrase kills_me[] = {"秒我", "杀我", "打死我", "得掉我", "得死我", "带走我"};
constexpr Phrase killers[] = {"", "他", "她", "对面", "对方", "敌人", "人"};
// "单杀" and "一套带走" contain shorter entries; they make a difference only where whole pieces of text
// are compared.
constexpr Phrase killed[] = {"秒", "杀", "打死", "单杀", "带走", "一套带走"};
// "加上" also begins "加上点燃", so on its own it doesn't show that the enemy's abilities are to be
// counted.
constexpr Phrase counts_both[] = {"算上", "加上", "考虑"};

constexpr Phrase only_abilities[] = {"纯技能", "只用技能", "只放技能", " ONLY ABILITIES ", " ABILITIES ONLY "};
constexpr Phrase no_attacks[] = {"不用普攻",          "不普攻",         "不平A", "不要普攻", "不接普攻",
                                 " WITHOUT ATTACKS ", " WITHOUT AUTOS "};
constexpr Phrase short_combo[] = {"短连招", "短打一套", "换血连招", "短打连招", " SHORT COMBO "};
constexpr Phrase full_combo[] = {"完整连招", "完整一套", "全套连招", "最大伤害", " FULL COMBO "};
// Longer than the Ignite phrases in this_combo: "加个点燃" and "WHAT ABOUT IGNITE" are only here.
constexpr Phrase with_ignite[] = {"加点燃",   "加个点燃",    "加上点燃",        "带点燃",
                                  "带上点燃", "WITH IGNITE", "AND WITH IGNITE", "WHAT ABOUT IGNITE"};
// Without blanks around it, "IGNITE" is also found inside a Chinese question, as in "加IGNITE".
constexpr Phrase ignite[] = {"点燃", "引燃", "IGNITE"};
// As the whole question, they go on from the last one.
constexpr Phrase changes[] = {"短连招",     "短打一套", "换血连招", "短打连招", "纯技能",      "只用技能",
                              "只放技能",   "不用普攻", "不普攻",   "不平A",    "不要普攻",    "不接普攻",
                              "完整连招",   "完整一套", "全套连招", "最大伤害", "斩杀线",      "斩杀血量",
                              "几成血能秒", "几成能秒", "能秒",     "能打死",   "DOES IT KILL"};

// English words that the letters of abilities make up
constexpr Phrase ordinary_words[] = {"A",    "WE",  "ARE", "WERE", "WEAR", "AWARE", "AREA",
                                     "RARE", "RAW", "WAR", "EAR",  "ERA",  "AWE",   "REAR"};

}
