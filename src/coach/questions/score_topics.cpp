/*
 * Completes a plan about players, towers, buffs, items or cooldowns with what the wording of the
 * question adds: whose side, what he wishes to know, which tier, lane, level or ability.
 * add_score_topic goes through the topics by the plan's "about" and calls a helper for the larger
 * ones. Later steps read what earlier ones wrote, so their order counts: the side comes first
 * because the wish depends on it, and the ability's slot comes before the step that judges whether
 * a cooldown can be told at all.
 */
#include "coach/questions/score_topics.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/questions/abilities_named.hpp"
#include "coach/questions/purchase_topics.hpp"
#include "coach/questions/said_numbers.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

// English phrases are in upper case with a blank at both ends, as the question has them, so that "
// HIT " isn't found in " WHITE ".
constexpr Phrase ours[] = {"全队",    "大腿",       "抱谁",      "跟着谁",       "带飞",     "我们",        "咱",
                           "我方",    "队友",       "我家",      "自家",         "家里",     "队里",        " OUR ",
                           " OF US ", " OUR TEAM ", " MY TEAM ", " ON MY SIDE ", " ALLIES ", " TEAMMATES ", " FOR US "};
// "Who do I …", where the answer is whom to kill, and not merely who is strong
constexpr Phrase targets[] = {
    "打谁",     "切谁",     "秒谁",    "杀谁",     "集火",   "弄死哪",    "先打",    "先杀",   "先切",     "先秒",
    "先点",     "先钩",     "先勾",    "大谁",     "钩谁",   "勾谁",      "开谁",    "抓谁",   "控谁",     "晕谁",
    "定谁",     "大该丢谁", " FOCUS ", " TARGET ", " KILL ", " HIT ",     " SHOOT ", " R ",    " ATTACK ", " JUMP ",
    " ENGAGE ", " GO FOR ", " STUN ",  " HOOK ",   " ROOT ", " EXHAUST ", " DIVE ",  " BURST "};

void add_side(Json& plan, const QuestionWords& said) {
    // "我们先杀谁" names his team only as the ones who kill, so a target phrase keeps it from becoming
    // the side.
    const bool is_own = said.say(ours) && !said.say(targets);
    // Sets a side only if exactly one is meant; with both or neither the plan keeps what it had.
    if (is_own != said.say(the_enemies)) plan.set("side", is_own ? "ally" : "enemy");
}

// "Who will kill me?" asks whom to fear.
constexpr Phrase fears[] = {"怕",        "防",       "小心",    "威胁",        "秒我",       "杀我",
                            " SCARED ",  " AFRAID ", " WORRY ", " WATCH OUT ", " RUN FROM ", " RUN AWAY ",
                            "躲",        "避开",     "远离",    " DANGEROUS ", " THREAT ",   " KILLS ME ",
                            " KILL ME ", " FEAR ",   " AVOID ", " CAREFUL ",   " WATCH ",    " STAY AWAY "};
// "Whom do I stun?" has a hundred verbs.
constexpr Phrase chooses[] = {" DO I ", " SHOULD I ", " DO WE ", " SHOULD WE ", " WOULD YOU ", "我该", "我应该"};
// These make the one asked about a friend, even where a harmful word stands beside them: "W盾给谁"
// has the "W" of harms, but "盾给" decides.
constexpr Phrase cares[] = {"之誓给",
                            "之誓绑",
                            " KNIGHTS VOW ",
                            "保谁",
                            "护着",
                            "保护",
                            "该保",
                            "护谁",
                            "盾给",
                            "给谁套",
                            "给谁盾",
                            "套谁",
                            "灯笼给",
                            "挂谁",
                            "绑谁",
                            " PROTECT ",
                            " PEEL ",
                            " SHIELD ",
                            " FOLLOW ",
                            " PLAY FOR ",
                            " PLAY AROUND ",
                            " SUPPORT ",
                            " HEAL ",
                            " LINK ",
                            " STICK WITH ",
                            "奶谁",
                            "该奶",
                            "救谁",
                            "罩谁",
                            " SAVE WITH ",
                            " I SIT NEXT TO ",
                            " I STAND NEXT TO ",
                            " I STAY NEAR ",
                            " I STAND NEAR ",
                            " ATTACH ",
                            " LANTERN "};
