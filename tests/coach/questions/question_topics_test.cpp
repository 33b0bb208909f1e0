/*
 * Checks how questions in the player's own words are understood and answered, in English and
 * Chinese. The words and the facts of the match go through plan_question and then plan_with_topic,
 * which settles what the question is about; the answer is made from that plan. Some tests look at
 * the plan, others at the finished sentence, and some pass in a plan written by hand to test one
 * step alone. Facts are a snapshot of the match, so they must be built anew after a change, as
 * plan_of does on each call.
 */
#include "coach/questions/question_topics.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "base/game/question_planner.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/options_asked.hpp"
#include "coach/questions/question_match.hpp"
#include "coach/questions/said_numbers.hpp"
#include "support/sentences.hpp"

namespace tarnivel::coach {
namespace {

struct Topics : QuestionMatch, testing::Test {
    Json plan_of(std::string_view words) {
        const Json facts = build_live_match_facts(context, 1000, 1000);
        return plan_with_topic(Said(words, facts), plan_question(words, facts));
    }
    // An empty result means that no topic was found; " ally" is added when the question is about
    // the own team.
    std::string about(std::string_view words) {
        const Json plan = plan_of(words);
        return fmt::format("{}{}", text_of(plan["about"]), plan["side"] == Json("ally") ? " ally" : "");
    }
    std::string answer(std::string_view words, std::string_view locale = "en-US") {
        return told(plan_of(words), locale);
    }
};

TEST_F(Topics, AreFoundInThePlayersWords) {
    // Cases share words but not topics: "how many of them are dead" is "dead", "how long is their
    // jungler dead" is "respawn", and "should we fight when their jungler is dead" is "group",
    // since there the death is only a condition.
    const std::pair<const char*, const char*> cases[] = {
        {"can we end?", "end"},
        {"can we just end the game here", "end"},
        {"能一波吗", "end"},
        {"can i dive her", "dive"},
        {"能越塔吗", "dive"},
        {"how many of them are dead", "dead"},
        {"对面死了几个", "dead"},
        {"我们还剩几个", "dead ally"},
        {"who's alive", "dead"},
        {"how many seconds until baron", ""},
        {"对面还剩几座塔", "towers"},
        {"对面打野什么时候复活", "respawn"},
        {"how long is their jungler dead", "respawn"},
        {"when does syndra respawn", "respawn"},
        {"小龙什么时候刷", ""},
        {"should we fight when their jungler is dead", "group"},
        {"should i roam?", "roam"},
        {"野怪刷了吗", "camps"},
        {"am i ahead of syndra in cs?", "farm"},
        {"can we 5v4 right now?", "group"},
        {"shut up?", ""},
        {"should we fight?", "group"},
    };
    for (const auto& [words, expected] : cases) EXPECT_EQ(about(words), expected) << words;
}

TEST_F(Topics, TellWhoIsDead) {
    EXPECT_EQ(answer("how many of them are dead"), "None of them is dead.");
    dies(6, 12);
    dies(7, 30.4);
    EXPECT_EQ(answer("how many of them are dead"), "2 of them are dead: Lee Sin (12s), Syndra (30s).");
    EXPECT_EQ(answer("对面死了几个", "zh-CN"), "对面死了2个：盲僧（12秒）、辛德拉（30秒）。");
    EXPECT_EQ(answer("how long is their jungler dead"), "Lee Sin is dead, back in 12s.");
    EXPECT_EQ(answer("when does darius respawn"), "Darius is alive.");
}

TEST_F(Topics, TheMatchEndsWhereTheBaseIsOpenAndTheEnemiesAreDead) {
    at(1500);
    EXPECT_EQ(answer("can we end?"), "Don't try to end yet: 5 of them can defend.");
    // Three of five are out for 40 seconds, which leaves two to defend. That isn't enough while no
    // inhibitor is down.
    for (const std::size_t enemy : {5, 6, 7}) dies(enemy, 40);
    EXPECT_EQ(answer("can we end?"), "Take an inhibitor first: 3 of them are dead, the first is back in 40s.");
    happened(R"([{"EventID": 1, "EventName": "InhibKilled", "EventTime": 1450.0, "KillerName": "P2",
                  "InhibKilled": "Barracks_T2_C1"}])");
    EXPECT_EQ(answer("can we end?"), "Go for the nexus: 3 of them are dead, the first is back in 40s.");
    EXPECT_TRUE(answer("what now?").starts_with("Go for the nexus"));
    // Three seconds is too short to count as dead: these three are added to the two alive, so 5
    // can defend.
    for (const std::size_t enemy : {5, 6, 7}) dies(enemy, 3);
    EXPECT_EQ(answer("can we end?"), "Don't try to end yet: 5 of them can defend, the dead are back by then.");
    // An inhibitor stands again 5 minutes after its fall. It fell at 1450, so at 1751, 301 seconds
    // later, the base is closed. The deaths are renewed so that only the inhibitor decides.
    at(1751);
    for (const std::size_t enemy : {5, 6, 7}) dies(enemy, 40);
    EXPECT_TRUE(answer("can we end?").starts_with("Take an inhibitor")) << "it stands again";
}

