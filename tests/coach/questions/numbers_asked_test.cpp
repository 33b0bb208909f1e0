/*
 * Puts English and Chinese questions to one small match and checks either the plan they lead to or
 * the sentence told from it. Words go into Said together with facts built from the match, then
 * through plan_with_number, plan_with_words or plan_of_words, and told turns the resulting plan
 * into text. The tests change the shared match with set, at and happened before they build facts,
 * because a plan is made from the facts as they were then. About half of the tests check the
 * opposite: that a plan which was already understood, or refused as a lesson, stays as it was.
 */
#include "coach/questions/numbers_asked.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/listed_names.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/plan_of_words.hpp"
#include "coach/questions/question_match.hpp"

namespace tarnivel::coach {
namespace {

// He is Ahri, with Garen, Vi, Jinx and Thresh, and asks what isn't understood otherwise.
struct NumbersAsked : QuestionMatch, testing::Test {
    // The plan handed in says not_question, so whatever else comes out was found by
    // plan_with_number from the words and facts alone. Facts are built anew on each call and so
    // show what set, at and happened did before it.
    Json plan_of(std::string_view words) {
        return plan_with_number(Said(words, build_live_match_facts(context, 1000, 1000)),
                                Json::object({{"family", "not_question"}}));
    }
    // The answer's language follows the words: a Chinese question has to be matched with a Chinese
    // sentence in the tables below.
    std::string ask(std::string_view words) { return told(plan_of(words), locale_of(words)); }
    // With all that he says
    std::string ask_in_full(std::string_view words) {
        // Unlike ask, this begins without a plan and leaves the whole reading to plan_of_words,
        // which also gets the match itself. The locale is fixed, so questions put this way expect
        // English sentences.
        const Json facts = build_live_match_facts(context, 1000, 1000);
        return told(plan_of_words(Said(words, facts), context.match()), "en-US");
    }
};

// Team questions are asked in full, from words to sentence. Jinx's level 12 lifts her team's
// average: (4 × 9 + 12) / 5 = 9.6, while the enemies stay at 9.0. The sentence names both averages
// in the same order, whether he asks about his own lead or theirs. What set doesn't name stays as
// it was, so player 6 is still Lee Sin once he has an item.
TEST_F(NumbersAsked, AreThoseOfWholeTeams) {
    set(3, R"({"level": 12})");
    set(6, R"({"items": [{"itemID": 3155, "count": 1, "slot": 0}]})");
    const std::pair<const char*, const char*> cases[] = {
        {"are we ahead in levels", "You're level 9.6 on average, they're level 9.0."},
        {"do they outlevel us", "You're level 9.6 on average, they're level 9.0."},
        {"does anyone on their team have magic resist items", "Lee Sin has Hexdrinker."},  // a part of one
    };
    for (const auto& [words, expected] : cases) EXPECT_EQ(ask_in_full(words), expected) << words;
}

TEST_F(NumbersAsked, AreTold) {
    // Answers about time hang on this clock. At 860 seconds the plates, which fall at 14:00 or
    // 840, are gone, and the vote that opens at 15:00 or 900 is 40 seconds away. Moving the clock
    // changes the expected ages and waits below.
    at(860);
    set(3, R"({"level": 12, "scores": {"kills": 6, "deaths": 0, "assists": 2, "creepScore": 120, "wardScore": 1.0}})");
    set(5, R"({"scores": {"kills": 0, "deaths": 7, "assists": 1, "creepScore": 60, "wardScore": 1.0}})");
    set(6, R"({"items": [{"itemID": 3364, "count": 1, "slot": 6}]})");
    // An age is the clock less EventTime: 860 - 800 = 60s for the last dragon, 860 - 400 = 460s or
    // 7分40秒 for the first, and 10s for the turret. P1 is Vi and P6 is Lee Sin, so each team has
    // one dragon, and ours needs 4 - 1 = 3 more for the soul. The next comes five minutes after
    // the last, at 1100, which is 4 min away. The lost turret was mid's outer one: 10 of 11 are
    // left, and the inner is next there.
    happened(R"([
        {"EventID": 1, "EventName": "DragonKill", "EventTime": 400.0, "KillerName": "P1", "DragonType": "Fire"},
        {"EventID": 2, "EventName": "DragonKill", "EventTime": 800.0, "KillerName": "P6", "DragonType": "Air"},
        {"EventID": 3, "EventName": "TurretKilled", "EventTime": 850.0, "KillerName": "P6",
         "TurretKilled": "Turret_T1_C_05_A"}])");
    // Whoever isn't set above has 1/1/1 and 80 creeps. His team's kills are 6 + 4 × 1 = 10, so his
    // kill and assist make 2 of 10 or 20%, and Jinx's 6 + 2 make 80%. Players with equal creeps
    // share the best rank, so he is number 2 right behind her 120. Jinx and Darius have a ward
    // score of 1, which leaves 8 players alike at 5.
    const std::pair<const char*, const char*> cases[] = {
        {"who has the most cs in the game", "Jinx, 120 creeps. You: 80 creeps."},
        {"谁等级最高", "金克丝，12级，你9级。"},
        {"who died the most", "Darius, 7 deaths. You: 1 death."},
        {"how's my farm compared to everybody's", "You're number 2 of 10: 80 creeps. First is Jinx: 120 creeps."},
        {"whats my kp", "20%: you had a part in 2 of your team's 10 kills."},
        {"jinx kp?", "Jinx, 80%: 8 of 10 kills."},
        {"who has the highest vision score", "8 players alike, a vision score of 5."},
        {"why is jinx so low level", "Jinx is level 12, you're level 9."},
        {"who took the last dragon", "They did: Lee Sin took it 60s ago."},
        {"第一条小龙谁拿的", "我们拿的，蔚，7分40秒前。"},
        {"how many more dragons until we get soul", "3 more for the soul, you have 1."},
        {"which of our towers are still up", "You have 10 left. Next in each lane: top outer, mid inner, bot outer."},
        {"who has a sweeper", "Lee Sin has Oracle Lens."},
        {"do i have a sweeper", "No, you don't."},
        {"can we surrender yet", "Not yet: you can vote from 15:00 on, in 40s."},
        {"how much longer do plates last", "The plates fell at 14:00."},
        {"if i die now how long am i gone", "A death at level 9 takes about 28s now."},
        {"对面会先切谁", "多半是金克丝，6杀0死2助攻。"},
        {"what's my job in teamfights", "Stay behind Vi, who can take the most. Focus Syndra, 1/1/1."},
        {"is it 5v5", "It's 5 against 5."},
        {"谁推的第一座塔", "对面推的，10秒前。"},
        {"how come jinx is dying so much", "Jinx is 6/0/2."},
        {"garen keeps dying what do i do", "Let Garen farm, and play around Jinx, 6/0/2."},
        {"who has more kills, me or syndra", "You're 1/1/1. Syndra is 1/1/1."},
        {"are we ahead in dragons", "Dragons: you have 1, they have 1."},
        {"我有几件装备了", "你有0件大件。"},
        {"谁老是杀我", "还没人杀过你。"},
        {"how do we play teamfights without a tank", "Stay behind Vi, who can take the most. Focus Syndra, 1/1/1."},
        {"why do i keep losing to syndra", "You and Syndra are about even."},
        {"when do i get level 10", "1 more level, you're level 9. About 1 min if it goes on like this."},
        {"is the next dragon important", "Dragon in 4 min. 3 more for the soul, you have 1."},
        {"who's our tank", "Vi can take the most, about 1450 health when full."},
        {"how do i position vs syndra", "Stay behind Vi, who can take the most. Focus Syndra, 1/1/1."},
        {"adc老送怎么办", "金克丝打得不差（6杀0死2助攻），跟着金克丝打。"},
        {"我被辅助打爆了怎么办", "单挑五五开，有人帮再打泰坦，出点魔抗。"},
        {"im getting bullied by support what do i do",
         "Alone it's an even fight, so go in on Nautilus with help, and buy magic resist."},
        {"do they have more gold than us", "You're about 1400 gold ahead."},
        {"when does syndra beat me", "Syndra is stronger than you late."},
        {"is it too late to surrender or can we come back", "Your chance of winning is about 75%: you have more gold."},
    };
    // The words are printed on a failure, since the table's rows share this one line. No row
    // changes the match, so their order doesn't matter.
    for (const auto& [words, expected] : cases) EXPECT_EQ(ask(words), expected) << words;
    // 960 is past the 900 at which the vote opens, so the same question now gets advice and the
    // opening time in place of a countdown. This comes after the loop because the rows above count
    // from 860.
    at(960);
    EXPECT_EQ(ask("can we surrender yet"), "Don't give up, you have more gold. The vote is open since 15:00.");
}

// Friends, enemies and himself alike
TEST_F(NumbersAsked, AreOfWhoeverIsNamed) {
    // The match stands here as the fixture makes it: level 9, 80 creeps and a vision score of 5
    // for those asked about. That is why Darius needs 11 - 9 = 2 more levels. Ability power is
    // known of himself alone, so the same question about Syndra gets a sentence saying so and no
    // number. A lane such as their bot lane stands for two players, and both are told.
    const std::pair<const char*, const char*> cases[] = {
        {"does garen have a dash", "Garen can't dash."},
        {"do i have a dash", "You can dash: R."},
        {"does their jungler have cc", "Lee Sin has hard CC: R (knock-back)."},
        {"金克丝有控制吗", "金克丝有硬控：E（定身）。"},
        {"can my support engage", "Thresh can engage."},
        {"is thresh tanky", "Thresh can take an average amount, about 1500 health when full."},
        {"how much ap do i have", "You have 100 ability power."},
        {"我法强多少", "你现在100法强。"},
        {"how much ap does syndra have", "I only see that of you."},
        {"what's jinx's vision score", "Jinx, a vision score of 5."},
        {"how far is darius from level 11", "Darius needs 2 more levels, at level 9 now."},
        {"is jinx strong late game", "Jinx is strong late."},
        {"蔚中期强吗", "蔚中期很强。"},
        {"who's stronger early, jinx or caitlyn", "Caitlyn is stronger than Jinx early."},
        {"is their bot lane ap or ad",
         "Caitlyn is AD and deals mostly physical damage. Nautilus is AP and deals mostly "
         "magic damage."},
        {"why can't we kill darius", "Darius can take an average amount, about 1500 health when full."},
        {"am i doing the least damage", "I can't see damage dealt. Nobody stands out yet."},
        {"how much farm does garen have", "Garen, 80 creeps."},
        {"who is pushing top", "I see nobody there, it could be Darius."},
    };
    for (const auto& [words, expected] : cases) EXPECT_EQ(ask(words), expected) << words;
}

// A figure can be judged against the time or against another player. Syndra's level 11 is what
// makes his level 9 a bit low. When he names a figure himself, as in 60 cs, that one is judged,
// and his own 80 is only added at the end.
TEST_F(NumbersAsked, AreJudgedAndCompared) {
    set(7, R"({"level": 11})");
    // This must be asked before happened is called. The last death is taken from the events: the
    // scores already give the players a death each, and still the answer is that nobody has died.
    EXPECT_EQ(ask_in_full("who died last"), "Nobody has died yet.");
    // Both kills involve the same two players with the roles swapped, so an answer that took the
    // first event, or mixed up killer and victim, would name Jinx as the dead one. The clock
    // stands at 700 here, hence 700 - 650 = 50s ago.
    happened(
        R"([{"EventID": 1, "EventName": "ChampionKill", "EventTime": 600.0, "KillerName": "P6", "VictimName": "P3"},
                 {"EventID": 2, "EventName": "ChampionKill", "EventTime": 650.0, "KillerName": "P3", "VictimName": "P6"}])");
    const std::pair<const char*, const char*> cases[] = {
        {"is my kda good", "All right: 1/1/1."},
        {"is level 9 bad at this point?", "A bit low: you're level 9, Syndra is level 11."},
        {"who died last", "Jinx killed Lee Sin, 50s ago."},
        {"is syndra ahead of jinx in levels?", "Syndra is level 11, Jinx is level 9."},
        {"which of our lanes is winning?", "Gold: top even, mid even, bot even."},
        {"who got the last kill", "Jinx killed Lee Sin, 50s ago."},
        {"is 60 cs low for a jungler", "60 is a bit low, about 80 by now would be good. You have 80."},
        {"when does the next cannon wave come", "Every third wave has a cannon minion now."},
    };
    for (const auto& [words, expected] : cases) EXPECT_EQ(ask_in_full(words), expected) << words;
}

