/*
 * Finds questions that were sorted as something vague, or as no question at all, but whose words
 * point to something that the match can answer. The phrase lists are matched against what was
 * said, alone or in combination, and the first rule that fits returns a small plan for another
 * family or topic. No result means that no rule fits. The rules overlap, so their order is part of
 * their meaning: those tied to certain families come first, and the last ones apply only to a
 * team_plan without a topic.
 */
#include "coach/questions/situation_topics.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

// Latin phrases stand in capitals with a space on each side and without apostrophes, as in " IVE
// DIED "; Chinese ones are bare fragments. New entries should keep this form.
constexpr Phrase late_game[] = {"后期", " LATE ", " LATE GAME ", " LATEGAME ", " SCALE ", " OUTSCALE "};
// " SCALE " and " OUTSCALE " are also in late_game, so either word alone meets both conditions of
// the rule on winning late.
constexpr Phrase wins[] = {"打得过",  "能赢",       "打赢",       "赢吗", " WIN ",
                           " SCALE ", " OUTSCALE ", " STRONGER ", "厉害", "谁强"};
// These name the kind of damage and the doubt or the excess at once, since "AP" or "AD" alone
// would also fit questions about items or players.
constexpr Phrase damage_kinds[] = {"物理伤害多",
                                   "物理多",
                                   "魔法多",
                                   "魔法伤害多",
                                   "AP多",
                                   "AD多",
                                   "AD还是AP",
                                   "AP还是AD",
                                   " AP OR AD ",
                                   " AP HEAVY ",
                                   " AD HEAVY ",
                                   " AD OR AP ",
                                   " MAGIC OR PHYSICAL ",
                                   " PHYSICAL OR MAGIC "};
constexpr Phrase plates[] = {"塔皮", "镀层", " PLATES ", " PLATING "};
constexpr Phrase hits_weakly[] = {"没伤害", "没有伤害",    "没输出",   "打不出伤害",
                                  "刮痧",   " NO DAMAGE ", " NO DMG ", " SO LITTLE DAMAGE "};
constexpr Phrase why[] = {"为什么", "为啥", "怎么", "咋", " WHY ", " HOW COME "};
// Very common words, such as " DO " and " IS ". They can be this broad because they only decide
// whether something sorted as not_question is a question after all.
constexpr Phrase asks[] = {"吗", "多少",   "多久",  "几",    "还是", "哪",   "谁",    "什么",   "啥",     "怎么",
                           "咋", " WHEN ", " HOW ", " WHY ", " DO ", " IS ", " ARE ", " WHAT ", " WHATS "};

// " FRONTLINE " is in can_take too; both lists lead to the same plan, strongest with the wish
// "front".
constexpr Phrase stands[] = {"站哪", "站位", "怎么站", " STAND ", " POSITION ", " STAY BEHIND ", " FRONTLINE "};
constexpr Phrase tower[] = {"塔", " TOWER ", " TURRET "};
constexpr Phrase fell[] = {"推掉", "推完",   "打完",   "没了",    "掉了",   "破了",   "推了",  "拆了",
                           "倒了", " DOWN ", " DIES ", " FALLS ", " FELL ", " GONE ", " DEAD "};
constexpr Phrase goes[] = {"去哪", "干嘛", "干什么", "做什么", "该去", "怎么办", " GO ", " DO ", " NOW ", " NEXT "};
constexpr Phrase loses[] = {"死了两次",     "死了三次",      "死了四次",     "死了五次",    "一直死",
                            "老是死",       "死太多",        "拖累",         "崩了",        "劣势",
                            " KEEP DYING ", " I DIED ",      " IVE DIED ",   " IM BEHIND ", " I AM BEHIND ",
                            " IM LOSING ",  " WERE LOSING ", " IM FEEDING ", " IM 0 "};
constexpr Phrase mates_lose[] = {"不跟我",        "不听",         "在送",          "太菜",  " WONT FOLLOW ",
                                 " DONT FOLLOW ", " IS FEEDING ", " ARE FEEDING ", " 0 3 ", " 0 4 ",
                                 " 0 5 ",         " 0 6 ",        " 0 7 "};
constexpr Phrase fights[] = {"团战", "打团", "龙团", "这波团", " FIGHT ", " FIGHTS ", " TEAMFIGHT ", " TEAMFIGHTS "};

// Used in two ways: late in the function it picks the plan about grouping, and near the top it
// keeps such questions out of the rule on the late game.
constexpr Phrase groups[] = {"单带",        "分推",       "分带",       "抱团",   "打团",     "先手",
                             "消耗",        "怎么赢",     "带边",       "边路",   " SPLIT ",  " SPLITTING ",
                             " SPLITPUSH ", " GROUP ",    " GROUPING ", " POKE ", " ENGAGE ", " WIN CONDITION ",
                             " WINCON ",    " DO WE WIN "};
