/*
 * Refines a plan, a JSON object with a `family` and often an `about`, by looking for fixed phrases
 * in the player's own words. Questions about his own respawn, about spells to bring and about
 * mechanics replace the plan and end the work. Otherwise flags such as `isDive` are added first,
 * then one chain of branches, of which at most one acts, settles the topic, and last comes the
 * doubt whether the target was really named. The phrase tables are tied to the branches that use
 * them: many words are too common to mean anything outside their family.
 */
#include "coach/questions/question_topics.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/questions/purchase_topics.hpp"
#include "coach/questions/said_numbers.hpp"
#include "coach/questions/score_topics.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

// "The woman with the bird" is somebody whom he knows by sight, and nobody can tell who.
constexpr Phrase described[] = {"的女的",       "的男的",         "的法师",      "的射手",     "的坦克",
                                "的刺客",       "的妹子",         "的胖子",      "的老头",     "的家伙",
                                " WOMAN WITH ", " GIRL WITH ",    " LADY WITH ", " MAN WITH ", " GUY WITH ",
                                " DUDE WITH ",  " THE ONE WITH ", " GUY WHO ",   " ONE WHO "};
// English phrases have a space at both ends because the words of a question are kept in upper case
// with single spaces: " HE " doesn't hit THE. HES is "he's" without its apostrophe, and 他 also
// covers 她, which is replaced by it beforehand.
constexpr Phrase his_opponent[] = {"他",      "对位",   "对手",   "对线",    "对面",   " HE ",   " HIM ",
                                   " HIS ",   " HES ",  " SHE ",  " HER ",   " SHES ", " HERS ", " OPPONENT ",
                                   " LANER ", " THEY ", " THEM ", " THEIR ", " ENEMY "};

// Who names nobody that is known is answered about his own opponent, and has to learn that.
void doubt_target(Json& plan, const QuestionWords& said) {
    if (std::as_const(plan)["assassinTargetExplicit"] != Json(false)) return;
    if (said.say(described))
        plan.set("about", "unknown_player");
    else if (!said.say(his_opponent))
        plan.set("isTargetAssumed", true);
}

// Then it is about all who live, whoever else is named: "Garen's splitting, can we fight 4v5?"
constexpr Phrase everybody[] = {"三打", "四打",        "五打",         "3打",    "4打",   "5打", "接团",
                                "打团", "团战",        "开团",         "死了",   "挂了",  " 3V", " 4V",
                                " 5V",  " TEAMFIGHT ", " TEAM FIGHT ", " DEAD ", " DIED "};

// "Can I 1v2?" is about a fight of three, whomever else it names.
void add_sides(Json& plan, const QuestionWords& said) {
    const auto sides = sides_said(said);
    // One against one is an ordinary duel and needs no group.
    if (!sides || (sides->own == 1 && sides->enemy == 1)) return;
    if (sides->own == 0 && said.say(everybody)) return;  // "they're both dead, can we fight?"
    const Json& known = plan;
    // Must come before `about` is set, since it reads the old topic: a plan that was a group
    // already keeps its players, any other takes over the target he named.
    if (known["about"] != Json("group") && known["assassinTargetExplicit"] == Json(true))
        plan.set("players", Json::array({known["targetRef"]}));
    plan.set("about", "group");
    plan.set("sides", Json::object({{"own", sides->own}, {"enemy", sides->enemy}}));
    constexpr Phrase at_once[] = {" NOW ", "现在", "这波"};
    // "Can I 1v2?" is marked as a question about a prepared fight, "can I 1v2 now?" is not.
    if (!said.say(at_once)) plan.set("isOncePrepared", true);
}

// "Who wins bot lane at 6?"
bool says_level(const QuestionWords& said) {
    constexpr int highest = 18;
    for (int level = 1; level <= highest; ++level) {
        const std::string phrase = fmt::format(" AT {} ", level);
        // The spaces keep level 1 from being found in " AT 16 ". The text after the phrase begins
        // with the next word, so "at 15 minutes" is a time and gives false, while "at 6" at the
        // end gives true.
        if (const std::size_t at = said.all.find(phrase); at != std::string::npos)
            return !std::string_view(said.all).substr(at + phrase.size()).starts_with("MIN");
    }
    return false;
}

