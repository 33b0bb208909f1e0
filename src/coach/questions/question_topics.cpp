#include "coach/questions/question_topics.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/questions/question_words.hpp"
#include "coach/questions/said_numbers.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

constexpr Phrase dive[] = {"越塔",
                           "越不越",
                           "越他",
                           "能越",
                           "敢越",
                           "去越",
                           "一起越",
                           "越吗",
                           "越一波",
                           "塔下杀",
                           "塔下强杀",
                           "塔底下杀",
                           "塔下那个",
                           "塔底下那个",
                           "扛塔",
                           "抗塔",
                           " DIVE ",
                           " DIVING ",
                           " DIVES ",
                           " UNDER TOWER ",
                           " UNDER THEIR TOWER ",
                           " UNDER HER TOWER ",
                           " UNDER HIS TOWER ",
                           " UNDER TURRET ",
                           " UNDER THEIR TURRET ",
                           " UNDER HER TURRET ",
                           " UNDER HIS TURRET "};
// Or he asks about his own tower.
constexpr Phrase dives_me[] = {"越我",      "越塔杀我",     "被越",         "我躲",         "躲塔下是",
                               " DIVE ME ", " DIVE US ",    " DIVED ",      " SIT UNDER ",  " SITTING UNDER ",
                               " I STAY ",  " STAY UNDER ", " FARM UNDER ", " HIDE UNDER ", " HUG "};

constexpr Phrase ours[] = {"全队",    "大腿",       "抱谁",      "跟着谁",       "带飞",     "我们",        "咱",
                           "我方",    "队友",       "我家",      "自家",         "家里",     "队里",        " OUR ",
                           " OF US ", " OUR TEAM ", " MY TEAM ", " ON MY SIDE ", " ALLIES ", " TEAMMATES ", " FOR US "};
// "Who do I …", where the answer is whom to kill, and not merely who is strong
constexpr Phrase targets[] = {
    "打谁",     "切谁",     "秒谁",    "杀谁",     "集火",   "弄死哪",    "先打",    "先杀",   "先切",     "先秒",
    "先点",     "先钩",     "先勾",    "大谁",     "钩谁",   "勾谁",      "开谁",    "抓谁",   "控谁",     "晕谁",
    "定谁",     "大该丢谁", " FOCUS ", " TARGET ", " KILL ", " HIT ",     " SHOOT ", " R ",    " ATTACK ", " JUMP ",
    " ENGAGE ", " GO FOR ", " STUN ",  " HOOK ",   " ROOT ", " EXHAUST ", " DIVE ",  " BURST "};
// "Who will kill me?" asks whom to fear.
constexpr Phrase fears[] = {"怕",        "防",       "小心",    "威胁",        "秒我",       "杀我",
                            " SCARED ",  " AFRAID ", " WORRY ", " WATCH OUT ", " RUN FROM ", " RUN AWAY ",
                            "躲",        "避开",     "远离",    " DANGEROUS ", " THREAT ",   " KILLS ME ",
                            " KILL ME ", " FEAR ",   " AVOID ", " CAREFUL ",   " WATCH ",    " STAY AWAY "};
// "Whom do I stun?" has a hundred verbs.
constexpr Phrase chooses[] = {" DO I ", " SHOULD I ", " DO WE ", " SHOULD WE ", " WOULD YOU ", "我该", "我应该"};
constexpr Phrase cares[] = {"之誓给",
                            "之誓绑",
                            " KNIGHTS VOW ",
                            "保谁",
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
                            " ATTACH ",
                            " LANTERN "};
// What he gives is for a friend, but for what harms: "大给谁", "点燃给谁".
constexpr Phrase gives_to[] = {"给谁", "给哪个"},
                 harms[] = {"大", "点燃", "引燃", "虚弱", "技能", "晕", "控", "钩", "勾", "Q", "W", "E", "R"};

constexpr Phrase weak[] = {"短板",     "谁落后",    " WEAK LINK ", " WEAKEST LINK ", "最弱",
                           "最菜",     "最差",      "在拖",        "拖后腿",         "在送",
                           "一直送",   "在坑",      " BEHIND ",    " WEAKEST ",      " WORST ",
                           " INTING ", " FEEDING ", " FEEDS ",     " KEEPS DYING "};
