/*
 * Checks advice about wards, towers, waves, camps and monsters, starting from the player's own
 * words. The words and an already known plan go through two steps, one that finds the advice asked
 * for and one that adds a yes or no, and the finished plan is turned into a line. The tests change
 * who is alive, the clock and the announced events, and often ask the same words again to see the
 * advice turn round. The last one holds the opposite: words that sound alike but must not be
 * claimed.
 */
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/questions/advice_asked.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/question_match.hpp"
#include "coach/questions/yes_or_no.hpp"

namespace tarnivel::coach {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// He is Ahri in the middle lane, and asks about wards, towers, waves, monsters and camps.
struct MapAdvice : QuestionMatch, testing::Test {
    MapAdvice() {
        // Vi and Lee Sin are the junglers of the two sides. Without Smite in their slots, the
        // answers about stealing a monster would have nobody to name.
        for (const std::size_t jungler : {1, 6})
            set(jungler, R"({"summonerSpells": {"summonerSpellOne": {"displayName": "Flash"},
                                                "summonerSpellTwo": {"displayName": "Smite"}}})");
    }
    Json plan_of(std::string_view words, const char* known) {
        const Json facts = build_live_match_facts(context, 1000, 1000);
        const Said said(words, facts);
        // The order matters: yes or no is worked out on the plan that already holds the advice.
        return plan_with_yes_or_no(said, plan_with_advice(said, parsed(known)));
    }
    // Unless a test says otherwise, the known plan is "not_question", so the advice has to be
    // found from the words alone. The language of the answer follows from the words as well.
    std::string ask(std::string_view words, const char* known = R"({"family": "not_question"})") {
        const Json facts = build_live_match_facts(context, 1000, 1000), plan = plan_of(words, known);
        return line_with_yes_or_no({context, plan, facts, "7:1", locale_of(words), 2, 1000});
    }
};

TEST_F(MapAdvice, WardsWhereAndAgainstWhomHeSays) {
    // Baron comes at 1200, and 8 min 20s are 500 seconds, so the clock stands at 700 here. The
    // dragon of 300 hasn't been killed and is therefore there.
    const std::pair<const char*, const char*> cases[] = {
        {"where do i ward before baron", "At the Baron pit: Baron in 8 min 20s."},
        {"眼插哪里，我们准备打小龙", "插龙坑，小龙已刷新。"},
        {"where should i ward top", "In the top river"},
        {"where to ward against lee", "In the river on both sides of mid"},
        {"she keeps hiding in the bush, where do i ward", "In that bush"},
        {"when do i ward for baron", "A minute before it spawns"},
        {"whose job is it to ward", "Thresh's first, then Vi's."},
        {"is there a ward in the pit", "I can't see wards"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), HasSubstr(expected)) << words;
    at(960);
    EXPECT_THAT(ask("where do i ward so lee doesnt gank me"), StartsWith("At the jungle entrances"))
        << "lanes are over";
    // The words ask whether a ward can be placed over a wall, not where to ward, so even a plan
    // that already says "ward" is taken back.
    EXPECT_EQ(plan_of("can i ward over the wall", R"({"family": "team_plan", "about": "ward"})")["family"],
              Json("not_question"));
}