// How an ability works is learned to be nobody's question, and a word of it that stands in a list changes nothing.
TEST_F(NumbersAsked, AreNoLessons) {
    // isLesson marks the question as one about how the game works. It isn't final:
    // plan_with_number may still overrule it, and the two loops show where it does and where it
    // doesn't.
    const Json facts = build_live_match_facts(context, 1000, 1000),
               lesson = Json::object({{"family", "not_question"}, {"isLesson", true}});
    // Each of these has a listed word in it, a stun or 定身, but asks how abilities act on one
    // another. The plan has to come back as not_question.
    for (const char* words : {"can thresh's black lantern block syndra's stun", "锤石的链子断了还会定身吗"})
        EXPECT_EQ(plan_with_number(Said(words, facts), lesson)["family"], Json("not_question")) << words;
    // These ask what a player has right now, which the match can tell, so the number wins over the
    // lesson.
    for (const char* words : {"how much armor do i have", "does thresh have a stun", "我现在暴击率多少"})
        EXPECT_EQ(plan_with_number(Said(words, facts), lesson)["family"], Json("scoreboard")) << words;
}

// AD is both a kind of damage and a name for the carry, in Chinese above all. Which one is meant
// depends on the rest of the sentence and on what the plan said before.
TEST_F(NumbersAsked, TakeNoCarryForAKindOfDamage) {
    const Json facts = build_live_match_facts(context, 1000, 1000),
               known = Json::object({{"family", "scoreboard"}, {"about", "spells"}, {"targetRef", "p8"}});
    // The question is about Flash, and 对面ad only says whose. Reading AD as a kind of damage would
    // replace a plan about spells that was right.
    for (const char* words : {"对面ad有闪吗", "我们AD带闪没"})
        EXPECT_EQ(plan_with_number(Said(words, facts), known)["about"], Json("spells")) << words;
    // Now the plan itself took AD for a kind of damage, and the words ask whether the carry is
    // tanky, poor or any good. It has to be corrected. What it becomes is left open here, as long
    // as it isn't damage_kind.
    const Json kind = Json::object({{"family", "scoreboard"}, {"about", "damage_kind"}});
    for (const char* words : {"对面AD肉吗", "我们ad是不是太穷了", "is our ad any good"})
        EXPECT_NE(plan_with_number(Said(words, facts), kind)["about"], Json("damage_kind")) << words;
    // 多不多 asks how much AD there is on the other side, so the kind of damage is right after all
    // and the correction above mustn't reach it.
    EXPECT_EQ(plan_with_number(Said("对面ad多不多", facts), kind)["about"], Json("damage_kind"));
    // The opposite direction: with a champion's name and nothing but ap beside it, the kind of
    // damage replaces even a plan about spells.
    EXPECT_EQ(plan_with_number(Said("syndra ap?", facts), known)["about"], Json("damage_kind"));
}