constexpr Phrase easy[] = {
    "最脆",          "谁脆",         "更脆",      "好杀",     "容易死",    "最软",        " SQUISHY ",
    " SQUISHIER ",   " SQUISHIEST ", " SOFTEST ", " EASIER ", " EASIEST ", " EASY KILL ", " DIES QUICKEST ",
    " DIES FASTER ", " DIES FIRST "};

constexpr Phrase resistances[] = {"护甲",     "魔抗", "抗性",           "布甲鞋",      "水银鞋", " ARMOR ",
                                  " ARMOUR ", " MR ", " MAGIC RESIST ", " STEELCAPS ", " TABIS "};
constexpr Phrase magic_resist[] = {"魔抗", " MR ", " MAGIC RESIST "};
constexpr Phrase magic_resist_items = "魔抗装备（含魔抗鞋）";
constexpr Phrase their_resistances[] = {"对面魔抗", "对面护甲", "他们魔抗", "他们护甲",      "谁出护甲",
                                        "谁出魔抗", "谁出了",   "有人出",   " DO THEY HAVE "};
constexpr Phrase armor_items = "护甲装备（含护甲鞋）", armor[] = {"护甲", " ARMOR ", " ARMOUR "};
// Then it is about what to deal, and not about what to withstand.
constexpr Phrase offense[] = {"法穿",           "穿透",          "破甲",       "穿甲",          "还是输出",
                              "还是出输出",     "还是伤害",      " PEN ",      " PENETRATION ", " VOID STAFF ",
                              " LAST WHISPER ", " MORE DAMAGE ", " OR DAMAGE "};
constexpr Phrase attack_speed[] = {"攻速", " BERSERKERS ", " ZERKERS "};
constexpr Phrase living[] = {"活着", "还剩几", "剩几", "剩多少", " ALIVE ", " LEFT ", " STILL UP "};

constexpr Phrase either[] = {" WHICH ", " OR TOP ", " OR MID ", " OR BOT ", "还是上",
                             "还是中",  "还是下",   "哪路",     "哪边"};

// "At 6", "if they get Elder", "once I have boots": it isn't about this moment, unless he says that he is there.
constexpr Phrase this_time[] = {"这个等级", "现在", " IM AT ", " I AM AT ", " NOW "}, at_rank[] = {" AT RANK "};
constexpr Phrase other_times[] = {
    "级的时候",     "级跟",         "级能",        "级打",         "级后",          "级以后",         "前期",
    "对线期",       "要是他们",     "要是对面",    "要是再",       "要是我们",      "如果他们",       "如果对面",
    "如果我们",     "如果再",       "下波团",      "下一波团",     " AT LEVEL ",    " WHAT LEVEL ",   " AT LVL ",
    " AT SIX ",     " EARLY ",      " LATER ",     " LATE GAME ",  " IF THEY GET ", " IF THEY TAKE ", " IF THEY WIN ",
    " IF WE GET ",  " IF WE TAKE ", " IF WE WIN ", " IF WE LOSE ", " IF I GET ",    " IF I HIT ",     " AFTER WE ",
    " AFTER THIS ", " ONCE WE ",    " ONCE I ",    " WHEN I HIT ", " WHEN I GET ",  " NEXT FIGHT "};

constexpr Phrase comes_back[] = {"死多久",  "复活",       "几秒活",    "多久活",    "时候活",     "候起来",  "久起来",
                                 "秒起来",  "起来了",     "活了",      "活着",      "死了",       "还要躺",  "还躺",
                                 "才活",    " DEAD ",     " ALIVE ",   " RESPAWN ", " RESPAWNS ", " DEATH ", " GROUND ",
                                 " FLOOR ", " UP AGAIN ", " BACK UP ", " FEET "};

// Whoever says that of nobody and nothing means himself.
constexpr Phrase revives[] = {"复活", " RESPAWN "},
                 monsters[] = {"龙",       "先锋",    "虫",          "男爵",        "蟹",         "水晶",
                               " DRAGON ", " DRAKE ", " BARON ",     " NASH ",      " ELDER ",    " HERALD ",
                               " GRUBS ",  " INHIB ", " SCUTTLE ",   " DRAG ",      " NASHOR ",   " SHELLY ",
                               " RIFT ",   " GRUB ",  " VOIDGRUBS ", " INHIBITOR ", " OBJECTIVE "};