// "At 6", "if they get Elder", "once I have boots": it isn't about this moment, unless he says that he is there.
constexpr Phrase this_time[] = {"这个等级", "现在", " IM AT ", " I AM AT ", " NOW "}, at_rank[] = {" AT RANK "};
// The Chinese phrases about levels begin after the number, so 级的时候 fits 6级的时候 and 11级的时候 alike.
constexpr Phrase other_times[] = {
    "级的时候",     "级跟",         "级能",        "级打",         "级后",          "级以后",         "前期",
    "对线期",       "要是他们",     "要是对面",    "要是再",       "要是我们",      "如果他们",       "如果对面",
    "如果我们",     "如果再",       "下波团",      "下一波团",     " AT LEVEL ",    " WHAT LEVEL ",   " AT LVL ",
    " AT SIX ",     " EARLY ",      " LATER ",     " LATE GAME ",  " IF THEY GET ", " IF THEY TAKE ", " IF THEY WIN ",
    " IF WE GET ",  " IF WE TAKE ", " IF WE WIN ", " IF WE LOSE ", " IF I GET ",    " IF I HIT ",     " AFTER WE ",
    " AFTER THIS ", " ONCE WE ",    " ONCE I ",    " WHEN I HIT ", " WHEN I GET ",  " NEXT FIGHT "};

// "Do I beat her at level 3?", asked at level 9: only a judgement of the present can be given.
bool is_about_other_time(const Json& plan, const QuestionWords& said) {
    const bool is_judged = one_of(plan["family"], {"fight_assessment", "objective_fight"}) ||
                           one_of(plan["about"], {"comparison", "lead", "lanes", "end"});
    const bool is_other = said.say(other_times) || says_level(said);
    return (is_judged && is_other && !said.say(this_time)) || said.say(at_rank);
}

// What an item does stands in the shop, and what an ability does nobody here can tell.
constexpr Phrase gives[] = {" GIVE ", " GIVES ", " STACK WITH ", "什么效果", "啥效果", "什么属性", "什么被动"},
                 gives_me[] = {" GIVE ME ", " GIVE US ", " GIVE UP ", " WHAT GIVES ", " ITEM GIVES ", " ITEMS GIVE "};
constexpr Phrase mechanics[] = {" PASSIVE ", "被动"},
                 recharges[] = {"攒",        "充能",    " RECHARGE ", " RECHARGES ", " CHARGES ",
                                " HOW FAR ", " RANGE ", "多远",       "射程"},
                 uses[] = {"时候用", "时候交", " WHEN SHOULD I USE ", " WHEN DO I USE ", " WHEN TO USE "};

// Which words count depends on the plan, since the same word can be harmless elsewhere. For a
// purchase, "what items give armor" has both " GIVE " and " ITEMS GIVE " and so remains a question
// about buying, while "what does it give" is about the item itself.
bool is_about_mechanics(const Json& plan, const QuestionWords& said) {
    constexpr Phrase whose_passive[] = {" PASSIVE ON ", " PASSIVE OF ", " PASSIVE FOR ", "被动是", "被动有"};
    if (plan["family"] == Json("next_item")) return (said.say(gives) && !said.say(gives_me)) || said.say(whose_passive);
    if (one_of(plan["about"], {"strongest", "comparison"})) return said.say(mechanics);
    return plan["about"] == Json("cooldown") && (said.say(recharges) || said.say(uses));
}

// Whoever says that of nobody and nothing means himself.
constexpr Phrase revives[] = {"复活", " RESPAWN "},
                 monsters[] = {"龙",       "先锋",    "虫",          "男爵",        "蟹",         "水晶",
                               " DRAGON ", " DRAKE ", " BARON ",     " NASH ",      " ELDER ",    " HERALD ",
                               " GRUBS ",  " INHIB ", " SCUTTLE ",   " DRAG ",      " NASHOR ",   " SHELLY ",
                               " RIFT ",   " GRUB ",  " VOIDGRUBS ", " INHIBITOR ", " OBJECTIVE "};

