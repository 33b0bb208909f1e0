/*
 * Fits the coach to a map with one lane, in two steps that share only the plan's "family" and
 * "about". The first step rewrites a plan that was read as if for the usual map: questions about
 * things found only here are caught by their words, places and monsters that don't exist here
 * become "one_lane", and most advice shrinks to "now" or "win". The second step words the answers
 * to those topics, or returns nothing to leave the plan to others. A topic set in the first step
 * must be known to the second, or under "team_plan" it ends in the general advice on the next
 * step.
 */
#include "coach/questions/abyss_questions.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/next_step.hpp"
#include "coach/questions/question_phrase.hpp"
#include "coach/questions/said_numbers.hpp"
#include "coach/questions/scoreboard/scoreboard_answer.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

constexpr Phrase augments[] = {
    "海克斯",          "强化",        "符文",         "棱彩",     " AUGMENT ",       " AUGMENTS ",    " AUG ",
    " AUGS ",          " PRISMATIC ", " PRISMATICS ", "左边还是", " LEFT OR RIGHT ", " LEFT MIDDLE ", " LEFT ONE OR ",
    " MIDDLE ONE OR ", " REROLL ",    "要不要刷新"};
constexpr Phrase eats[] = {"吃", " TAKE ", " GRAB ", " EAT ", " NEEDS "};
constexpr Phrase relics[] = {"血包",         "血瓶包",         "加血的包",        "回血的",
                             " RELIC ",      " RELICS ",       " HEALTH PACK ",   " HEALTH PACKS ",
                             " HEALTHPACK ", " HEALTHPACKS ",  " HEAL PACK ",     " HEAL PACKS ",
                             " HEALPACK ",   " HEALING PACK ", " HEALING PLANT ", " HEALING PLANTS "};
constexpr Phrase snowballs[] = {"雪球",       " SNOWBALL ",  " SNOWBALLS ", " SNOW BALL ",
                                " THE MARK ", " WITH MARK ", " MY MARK "};
// These speak of building on a lead, not of the spell. They have to be told apart because "滚雪球"
// also contains "雪球" and " WE SNOWBALL " also contains " SNOWBALL ".
constexpr Phrase leads[] = {"滚雪球", "雪球滚", " SNOWBALL THIS ", " WE SNOWBALL ", " I SNOWBALL THE "};
constexpr Phrase before_match[] = {"还是带",     "带雪球还是", "该带",         " BRING ",
                                   " OR GHOST ", " OR HEAL ",  " OR CLEANSE ", " OR EXHAUST "};

// "有没有" is in is_ready too. For the snowball this list is asked first, so there it means "who has
// it"; for relics only is_ready is asked, so there it means "is it up".
constexpr Phrase took[] = {"带", "有没有", "谁有", " HAS ", " HAVE ", " GOT ", " TOOK ", " WHO "};
constexpr Phrase who[] = {"谁", " WHO ", " WHOS ", " ANYONE ", " ANYBODY "};
constexpr Phrase is_ready[] = {"好了",     "好没",       "多久",       "几秒",    "什么时候", "冷却",
                               "还有",     "转好",       "刷",         "在哪",    "有没有",   "有血包",
                               " WHEN ",   " BACK ",     " UP ",       " CD ",    " READY ",  " SPAWN ",
                               " SPAWNS ", " COOLDOWN ", " HOW LONG ", " WHERE ", " WHERES ", " RESPAWN "};

constexpr Phrase wins[] = {"怎么赢",          "靠什么赢",       "怎么才能赢",       "咋赢",
                           " HOW DO WE WIN ", " HOW DO I WIN ", " HOW CAN WE WIN ", " WIN CONDITION ",
                           " WIN CON ",       " WINCON ",       " HOW TO WIN "};
constexpr Phrase wards[] = {"插眼", "做眼", "眼位", "视野", "真眼", " WARD ", " WARDS ", " VISION "},
                 junglers[] = {"打野", "野区",   "野怪",     " JUNGLER ", " JUNGLE ",
                               " JG ", " GANK ", " GANKED ", " GANKS "};