constexpr Phrase returns[] = {" BACK ", " ALIVE ", " DEAD ", "回来", "复活", "起来", "活"};

// Then it is about all who live, whoever else is named: "Garen's splitting, can we fight 4v5?"
constexpr Phrase everybody[] = {"三打", "四打",        "五打",         "3打",    "4打",   "5打", "接团",
                                "打团", "团战",        "开团",         "死了",   "挂了",  " 3V", " 4V",
                                " 5V",  " TEAMFIGHT ", " TEAM FIGHT ", " DEAD ", " DIED "};

// "Braum stuns him, is he dead?" asks about these alone.
constexpr Phrase would_die[] = {" IS HE DEAD ", " IS SHE DEAD ", " IS THAT DEAD ", " ARE THEY DEAD "};

// Nobody of his team is left to help him.
constexpr Phrase last_alive[] = {"就剩我",
                                 "只剩我",
                                 "就我活着",
                                 "就我一个活",
                                 "只有我活",
                                 "队友全死",
                                 "队友都死",
                                 "队友死光",
                                 "队友全没",
                                 " REST OF MY TEAM ",
                                 " REST OF THE TEAM ",
                                 " REST OF US ",
                                 " MY TEAM IS DEAD ",
                                 " MY TEAMS DEAD ",
                                 " MY WHOLE TEAM ",
                                 " LAST ONE ALIVE ",
                                 " ONLY ONE ALIVE ",
                                 " ONLY ONE LEFT ",
                                 " ONLY IM ALIVE "};

constexpr Phrase costs[] = {"够",
                            "差多少",
                            "还差",
                            "差几百",
                            "多少钱",
                            "差两百",
                            " AFFORD ",
                            " ENOUGH ",
                            " MORE FOR ",
                            " NEED FOR ",
                            " GOLD FOR ",
                            " GOLD TILL ",
                            " AM I OFF ",
                            "能出",
                            "买得起",
                            "出得起",
                            " MONEY FOR ",
                            " COST ",
                            " COSTS ",
                            " PRICE ",
                            " SHORT ",
                            "能买",
                            "够买",
                            "买了没",
                            " CAN I BUY ",
                            " CAN I GET ",
                            " HOW MUCH GOLD ",
                            " WHEN DO I GET ",
                            " WHEN CAN I GET "};
constexpr Phrase sells[] = {"卖", " SELL ", " SELLING "}, elixirs[] = {"合剂", "药剂", " ELIXIR ", " ELIXIRS "};
constexpr Phrase price[] = {" HOW MUCH IS ", " HOW MUCH ARE ", "多少钱"};
constexpr Phrase whole_price[] = {" HOW MUCH IS ", " HOW MUCH ARE ", " COST ", " COSTS ", " PRICE ", "多少钱"},
                 lacks[] = {"差",    "还要",   "还需",    "够",      " MORE ",   " NEED ",
                            " OFF ", " TILL ", " UNTIL ", " SHORT ", " ENOUGH ", " AFFORD "};
// What an item does stands in the shop, and what an ability does nobody here can tell.
constexpr Phrase gives[] = {" GIVE ", " GIVES ", " STACK WITH ", "什么效果", "啥效果", "什么属性", "什么被动"},
                 gives_me[] = {" GIVE ME ", " GIVE US ", " GIVE UP ", " WHAT GIVES ", " ITEM GIVES ", " ITEMS GIVE "};
constexpr Phrase mechanics[] = {" PASSIVE ", "被动"},
                 recharges[] = {"攒", "充能", " RECHARGE ", " RECHARGES ", " CHARGES "},
                 uses[] = {"时候用", "时候交", " WHEN SHOULD I USE ", " WHEN DO I USE ", " WHEN TO USE "};

constexpr Phrase leaves[] = {"消失",     "时候走",    "时候没",     "几分没",    "待多久",       " LEAVE ",
                             " LEAVES ", " DESPAWN ", " DESPAWNS ", " STAYING ", " AROUND FOR ", " UNTIL WHEN "};

constexpr Phrase safe[] = {"安全", "危险", "会不会被", " SAFE "};
constexpr Phrase recall[] = {"回城", "回家", " RECALL ", " BASE ", " GO BACK "};

