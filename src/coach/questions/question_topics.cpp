#include "coach/questions/question_topics.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/questions/question_words.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

constexpr Phrase dive[] = {"越塔",   "越他",     "塔下杀",        "塔下强杀",           "塔底下杀",
                           " DIVE ", " DIVING ", " UNDER TOWER ", " UNDER THEIR TOWER "};
constexpr Phrase dives_me[] = {"越我", "越塔杀我", "被越", " DIVE ME ", " DIVE US ", " DIVED "};

constexpr Phrase ours[] = {"我们",  "咱",      "我方",       "队友",      "我家",         "自家",     "队里",
                           " OUR ", " OF US ", " OUR TEAM ", " MY TEAM ", " ON MY SIDE ", " ALLIES ", " TEAMMATES "};
constexpr Phrase theirs[] = {"对面", "对方", "敌", "他们", " THEM ", " THEY ", " THEIR ", " ENEMY ", " ENEMIES "};
constexpr Phrase targets[] = {"打谁", "切谁", "秒谁", "杀谁", "集火", "弄死哪", " FOCUS ", " TARGET ", " KILL "};

constexpr Phrase weak[] = {"最弱", "最菜", "好杀", " WEAKEST ", " EASIEST ", " WORST "};

constexpr Phrase comes_back[] = {"复活",    "几秒活",   "多久活",  "时候活",     "候起来",    "久起来",
                                 "秒起来",  "起来了",   "活了",    "活着",       "死了",      "还要躺",
                                 "还躺",    "才活",     " DEAD ",  " ALIVE ",    " RESPAWN ", " RESPAWNS ",
                                 " DEATH ", " GROUND ", " FLOOR ", " UP AGAIN ", " BACK UP ", " FEET "};

// Then it is about all who live, whoever else is named: "Garen's splitting, can we fight 4v5?"
constexpr Phrase everybody[] = {"三打", "四打",        "五打",         "3打",    "4打",   "5打", "接团",
                                "打团", "团战",        "开团",         "死了",   "挂了",  " 3V", " 4V",
                                " 5V",  " TEAMFIGHT ", " TEAM FIGHT ", " DEAD ", " DIED "};

constexpr Phrase costs[] = {"够",          "差多少",   "还差",       "差几百",     "多少钱",     "差两百",
                            " AFFORD ",    " ENOUGH ", " MORE FOR ", " NEED FOR ", " GOLD FOR ", " GOLD TILL ",
                            " MONEY FOR ", " COST ",   " COSTS ",    " PRICE ",    " SHORT "};
constexpr Phrase leaves[] = {"消失",     "时候走",    "时候没",     "几分没",    "待多久",       " LEAVE ",
                             " LEAVES ", " DESPAWN ", " DESPAWNS ", " STAYING ", " AROUND FOR ", " UNTIL WHEN "};

constexpr Phrase safe[] = {"安全", "危险", "会不会被", " SAFE "};
constexpr Phrase recall[] = {"回城", "回家", " RECALL ", " BASE ", " GO BACK "};
constexpr Phrase roam[] = {"游走", " ROAM ", " ROAMING "};

// "Q" … "R"; in Chinese without the blanks around them. Empty for none
std::string_view ability_named(const QuestionWords& said) {
    constexpr Phrase slots[] = {"Q", "W", "E", "R"};
    const auto is_letter = [&](std::size_t at) {
        return at < said.all.size() && is_ascii_letter(static_cast<unsigned char>(said.all[at]));
    };
    for (const Phrase slot : slots)
        for (std::size_t at = said.all.find(slot); at != std::string::npos; at = said.all.find(slot, at + 1))
            if (!is_letter(at + 1) && (at == 0 || !is_letter(at - 1))) return slot;
    return said.is_chinese && said.all.contains("大") ? "R" : "";
}

void add_side(Json& plan, const QuestionWords& said) {
    const bool is_own = said.say(ours) && !said.say(targets);
    if (is_own != said.say(theirs)) plan.set("side", is_own ? "ally" : "enemy");
}

}

Json plan_with_topic(std::string_view words, Json plan) {
    const QuestionWords said(words);
    const std::string family(text_of(std::as_const(plan)["family"]));
    const auto be_about = [&](std::string_view wanted, std::string_view topic) {
        plan.set("family", wanted);
        plan.set("about", topic);
    };
    if (family == "scoreboard") {
        if (text_of(std::as_const(plan)["about"]) == "strongest" && said.say(weak)) plan.set("about", "weakest");
        add_side(plan, said);
        if (const std::string_view slot = ability_named(said); !slot.empty()) plan.set("slot", slot);
    } else if (family == "whereabouts" && said.say(comes_back)) {
        be_about(family, "respawn");
    } else if (text_of(std::as_const(plan)["about"]) == "group" && said.say(everybody)) {
        plan.erase("players");
    } else if (family == "next_item" && said.say(costs)) {
        be_about(family, "price");
    } else if (family == "objective_timer" && said.say(leaves)) {
        be_about(family, "leaves");
    } else if (family == "fight_assessment" && !plan.contains("about") && said.say(dive) && !said.say(dives_me)) {
        be_about(family, "dive");
    } else if (one_of(family, {"team_plan", "push_wave"}) && said.say(roam)) {
        be_about("push_wave", "roam");
    } else if (one_of(family, {"gank_risk", "push_wave"}) && said.say(safe) && said.say(recall)) {
        be_about("push_wave", "safe_recall");
    }
    return plan;
}

}