TEST_F(MapAdvice, TellsOfTowersAndInhibitors) {
    at(1500);
    // T1 is the player's side and T2 the enemy's: they lost a tower in the middle to Ahri, and he
    // lost the middle inhibitor to Lee Sin. Each side has lost something different, so a mix-up of
    // sides shows in the answers.
    happened(R"([
        {"EventID": 1, "EventName": "DragonKill", "EventTime": 400.0, "KillerName": "P1", "DragonType": "Fire"},
        {"EventID": 2, "EventName": "TurretKilled", "EventTime": 800.0, "KillerName": "P2",
         "TurretKilled": "Turret_T2_C_05_A"},
        {"EventID": 3, "EventName": "InhibKilled", "EventTime": 1400.0, "KillerName": "P6",
         "InhibKilled": "Barracks_T1_C1"}])");
    const std::pair<const char*, const char*> cases[] = {
        {"how big is our lead in towers", "Towers: you've taken 1, they've taken 0."},
        {"are we ahead in towers", "Yes. Towers: you've taken 1, they've taken 0."},
        {"did we lose an inhib", "Your inhibitors come back: mid"},
        {"did they lose an inhib", "None of theirs is down."},
        {"when do super minions stop", "Their super minions come until your inhibitor is back: mid"},
        {"对面超级兵还要来多久", "对面的超级兵来到我们水晶重生：中路"},
        {"how long til their bot tower gets weaker", "The plates fell at 14:00."},
        {"did we take the first dragon", "Yes, you did: Vi took it"},
        {"第一条小龙是对面拿了吗", "不，我们拿的"},
        {"did they get first tower", "No, you did"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), HasSubstr(expected)) << words;
    // A lane has three towers before the inhibitor, and one of the middle ones has fallen: 3 - 1 =
    // 2.
    EXPECT_EQ(ask("对面中路还剩几个塔",
                  R"({"family": "scoreboard", "about": "towers", "lane": "mid", "wish": "left", "side": "enemy"})"),
              "对面中路还剩2座。");
    at(960);
    constexpr const char* timer = R"({"family": "objective_timer", "objective": "herald"})";
    EXPECT_EQ(ask("did they take herald", timer), "No, Herald has spawned.") << "a yes would say that it's gone";
}

TEST_F(MapAdvice, DecidesBetweenWhatHeNames) {
    // With 500 seconds to go until Baron there is time for the tower first.
    EXPECT_EQ(ask("should we take mid tower or baron"), "First push mid: Baron in 8 min 20s.");
    EXPECT_THAT(ask("do we def mid or let it go"), StartsWith("Hold it while you can clear the wave"));
    EXPECT_EQ(ask("is there time to recall before baron"), "There's time, go now: Baron in 8 min 20s.");
    at(1500);
    // With Darius and Lee Sin dead it is 5 against 3, and Baron is there at 1500. All the answers
    // in this list rest on that; Lee Sin's 40 seconds also rule out a steal.
    for (const std::size_t enemy : {5, 6}) set(enemy, R"({"isDead": true, "respawnTimer": 40.0})");
    const std::pair<const char*, const char*> won[] = {
        {"should we take mid tower or baron", "Baron first, you'd win the fight"},
        {"my tower is almost dead what do i do", "Defend it, you'd win a fight there"},
        {"我们正在守高地，先清兵还是先打人", "先打人"},
        {"my jungle is empty where do i go", "Gank bot"},
        {"3 of them dead what do we take", "Baron: you're 5 against 3"},
        {"3 of them are dead, what do we take, baron?", "Baron: you're 5 against 3"},
        {"should we bait baron", "Yes, start it, and turn on them when they come"},
        {"gank or baron", "Baron first"},
        {"they're doing baron what do i do", "Go and fight them there"},
        {"can i take my jungler's camps, he is dead", "Yes, "},
        {"大龙打到一半对面来了怎么办", "先打人，打得过"},
        {"should we take the inhibitor now or go back", "Take it, you'd win if they come"},
        {"can they steal our dragon", "Hardly, Lee Sin is dead for another 40s."},
    };
    for (const auto& [words, expected] : won) EXPECT_THAT(ask(words), StartsWith(expected)) << words;
    // Turns the numbers round: all five enemies live, while Garen, Vi and Jinx are dead, so it is
    // 2 against 5. The first three questions are the same as in the list above and must now get
    // the opposite advice.
    for (const std::size_t enemy : {5, 6}) set(enemy, R"({"isDead": false})");
    for (const std::size_t ally : {0, 1, 3}) set(ally, R"({"isDead": true, "respawnTimer": 40.0})");
    const std::pair<const char*, const char*> lost[] = {
        {"should we take mid tower or baron", "Rather push mid, you'd lose the fight for Baron"},
        {"my tower is almost dead what do i do", "Let it go, you'd lose a fight there"},
        {"我们正在守高地，先清兵还是先打人", "先清兵"},
        {"盲僧会不会抢我们的龙", "会，盲僧活着还有惩戒"},
        {"can syndra steal baron", "Hardly, Syndra has no Smite: watch out for Lee Sin."},
        {"can i steal baron with my ult", "Hardly without Smite: keep Lee Sin off it, so that Vi can."},
        {"how early should i go to baron", "Now: Baron has spawned."},
        {"how early should i go to herald", "Herald is gone"},
        {"how many people do we need for herald", "Herald is gone"},
        {"should we contest or take mid tower", "Rather push mid"},
        {"should we turn on them or finish baron", "Leave it, you'd lose the fight"},
        {"do we have to contest this dragon", "It decides little yet: they'd have 1, 3 more for the soul."},
    };
    for (const auto& [words, expected] : lost) EXPECT_THAT(ask(words), StartsWith(expected)) << words;
    // Here the plan already knows the monster, and the advice still has to notice that he asks
    // about doing it alone.
    EXPECT_THAT(ask("can i solo dragon", R"({"family": "objective_fight", "objective": "dragon"})"),
                StartsWith("Hardly without Smite"));
}