constexpr Phrase no_mana[] = {"没蓝", "蓝空", "蓝也空", "蓝都空", "没有蓝", " NO MANA ", " OOM ", " OUT OF MANA "};

constexpr Phrase they_end[] = {"对面能",     "对面会",      "对面要是",   "他们能",        "他们会",    "他们要是",
                               "一波我们",   "被一波",      " CAN THEY ", " WILL THEY ",   " DO THEY ", " COULD THEY ",
                               " ARE THEY ", " ENEMY CAN ", " THEY WIN ", " THEY CAN END "};
constexpr Phrase or_ends[] = {" OR END ", " OR JUST END ", "还是一波", "还是直接一波", "还是推水晶"};

constexpr Phrase how_many[] = {"几层", "多少层", " HOW MANY "};
constexpr Phrase brings[] = {"该带", "要不要带", "要带", " SHOULD I BRING ", " DO I BRING ", " SHOULD I TAKE "};
constexpr Phrase we[] = {"我们", "咱", " WE "};
constexpr Phrase how_long[] = {"几秒", "多久", "冷却", "转好", "CD", " HOW LONG ", " COOLDOWN ", " COOLDOWNS "};
constexpr Phrase nearby[] = {"有人",   "附近",    "旁边",     "那边",     "边上",     "蹲",
                             " NEAR ", " CLOSE ", " AROUND ", " ANYONE ", " ANYBODY "};
constexpr Phrase own[] = {"我", " MY ", " I ", " MINE "};
constexpr Phrase own_flash[] = {"我闪", "我的闪", "自己的闪", " MY FLASH ", " MY F ", " OWN FLASH "};
constexpr Phrase baron[] = {"大龙", "男爵", " BARON ", " NASH "}, dragon[] = {"小龙", " DRAGON ", " DRAKE ", " DRAG "};

// "The woman with the bird" is somebody whom he knows by sight, and nobody can tell who.
constexpr Phrase described[] = {"的女的",       "的男的",         "的法师",      "的射手",     "的坦克",
                                "的刺客",       "的妹子",         "的胖子",      "的老头",     "的家伙",
                                " WOMAN WITH ", " GIRL WITH ",    " LADY WITH ", " MAN WITH ", " GUY WITH ",
                                " DUDE WITH ",  " THE ONE WITH ", " GUY WHO ",   " ONE WHO "};
constexpr Phrase his_opponent[] = {"他",      "对位",   "对手",   "对线",    "对面",   " HE ",   " HIM ",
                                   " HIS ",   " HES ",  " SHE ",  " HER ",   " SHES ", " HERS ", " OPPONENT ",
                                   " LANER ", " THEY ", " THEM ", " THEIR ", " ENEMY "};

// "Q" … "R"; in Chinese without the blanks around them. Empty for none
std::string_view ability_named(const QuestionWords& said) {
    constexpr Phrase slots[] = {"Q", "W", "E", "R"};
    const auto is_letter = [&](std::size_t at) {
        return at < said.all.size() && is_ascii_letter(static_cast<unsigned char>(said.all[at]));
    };
    for (const Phrase slot : slots)
        for (std::size_t at = said.all.find(slot); at != std::string::npos; at = said.all.find(slot, at + 1))
            if (!is_letter(at + 1) && (at == 0 || !is_letter(at - 1))) return slot;
    // "大树" and "大嘴" are champions, and Corki's "大包" is no ultimate.
    constexpr Phrase others[] = {"概", "龙", "包", "形", "家", "哥", "佬", "树", "嘴", "虫", "头"};
    constexpr Phrase big = "大";
    for (std::size_t at = said.all.find(big); at != std::string::npos; at = said.all.find(big, at + 1)) {
        const std::string_view rest = std::string_view(said.all).substr(at + big.size());
        if (std::ranges::none_of(others, [&](Phrase word) { return rest.starts_with(word); })) return "R";
    }
    return "";
}

// Who names nobody that is known is answered about his own opponent, and has to learn that.
void doubt_target(Json& plan, const QuestionWords& said) {
    if (std::as_const(plan)["assassinTargetExplicit"] != Json(false)) return;
    if (said.say(described))
        plan.set("about", "unknown_player");
    else if (!said.say(his_opponent))
        plan.set("isTargetAssumed", true);
}