constexpr Phrase snowballs[] = {"滚雪球", "扩大优势", " SNOWBALL ", " IM AHEAD ", " MY LEAD "};
constexpr Phrase can_take[] = {"谁能抗", "谁能扛", "谁肉", "谁最肉", " TANKIEST ", " CAN TANK ", " FRONTLINE "};
constexpr Phrase brings[] = {"该带", "要不要", "要带", " BRING ", " SHOULD I TAKE "};

constexpr Phrase where[] = {"哪", "怎么站", " WHERE "}, who[] = {"谁", " WHO "};
constexpr Phrase how_many[] = {"几层", "多少层", " HOW MANY "};

constexpr Phrase either[] = {"还是", "哪个", " OR "};
// One row for each monster, with four ways to name it. A row with fewer would be filled up with
// empty phrases, so all four places should be used.
constexpr Phrase monsters[][4] = {{"虫", " GRUBS ", " GRUB ", " VOIDGRUBS "},
                                  {"小龙", " DRAGON ", " DRAKE ", " DRAG "},
                                  {"先锋", " HERALD ", " RIFT HERALD ", " SHELLY "},
                                  {"大龙", "男爵", " BARON ", " NASH "}};

// Counts the monsters and not the words: "dragon or drake" is 1, "dragon or baron" is 2.
std::ptrdiff_t monsters_named(const QuestionWords& said) {
    return std::ranges::count_if(monsters, [&](const auto& names) { return said.say(names); });
}

// The side is always the own team, so questions about the enemies must not come here unless the
// topic covers both sides. An empty wish is left out of the plan instead of being set to "".
Json scores(std::string_view about, std::string_view wish = "") {
    Json plan = Json::object({{"family", "scoreboard"}, {"about", about}, {"side", "ally"}});
    if (!wish.empty()) plan.set("wish", wish);
    return plan;
}

}

std::optional<Json> plan_of_situation(const Json& plan, const QuestionWords& said) {
    if (plan.contains("voiceLine")) return {};  // it's answered already
    const std::string_view family = text_of(plan["family"]);
    // Sorted as no question, yet it has a word that asks. A plain remark stays what it is.
    const bool is_open = family == "not_question" && said.say(asks);
    if (family == "team_plan" && said.say(late_game) && said.say(either) && !said.say(groups))
        return scores("lead", "late");
    // A plan already about the lead or about grouping may be turned to the late game too, even if
    // its family is known.
    const bool is_about_winning = is_open || plan["about"] == Json("lead") || plan["about"] == Json("group");
    if (is_about_winning && said.say(late_game) && said.say(wins)) return scores("lead", "late");
    if (is_open && said.say(damage_kinds) && said.say(the_enemies))
        return Json::object({{"family", "next_item"}, {"about", "resistance"}});
    if (is_open && said.say(plates)) return scores("plates", said.say(how_many) ? "count" : "");
    if (is_open && said.say(hits_weakly) && said.say(why)) return scores("comparison");

    // Has to come before the choice between monsters below, as both take the same family. The
    // empty list of players names nobody in particular.
    if (family == "objective_fight" && said.say(wins) && said.say(fights))
        return Json::object({{"family", "fight_assessment"}, {"about", "group"}, {"players", Json::array()}});
    // "Or" alone isn't enough: "baron or not?" names one monster and keeps its plan, while "dragon
    // or baron?" names two and asks for the next objective.
    if (family == "objective_fight" && said.say(either) && monsters_named(said) > 1)
        return Json::object({{"family", family}, {"objective", "next"}});

    // What he chooses before a match, nobody can tell by the match.
    if (plan["about"] == Json("spells") && said.say(brings)) return Json::object({{"family", "not_question"}});
    // The plan made by scores is about the own team, so a question that mentions the enemies is
    // left alone.
    if (plan["about"] == Json("strongest") && said.say(can_take) && !said.say(the_enemies))
        return scores("strongest", "front");
    // If a monster is named as well, the question remains about that objective and not about the
    // plates.
    if (one_of(family, {"push_wave", "objective_fight"}) && said.say(plates) && monsters_named(said) == 0)
        return scores("plates", "worth");

    // This must stand before the next line, which turns away every family but team_plan and with
    // it all open questions.
    if (is_open && said.say(stands) && said.say(fights) && said.say(where)) return scores("strongest", "front");
    // From here on only a team_plan that has no topic yet is left.
    if (family != "team_plan" || plan.contains("about")) return {};
    if (said.say(stands)) return scores("strongest", "front");
    // All three are needed: a tower, that it fell, and what to do then. A tower alone could be any
    // question about towers.
    if (said.say(tower) && said.say(fell) && said.say(goes)) return scores("next_tower");
    if (said.say(loses)) return scores("losing");
    if (said.say(snowballs)) return scores("winning");
    // "Who should engage?" asks for a player and not for a plan of the team, so it isn't taken
    // here.
    if (said.say(groups) && !said.say(who)) return Json::object({{"family", family}, {"about", "group"}});
    if (said.say(mates_lose)) return scores("strongest", "follow");
    return {};
}

}