TEST_F(Topics, NumbersOfAFightAreThePlayersToSay) {
    struct Case {
        const char* words;
        int own, enemy;
    };
    // A side whose number isn't said is 0. Not every number is a side: "15打2" must not be read as
    // 5 against 2, nor the 一 in "一波" as a count. "Alone" counts as 1 beside a number of enemies,
    // but not by itself, as the last case shows.
    const Case cases[] = {
        {"can i 1v2 here", 1, 2},
        {"is 2 v 3 ok", 2, 3},
        {"me and jinx, two against five", 2, 5},
        {"一打二行不行", 1, 2},
        {"我们仨打他们五个守得住吗", 3, 5},
        {"我一个人打得过俩吗", 1, 2},
        {"3打5", 3, 5},
        {"can i fight her", 0, 0},
        {"15打2", 0, 0},
        {"能打一波吗", 0, 0},
        {"they're both low, all in?", 0, 2},
        {"他俩都残血，上不上", 0, 2},
        {"我一个人守中守得住吗，五个都来了", 1, 5},
        {"three of them are coming, can i hold this alone", 1, 3},
        {"am i safe alone here", 0, 0},
    };
    for (const Case& c : cases) {
        const SidesSaid said = sides_said(QuestionWords(c.words)).value_or(SidesSaid());
        EXPECT_EQ(std::pair(said.own, said.enemy), std::pair(c.own, c.enemy)) << c.words;
    }
    EXPECT_EQ(answer("can i 1v2 syndra and lee sin?"),
              "You'd lose: you're 1 against 2, their team is stronger at this stage.");
    // These are the two who are named, Lee Sin and Syndra.
    for (const std::size_t enemy : {6, 7}) dies(enemy, 20);
    EXPECT_EQ(answer("can i 1v2 syndra and lee sin?"), "They're dead right now.") << "and not about others";
}

TEST_F(Topics, WhoIsFarAwayDoesntFight) {
    const auto absent = [&](std::string_view words) {
        const Json plan = plan_of(words);
        // Compared as JSON text: an id is "p" and the player's index, so "p5" is Darius and "p0"
        // is Garen, and a plan without the field gives "null".
        return plan["absent"].to_text();
    };
    EXPECT_EQ(absent("we're 4 and they're 5 but darius is on the other side of the map, do we fight"), R"(["p5"])");
    EXPECT_EQ(absent("盖伦还在下面带线，我们四个接不接团啊"), R"(["p0"])");
    EXPECT_EQ(absent("darius is splitting, can me and vi kill him?"), "null") << "it is about him";
}