// What he says himself of his state holds, whatever the game told a moment ago.
void add_state(Json& plan, const QuestionWords& said) {
    const auto health = said.say(his_opponent) ? std::nullopt : health_said(said);
    if (health) plan.set("ownHealth", *health);
    if (said.say(no_mana)) plan.set("hasNoMana", true);
}

// "Can I 1v2?" is about a fight of three, whomever else it names.
void add_sides(Json& plan, const QuestionWords& said) {
    const auto sides = sides_said(said);
    if (!sides || (sides->own == 1 && sides->enemy == 1)) return;
    if (sides->own == 0 && said.say(everybody)) return;  // "they're both dead, can we fight?"
    const Json& known = plan;
    if (known["about"] != Json("group") && known["assassinTargetExplicit"] == Json(true))
        plan.set("players", Json::array({known["targetRef"]}));
    plan.set("about", "group");
    plan.set("sides", Json::object({{"own", sides->own}, {"enemy", sides->enemy}}));
}

// Chinese has no borders between words: in "能出中娅" the item hides behind what was read before it.
std::string hidden_item(const Said& question) {
    const std::string text =
        sentences::without_choices(sentences::without_champions(question.question, question.sentence));
    for (std::string_view rest = text; !rest.empty(); rest.remove_prefix(first_characters(rest, 1).size()))
        if (const auto read = sentences::read_question(rest, {}); !read.empty())
            if (std::string item = sentences::item_called(read.front()); !item.empty()) return item;
    return {};
}

// By a name that only players use; the longest counts: "大饮魔刀" isn't "饮魔刀".
std::string nicknamed_item(const QuestionWords& said) {
    static const Json nicknames = json_resource("game/item_nicknames.json");
    std::string longest, found;
    for (const auto& [item, names] : nicknames.members())
        for (const Json& name : names.items()) {
            const std::string phrase = fmt::format(fmt::runtime(said.is_chinese ? "{}" : " {} "), text_of(name));
            if (phrase.size() <= longest.size() || !said.all.contains(phrase)) continue;
            longest = phrase;
            found = item;
        }
    return found;
}

// "Who wins bot lane at 6?"
bool says_level(const QuestionWords& said) {
    constexpr int highest = 18;
    for (int level = 1; level <= highest; ++level) {
        const std::string phrase = fmt::format(" AT {} ", level);
        if (const std::size_t at = said.all.find(phrase); at != std::string::npos)
            return !std::string_view(said.all).substr(at + phrase.size()).starts_with("MIN");
    }
    return false;
}

// "Do I beat her at level 3?", asked at level 9: only a judgement of the present can be given.
bool is_about_other_time(const Json& plan, const QuestionWords& said) {
    const bool is_judged = one_of(plan["family"], {"fight_assessment", "objective_fight"}) ||
                           one_of(plan["about"], {"comparison", "lead", "lanes", "end"});
    const bool is_other = said.say(other_times) || says_level(said);
    return (is_judged && is_other && !said.say(this_time)) || said.say(at_rank);
}

void add_item(Json& plan, const QuestionWords& said) {
    const Json& known = plan;
    const bool is_purchase =
        known["family"] == Json("next_item") || (known["family"] == Json("not_question") && said.say(costs));
    if (!is_purchase || known["item"].is_text()) return;
    if (const std::string item = nicknamed_item(said); !item.empty()) {
        plan.set("family", "next_item");
        plan.set("item", item);
    }
}

void add_side(Json& plan, const QuestionWords& said) {
    const bool is_own = said.say(ours) && !said.say(targets);
    if (is_own != said.say(the_enemies)) plan.set("side", is_own ? "ally" : "enemy");
}

// What he wants of the strongest or weakest: to kill or to protect them
void add_wish(Json& plan, const QuestionWords& said) {
    constexpr Phrase shelters[] = {" STAND BEHIND ", " STAY BEHIND ", " HIDE BEHIND ", "站谁后", "躲谁后", "站在谁后"};
    if (said.say(shelters)) {
        plan.set("side", "ally");
        return plan.set("wish", "front"), void();
    }
    if (said.say(weak)) return plan.set("about", "weakest"), void();
    if (said.say(easy)) plan.set("about", "weakest");
    const bool is_gift = said.say(gives_to), is_harm = is_gift && said.say(harms) && !said.say(cares),
               is_for_friend = said.say(cares) || (is_gift && !is_harm);
    if (is_for_friend) plan.set("side", "ally");
    const bool is_choice = is_harm || said.say(easy) || ((said.say(targets) || said.say(chooses)) && !said.say(fears));
    if (is_for_friend || is_choice) plan.set("wish", std::as_const(plan)["side"] == Json("ally") ? "protect" : "kill");
}