constexpr Phrase homes[] = {"回城",
                            "回家",
                            "回泉水",
                            "能买东西",
                            "送一波",
                            "送死买",
                            " RECALL ",
                            " GO HOME ",
                            " CAN I SHOP ",
                            " WHEN CAN I BUY ",
                            " WHERE CAN I BUY ",
                            " DIE TO BUY ",
                            " DIE TO SHOP ",
                            " DIE FOR GOLD ",
                            " WHEN DO I DIE ",
                            " WORTH DYING ",
                            "死一下",
                            "时候死",
                            " DIE FOR ITEMS "};
// All who live fight in one place, so that whoever asks whether to go in asks who wins.
constexpr Phrase fights[] = {"要不要上", "要不要开", "开吗",       "上啊",   "要等",     "等队友",   " WAIT FOR ",
                             "打不打",   "开不开",   "上不上",     "团不团", "接不接",   "进场",     "开团",
                             "能打吗",   "能不能打", "能上吗",     "POKE",   "消耗",     " ENGAGE ", " GO IN ",
                             " WE GO ",  " I GO ",   " FLASH IN ", "进去吗", " ALL IN ", " FIGHT ",  " WE FIGHT "};
constexpr Phrase they_do[] = {"对面会", "他们会", " CAN THEY ", " WILL THEY ", " ARE THEY ", " DO THEY "};
constexpr Phrase pushes[] = {"推不推", "推吗",       "推塔",      "撤不撤", "放塔",
                             " PUSH ", " BACK OFF ", " BACK UP ", " TOWER "};
// With one of these the asker wants a decision, so sides such as "3v4" are only its circumstances
// and aren't answered with a count.
constexpr Phrase decides[] = {"放", "推", "打", "撤", " SHOULD ", " DO WE ", " CAN ", " PUSH ", " FIGHT "};
constexpr Phrase stands[] = {"站哪", "站位", "怎么站", " STAND ", " POSITION "};
constexpr Phrase everybody[] = {"人齐",       "都活",        "都复活",      "全复活",
                                " EVERYONE ", " EVERYBODY ", " ALL OF US ", " ALL UP "};
constexpr Phrase how_many[] = {"几打几", "几对几", "几v几", "几V几", " HOW MANY VS "};
constexpr Phrase is_strong[] = {"我强", "我厉害", " AM I STRONG ", " AM I STRONGER ", " AM I FED ", " AM I AHEAD "};
constexpr Phrase how_much[] = {"多少", " HOW MUCH ", " WHAT DAMAGE "};

// "He" and nobody else
bool says_one(const QuestionWords& said) {
    constexpr Phrase one[] = {" HE ",  " HIM ",  " HIS ",      " HES ",     " SHE ",
                              " HER ", " SHES ", " THAT GUY ", " THIS GUY "};
    // "他们" contains "他", so it is taken out first: "他们强吗" has no "他" left, while "他们打他" still has
    // one.
    return said.is_chinese ? replace_all(said.all, "他们", "").contains("他") : said.say(one);
}

Json about(std::string_view family, std::string_view topic) {
    return Json::object({{"family", family}, {"about", topic}});
}

// The service has said what to do, and is told that there is one lane.
bool is_advice_in_words(const Json& plan) { return plan["family"] == Json("team_plan") && plan["voiceLine"].is_text(); }

// Made for a single use: it keeps references to the question and the match, and plan() gives away
// plan_. Its steps go from what is sure by its words to what depends on the family, and the first
// that fits decides.
class AbyssPlan {
public:
    AbyssPlan(const Said& question, Json plan, const LiveMatch& match)
        : question_(question),
          said_(question.words),
          match_(match),
          plan_(std::move(plan)),
          family_(text_of(std::as_const(plan_)["family"])) {}

    Json plan() && {
        if (is_advice_in_words(plan_)) return std::move(plan_);
        plan_.erase("options");  // there is no choice of places or monsters
        // Things of this map come before all else, since the family was read without them in mind.
        // The result is returned as it is, so even a "not_question" from here doesn't pass through
        // unread().
        if (auto thing = about_thing()) return *std::move(thing);
        // Asking "几打几" is enough for a count. Sides that are merely stated count only if the
        // question was otherwise unread or was about the lead or the dead, and if no decision is
        // asked for.
        const bool may_count = family_ == "not_question" || one_of(known("about"), {"lead", "dead"});
        if (said_.say(how_many) || (may_count && !said_.say(decides) && sides_said(said_)))
            return about("team_plan", "numbers");
        if (said_.say(homes)) return about("push_wave", "recall");
        if (names_what_is_missing()) return about("team_plan", "one_lane");
        if (family_ == "not_question") return unread();
        if (family_ == "scoreboard") return scores();
        if (family_ == "whereabouts" && !has_target()) return back_when();
        if (one_of(family_, {"fight_assessment", "combat_budget"})) return fight();
        if (one_of(family_, {"team_plan", "push_wave", "participation_brief", "gank_risk", "objective_fight",
                             "objective_timer"}))
            return next_step();
        // Other families, "next_item" or "mana_budget" for instance, keep their plan but for the
        // options.
        return std::move(plan_);
    }

private:
    const Json& known(std::string_view key) const { return std::as_const(plan_)[key]; }
    bool has_target() const { return known("targetRef").is_text(); }
    static Json fight_of_all_plan() {
        Json plan = about("fight_assessment", "group");
        plan.set("players", Json::array());
        return plan;
    }