TEST_F(Topics, TakeUpWhatHeNamesWhereHeAsksWhatToDo) {
    happened(R"([{"EventID": 1, "EventName": "TurretKilled", "EventTime": 600, "KillerName": "P2",
                  "TurretKilled": "Turret_TChaos_L1_P3_1"}])");
    // Some numbers follow from the match: with 400 gold in hand, 2900 more means a price of 3300,
    // and at 700 the plates have 140 seconds left until 840, which is 14:00.
    const std::pair<const char*, const char*> cases[] = {
        {"where do i stand in a teamfight", "Stay behind Vi, who can take the most."},
        {"mid tower is down, what do i do now", "Go bot: their outer tower still stands there."},
        {"im 0/4 what do i do", "Farm until level 11, and fight only beside Garen, 1/1/1."},
        {"how many plates are left bot", "I can't see how many are left, they all fall in 2 min 20s."},
        {"when do i get lord doms", "2900 more gold for Lord Dominik's Regards."},
        {"do we win late game", "About even late: Jinx for you, Syndra for them."},
    };
    for (const auto& [words, expected] : cases) EXPECT_EQ(answer(words), expected) << words;
    for (const std::size_t enemy : {5, 6, 7}) dies(enemy, 20);
    EXPECT_THAT(answer("should we split or group"), testing::StartsWith("Group and fight: you're 5 against 2"));
    // Back in 3 seconds, Syndra counts as present though isDead is still true, so 5 against 2
    // becomes 5 against 3.
    dies(7, 3);
    EXPECT_THAT(answer("should we split or group"), testing::StartsWith("Group and fight: you're 5 against 3"));
    EXPECT_EQ(answer("还差多少钱出大剑", "zh-CN"), "暴风之剑还差900块。");
    EXPECT_EQ(plan_of("do they have much magic resist")["about"], Json("items")) << "and not what he should buy";
    EXPECT_EQ(plan_of("what do i do if thresh keeps roaming")["about"], Json()) << "and not that he should roam, too";
}

TEST_F(Topics, OfTwoThingsThatHeNamesEachIsWeighed) {
    const Json facts = build_live_match_facts(context, 1000, 1000);
    // Options keep the order of the words, as the first two cases show. Not every "or" yields two:
    // "or not" adds no second option, and staying here or going top is one plan.
    const std::pair<const char*, const char*> cases[] = {
        {"do we take grubs or dragon", "objective_fight grubs, objective_fight dragon"},
        {"先打龙还是先打虫子", "objective_fight dragon, objective_fight grubs"},
        {"contest baron or push mid", "objective_fight baron, push_wave mid"},
        {"should i stay here or go help top", "participation_brief top"},
        {"should we split or group", "team_plan group"},
        {"do we take dragon or not", "objective_fight dragon"},
    };
    for (const auto& [words, expected] : cases) {
        const Json plan = plan_with_options(Said(words, facts), plan_of(words));
        std::vector<std::string> options;
        for (const Json& option : plan["options"].items()) options.push_back(plan_in_words(option));
        // With no options the plan itself is put into words, so one table covers both outcomes.
        EXPECT_EQ(options.empty() ? plan_in_words(plan) : join(options, ", "), expected) << words;
    }
}

TEST_F(Topics, AnAbilityIsKnownByWhatItDoes) {
    EXPECT_THAT(answer("is thresh's hook up"), testing::StartsWith("I can't see whether Thresh's Q is up."));
    EXPECT_THAT(answer("how long are syndra's cooldowns"), testing::StartsWith("Syndra's cooldowns in seconds: Q "));
    EXPECT_THAT(answer("is syndra's passive up"),
                testing::StartsWith("I don't know that one. Syndra's other cooldowns"));
    // "大概" means roughly, but its first character alone is a short name for the ultimate; it must
    // not be taken for R.
    EXPECT_THAT(answer("李青的大概多久好", "zh-CN"), testing::Not(testing::HasSubstr("R好没好")));
}