bool is_about_mechanics(const Json& plan, const QuestionWords& said) {
    if (plan["family"] == Json("next_item")) return said.say(gives) && !said.say(gives_me);
    if (one_of(plan["about"], {"strongest", "comparison"})) return said.say(mechanics);
    return plan["about"] == Json("cooldown") && (said.say(recharges) || said.say(uses));
}

bool asks_for_own_respawn(const Json& plan, const QuestionWords& said) {
    if (!said.say(revives) || said.say(monsters) || said.say(his_opponent)) return false;
    if (plan["about"] == Json("respawn") && plan["family"] == Json("scoreboard"))
        return !plan.contains("wish") && !plan.contains("allyRef") && !plan.contains("targetRef");
    return plan["family"] == Json("objective_timer") ||
           (plan["family"] == Json("whereabouts") && plan["assassinTargetExplicit"] == Json(false));
}

void be_about(Json& plan, std::string_view family, std::string_view topic) {
    plan.set("family", family);
    plan.set("about", topic);
}

// What an item costs, or what of it he lacks
void be_about_price(Json& plan, const QuestionWords& said) {
    be_about(plan, "next_item", "price");
    if (said.say(whole_price) && !said.say(lacks)) plan.set("wish", "price");
}

// Which of the towers: "is our bot inhibitor turret still there?"
void add_tower(Json& plan, const QuestionWords& said) {
    constexpr Phrase left[] = {"还剩", "还有几", "剩几", " LEFT ", " REMAINING ", " STILL "};
    constexpr Phrase base[] = {"高地", "水晶塔", " INHIB ", " INHIBITOR ", " BASE ", " T3 "},
                     inner[] = {"二塔", " INNER ", " SECOND ", " T2 "},
                     outer[] = {"一塔", "外塔", " OUTER ", " FIRST ", " T1 "}, nexus[] = {"门牙", "基地塔", " NEXUS "};
    if (said.say(left)) plan.set("wish", "left");
    const std::string_view tier = said.say(nexus)   ? "nexus"
                                  : said.say(base)  ? "base"
                                  : said.say(inner) ? "inner"
                                  : said.say(outer) ? "outer"
                                                    : "";
    if (!tier.empty()) plan.set("tier", tier);
}

// Whose buff, and whether he wants to know how long it takes or what is left of it
void add_buff(Json& plan, const QuestionWords& said) {
    constexpr Phrase elder[] = {"远古", "长老", " ELDER "};
    constexpr Phrase lasts[] = {"持续", " LAST ", " LASTS ", " DURATION "},
                     still[] = {"还", " LEFT ", " STILL ", " MORE "};
    if (said.say(baron) || said.say(elder)) plan.set("objective", said.say(baron) ? "baron" : "elder");
    if (said.say(lasts) && !said.say(still)) plan.set("wish", "length");
}

// An ability by what it does: "is Lux's root up?"
void add_effect(Json& plan, const QuestionWords& said) {
    struct Effect {
        std::string_view name;
        std::vector<Phrase> phrases;
    };
    static const Effect effects[] = {{"passive", {"被动", " PASSIVE "}},
                                     {"shield", {"盾", " SHIELD "}},
                                     {"stun", {"晕", " STUN "}},
                                     {"root", {"定身", "禁锢", "捆", " ROOT ", " SNARE ", " BIND "}},
                                     {"pull", {"钩", "勾", " HOOK ", " PULL ", " GRAB "}},
                                     {"knockup", {"击飞", "顶", " KNOCKUP ", " KNOCK UP "}},
                                     {"fear", {"恐惧", " FEAR "}},
                                     {"charm", {"魅惑", " CHARM "}},
                                     {"taunt", {"嘲讽", " TAUNT "}},
                                     {"silence", {"沉默", " SILENCE "}},
                                     {"sleep", {"睡", " SLEEP "}},
                                     {"polymorph", {"变羊", " POLYMORPH "}},
                                     {"blind", {"致盲", " BLIND "}},
                                     {"heal", {"奶", "回血", " HEAL "}}};
    for (const Effect& effect : effects)
        if (said.say(effect.phrases)) return plan.set("effect", effect.name), void();
}

