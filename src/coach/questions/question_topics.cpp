#include "coach/questions/question_topics.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/question_planner.hpp"
#include "coach/questions/question_words.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

constexpr Phrase dive[] = {"越塔", "塔下杀", "塔下强杀", " DIVE ", " DIVING ", " UNDER TOWER ", " UNDER THEIR TOWER "};
constexpr Phrase dives_me[] = {"越我", "越塔杀我", "被越", " DIVE ME ", " DIVE US ", " DIVED "};

constexpr Phrase ends_match[] = {"一波结束",
                                 "一波带走比赛",
                                 "一波推了",
                                 "直接一波",
                                 "能一波吗",
                                 "能一波不",
                                 "一波了吗",
                                 "能不能一波",
                                 "可以一波",
                                 "推水晶",
                                 "推基地",
                                 "拆基地",
                                 "拆水晶",
                                 "点基地",
                                 "点水晶",
                                 "推掉基地",
                                 "结束比赛",
                                 "能结束",
                                 "直接结束",
                                 "拆家",
                                 " END IT ",
                                 " END HERE ",
                                 " END NOW ",
                                 " WE END ",
                                 " I END ",
                                 " JUST END ",
                                 " GO END ",
                                 " END THE GAME ",
                                 " FINISH THE GAME ",
                                 " HIT THE NEXUS ",
                                 " HIT NEXUS ",
                                 " KILL NEXUS ",
                                 " TAKE NEXUS ",
                                 " TAKE THE NEXUS ",
                                 " FOR THE NEXUS "};

constexpr Phrase counts[] = {"几个", "几人", "多少人", "多少个", " HOW MANY "};
constexpr Phrase dead_or_alive[] = {"死了", "死几", "死掉",   "阵亡",   "活着",
                                    "还活", "剩几", "剩多少", " DEAD ", " ALIVE "};
// What else can be counted or left
constexpr Phrase other_things[] = {"塔",        "龙",        "水晶",    "眼",      "兵",       "技能",
                                   "次",        "秒",        "级",      "血",      "闪",       "钱",
                                   "块",        "蓝",        "打死",    "杀死",    " SEC ",    " SECS ",
                                   " SECONDS ", " MINUTES ", " TIMES ", " KILLS ", " TOWERS ", " WARDS "};
constexpr Phrase who_is_dead[] = {"谁死了",
                                  "谁活着",
                                  "谁还活着",
                                  "谁还没死",
                                  "哪几个死了",
                                  " WHO IS DEAD ",
                                  " WHOS DEAD ",
                                  " WHO IS ALIVE ",
                                  " WHOS ALIVE ",
                                  " WHO DIED ",
                                  " WHOS STILL ALIVE ",
                                  " WHO IS STILL ALIVE ",
                                  " ANYONE DEAD ",
                                  " ANY OF THEM DEAD "};
constexpr Phrase ours[] = {"我们", "咱",    "我方",     "队友",        " US ",
                           " WE ", " OUR ", " ALLIES ", " TEAMMATES ", " MY TEAM "};
constexpr Phrase theirs[] = {"对面", "对方", "敌", "他们", " THEM ", " THEY ", " THEIR ", " ENEMY ", " ENEMIES "};

constexpr Phrase comes_back[] = {"复活",      "几秒活",     "多久活", "时候活", "多久才活",
                                 " RESPAWN ", " RESPAWNS ", " DEAD ", " ALIVE "};
constexpr Phrase when[] = {"什么时候",
                           "啥时候",
                           "多久",
                           "几秒",
                           "多少秒",
                           "几时",
                           " WHEN ",
                           " WHENS ",
                           " HOW LONG ",
                           " HOW MUCH LONGER ",
                           " HOW MANY SECONDS "};
// "Should we fight when their jungler is dead?" doesn't ask when.
constexpr Phrase wants_advice[] = {" SHOULD ", " CAN ", " WHAT "};
// What such a question consists of besides who it is about
constexpr Phrase around_him[] = {
    "什么时候", "啥时候",  "还有多久", "还要多久", "多久",  "还有几秒", "还要几秒", "几秒", "多少秒",
    "几时",     "复活",    "才活",     "活",       "WHEN",  "WHENS",    "HOW",      "LONG", "MUCH",
    "LONGER",   "MANY",    "SECONDS",  "UNTIL",    "TILL",  "IS",       "ARE",      "DOES", "DO",
    "WILL",     "RESPAWN", "RESPAWNS", "DEAD",     "ALIVE", "FOR",      "BE",       "BACK", "AGAIN"};

constexpr Phrase safe[] = {"安全", "危险", "会不会被", " SAFE "};
constexpr Phrase recall[] = {"回城", "回家", " RECALL ", " BASE ", " GO BACK "};
constexpr Phrase roam[] = {"游走", " ROAM ", " ROAMING "};

bool asks_who_is_dead(const QuestionWords& words) {
    return words.say(who_is_dead) || (words.say(counts) && words.say(dead_or_alive) && !words.say(other_things));
}

// "对面打野什么时候复活" asks about whom "对面打野在哪" does.
Json plan_about_return(const QuestionWords& said, const Json& match_facts) {
    std::string who = said.core;
    if (said.is_chinese) {
        for (const Phrase phrase : around_him) who = replace_all(std::move(who), phrase, "");
        who += "在哪";
    } else {
        who = "where is";
        for (const std::string_view word : split_white_space(said.core))
            if (!is_one(word, around_him)) who += " " + ascii_lower(word);
    }
    Json plan = plan_question(who, match_facts);
    if (std::as_const(plan)["family"] != Json("whereabouts")) return {};
    plan.set("about", "respawn");
    return plan;
}

}

Json plan_with_topic(std::string_view words, Json plan, const Json& match_facts) {
    const QuestionWords said(words);
    const std::string family(text_of(std::as_const(plan)["family"]));
    const auto be_about = [&](std::string_view wanted, std::string_view topic) {
        plan.set("family", wanted);
        plan.set("about", topic);
    };
    const bool asks_for_return =
        !family.starts_with("objective") && said.say(when) && said.say(comes_back) && !said.say(wants_advice);
    if (asks_for_return && said.say(ours)) {
        be_about("whereabouts", "dead");
        plan.set("side", "ally");
    } else if (asks_for_return) {
        if (Json about_him = plan_about_return(said, match_facts); !about_him.is_null()) return about_him;
    } else if (asks_who_is_dead(said)) {
        be_about("whereabouts", "dead");
        plan.set("side", said.say(ours) && !said.say(theirs) ? "ally" : "enemy");
    } else if (one_of(family, {"team_plan", "push_wave"}) && said.say(ends_match)) {
        be_about("team_plan", "end");
    } else if (family == "fight_assessment" && said.say(dive) && !said.say(dives_me)) {
        be_about(family, "dive");
    } else if (one_of(family, {"team_plan", "push_wave"}) && said.say(roam)) {
        be_about("push_wave", "roam");
    } else if (one_of(family, {"gank_risk", "push_wave"}) && said.say(safe) && said.say(recall)) {
        be_about("push_wave", "safe_recall");
    }
    return plan;
}

}