bool asks_for_own_respawn(const Json& plan, const QuestionWords& said) {
    if (!said.say(revives) || said.say(monsters) || said.say(his_opponent)) return false;
    if (plan["about"] == Json("respawn") && plan["family"] == Json("scoreboard"))
        return !plan.contains("wish") && !plan.contains("allyRef") && !plan.contains("targetRef");
    return plan["family"] == Json("objective_timer") ||
           (plan["family"] == Json("whereabouts") && plan["assassinTargetExplicit"] == Json(false));
}

// Changes these two fields only; whatever else the plan holds stays and may need to be erased by
// the caller.
void be_about(Json& plan, std::string_view family, std::string_view topic) {
    plan.set("family", family);
    plan.set("about", topic);
}

// One of these makes a dive unless a phrase of dives_me is said too: "can they dive me under
// tower" has " DIVE " but also " DIVE ME ".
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
// Consulted only when more than one lane is named, to tell a choice between lanes from a mere
// mention of them.
constexpr Phrase either[] = {" WHICH ", " OR TOP ", " OR MID ", " OR BOT ", "还是上",
                             "还是中",  "还是下",   "哪路",     "哪边"};
// Broad words such as " GROUND " or " FEET " can stand here because they are looked for only in
// questions about somebody's whereabouts.
constexpr Phrase comes_back[] = {"死多久",  "复活",       "几秒活",    "多久活",    "时候活",     "候起来",  "久起来",
                                 "秒起来",  "起来了",     "活了",      "活着",      "死了",       "还要躺",  "还躺",
                                 "才活",    " DEAD ",     " ALIVE ",   " RESPAWN ", " RESPAWNS ", " DEATH ", " GROUND ",
                                 " FLOOR ", " UP AGAIN ", " BACK UP ", " FEET "};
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
// Turns an objective timer from when a monster comes into when it goes.
constexpr Phrase leaves[] = {"消失",     "时候走",    "时候没",     "几分没",    "待多久",       " LEAVE ",
                             " LEAVES ", " DESPAWN ", " DESPAWNS ", " STAYING ", " AROUND FOR ", " UNTIL WHEN "};
// Needs a word of `recall` beside it: "is it safe to base?" has both, "is it safe?" stays what it
// was.
constexpr Phrase safe[] = {"安全", "危险", "会不会被", " SAFE "};
constexpr Phrase recall[] = {"回城", "回家", " RECALL ", " BASE ", " GO BACK "};
// Looked for only when the topic is the end of the match, where they turn the question from his
// team to the enemy's.
constexpr Phrase they_end[] = {"对面拿",      "他们拿",      "对面能",        "对面会",       "对面要是",
                               "他们能",      "他们会",      "他们要是",      "一波我们",     "被一波",
                               " CAN THEY ",  " WILL THEY ", " DO THEY ",     " COULD THEY ", " ARE THEY ",
                               " ENEMY CAN ", " THEY WIN ",  " THEY CAN END "};
constexpr Phrase or_ends[] = {" OR END ", " OR JUST END ", "还是一波", "还是直接一波", "还是推水晶"};
constexpr Phrase brings[] = {"该带", "要不要带", "要带", " SHOULD I BRING ", " DO I BRING ", " SHOULD I TAKE "};

}