void add_score_topic(Json& plan, const QuestionWords& said) {
    constexpr Phrase money[] = {"经济", "钱", " GOLD ", " MONEY ", " RICHER "};
    add_side(plan, said);
    const Json& known = plan;
    const bool is_own = one_of(known["wish"], {"front", "follow"}) || one_of(known["trait"], {"engage", "peel"});
    if ((is_own && !known["side"].is_text()) || known["wish"] == Json("front")) plan.set("side", "ally");
    // "Do we have enough CC?"
    if (one_of(known["about"], {"trait", "damage_kind"}) && said.say(we) && !said.say(the_enemies))
        plan.set("side", "ally");
    if (known["about"] == Json("towers")) add_tower(plan, said);
    if (known["about"] == Json("buffs")) add_buff(plan, said);
    if (known["about"] == Json("lead") && said.say(money)) plan.set("wish", "gold");
    if (known["about"] == Json("plates") && said.say(how_many)) plan.set("wish", "count");
    // "Is Mundo going to carry?"
    const bool is_of_friend = known["allyRef"].is_text() && !known["targetRef"].is_text();
    if (known["about"] == Json("strongest") && is_of_friend && !said.say(targets) && !said.say(fears))
        plan.set("side", "ally");
    if (known["about"] == Json("strongest") && !known["wish"].is_text()) {
        plan.erase("targetRef");  // "whom of them do I follow?"
        add_wish(plan, said);
    }
    if (known["about"] == Json("dead") && said.say(living)) plan.set("wish", "alive");
    if (const auto level = ultimate_level_said(said); known["about"] == Json("level") && level)
        plan.set("level", *level);
    if (const auto named = lanes_named(said); one_of(known["about"], {"lanes", "towers"}) && named.size() == 1)
        plan.set("lane", named.front());
    if (known["about"] == Json("cooldown") && !known["spell"].is_text() && said.say(own_flash))
        plan.set("spell", "flash");
    if (known["about"] == Json("items") && known["side"] == Json("enemy") && !known["targetRef"].is_text())
        plan.erase("allyRef");  // "Rumble is AP, do they have magic resist?"
    // "Has any of them bought magic resist?"
    if (known["about"] == Json("items") && !known["category"].is_text() && said.say(magic_resist))
        plan.set("category", magic_resist_items);
    // "How much gold am I off Zhonya's?", "how much is Zhonya's?"
    const bool asks_price = known["about"] == Json("items") && said.say(price);
    if ((asks_price || known["about"] == Json("gold")) && (known["item"].is_text() || known["category"].is_text()))
        return be_about_price(plan, said);
    if (known["about"] == Json("spells") && known["spell"].is_text() && said.say(how_long))
        plan.set("about", "cooldown");
    // "Are they doing Baron?", but not "is anybody near Baron?"
    if (known["about"] == Json("missing") && !said.say(nearby) && (said.say(baron) || said.say(dragon)))
        plan.set("objective", said.say(baron) ? "baron" : "dragon");
    // "Whom does my ult kill?" is asked of enemies, whomever it's for otherwise.
    constexpr Phrase kills[] = {"秒", "杀", " KILL ", " BURST ", " ONE SHOT ", " ONESHOT "};
    const bool is_victim = known["about"] == Json("strongest") && said.say(kills);
    if (const std::string_view slot = ability_named(said); !slot.empty() && !is_victim) plan.set("slot", slot);
    if (known["about"] == Json("cooldown") && !known["spell"].is_text()) {
        if (!known["slot"].is_text()) add_effect(plan, said);
        // "The cage" or "who of them has no ult": it isn't his own, and nobody knows whose.
        const bool is_named = known["targetRef"].is_text() || known["allyRef"].is_text();
        const bool is_known = known["slot"].is_text() || known["effect"].is_text();
        if (!is_named && !said.say(own) && (!is_known || said.say(the_enemies))) plan.set("family", "not_question");
    }
    // "How many seconds until Volibear is back?" names no ability.
    if (known["about"] == Json("cooldown") && known["targetRef"].is_text() && !known["slot"].is_text() &&
        !known["spell"].is_text() && said.say(returns))
        be_about(plan, "whereabouts", "respawn");
}

}

