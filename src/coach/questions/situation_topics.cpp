#include "coach/questions/situation_topics.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

constexpr Phrase late_game[] = {"后期", " LATE ", " LATE GAME ", " LATEGAME ", " SCALE ", " OUTSCALE "};
constexpr Phrase wins[] = {"打得过", "能赢", "打赢", "赢吗", " WIN ", " SCALE ", " OUTSCALE ", " STRONGER "};
constexpr Phrase damage_kinds[] = {
    "物理伤害多",          "魔法伤害多",         "AP多", "AD多", "AD还是AP", "AP还是AD", " AP OR AD ", " AD OR AP ",
    " MAGIC OR PHYSICAL ", " PHYSICAL OR MAGIC "};
constexpr Phrase plates[] = {"塔皮", "镀层", " PLATES ", " PLATING "};
constexpr Phrase hits_weakly[] = {"没伤害", "没有伤害",    "没输出",   "打不出伤害",
                                  "刮痧",   " NO DAMAGE ", " NO DMG ", " SO LITTLE DAMAGE "};
constexpr Phrase why[] = {"为什么", "为啥", "怎么", "咋", " WHY ", " HOW COME "};
constexpr Phrase asks[] = {"吗", "多少",   "多久",  "几",    "还是", "哪",   "什么",  "啥",     "怎么",
                           "咋", " WHEN ", " HOW ", " WHY ", " DO ", " IS ", " ARE ", " WHAT ", " WHATS "};

constexpr Phrase stands[] = {"站哪", "站位", "怎么站", " STAND ", " POSITION ", " STAY BEHIND ", " FRONTLINE "};
constexpr Phrase tower[] = {"塔", " TOWER ", " TURRET "};
constexpr Phrase fell[] = {"推掉",   "没了",   "掉了",    "破了",   "推了",   "拆了",  "倒了",
                           " DOWN ", " DIES ", " FALLS ", " FELL ", " GONE ", " DEAD "};
constexpr Phrase goes[] = {"去哪", "干嘛", "干什么", "做什么", "该去", "怎么办", " GO ", " DO ", " NOW ", " NEXT "};
constexpr Phrase loses[] = {"死了两次",    "死了三次",      "死了四次",    "死了五次",     "一直死",       "老是死",
                            "死太多",      "拖累",          "崩了",        "劣势",         " KEEP DYING ", " DIED ",
                            " IM BEHIND ", " I AM BEHIND ", " IM LOSING ", " IM FEEDING ", " IM 0 "};
constexpr Phrase mates_lose[] = {"不跟我",        "不听",         "在送",          "太菜",  " WONT FOLLOW ",
                                 " DONT FOLLOW ", " IS FEEDING ", " ARE FEEDING ", " 0 3 ", " 0 4 ",
                                 " 0 5 ",         " 0 6 ",        " 0 7 "};
constexpr Phrase fights[] = {"团战", "打团", " FIGHT ", " FIGHTS ", " TEAMFIGHT ", " TEAMFIGHTS "};

constexpr Phrase either[] = {"还是", " OR "};
constexpr Phrase monsters[][4] = {{"虫", " GRUBS ", " GRUB ", " VOIDGRUBS "},
                                  {"小龙", " DRAGON ", " DRAKE ", " DRAG "},
                                  {"先锋", " HERALD ", " RIFT HERALD ", " SHELLY "},
                                  {"大龙", "男爵", " BARON ", " NASH "}};

// "Grubs or dragon?"
bool compares_monsters(const QuestionWords& said) {
    return said.say(either) && std::ranges::count_if(monsters, [&](const auto& names) { return said.say(names); }) > 1;
}

Json scores(std::string_view about, std::string_view wish = "") {
    Json plan = Json::object({{"family", "scoreboard"}, {"about", about}, {"side", "ally"}});
    if (!wish.empty()) plan.set("wish", wish);
    return plan;
}

}

std::optional<Json> plan_of_situation(const Json& plan, const QuestionWords& said) {
    const std::string_view family = text_of(plan["family"]);
    const bool is_open = family == "not_question" && said.say(asks);
    const bool is_about_winning = is_open || plan["about"] == Json("lead") || plan["about"] == Json("group");
    if (is_about_winning && said.say(late_game) && said.say(wins)) return scores("lead", "late");
    if (is_open && said.say(damage_kinds)) return Json::object({{"family", "next_item"}, {"about", "resistance"}});
    if (is_open && said.say(plates)) return scores("plates");
    if (is_open && said.say(hits_weakly) && said.say(why)) return scores("comparison");

    if (family == "objective_fight" && compares_monsters(said))
        return Json::object({{"family", family}, {"objective", "next"}});

    if (is_open && said.say(stands) && said.say(fights)) return scores("strongest", "front");
    if (family != "team_plan" || plan.contains("about")) return {};
    if (said.say(stands)) return scores("strongest", "front");
    if (said.say(tower) && said.say(fell) && said.say(goes)) return scores("next_tower");
    if (said.say(loses)) return scores("losing");
    if (said.say(mates_lose)) return scores("strongest", "follow");
    return {};
}

}