TEST_F(Topics, TheLastOneAliveFightsNobody) {
    constexpr std::string_view advice = "Don't fight alone. Clear waves at your tower until your team is back.";
    // His words alone bring this advice, since in the match everyone is alive. A bare question
    // gets it only once the four allies are dead.
    EXPECT_EQ(answer("i'm alive, the rest of my team isn't, what do i do"), advice);
    EXPECT_NE(answer("what now?"), advice);
    for (const std::size_t ally : {0, 1, 3, 4}) dies(ally, 30);
    EXPECT_EQ(answer("what now?"), advice);
}

TEST_F(Topics, WhoIsDeadHearsWhereTheirJunglerIs) {
    dies(2, 13);
    context.sightings.enemies["leesin"] = {690, {9000, 4500}, "lower"};
    const std::string line = answer("will i get ganked?");
    EXPECT_TRUE(line.starts_with("Lee Sin was last seen in ") && line.ends_with("Look again before you leave base."))
        << line;
}

TEST_F(Topics, WhoCanEndTheMatchLeavesTheDragon) {
    at(1500);
    EXPECT_FALSE(answer("dragon or end?").starts_with("Go for the nexus"));
    for (const std::size_t enemy : {5, 6, 7}) dies(enemy, 40);
    happened(R"([{"EventID": 1, "EventName": "InhibKilled", "EventTime": 1450.0, "KillerName": "P2",
                  "InhibKilled": "Barracks_T2_C1"}])");
    EXPECT_TRUE(answer("dragon or end?").starts_with("Go for the nexus")) << answer("dragon or end?");
    EXPECT_TRUE(answer("打龙还是直接一波", "zh-CN").starts_with("往门牙打"));
}

TEST_F(Topics, WhatHeSaysOfHimselfHolds) {
    EXPECT_EQ(health_said(QuestionWords("one more wave with 300 hp?")), 300);
    // "三百多" is three hundred and some, and is taken as 300.
    EXPECT_EQ(health_said(QuestionWords("就剩三百多血 还能蹭一波兵吗")), 300);
    // Neither the 2 nor "healthy" is a statement of health.
    EXPECT_FALSE(health_said(QuestionWords("2v2, healthy wave")));
    EXPECT_EQ(health_percent_said(QuestionWords("im at 20% hp")), 20);
}

TEST_F(Topics, WhoIsNearAMonsterNeedsNoMonster) {
    // The plan is written by hand, so the result shows what plan_with_topic alone makes of the
    // words. Asking whether they do baron sets the objective; asking who is near it must not, in
    // either language.
    const Json facts = build_live_match_facts(context, 1000, 1000),
               missing = parsed(R"({"family": "scoreboard", "about": "missing"})");
    EXPECT_EQ(plan_with_topic(Said("are they doing baron", facts), missing)["objective"], Json("baron"));
    EXPECT_TRUE(plan_with_topic(Said("is anybody near baron", facts), missing)["objective"].is_null());
    EXPECT_TRUE(plan_with_topic(Said("大龙那边有人没", facts), missing)["objective"].is_null());

    const Json dragon = Json::object({{"family", "objective_timer"}, {"objective", "dragon"}});
    EXPECT_EQ(plan_with_topic(Said("drag respawn?", facts), dragon)["family"], Json("objective_timer"));

    const Json strongest = Json::object({{"family", "scoreboard"}, {"about", "strongest"}});
    // One plan, three intents: whom to focus gives "kill", whom to look after gives "protect", and
    // whom to avoid gives no wish.
    EXPECT_EQ(plan_with_topic(Said("who should i focus", facts), strongest)["wish"], Json("kill"));
    EXPECT_TRUE(plan_with_topic(Said("who should i stay away from", facts), strongest)["wish"].is_null());
    EXPECT_EQ(plan_with_topic(Said("who on our team should i look after", facts), strongest)["wish"], Json("protect"));
}