Json plan_with_topic(const Said& question, Json plan) {
    const QuestionWords& said = question.words;
    if (asks_for_own_respawn(plan, said))
        return Json::object({{"family", "scoreboard"}, {"about", "respawn"}, {"wish", "anybody"}});
    // What he chooses before a match, nobody can tell by the match.
    if (std::as_const(plan)["about"] == Json("spells") && said.say(brings))
        return Json::object({{"family", "not_question"}});
    if (is_about_mechanics(plan, said)) return Json::object({{"family", "not_question"}});
    add_item(plan, said);
    const std::string family(text_of(std::as_const(plan)["family"]));
    if (family == "fight_assessment") add_sides(plan, said);
    if (is_about_other_time(plan, said)) plan.set("isAboutOtherTime", true);
    const bool is_dive = said.say(dive) && !said.say(dives_me);
    if (is_dive && std::as_const(plan)["about"] == Json("group")) plan.set("isDive", true);
    if (const auto named = lanes_named(said); is_dive && family == "fight_assessment" && named.size() == 1)
        plan.set("lane", named.front());
    if (family == "push_wave") add_state(plan, said);
    if (family == "scoreboard") {
        add_score_topic(plan, said);
    } else if (family == "participation_brief" && said.say(either) && lanes_named(said).size() > 1) {
        be_about(plan, family, "gank");  // "do I gank top or bot?"
        plan.set("lanes", Json(lanes_named(said)));
    } else if (std::as_const(plan)["about"] == Json("gank") && lanes_named(said).size() == 1) {
        plan.erase("about");  // "is top gankable?"
        plan.set("destination", lanes_named(said).front());
    } else if (family == "whereabouts" && said.say(comes_back)) {
        be_about(plan, family, "respawn");
    } else if (text_of(std::as_const(plan)["about"]) == "group" && said.say(everybody) && !said.say(would_die)) {
        plan.erase("players");
    } else if (family == "team_plan" && !plan.contains("about") && said.say(last_alive)) {
        be_about(plan, family, "alone");
        plan.erase("isDoubtful");
    } else if (family == "next_item" && (said.say(sells) || said.say(elixirs))) {
        be_about(plan, family, said.say(sells) ? "sell" : "elixir");
    } else if (family == "next_item" && said.say(their_resistances)) {
        be_about(plan, "scoreboard", "items");
        plan.set("side", "enemy");
        plan.set("category", said.say(armor) && !said.say(magic_resist) ? armor_items : magic_resist_items);
        plan.erase("item");  // "do they have much magic resist, do I need Void Staff?"
    } else if (family == "next_item" && (said.say(costs) || said.say(price))) {
        be_about_price(plan, said);
        if (said.is_chinese && !std::as_const(plan)["item"].is_text())
            if (const std::string item = hidden_item(question); !item.empty()) plan.set("item", item);
    } else if (family == "next_item" && said.say(resistances) && !said.say(attack_speed) && !said.say(offense)) {
        be_about(plan, family, "resistance");
    } else if (family == "objective_fight" && said.say(or_ends)) {
        plan.set("orEnd", true);
    } else if (family == "objective_timer" && said.say(leaves)) {
        be_about(plan, family, "leaves");
    } else if (family == "fight_assessment" && !plan.contains("about") && is_dive) {
        be_about(plan, family, "dive");
        // "Can we dive him?" counts those who are near.
        if (const Json target = std::as_const(plan)["targetRef"]; said.say(we) && target.is_text()) {
            plan.set("about", "group");
            plan.set("players", Json::array({target}));
            plan.set("isDive", true);
        }
    } else if (std::as_const(plan)["about"] == Json("end") && said.say(they_end)) {
        plan.set("side", "enemy");
    } else if (one_of(family, {"gank_risk", "push_wave"}) && said.say(safe) && said.say(recall)) {
        be_about(plan, "push_wave", "safe_recall");
    }
    doubt_target(plan, said);
    return plan;
}

}