// What he gives is for a friend, but for what harms: "大给谁", "点燃给谁".
constexpr Phrase gives_to[] = {"给谁", "给哪个"},
                 harms[] = {"大", "点燃", "引燃", "虚弱", "技能", "晕", "控", "钩", "勾", "Q", "W", "E", "R"};
// Asks who plays badly. add_wish sets only "about" for these and stops, so no wish to kill or
// protect is added.
constexpr Phrase weak[] = {"短板",     "谁落后",    " WEAK LINK ", " WEAKEST LINK ", "最弱",
                           "最菜",     "最差",      "在拖",        "拖后腿",         "在送",
                           "一直送",   "在坑",      " BEHIND ",    " WEAKEST ",      " WORST ",
                           " INTING ", " FEEDING ", " FEEDS ",     " KEEPS DYING "};
// Asks who is quickly killed. Unlike the weak ones these go on to a wish, so "谁脆" becomes
// "weakest" with "kill".
constexpr Phrase easy[] = {
    "哪个脆",      "哪个比较脆",      "最脆",          "谁脆",         "更脆",      "好杀",     "容易死",
    "最软",        " SQUISHY ",       " SQUISHIER ",   " SQUISHIEST ", " SOFTEST ", " EASIER ", " EASIEST ",
    " EASY KILL ", " DIES QUICKEST ", " DIES FASTER ", " DIES FIRST "};

// What he wants of the strongest or weakest: to kill or to protect them
void add_wish(Json& plan, const QuestionWords& said) {
    constexpr Phrase shelters[] = {" STAND BEHIND ", " STAY BEHIND ", " HIDE BEHIND ", "站谁后", "躲谁后", "站在谁后"};
    // Has to come before the weak phrases, as " STAY BEHIND " contains their " BEHIND ".
    if (said.say(shelters)) {
        plan.set("side", "ally");
        return plan.set("wish", "front"), void();
    }
    if (said.say(weak)) return plan.set("about", "weakest"), void();
    if (said.say(easy)) plan.set("about", "weakest");
    // harms has single letters that turn up in almost any English question, so it counts only
    // together with a phrase of giving. "点燃给谁" is a harm, while "蓝给谁" is a gift to a friend.
    const bool is_gift = said.say(gives_to), is_harm = is_gift && said.say(harms) && !said.say(cares),
               is_for_friend = said.say(cares) || (is_gift && !is_harm);
    // Has to be set before the wish is chosen below, which reads the side.
    if (is_for_friend) plan.set("side", "ally");
    // A fear cancels the choice: " WHO DO I AVOID " has " DO I " but gets no wish to kill.
    const bool is_choice = is_harm || said.say(easy) || ((said.say(targets) || said.say(chooses)) && !said.say(fears));
    // A side that is still open counts as the enemy's here, so the wish is "kill".
    if (is_for_friend || is_choice) plan.set("wish", std::as_const(plan)["side"] == Json("ally") ? "protect" : "kill");
}

// Which of the towers: "is our bot inhibitor turret still there?"
void add_tower(Json& plan, const QuestionWords& said) {
    constexpr Phrase left[] = {"还剩", "还有几", "剩几", " LEFT ", " REMAINING ", " STILL "};
    constexpr Phrase base[] = {"高地", "水晶塔", " INHIB ", " INHIBITOR ", " BASE ", " T3 "},
                     inner[] = {"二塔", " INNER ", " SECOND ", " T2 "},
                     outer[] = {"一塔", "外塔", " OUTER ", " FIRST ", " T1 "}, nexus[] = {"门牙", "基地塔", " NEXUS "};
    if (said.say(left)) plan.set("wish", "left");
    // If several tiers are named, the first in this order wins, from the nexus outwards. "Is our
    // bot inhibitor turret still there?" gives "base", and " STILL " has set the wish "left"
    // above.
    const std::string_view tier = said.say(nexus)   ? "nexus"
                                  : said.say(base)  ? "base"
                                  : said.say(inner) ? "inner"
                                  : said.say(outer) ? "outer"
                                                    : "";
    // Without a named tier the key stays as it was, and no empty one is written.
    if (!tier.empty()) plan.set("tier", tier);
}