// A team in the sentence may be the one something is done to, as in engaging on us, and the answer
// is still about the one who does it. Mordekaiser takes Darius's place as player 5; both name
// fields are changed, so that they go on naming the same champion.
TEST_F(NumbersAsked, AreOfOneWhoMayDoSomethingToHisTeam) {
    set(5, R"({"championName": "Mordekaiser", "rawChampionName": "game_character_displayname_Mordekaiser"})");
    // Counts and names have to agree: five enemies are listed with hard CC, and four friends,
    // since Garen isn't among them. The team asked about is listed by name and the other one only
    // counted, so who can stun us and does my team have cc give the same numbers the other way
    // round.
    const std::pair<const char*, const char*> cases[] = {
        {"can nautilus engage on us", "Nautilus can engage."},
        {"泰坦能先手开我们吗", "泰坦能开团。"},
        {"锤石能不能控住他们", "锤石有硬控：Q（拉人）、E（击退）。"},
        {"who can stun us", "5 of them have hard CC (Mordekaiser, Lee Sin, Syndra, Caitlyn, Nautilus), and 4 of you."},
        {"does my team have cc", "4 of you have hard CC (Vi, Ahri, Jinx, Thresh), and 5 of them."},
        {"syndra ap?", "Syndra is AP and deals mostly magic damage."},
        {"对面中单是ad吗", "辛德拉是AP，主要打魔法伤害。"},
        {"does mordekaiser have cc", "Mordekaiser has hard CC: E (pull)."},
        {"does caitlyn have any cc", "Caitlyn has hard CC: W (root)."},
    };
    for (const auto& [words, expected] : cases) EXPECT_EQ(ask(words), expected) << words;
}