    // What there is on no other map
    std::optional<Json> about_thing() const {
        // With an item or a category in the plan, words such as "强化" don't make it a question
        // about augments. Only classify_question_phrase can still do so, as it is asked regardless
        // of the item.
        const bool is_item = known("item").is_text() || known("category").is_text();
        if (said_.say(relics)) {
            Json plan = about("team_plan", "relic");
            // "when" makes relic() answer that it can't be seen. If he also asks whether to take
            // it, the wish is left out, so that his health is weighed instead.
            if (said_.say(is_ready) && !said_.say(eats)) plan.set("wish", "when");
            return plan;
        }
        if ((said_.say(augments) && !is_item) ||
            classify_question_phrase(question_.question) == QuestionPhrase::augment_choice)
            return about("team_plan", "augment");
        if (!said_.say(snowballs) || said_.say(leads)) return {};
        // This must precede the test for took: "带雪球还是" contains "带" and would otherwise be read as
        // asking who has the spell.
        if (said_.say(before_match)) return about("not_question", "");
        if (said_.say(took)) return who_took_snowball();
        // A snowball that is neither asked for by owner nor by time is a way to go in, so the
        // question becomes one of the fight of all.
        return said_.say(is_ready) ? about("team_plan", "snowball") : fight_of_all_plan();
    }

    Json who_took_snowball() const {
        Json plan = about("scoreboard", "spells");
        plan.set("spell", "snowball");
        // Without a side in the plan the enemies are meant. A player named in the sentence is
        // added below; of several on one side the last one stays.
        plan.set("side", known("side").as_text().value_or("enemy"));
        for (const auto& word : question_.sentence)
            if (const Json* player = sentences::player_called(word, question_.facts))
                plan.set(text_of((*player)["side"]) == "ally" ? "allyRef" : "targetRef", (*player)["id"]);
        return plan;
    }

    // What is no question to the coach elsewhere
    Json unread() const {
        if (said_.say(everybody)) return about_dead("ally");
        if (said_.say(stands)) {
            Json plan = about("scoreboard", "strongest");
            plan.set("wish", "front");
            plan.set("side", "ally");
            return plan;
        }
        if (said_.say(pushes)) return about("team_plan", "now");
        // "Who engages?" and "will they engage?" don't ask whether to go in, so they stay unread
        // like the rest.
        return said_.say(fights) && !said_.say(who) && !said_.say(they_do) ? fight_of_all_plan() : plan_;
    }

    static Json about_dead(std::string_view side) {
        Json plan = about("scoreboard", "dead");
        plan.set("side", side);
        return plan;
    }

    // Dragons, lanes to choose from, junglers, wards
    bool names_what_is_missing() const {
        // For the scoreboard the topic alone decides. The words aren't looked at, so a question
        // about items that happens to mention the jungler is still answered.
        if (family_ == "scoreboard")
            return one_of(known("about"), {"dragons", "next_dragon", "grubs", "buffs", "camps", "plates"});
        // With an enemy named, or with a fight, mana or Flash asked about, a word like "jungler"
        // is only in passing, and the question can be answered without a jungle.
        if (has_target() || one_of(family_, {"fight_assessment", "combat_budget", "mana_budget", "flash_state"}))
            return false;
        const bool asks_for_lane =
            family_ == "participation_brief" && sentences::says_any(question_.sentence, {"lane", "short_lane"});
        return asks_for_lane || known("about") == Json("gank") || said_.say(wards) || said_.say(junglers) ||
               sentences::says_any(question_.sentence, {"objective", "any_objective", "dragon_type"});
    }