constexpr Phrase baron[] = {"大龙", "男爵", " BARON ", " NASH "}, dragon[] = {"小龙", " DRAGON ", " DRAKE ", " DRAG "};

// Whose buff, and whether he wants to know how long it takes or what is left of it
void add_buff(Json& plan, const QuestionWords& said) {
    constexpr Phrase elder[] = {"远古", "长老", " ELDER "},
                     of_camps[] = {"蓝BUFF", "红BUFF", "蓝BUF", "红BUF", " BLUE ", " RED "};
    constexpr Phrase lasts[] = {"持续", " LAST ", " LASTS ", " DURATION "},
                     still[] = {"还", " LEFT ", " STILL ", " MORE "};
    // Baron goes before the elder dragon if both are named, and camps count only if neither is.
    if (said.say(baron) || said.say(elder))
        plan.set("objective", said.say(baron) ? "baron" : "elder");
    else if (said.say(of_camps))
        plan.set("objective", "camp");
    // "大龙持续多久" asks for the whole length. With "还" in it he asks what is left, and the wish isn't
    // set.
    if (said.say(lasts) && !said.say(still)) plan.set("wish", "length");
}

// "我" is found in "我们" too, so a question about his whole team counts as his own in add_ability.
constexpr Phrase own[] = {"我", " MY ", " I ", " MINE "};

// Of which ability he wants to know the time
void add_ability(Json& plan, const QuestionWords& said) {
    constexpr Phrase others[] = {"包裹",      "大包",       "偷一次",        "能飞",       "能不能飞",   "第四枪",
                                 " PACKAGE ", " 4TH SHOT ", " FOURTH SHOT ", " COME TOP ", " COME MID ", " COME BOT "},
                     length[] = {"冷却", "CD", " COOLDOWN ", " COOLDOWNS ", " CDS "};
    if (said.say(others)) return plan.set("family", "not_question"), void();  // no ability's time tells that
    // Without a word for the cooldown's length he wants to know whether it's up.
    if (!said.say(length)) plan.set("wish", "ready");
    const Json& known = plan;
    // An effect is only looked for if no slot is known, so a named slot is never joined by a
    // second description.
    if (const std::string_view effect = effect_named(said); !known["slot"].is_text() && !effect.empty())
        plan.set("effect", effect);
    // "The cage" or "who of them has no ult": it isn't his own, and nobody knows whose.
    const bool is_named = known["targetRef"].is_text() || known["allyRef"].is_text();
    // Reads the effect that may just have been set above, so an ability named only by what it does
    // is known too.
    const bool is_known = known["slot"].is_text() || known["effect"].is_text();
    // With nobody named and no word for himself, the question stands only if the ability is known
    // and no enemy phrase is said. " WHO OF THEM HAS NO ULT " fails by " THEM ".
    if (!is_named && !said.say(own) && (!is_known || said.say(the_enemies))) plan.set("family", "not_question");
}

// Turns a question about the dead into one about who is alive.
constexpr Phrase living[] = {"活着", "还剩几", "剩几", "剩多少", " ALIVE ", " LEFT ", " STILL UP "};
constexpr Phrase how_many[] = {"几层", "多少层", " HOW MANY "};
// Makes a question about a known spell one about its cooldown.
constexpr Phrase how_long[] = {"几秒", "多久", "冷却", "转好", "CD", " HOW LONG ", " COOLDOWN ", " COOLDOWNS "};
// With one of these he asks who is near a place, so Baron or the dragon isn't taken for what the
// missing enemies are doing.
constexpr Phrase nearby[] = {"有人",   "附近",    "旁边",     "那边",     "边上",     "蹲",
                             " NEAR ", " CLOSE ", " AROUND ", " ANYONE ", " ANYBODY "};
constexpr Phrase own_flash[] = {"我闪", "我的闪", "自己的闪", " MY FLASH ", " MY F ", " OWN FLASH "};

}

