/*
 * Asks for advice in English and Chinese, naming a champion, an item or a plan, and checks the
 * words that decide the answer. A test first shapes the match by scores, items, deaths or time and
 * asks afterwards, since the answer follows from the match as it then stands. Where the kind of
 * question, an item or an objective is already known, a plan holding it goes through
 * plan_with_advice, and told() puts the result into words. Players 0 to 4 are his team, with
 * himself at 2, and 5 to 9 are the enemies.
 */
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/questions/advice_asked.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/question_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// He is Ahri, with Garen, Vi, Jinx and Thresh, and names somebody or something in what he asks.
struct NamedAdvice : AskedForAdvice {
    // Jinx, at 3, is far ahead with 6/1/2, and Vi, at 1, far behind with 0/5/1. Many answers below
    // quote these scores or rest on the gap between them: whom to follow, whom to protect and who
    // should rather farm. Changing them changes those answers.
    NamedAdvice() {
        set(3, R"({"scores": {"kills": 6, "deaths": 1, "assists": 2, "creepScore": 120, "wardScore": 1.0}})");
        set(1, R"({"scores": {"kills": 0, "deaths": 5, "assists": 1, "creepScore": 60, "wardScore": 1.0}})");
    }
};

TEST_F(NamedAdvice, WeighsWhomOrWhatHeNames) {
    at(960);
    // Somebody can be named by role or in Chinese too: "my jungler" and 蔚 are both Vi, "our adc"
    // and 金克丝 are both Jinx. The two questions on farming differ only in the level: from 9, level
    // 11 is two away and worth it, level 16 is seven away and isn't.
    const std::pair<const char*, const char*> cases[] = {
        {"vi keeps going in alone and dying, do i follow", "Don't follow Vi in alone, 0/5/1"},
        {"蔚上了我跟不跟", "蔚一个人上别跟（0杀5死1助攻），队友都在再上。"},
        {"garen engages, should i go in with him", "Follow Garen in only when your whole team is there: it's even."},
        {"my jungler is useless, what do i do", "Let Vi farm, and play around Jinx, 6/1/2."},
        {"our adc is trolling", "Jinx isn't doing badly, 6/1/2"},
        {"should i farm until 11", "Yes, level 11 is close, you're 9."},
        {"should i just farm until 16", "No, you're level 9, that takes too long"},
        {"when do we start grouping", "Group, but only fight once one of them is dead."},
        {"should i stay with jinx or go top", "Stay with Jinx, 6/1/2."},
        {"do i go with vi or jinx", "Play around Jinx, 6/1/2."},
        {"should i just follow vi", "Rather play around Jinx, 6/1/2: Vi is 0/5/1."},
        {"骑士之誓给金克丝还是蔚", "给金克丝"},
        {"who takes the side lane", "Garen"},
        {"how do i survive syndra", "Keep your distance from Syndra"},
        {"how do we keep lee off jinx", "Stay beside Jinx, and keep your CC for Lee Sin."},
        {"达瑞斯越塔怎么办", "塔下"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), HasSubstr(expected)) << words;
}

TEST_F(NamedAdvice, WaitsForWhomAFightNeeds) {
    constexpr const char* words = "do we fight or wait for jinx";
    set(3, R"({"isDead": true, "respawnTimer": 30.0})");
    // Three strong enemies make the fight too hard for four, so it's worth waiting the 30 s for
    // Jinx.
    for (const std::size_t enemy : {5, 6, 7})
        set(enemy, R"({"scores": {"kills": 4, "deaths": 1, "assists": 1, "creepScore": 90}})");
    EXPECT_EQ(ask(words), "Wait, Jinx is dead for another 30s.");
    // Now four of the five enemies are dead, and for longer than Jinx, so waiting would waste the
    // advantage. The answer turns round though she is still dead.
    for (const std::size_t enemy : {5, 6, 7, 8}) set(enemy, R"({"isDead": true, "respawnTimer": 40.0})");
    EXPECT_THAT(ask(words), StartsWith("Don't wait for Jinx, you'd win without"));
}