TEST_F(MapAdvice, FightsForTheMonsterThatIsThere) {
    // Dragon is there while Baron is still 10 seconds away, so "contest" without a name has to
    // mean the dragon.
    at(1190);
    EXPECT_THAT(ask("do we contest or take mid tower"), HasSubstr("dragon")) << "Baron comes in 10 seconds";
}

TEST_F(MapAdvice, CountsNoDeadEnemies) {
    at(1500);
    // With nobody left alive, a sentence that counts the enemies would speak of "0 of them", so
    // another one has to be chosen.
    for (const std::size_t enemy : {5, 6, 7, 8, 9}) set(enemy, R"({"isDead": true, "respawnTimer": 40.0})");
    for (const char* words : {"can i solo baron", "can i hold the tower alone"})
        EXPECT_THAT(ask(words, R"({"family": "objective_fight", "objective": "baron"})"),
                    testing::Not(HasSubstr("0 of them")))
            << words;
    set(6, R"({"isDead": true, "respawnTimer": 3.0})");
    // Being dead isn't enough to rule out a steal. With 40 seconds to wait Lee Sin couldn't come,
    // with 3 he can.
    EXPECT_THAT(ask("can they steal our dragon"), StartsWith("Yes, Lee Sin is back by then")) << "he is back at once";
}

TEST_F(MapAdvice, SharesCampsAndWaves) {
    // The answers depend on who asks and on the roles. Ahri may have blue, but asking for red for
    // herself gets the advice to leave it to Vi, while asking who should get red names Jinx. The
    // clock is left at 700, when the lanes still count.
    const std::pair<const char*, const char*> cases[] = {
        {"do i give blue to my mid", "Yes, ask Vi for it"},
        {"红buff给谁", "给金克丝"},
        {"should i take farm from the lanes when they've gone home", "Yes, what would die at your tower"},
        {"should i help with scuttle", "Yes, but push your wave first"},
        {"the enemy jungler keeps stealing my camps, what should i do",
         "Ward your entrances, and take Lee Sin's camps"},
        {"who should take the mid wave", "You, it's worth the most to you"},
        {"who gets the wave", "You, it's worth the most to you"},
        {"who defends top", "Garen, the others keep to their lanes"},
        {"can i have blue", "Yes, ask Vi for it"},
        {"红buff能给我吗", "留给蔚"},
        {"sweeper or normal wards", "Normal wards until lanes end"},
        {"should i save my smite", "Keep it"},
        {"which lane do i go after bot tower dies", "Go mid"},
        {"抢对面的f6行不行", "刷自己的"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), HasSubstr(expected)) << words;
}

TEST_F(MapAdvice, IsntReadIntoOtherQuestions) {
    // These share words such as ward, tower, wave, camp and dragon with the questions above but
    // ask something else. Whoever widens the patterns for advice must keep them unclaimed, or they
    // get an answer that misses the question.
    for (const char* words : {"i need a support who wards", "can i hold this wave under tower", "where do i ward hop",
                              "is he out of range behind his tower", "谁去看一眼龙坑", "我大招放塔前面会没蓝不",
                              "what do we get for the fourth dragon", "which camp gives the most", "真眼最多能插几个",
                              "how low do we have to be for warwick to smell us"})
        EXPECT_EQ(text_of(plan_of(words, R"({"family": "not_question"})")["family"]), "not_question") << words;
}

}
}