// Vladimir is called 吸血鬼, Tahm Kench 塔姆 and Vel'Koz 大眼: none of them speaks of blood, towers or wards.
TEST_F(NumbersAsked, ArentReadIntoNames) {
    set(7, R"({"championName": "Vladimir", "rawChampionName": "game_character_displayname_Vladimir"})");
    set(9, R"({"championName": "Tahm Kench", "rawChampionName": "game_character_displayname_TahmKench"})");
    set(5, R"({"championName": "Vel'Koz", "rawChampionName": "game_character_displayname_Velkoz"})");
    // Json() is null, so no figure may be set. The 血 in 吸血鬼 is the word for health, and finding it
    // there would turn a question about kills into one about health.
    EXPECT_EQ(plan_of("吸血鬼几杀了")["figure"], Json());
    EXPECT_NE(plan_of("塔姆有哪些装备")["about"], Json("towers"));
    EXPECT_NE(plan_of("怎么防大眼")["about"], Json("ward"));
    // The name is only kept from being read as ordinary words. It must still find its player, or
    // the question would lose whom it is about.
    EXPECT_EQ(plan_of("吸血鬼多少血")["targetRef"], Json("p7")) << "he is meant all the same";
}

// "Is Syndra AP?" asks for no amount, and what something costs isn't Syndra's gold.
TEST_F(NumbersAsked, LeaveWhatWasUnderstood) {
    const Json facts = build_live_match_facts(context, 1000, 1000);
    // Two plans that were understood before the numbers are looked at. Both sentences they belong
    // to name Syndra, and the second kind also has a how much in it, which makes them easy to take
    // for questions about her figures.
    const Json kind = parsed(R"({"family": "scoreboard", "about": "damage_kind"})"),
               price = parsed(R"({"family": "next_item", "about": "price", "item": "3157", "wish": "price"})");
    for (const char* words : {"is syndra ap", "辛德拉是AP吗"})
        EXPECT_EQ(plan_with_number(Said(words, facts), kind)["about"], Json("damage_kind")) << words;
    // The whole plan is compared, so that not even a target may be added to it: a price with
    // Syndra as its target could be told as something else.
    for (const char* words : {"how much is zhonyas vs syndra", "辛德拉肥了，中娅多少钱"})
        EXPECT_EQ(plan_with_number(Said(words, facts), price), price) << words;
}

// What to do, or to buy, is another question, whatever number it mentions.
TEST_F(NumbersAsked, ArentReadIntoOtherQuestions) {
    // Each of these has a word that the number questions listen for, such as sweeper, tower, cc or
    // armor, but asks for a decision. They must stay not_question here, where nothing else has
    // understood them, so that no figure is given in place of advice.
    for (const char* words :
         {"should i get a sweeper", "who should i kill", "which tower should we take next", "how do i avoid their cc",
          "我该出真眼吗", "why do i lose trades", "先打谁", "who's strongest on our side",
          "can darius get out of my charm", "how much armor do i need"})
        EXPECT_EQ(text_of(plan_of(words)["family"]), "not_question") << words;
    // This plan is already a question about baron. The cases below differ in whether the words may
    // add something to it.
    const Json known = parsed(R"({"family": "objective_fight", "objective": "baron"})");
    const Json facts = build_live_match_facts(context, 1000, 1000);
    // Who has the most gold would be a number question by itself. Beside a baron that was
    // understood it is ignored, and the plan comes back unchanged.
    EXPECT_EQ(plan_with_number(Said("who has the most gold, can we do baron", facts), known), known);
    // The one addition that is wanted: he and Jinx make a party of 2, which the answer about baron
    // has to know.
    EXPECT_EQ(plan_with_number(Said("can me and jinx do baron", facts), known)["party"], Json(2));
    // Numbers and people in these sentences are enemies, dead or gone elsewhere. Counting them as
    // a party would judge baron for two players when he spoke of his whole team.
    for (const char* words : {"对面死了两个人，能打大龙吗", "they left baron alone, can we take it"})
        EXPECT_EQ(plan_with_number(Said(words, facts), known), known) << words;
    const Json approach = parsed(R"({"family": "team_plan", "about": "approach", "targetRef": "p7"})");
    EXPECT_EQ(plan_with_number(Said("how do i gank syndra", facts), approach), approach) << "who ganks needs no wards";
}

// What an ability's traps and pets do nobody here can tell, whoever and whatever else he names.
TEST_F(NumbersAsked, AreOfTheMatchAndNoLessons) {
    const Json facts = build_live_match_facts(context, 1000, 1000);
    // True if a plan of the given family was turned into not_question. The family put in is always
    // another one, so a true result can only come from plan_with_number.
    const auto is_refused = [&](const char* words, const char* family, bool may_be_lesson) {
        Json plan = Json::object({{"family", family}});
        // The mark is left out when it isn't wanted, and isn't set to false, so the second check
        // below runs on a plan without it.
        if (may_be_lesson) plan.set("mayBeLesson", true);
        return plan_with_number(Said(words, facts), plan)["family"] == Json("not_question");
    };
    // Each sentence is paired with the family it could be mistaken for: guard baron sounds like an
    // objective, and souls on Thresh's account like a number on the scoreboard.
    const std::pair<const char*, const char*> lessons[] = {{"can caitlyn traps guard baron for us", "objective_fight"},
                                                           {"can i ward over the wall into the pit", "team_plan"},
                                                           {"锤石有多少灵魂了", "scoreboard"},
                                                           {"when does lux come out of stealth", "whereabouts"}};
    // Both directions are needed. The words alone don't refuse a question; they do so only
    // together with the doubt in mayBeLesson, and without it the plan keeps its family.
    for (const auto& [words, family] : lessons) {
        EXPECT_TRUE(is_refused(words, family, true)) << words;
        EXPECT_FALSE(is_refused(words, family, false)) << words << ", where that is surely meant";
    }
    const std::pair<const char*, const char*> others[] = {{"who should i use my ult on", "scoreboard"},
                                                          {"does my ult kill syndra", "combat_budget"},
                                                          {"大招先留着还是打小龙", "objective_fight"},
                                                          {"can we start baron", "objective_fight"}};
    // Doubt alone isn't enough either. An ult or a baron in the sentence leaves these as questions
    // about this match, though the plan is marked as a possible lesson.
    for (const auto& [words, family] : others) EXPECT_FALSE(is_refused(words, family, true)) << words;
}

// What a listed question takes is looked up once somebody asks it: a slip in its name would throw in a match.
TEST_F(NumbersAsked, TakeWhatCanBeNamed) {
    const Json facts = build_live_match_facts(context, 1000, 1000);
    // One enemy is named and no friend, which decides the last two checks: a friend can't be
    // found, an enemy can.
    const Said said("syndra?", facts);
    // Goes through the plans of six lists in both of their parts. A new list has to be added here
    // by hand, or a misspelt name in it goes unnoticed by this test.
    for (const Json* listed : {&plain_questions(), &advice_questions(), &enemy_questions(), &map_questions(),
                               &decision_questions(), &worry_questions()})
        for (const char* part : {"questions", "otherwise"})
            for (const Json& question : (*listed)[part].items())
                for (const Json& name : question["with"].items()) {
                    // A copy, since add_named writes into the plan it gets and the lists are
                    // shared.
                    Json plan = question["plan"];
                    // The result is ignored on purpose: a name that finds nobody in this sentence
                    // is fine, and only an unknown name, which throws, fails the test.
                    EXPECT_NO_THROW(add_named(plan, text_of(name), said)) << text_of(name);
                }
    Json plan = Json::object();
    // Shows that the loop above can fail at all. The throw must also leave the plan empty, because
    // the next check compares the same one with an empty object.
    EXPECT_THROW(add_named(plan, "anybody's guess", said), std::logic_error);
    // A name with a question mark at its end is optional: no friend is named, yet the result is
    // true and nothing is written. Without the mark, as in enemy below, the one found becomes
    // targetRef.
    EXPECT_TRUE(add_named(plan, "friend by name?", said) && plan == Json::object());
    EXPECT_TRUE(add_named(plan, "enemy", said) && plan["targetRef"] == Json("p7"));
}

// What has a phrase in it by chance isn't answered by what the phrase asks.
TEST_F(NumbersAsked, ChancePhrasesAreNone) {
    // In each pair the first sentence must be answered and the second mustn't, though they share
    // their telling words. A phrase made looser to catch more questions breaks the second half,
    // one made stricter breaks the first.
    const std::pair<const char*, const char*> cases[] = {
        // asks for it, has only its words
        {"which towers are still up", "which of my runes helps against towers"},
        {"do we give the tower away", "does the tower give extra gold"},
        {"how tf do i beat darius", "how tf does darius heal that much"},
        {"how do i trade with him", "how do i last hit with him there"},
        {"we won a fight, what do we take", "how many points do i get if we win this"},
        {"why do i do no damage to darius", "does darius do damage with his skin"},
        {"do we have any chance", "any chance it rains later"},
        {"先锋放哪", "先锋放出来还能回血吗"},
        {"高地塔还剩几个", "高地塔会自己回血吗"},
        {"打诺手不疼", "诺手打人疼不疼"},
        {"蓝buff能给我吗", "蓝buff谁拿了"},
        {"am i a burden", "sorry, that was my fault"},
        {"龙会被抢吗", "龙被抢了大家也别吵"}};
    const Json facts = build_live_match_facts(context, 1000, 1000);
    // The hardest start for both halves: the plan says not_question and is marked as a lesson, so
    // an answer to the first sentence has to come from the words against that mark.
    const Json lesson = Json::object({{"family", "not_question"}, {"isLesson", true}});
    const auto is_answered = [&](const char* words) {
        return plan_with_words(Said(words, facts), lesson, context.match())["family"] != Json("not_question");
    };
    for (const auto& [asked, by_chance] : cases) {
        EXPECT_TRUE(is_answered(asked)) << asked;
        EXPECT_FALSE(is_answered(by_chance)) << by_chance;
    }
}

// What he says beside it doesn't turn a question that was understood into another one.
TEST_F(NumbersAsked, KeepWhatWasUnderstood) {
    // What he said, and the family and about that were understood from it and have to survive.
    struct Case {
        const char *words, *family, *about;
    };
    // Each sentence has a second thing in it that could be a question of its own: an ace, being
    // stuck under tower, a stun, the pit or empty potions.
    const Case cases[] = {{"we just aced them, where are the other two", "scoreboard", "missing"},
                          {"i'm stuck under tower, how many dragons till soul", "scoreboard", "dragons"},
                          {"how big is our lead", "scoreboard", "lead"},
                          {"is darius's stun back up yet", "scoreboard", "cooldown"},
                          {"龙坑里几个人", "scoreboard", "missing"},
                          {"诺手往哪跑了", "whereabouts", ""},
                          {"out of pots, do i recall", "push_wave", "recall"}};
    const Json facts = build_live_match_facts(context, 1000, 1000);
    for (const auto& [words, family, about] : cases) {
        // Each plan gets the lane opponent as its target, even where nobody is named, so a target
        // that is already there mustn't invite a change either.
        Json understood = Json::object({{"family", family}, {"targetRef", facts["laneOpponent"]}});
        // A case without an about leaves the key out of the plan, and the check at the end then
        // wants it to stay out.
        if (*about) understood.set("about", about);
        const Json plan = plan_with_words(Said(words, facts), understood, context.match());
        // Only family and about are compared. The words may still add other details to the plan,
        // such as another target.
        EXPECT_EQ(text_of(plan["family"]), family) << words;
        EXPECT_EQ(text_of(plan["about"]), about) << words;
    }
}

}
}