TEST_F(NamedAdvice, GivesAwayWhatIsLostAndDecidesNothing) {
    // The words say only "it", so which monster is meant has to come from the plan. The facts
    // passed along with the words are empty.
    const auto give = [&](const char* monster) {
        return told(plan_with_advice(Said("should we give it to them", {}),
                                     Json::object({{"family", "objective_fight"}, {"objective", monster}})),
                    "en-US");
    };
    EXPECT_THAT(give("dragon"), StartsWith("Don't give it away"));
    // All five enemies get level 13, a score of 5/0/1 and two items, so the fight is as good as
    // lost. That is enough to give the dragon away, but not Baron, which decides too much whatever
    // the odds.
    for (const std::size_t enemy : {5, 6, 7, 8, 9})
        set(enemy, R"({"level": 13, "scores": {"kills": 5, "deaths": 0, "assists": 1, "creepScore": 120},
                       "items": [{"itemID": 3031, "count": 1}, {"itemID": 3072, "count": 1}]})");
    EXPECT_THAT(give("dragon"), StartsWith("Give it away, you'd lose that fight"));
    EXPECT_THAT(give("baron"), StartsWith("Don't give it away, Baron decides too much"));
}

// Whether, who or how many comes first.
TEST_F(NamedAdvice, SaysAVerdictFirst) {
    // With one enemy dead it's 5 against 4, the count that the first answer quotes.
    dies(6, 25);
    const std::pair<const char*, const char*> cases[] = {
        {"how many people do we need for baron", "All five, or two more than they are: now it's 5 against 4."},
        {"do we have enough damage for baron as 5", "Yes, five of you can."},
        {"can they steal baron", "Hardly, Lee Sin has no Smite"},
        {"who should go in first, garen or me", "Garen"},
        {"should thresh stay with me or engage", "Thresh should"},
        {"can i get away from darius", "Darius has no dash"},
        {"what do i do if syndra jumps on me", "Hit back at once"},
        {"老是没蓝咋整", "低于这个就回城"},
        {"jinx is afk what do we do", "out Jinx"},
        {"要不要点了，这把感觉没了", "胜率大概"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), HasSubstr(expected)) << words;
}

TEST_F(NamedAdvice, SendsNobodyToTheDead) {
    at(960);
    dies(0, 30);
    dies(3, 30);
    dies(6, 25);
    // Garen would take the side lane if he lived, so with him dead it falls to Thresh. Jinx may
    // still be the one to play around, as long as the answer adds that she is dead.
    const std::pair<const char*, const char*> cases[] = {
        {"who takes bot wave", "You, "},
        {"who takes the side lane, garen or thresh", "Thresh"},
        {"should i stay with thresh or go to jinx", "Play around Jinx, 6/1/2. Jinx is dead"},
        {"should i stay with thresh or go top", "Stay with Thresh"},
        {"can syndra steal baron", "Hardly, Syndra has no Smite: watch out for Lee Sin"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), StartsWith(expected)) << words;
    // He was the one to take the wave, so his own death has to change the answer. Jinx is dead for
    // the same 30 s, which no longer rules her out.
    dies(2, 30);
    EXPECT_THAT(ask("who takes bot wave"), StartsWith("Jinx")) << "who is back when he is";
}

TEST_F(NamedAdvice, ComparesTheDeadForFightsToCome) {
    // Being dead doesn't take Vi out of a comparison, as it would if somebody had to go somewhere
    // now. Who can take more also holds for later fights, so she is still named, with her death
    // added.
    dies(1, 30);
    EXPECT_THAT(ask("can thresh frontline"),
                StartsWith("Not as well as Vi, who can take more than Thresh. Vi is dead"));
}

TEST_F(NamedAdvice, StealsNoUltimateOfTheDead) {
    set(5, R"({"championName": "Amumu", "rawChampionName": "game_character_displayname_Amumu", "level": 18})");
    set(7, R"({"championName": "Orianna", "rawChampionName": "game_character_displayname_Orianna"})");
    set(0, R"({"championName": "Sylas", "rawChampionName": "game_character_displayname_Sylas"})");
    EXPECT_THAT(ask("which ult should sylas steal"), StartsWith("Amumu's"));
    // Amumu, at level 18, comes first only while he lives. His death passes the choice on to the
    // next best, Orianna.
    dies(5, 30);
    EXPECT_THAT(ask("which ult should sylas steal"), StartsWith("Orianna's"));
}