    Json scores() {
        constexpr std::pair<std::string_view, std::string_view> as_there[] = {
            {"missing", "dead"}, {"lanes", "lead"}, {"next_tower", "towers"}};
        const std::string_view topic = text_of(known("about"));
        // "When is everyone up?" may have been read as a cooldown; here it asks which allies are
        // dead.
        if (topic == "cooldown" && said_.say(everybody)) return about_dead("ally");
        for (const auto& [elsewhere, there] : as_there)
            if (topic == elsewhere) {
                // topic views text held by the plan, which this may replace, so the loop ends at
                // once and topic isn't read again.
                plan_.set("about", there);
                break;
            }
        // Items and spells are asked of one player unless the plan names the item, category or
        // spell: "what did he build?" needs a player, "who has this item?" doesn't.
        const bool is_of_one = one_of(known("about"), {"items", "spells"}) && !known("item").is_text() &&
                               !known("category").is_text() && !known("spell").is_text();
        const bool is_open = !has_target() && !known("allyRef").is_text() && known("players").empty();
        // With nobody named, the player is asked for. Level, score and comparison can also be
        // answered for all, so they need a "he" in the words as well.
        return is_open &&
                       (is_of_one || (one_of(known("about"), {"level", "kill_score", "comparison"}) && says_one(said_)))
                   ? about("team_plan", "whom")
                   : std::move(plan_);
    }

    // "He" is the only one who can be meant, if there is one.
    Json the_one(bool is_dead, std::string_view otherwise) {
        std::vector<const LivePlayer*> found;
        // Only a known death counts as dead; a player whose state isn't known is taken as living.
        for (const LivePlayer& player : match_.enemies())
            if ((player.dead == true) == is_dead) found.push_back(&player);
        // With one enemy dead, "when is he back?" means that one. With none or with two, nobody
        // can be picked and the topic in otherwise is returned.
        if (found.size() != 1) return about("team_plan", otherwise);
        plan_.set("targetRef", player_id(*found.front()));
        return std::move(plan_);
    }

    Json back_when() {
        // Has to be set before the_one is called: "dead" in its result is the sign that nobody was
        // found, and a plan that still had "dead" as its own topic would be mistaken for it.
        plan_.set("about", "respawn");
        Json plan = the_one(true, "dead");
        return std::as_const(plan)["about"] == Json("dead") ? about_dead("enemy") : plan;
    }

    // What abilities deal is reckoned for Summoner's Rift alone: champions deal more or less here.
    Json fight() {
        if (family_ == "combat_budget" && said_.say(how_much)) return about("team_plan", "damage");
        // "Am I strong?" names nobody whom he would fight.
        if (!has_target() && said_.say(is_strong)) return about("scoreboard", "comparison");
        plan_.set("family", "fight_assessment");
        if (has_target() || known("about") == Json("group")) return std::move(plan_);
        return says_one(said_) ? the_one(false, "whom_to_kill") : fight_of_all_plan();
    }

    Json next_step() {
        if (has_target() && known("about") == Json("approach"))  // "how do we deal with Darius?"
            return Json::object({{"family", "fight_assessment"}, {"targetRef", known("targetRef")}});
        // These are kept whole, since end() still reads "side" from the plan. What is left after
        // them becomes "win" or "now", and its other fields are dropped.
        if (one_of(known("about"), {"end", "recall", "safe_recall"})) return std::move(plan_);
        return about("team_plan", said_.say(wins) || known("about") == Json("win") ? "win" : "now");
    }

    const Said& question_;
    const QuestionWords& said_;
    const LiveMatch& match_;
    Json plan_;
    // A copy, so that it still holds the family as it was read after fight() has changed the one
    // in plan_. It is initialised from plan_ and must stay declared after it.
    const std::string family_;
};

class AbyssAnswer {
public:
    explicit AbyssAnswer(const QuestionInputs& in) : in_(in), match_(in.context.match()) {}