void add_score_topic(Json& plan, const QuestionWords& said) {
    constexpr Phrase money[] = {"经济", "钱", " GOLD ", " MONEY ", " RICHER "};
    // Comes first because the steps for items and the strongest player read the side.
    add_side(plan, said);
    // This is the plan itself and not a copy, so each change below shows in it at once.
    const Json& known = plan;
    const bool is_own = one_of(known["wish"], {"front", "follow"}) || one_of(known["trait"], {"engage", "peel"});
    // The front line is his own team's even if the wording gave the enemy's side. The other wishes
    // and traits here only fill a side that is still open.
    if ((is_own && !known["side"].is_text()) || known["wish"] == Json("front")) plan.set("side", "ally");
    // "Do we have enough CC?"
    if (one_of(known["about"], {"trait", "damage_kind"}) && said.say(his_team) && !said.say(the_enemies))
        plan.set("side", "ally");
    if (known["about"] == Json("towers")) add_tower(plan, said);
    if (known["about"] == Json("buffs")) add_buff(plan, said);
    // The wishes for gold and for a count replace one that the plan already had.
    if (known["about"] == Json("lead") && said.say(money)) plan.set("wish", "gold");
    if (known["about"] == Json("plates") && said.say(how_many)) plan.set("wish", "count");
    // "Is Mundo going to carry?"
    const bool is_of_friend = known["allyRef"].is_text() && !known["targetRef"].is_text();
    // Sets the side before add_wish runs, so that a choice about a named friend becomes "protect".
    // A target or fear phrase leaves the side alone.
    if (known["about"] == Json("strongest") && is_of_friend && !said.say(targets) && !said.say(fears))
        plan.set("side", "ally");
    if (known["about"] == Json("strongest") && !known["wish"].is_text()) {
        // Has to come after is_of_friend is worked out, or a question that names an enemy beside a
        // friend would count as one about the friend alone.
        plan.erase("targetRef");  // "whom of them do I follow?"
        add_wish(plan, said);
    }
    if (known["about"] == Json("dead") && said.say(living)) plan.set("wish", "alive");
    // Only 6, 11 and 16 can come from this, the levels that ultimate_level_said knows.
    if (const auto level = ultimate_level_said(said); known["about"] == Json("level") && level)
        plan.set("level", *level);
    // With two lanes named, or none, the lane stays open, since one entry couldn't hold the
    // answer.
    if (const auto named = lanes_named(said); one_of(known["about"], {"lanes", "towers"}) && named.size() == 1)
        plan.set("lane", named.front());
    // His own flash becomes the spell, which also keeps add_ability from running below.
    if (known["about"] == Json("cooldown") && !known["spell"].is_text() && said.say(own_flash))
        plan.set("spell", "flash");
    if (known["about"] == Json("items") && known["side"] == Json("enemy") && !known["targetRef"].is_text())
        plan.erase("allyRef");  // "Rumble is AP, do they have magic resist?"
    // Runs after the friend's name has been dropped, so add_category gets the plan without it.
    if (known["about"] == Json("items")) add_category(plan, said);
    // A price question ends here, so no cooldown, objective or slot is added to it by the steps
    // below.
    if (asks_for_price(plan, said)) return be_about_price(plan, said);
    if (known["about"] == Json("spells") && known["spell"].is_text() && said.say(how_long))
        plan.set("about", "cooldown");
    // "Are they doing Baron?", but not "is anybody near Baron?"
    if (known["about"] == Json("missing") && !said.say(nearby) && (said.say(baron) || said.say(dragon)))
        plan.set("objective", said.say(baron) ? "baron" : "dragon");
    // "Whom does my ult kill?" is asked of enemies, whomever it's for otherwise.
    constexpr Phrase kills[] = {"秒", "杀", " KILL ", " BURST ", " ONE SHOT ", " ONESHOT "};
    // Needs "about" to be still "strongest": add_wish may have made it "weakest" by now, and then
    // a named ability does set the slot.
    const bool is_victim = known["about"] == Json("strongest") && said.say(kills);
    // Has to stand before add_ability, which looks for an effect only without a slot and counts an
    // ability with one as known.
    if (const std::string_view slot = ability_named(said); !slot.empty() && !is_victim) plan.set("slot", slot);
    // A spell's cooldown needs no ability, so this is only for questions without a spell,
    // including those where own_flash found none.
    if (known["about"] == Json("cooldown") && !known["spell"].is_text()) add_ability(plan, said);
}

}