TEST_F(Topics, ADoubtfulAnswerSaysWhatItIsAbout) {
    const Json facts = build_live_match_facts(context, 1000, 1000),
               plan = parsed(R"({"family": "push_wave", "about": "recall", "isDoubtful": true})"),
               answer = parsed(R"({"voiceLine": "Stay for now.", "conclusion": "Stay for now."})");
    const auto tell = [&](std::string_view locale) {
        return tell_what_was_understood({context, plan, facts, "7:1", locale}, answer)["conclusion"];
    };
    EXPECT_EQ(tell("en-US"), Json("If you mean whether to recall: Stay for now."));
    // Only the lead-in follows the locale; the answer's own text is passed on as it is, here still
    // in English.
    EXPECT_EQ(tell("zh-CN"), Json("你要是问回不回城：Stay for now."));

    // Where it is all but sure, a fact speaks for itself; a verdict could be taken for one on something else.
    const auto is_explained = [&](const char* likely) {
        const Json read = parsed(likely);
        return tell_what_was_understood({context, read, facts, "7:1", "en-US"}, answer)["conclusion"] !=
               answer["conclusion"];
    };
    EXPECT_TRUE(is_explained(R"({"family": "push_wave", "about": "recall", "isLikely": true})"));
    EXPECT_TRUE(is_explained(R"({"family": "scoreboard", "about": "comparison", "isLikely": true})"));
    EXPECT_FALSE(is_explained(R"({"family": "scoreboard", "about": "cooldown", "isLikely": true})"));
    EXPECT_FALSE(is_explained(R"({"family": "objective_timer", "isLikely": true})"));
    EXPECT_FALSE(is_explained(R"({"family": "push_wave", "about": "recall"})"));
}

// "The woman with the bird", or a name that nobody has
TEST_F(Topics, NobodySilentlyBecomesTheOpponent) {
    // p7 is Syndra, the lane opponent, and false for assassinTargetExplicit marks her as assumed
    // rather than named.
    const Json facts = build_live_match_facts(context, 1000, 1000),
               meant = parsed(R"({"family": "whereabouts", "targetRef": "p7", "assassinTargetExplicit": false})");
    // The answer is made first, then name_assumed_target may replace its voice line. A description
    // is met with a request for the name, a name nobody has gets an answer that says it speaks of
    // the lane opponent, and a plain "she" is taken as Syndra.
    const auto tell = [&](const char* words, std::string_view locale) {
        const Json plan = plan_with_topic(Said(words, facts), meant);
        const QuestionInputs in{context, plan, facts, "7:1", locale, 2, 1000};
        return std::string(text_of(name_assumed_target(in, answer_question(in).value())["voiceLine"]));
    };
    EXPECT_EQ(tell("where did the woman with the bird go", "en-US"),
              "I don't know who you mean. Ask again with the champion's name.");
    EXPECT_EQ(tell("那个带鸟的女的去哪了", "zh-CN"), "没听出你说的是谁，带上英雄名再问一次。");
    EXPECT_EQ(tell("莫干那去哪了", "zh-CN"), "对位的辛德拉还没露过头，当他在附近。");
    EXPECT_EQ(tell("where is she", "en-US"), "Syndra hasn't shown up yet, so play as if they're close.");
}

// Nobody sees when something was used: its cooldown alone sounds like what is left of it.
TEST_F(Topics, ACooldownIsNotWhatIsLeftOfIt) {
    EXPECT_TRUE(answer("is syndra's ult up?").starts_with("I can't see whether Syndra's R is up."));
    EXPECT_TRUE(answer("how much longer on my ult?").starts_with("I can't see how much is left."));
}