TEST_F(NamedAdvice, SendsNobodyInWhoIsNearlyDead) {
    constexpr const char *next = "garen engages, should i go in with him", *now = "should we back off or fight";
    at(960);
    EXPECT_THAT(ask(next), StartsWith("Follow Garen in"));
    // Kept from before the health drops, so the last check asks only that the answer changes, not
    // for certain words.
    const std::string healthy_now = ask(now);
    // The document is changed directly here, so read() has to take the new health in before the
    // next question. At 50 health he shouldn't follow even the friend whom he was just told to
    // follow.
    document.member("activePlayer").member("championStats").set("currentHealth", 50.0);
    read();
    EXPECT_THAT(ask(next), StartsWith("Don't follow Garen in"));
    EXPECT_NE(ask(now), healthy_now);
}

// Farm, lanes and the ultimate are his or a friend's.
TEST_F(NamedAdvice, SharesFarmAndLanes) {
    // Nobody dies in this test: "when jinx is dead" is only supposed in the question, and the
    // answer goes by the words. Her farm is hers while she lives, but would be lost without her.
    // The two questions on why somebody can't be killed get different reasons, toughness for
    // Nautilus and the dash for Lee Sin.
    const std::pair<const char*, const char*> cases[] = {
        {"can i take jinx's farm", "No, leave it to Jinx"},
        {"can i take the farm when jinx is dead", "Yes, it would be lost"},
        {"garen is taking my farm", "tell Garen"},
        {"how do we stop lee sin from stealing baron", "Kill Lee Sin first"},
        {"how do i get on top of syndra", "from the side: Syndra has no dash"},
        {"should i save my ult for baron", "Baron"},
        {"do i ult first or wait", "Keep it until it gets you out alive"},
        {"大招要不要留给达瑞斯", "留着"},
        {"which ult should i steal", "I can't tell that yet."},
        {"how do i help vi gank darius", "Vi"},
        {"how do i dodge darius ult", "You can't dodge Darius's ultimate"},
        {"why cant we kill nautilus", "Nautilus takes too much: kill "},
        {"why cant we kill lee sin", "Wait until Lee Sin has dashed"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), HasSubstr(expected)) << words;
}

// Neither another question's answer nor a duel's odds
TEST_F(NamedAdvice, AnswersTheChoiceThatHeHas) {
    // An answer needn't be one of the two things he offers: between the mid tower and helping Vi,
    // it's the dragon with the team. The damage dealt can't be seen in the match, so he is told
    // that instead of a guess from the scores.
    const std::pair<const char*, const char*> cases[] = {
        {"can i fight darius under his tower", "No, not under Darius's tower"},
        {"who on my team can actually engage", "Vi, Thresh can engage."},
        {"who do i sit next to in fights", "Jinx, 6/1/2"},
        {"am i doing more dmg than jinx", "I can't see damage dealt."},
        {"shield on myself or a friend", "Protect Jinx"},
        {"do i peel or dive", "Focus "},
        {"do we need a tank", "Yes, nobody of you"},
        {"should i give my kill to jinx", "Leave it to Jinx if it's safe"},
        {"should we back off or fight", "It could go either way."},
        {"what if they dive us", "Stay at your tower"},
        {"is it better to take mid tower or help vi", "Go with your team: Dragon"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), HasSubstr(expected)) << words;
}

// What he thinks of buying is good or bad against these enemies.
TEST_F(NamedAdvice, WeighsWhatHeWouldBuy) {
    set(7, R"({"scores": {"kills": 7, "deaths": 1, "assists": 1, "creepScore": 120}})");
    // Syndra's 7/1/1 is what makes magic resist worth an item, while no enemy is far enough ahead
    // for armor. Wards are reckoned by the number he names, in digits or in Chinese: at 75 each,
    // two cost 150 and three 225.
    const std::pair<const char*, const char*> cases[] = {
        {"should i get mr or more damage", "One item of magic resist, against Syndra, 7/1/1."},
        {"armor or more damage", "More damage: nobody of them is so far ahead that you'd need armor."},
        {"do i need magic pen", "Not yet, more damage does more"},
        {"要不要出重伤", "先不急，诺手肥了再出，其他人没什么回复。"},
        {"whats rod of ages", "Rod of Ages gives 45 ability power, 350 health, 500 mana, for 2600 gold."},
        {"how much are 2 control wards", "You can afford 2: they cost 150 now."},
        {"三个真眼多少钱", "买得起3个，一共225块。"},
        {"真眼买两个多少钱", "买得起2个，一共150块。"},
        {"which item gives haste", "There's Archangel's Staff, Horizon Focus, Cosmic Drive."},
        {"what's the item called that brings you back to life", "There's Guardian Angel."},
        {"减治疗的是哪一件来着", "莫雷洛秘典"},
        {"how much health does rod of ages give", "Rod of Ages gives 45 ability power, 350 health"},
    };
    // The family is given along, so the words alone needn't show that an item is asked about.
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words, "next_item"), HasSubstr(expected)) << words;
}