// The order of the steps matters. Whatever replaces the plan returns before anything is added to
// it, the group must exist before the dive flag looks for it, and the doubt about the target comes
// after the chain, so that no branch overwrites its "unknown_player".
Json plan_with_topic(const Said& question, Json plan) {
    const QuestionWords& said = question.words;
    if (asks_for_own_respawn(plan, said)) {
        constexpr Phrase own[] = {"我", " I ", " MY "};
        Json respawn = Json::object({{"family", "scoreboard"}, {"about", "respawn"}});
        // Without "I" or "my" it isn't certain whose respawn is meant, so the new plan asks for
        // anybody's. It starts empty, and nothing of the old plan is carried over.
        if (!said.say(own)) respawn.set("wish", "anybody");
        return respawn;
    }
    // What he chooses before a match, nobody can tell by the match.
    if (std::as_const(plan)["about"] == Json("spells") && said.say(brings))
        return Json::object({{"family", "not_question"}});
    // Stands before the additions below, since the plan is thrown away here.
    if (is_about_mechanics(plan, said)) return Json::object({{"family", "not_question"}});
    add_nicknamed_item(plan, said);
    // A string of its own, because be_about writes it back into the plan and must not read the
    // text that it is replacing.
    const std::string family(text_of(std::as_const(plan)["family"]));
    if (family == "fight_assessment") add_sides(plan, said);
    if (is_about_other_time(plan, said)) plan.set("isAboutOtherTime", true);
    const bool is_dive = said.say(dive) && !said.say(dives_me);
    // Sees the group that add_sides may have made just before, so a dive of several is marked too.
    if (is_dive && std::as_const(plan)["about"] == Json("group")) plan.set("isDive", true);
    // With two lanes named it would be open which tower is meant, so none is set.
    if (const auto named = lanes_named(said); is_dive && family == "fight_assessment" && named.size() == 1)
        plan.set("lane", named.front());
    if (family == "scoreboard") {
        add_score_topic(plan, said);
        // A reference, so it shows what add_score_topic has just written. A hidden item is looked
        // for only if that left neither a category nor a wish.
        const Json& known = plan;
        if (known["about"] == Json("items") && !known["category"].is_text() && !known["wish"].is_text())
            add_hidden_item(plan, question);
    } else if (family == "participation_brief" && lanes_named(said).size() > 1 &&
               (said.say(either) || std::as_const(plan)["about"] == Json("gank"))) {
        be_about(plan, family, "gank");  // "do I gank top or bot?"
        plan.set("lanes", Json(lanes_named(said)));
    } else if (std::as_const(plan)["about"] == Json("gank") && lanes_named(said).size() == 1) {
        // With a single lane there is nothing to compare, so the topic goes and the lane becomes
        // the destination.
        plan.erase("about");  // "is top gankable?"
        plan.set("destination", lanes_named(said).front());
    } else if (family == "whereabouts" && said.say(comes_back)) {
        be_about(plan, family, "respawn");
    } else if (text_of(std::as_const(plan)["about"]) == "group" && said.say(everybody) && !said.say(would_die)) {
        // add_sides may have put the named target in here: in "Garen's splitting, can we fight
        // 4v5?" the " 4V" takes the list out again.
        plan.erase("players");
    } else if (family == "team_plan" && !plan.contains("about") && said.say(last_alive)) {
        // Being the last one alive makes it a question of its own, and the earlier doubt is
        // dropped with it.
        be_about(plan, family, "alone");
        plan.erase("isDoubtful");
    } else if (family == "next_item") {
        add_purchase_topic(plan, question);
    } else if (family == "objective_fight" && said.say(or_ends)) {
        plan.set("orEnd", true);
    } else if (family == "objective_timer" && said.say(leaves)) {
        be_about(plan, family, "leaves");
    } else if (family == "fight_assessment" && !plan.contains("about") && is_dive) {
        be_about(plan, family, "dive");
        // "Can we dive him?" counts those who are near.
        if (const Json target = std::as_const(plan)["targetRef"]; said.say(his_team) && target.is_text()) {
            // Overrides the "dive" set just above when he speaks of his team and the plan has a
            // target: the target becomes the only listed player of a group, and the tower lives on
            // in isDive.
            plan.set("about", "group");
            plan.set("players", Json::array({target}));
            plan.set("isDive", true);
        }
    } else if (std::as_const(plan)["about"] == Json("end") && said.say(they_end)) {
        plan.set("side", "enemy");
    } else if (one_of(family, {"gank_risk", "push_wave"}) && said.say(safe) && said.say(recall)) {
        // The family changes as well, since answers about a recall are of the kind "push_wave",
        // even when the question came as a gank risk.
        be_about(plan, "push_wave", "safe_recall");
    }
    // Judges by the flag in the finished plan; a described stranger replaces whatever topic was
    // found.
    doubt_target(plan, said);
    return plan;
}

}