    std::optional<LiveAnswer> answer() const {
        if (is_advice_in_words(in_.plan)) return {};
        const std::string_view family = text_of(in_.plan["family"]), topic = text_of(in_.plan["about"]);
        // These questions about items don't need a purchase to be worked out. They pass the next
        // line and are left to others by the test for "team_plan".
        const bool is_known =
            one_of(topic, {"resistance", "sell", "elixir"}) || (topic == "price" && in_.plan["item"].is_text());
        if (family == "next_item" && !is_known && !in_.purchase.is_object()) return say("unknown", "abyss.items");
        // Stands before the test of the family, because plan() makes recall a "push_wave".
        if (one_of(topic, {"recall", "safe_recall"})) return say("stay", "next.abyss.recall");
        if (family != "team_plan") return {};
        if (topic == "one_lane") return say("unknown", "abyss.one_lane");
        if (topic == "augment") return say("unknown", "abyss.augment");
        if (topic == "snowball") return say("unknown", "abyss.snowball");
        if (topic == "damage") return say("unknown", "abyss.damage");
        if (topic == "numbers") return numbers();
        if (topic == "relic") return relic();
        if (topic == "whom") return say("unknown", "abyss.whom");
        if (topic == "whom_to_kill")
            return say("unknown", "abyss.whom.kill", fmt::arg("easiest", score("weakest", "kill")));
        if (topic == "end") return end();
        if (topic == "win")
            return say("fight", "abyss.win", fmt::arg("target", score("strongest", "kill")),
                       fmt::arg("friend", score("strongest", "follow", "ally")));
        // Takes "now" and whatever other topic of "team_plan" wasn't caught above.
        return answer_next_step_on_abyss(in_.context, in_.locale);
    }

private:
    template <class... Parts>
    LiveAnswer say(std::string_view stance, std::string_view key, const Parts&... parts) const {
        // The family is "team_plan" whatever the plan says, also for items and recall.
        return plain_answer("team_plan", stance, std::string(native_text(in_.locale, key, parts...)), in_.locale);
    }

    // Asks the scoreboard a question of its own and takes only the conclusion, to be set into a
    // longer sentence.
    std::string score(std::string_view topic, std::string_view wish, std::string_view side = "enemy") const {
        Json plan = about("scoreboard", topic);
        plan.set("wish", wish);
        plan.set("side", side);
        return answer_scoreboard({in_.context, in_.facts, plan, in_.locale}).conclusion;
    }

    // Who has lost more of his health needs it more; of others nobody here knows how much they have.
    LiveAnswer relic() const {
        constexpr double wounded = 0.6;
        const auto health = match_.own.health_share();
        // Health is weighed only if he is known to be alive and his share is known; an unknown
        // state is treated like death.
        if (in_.plan["wish"] == Json("when") || match_.own_dead() != false || !health)
            return say("unknown", "abyss.relic.unseen");
        // The share is compared before rounding: 0.45 gives "take" with 45 percent, 0.6 gives
        // "leave", and 0.597 still gives "take" though 60 is said.
        return say(*health < wounded ? "take" : "leave", *health < wounded ? "abyss.relic.take" : "abyss.relic.leave",
                   fmt::arg("percent", rounded_i64(*health * 100)));
    }

    LiveAnswer numbers() const {
        const LivingPlayers living = count_living_players(match_);
        return say("numbers", "abyss.numbers", fmt::arg("own", living.own), fmt::arg("enemy", living.enemy));
    }

    LiveAnswer end() const {
        constexpr std::size_t at_nexus = 2;
        const bool is_by_them = in_.plan["side"] == Json("enemy");
        // The towers that matter are those of the side under attack: ours if they want to end,
        // theirs if we do.
        const std::size_t left =
            scores::towers_left(match_, is_by_them ? match_.own_team : other_team(match_.own_team));
        // With three left, the answer is to hold, with the count 3. With two or fewer it goes on,
        // and the fight is reckoned only for our own end, where winning it decides.
        if (left > at_nexus)
            return say("hold", is_by_them ? "abyss.end.our_towers" : "abyss.end.towers", fmt::arg("count", left));
        if (is_by_them) return say("hold", "abyss.end.by_them");
        const ExpectedFight fight = fight_of_all(in_.context, in_.locale);
        return fight.is_won() ? say("end", "abyss.end.yes", fmt::arg("why", fight.why)) : say("hold", "abyss.end.no");
    }

    const QuestionInputs& in_;
    const LiveMatch& match_;
};

}

Json plan_on_abyss(const Said& said, Json plan, const LiveMatch& match) {
    return AbyssPlan(said, std::move(plan), match).plan();
}

std::optional<LiveAnswer> answer_on_abyss(const QuestionInputs& in) { return AbyssAnswer(in).answer(); }

}