// He has a Doran's Ring. Only what stands beside an item counts it.
TEST_F(NamedAdvice, ReckonsHowManyHeWants) {
    // The item and the question about its price are settled in the plan, so only the number wanted
    // is left to be read from the words.
    const auto price = [&](const char* words, const char* item) {
        const Json facts = build_live_match_facts(context, 1000, 1000);
        return told(plan_with_advice(Said(words, facts),
                                     Json::object({{"family", "next_item"}, {"about", "price"}, {"item", item}})),
                    "en-US");
    };
    EXPECT_EQ(price("can i afford a doran's ring", "1056"), "You already have Doran's Ring.");
    // The answers fit 400 gold in hand. Two rings at 400 cost 800, so 400 are lacking, and the
    // ring he already has isn't taken off.
    EXPECT_EQ(price("can i afford two doran's rings", "1056"), "400 more gold for 2 of them.");
    EXPECT_EQ(price("i have 2 kills, can i afford a control ward", "2055"),
              "Control Ward costs 75, and you have the gold.");
    // The 2 belongs to the wards, so one blade at 450 is 50 short. Two blades would cost 900 and
    // be 500 short.
    EXPECT_EQ(price("can i get a doran's blade and 2 control wards", "1055"), "50 more gold for Doran's Blade.");
}

TEST_F(NamedAdvice, TellsNoItemByWhatNoListHas) {
    // Looking for an item by what it gives finds nothing for lifesteal, unlike haste above, so the
    // question is turned down. Advice on whether to buy such an item doesn't depend on that search
    // and keeps its family.
    EXPECT_EQ(plan_of("which item gives lifesteal", "next_item")["family"], Json("not_question"));
    EXPECT_EQ(plan_of("should i buy an item with lifesteal", "next_item")["family"], Json("next_item"));
}

TEST_F(NamedAdvice, FinishesWhatIsBegunFirst) {
    set(2, R"({"items": [{"itemID": 3802, "slot": 0, "count": 1}, {"itemID": 1026, "slot": 1, "count": 1}]})");
    const Json facts = build_live_match_facts(context, 1000, 1000);
    // Both questions have the same facts and the same item, so only the words make the difference.
    // "First" asks for an order, and there what he has begun goes before anything new, while the
    // worth of an item is weighed without that.
    const auto weigh = [&](const char* words) {
        return told(plan_with_advice(Said(words, facts), Json::object({{"family", "next_item"}, {"item", "3157"}})),
                    "en-US");
    };
    EXPECT_THAT(weigh("should i get zhonyas first"), StartsWith("Finish "));
    EXPECT_THAT(weigh("would zhonyas be any good"), testing::Not(StartsWith("Finish ")));
}

// Who merely talks of somebody, or asks for something else, isn't advised.
TEST_F(NamedAdvice, IsntReadIntoOtherQuestions) {
    // Some of these are close to questions that are advised above. "My jungler is useless, what do
    // i do" asks for a plan, but "is my jungler useless" only for a judgement, and has to be left
    // alone.
    for (const char* words :
         {"my husband plays jinx, he's terrible but sweet", "老婆你先别上，等我六级", "how long is thresh's hook",
          "who comes for me if i split", "how far does syndra reach", "三狼和石头人先打哪个", "is my jungler useless",
          "what does lee sin's kick do", "do i use e or r first", "do i buy boots or save it for infinity edge",
          "没蓝了还能打对面吗"})
        EXPECT_EQ(text_of(plan_of(words)["family"]), "not_question") << words;
    // A plan that already has another family comes back unchanged, even though the words also ask
    // whether to wait for Vi. Otherwise the advice would displace the timer he asked for.
    const Json known = Json::object({{"family", "objective_timer"}, {"objective", "dragon"}});
    EXPECT_EQ(
        plan_with_advice(Said("when is dragon, do we wait for vi", build_live_match_facts(context, 1000, 1000)), known),
        known);
}

}
}