TEST_F(Topics, AdviceAgreesWithItself) {
    at(270);
    EXPECT_EQ(answer("should i recall"), "Don't recall yet, dragon in 30s.");
    // Dead for 90 seconds, they are still away when the dragon comes in 30. Once the dragon is
    // given up, the recall answer must no longer tell him to wait for it.
    for (const std::size_t ally : {0, 3, 4}) dies(ally, 90);
    EXPECT_TRUE(answer("should we take dragon?").starts_with("Leave it.")) << answer("should we take dragon?");
    EXPECT_EQ(answer("should i recall"), "Stay for now, you can't buy much.") << "for a dragon that is left to them";

    // respawnTimer stays at 90 here, so whether they are alive must be judged by isDead. Garen,
    // player 0, remains dead.
    for (const std::size_t ally : {3, 4}) set(ally, R"({"isDead": false})");
    for (const std::size_t enemy : {8, 9}) set(enemy, R"({"level": 5})");
    const Json facts = build_live_match_facts(context, 1000, 1000),
               bot = parsed(R"({"family": "participation_brief", "about": "gank"})");
    // The player joins Jinx and Thresh against Caitlyn and Nautilus: 3 against 2, level 9 against
    // 5. This ready-made plan and the question in words below must reach the same count.
    EXPECT_EQ(text_of((*answer_question({context, bot, facts, "7:1", "en-US", 2, 1000}))["voiceLine"]),
              "Gank bot: you're 3 against 2, higher levels.");
    EXPECT_TRUE(answer("should i go bot?").starts_with("Go, you'd win: you're 3 against 2, higher levels."));
}

TEST_F(Topics, OtherMapsHaveNoDragons) {
    // Dragon questions are declined on such a map, but what the player list tells, such as deaths
    // and levels, is still answered.
    document.member("gameData").set("mapNumber", 30);
    read();
    for (const char* words : {"when is dragon", "小龙什么时候刷", "how many dragons do they have"})
        EXPECT_TRUE(answer(words).starts_with("I can't tell that on this map.")) << words << answer(words);
    EXPECT_EQ(answer("how many of them are dead"), "None of them is dead.");
    EXPECT_EQ(answer("what level is syndra"), "Syndra is level 9, you're level 9.");
    EXPECT_EQ(answer("where is syndra"), "Syndra is alive.");
}

TEST_F(Topics, HeStandsBehindAFriendWhoeverElseIsNamed) {
    EXPECT_THAT(answer("where do i stand in a teamfight against them"), testing::StartsWith("Stay behind"));
}

TEST_F(Topics, ADiveHasATowerInIt) {
    EXPECT_EQ(answer("can i dive her"), "Don't dive, it's even without the tower.");
    set(2, R"({"level": 13})");
    // Entry 2 is now level 13 against Syndra's 9, while activePlayer still says 9. No wave is
    // known yet, so the advice names it as a condition; waves() below puts it at 0.5, halfway, and
    // the condition fails.
    EXPECT_EQ(answer("can i dive her"), "Dive only with your wave at the tower, and get out right after.");
    waves(0.5, 0.5, 0.5);
    EXPECT_EQ(answer("can i dive her"), "Don't dive yet, your wave isn't at the tower.");
    dies(2, 20);
    EXPECT_TRUE(answer("can i dive her").starts_with("Once you're back:")) << answer("can i dive her");
}

TEST_F(Topics, TheOthersFightWithoutADeadPlayer) {
    dies(2, 20);
    const std::string told = answer("can they hold 4v5 without me?");
    EXPECT_TRUE(told.contains("4 against 5")) << told;
}

// "Kill her w ignite" is "with Ignite".
TEST(QuestionWords, TellWithFromAnAbility) {
    // The text is upper-cased, with punctuation turned to spaces and a space at each end. A lone
    // "w" becomes WITH before a summoner spell or a champion, but stays W in a row of abilities or
    // as the verb in "do i w my adc".
    const std::pair<const char*, const char*> cases[] = {
        {"can i kill her w ignite", " CAN I KILL HER WITH IGNITE "},
        {"kill pressure w/ ult?", " KILL PRESSURE WITH R "},
        {"does it kill w/o ult", " DOES IT KILL WITHOUT R "},
        {"should i group w brand", " SHOULD I GROUP WITH BRAND "},
        {"is q/w/e enough", " IS Q W E ENOUGH "},
        {"do i w my adc or e", " DO I W MY ADC OR E "},
        {"does q w e kill", " DOES Q W E KILL "},
    };
    for (const auto& [words, expected] : cases) EXPECT_EQ(QuestionWords(words).all, expected);
}

}
}
