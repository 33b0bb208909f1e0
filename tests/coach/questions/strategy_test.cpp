/*
 * Checks the advice on what to do next: team plans, lanes, objectives and fights. Most tests hand
 * told() a finished plan as Json text and change the match between two calls, so that the same
 * plan has to give another answer. Where the wording matters, the plan first passes through the
 * step that reads numbers or the one that reads yes-or-no questions. Many expectations pin only
 * the part of a line that depends on the match. The last tests need no match at all and check how
 * a yes or no is put before an answer.
 */
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/numbers_asked.hpp"
#include "coach/questions/question_match.hpp"
#include "coach/questions/yes_or_no.hpp"

namespace tarnivel::coach {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// He is Ahri, against Syndra; Caitlyn and Jinx are the strongest of their teams.
struct Strategy : QuestionMatch, testing::Test {
    // Runs before each test, as every test gets a fixture of its own. Jinx and Caitlyn get the
    // same scores and items, so each team has a clear strongest player and neither gets ahead by
    // it.
    Strategy() {
        constexpr const char* rich = R"({"scores": {"kills": 5, "deaths": 1, "assists": 2, "creepScore": 80},
                                         "items": [{"itemID": 3031, "count": 1}, {"itemID": 3072, "count": 1}]})";
        set(3, rich);
        set(8, rich);
    }
    std::string ask(const char* plan_text, std::string_view locale = "en-US") {
        return told(parsed(plan_text), locale);
    }
};

TEST_F(Strategy, RestsOnThisMatch) {
    // The match stands at 700 seconds, long after the first dragon comes at 300, and he is level
    // 9, so level 11 is still ahead of him.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"family": "team_plan", "about": "win"})", "Jinx, 5/1/2"},
        {R"({"family": "team_plan", "about": "comeback"})", "Farm until level 11, and fight only beside Jinx, 5/1/2."},
        {R"({"family": "team_plan", "about": "ward"})", "At the dragon pit: Dragon has spawned."},
        {R"({"family": "team_plan", "about": "approach", "targetRef": "p8"})", "Caitlyn"},
        {R"({"family": "team_plan", "about": "jungle"})", "Clear towards the bottom side: Dragon has spawned."},
        {R"({"family": "team_plan", "about": "jungle", "wish": "invade"})", "Farm your own: I can't see Lee Sin."},
    };
    for (const auto& [plan, expected] : cases) EXPECT_THAT(ask(plan), HasSubstr(expected)) << plan;
    dies(6);
    // Lee Sin was only out of sight before, which spoke against invading. Dead, he can't defend
    // his jungle.
    EXPECT_THAT(ask(R"({"family": "team_plan", "about": "jungle", "wish": "invade"})"), HasSubstr("Invade now"));
}

// Only "what now?" is answered by the moment itself.
TEST_F(Strategy, IsToldToTheDeadToo) {
    dies(2, 19);
    for (const char* about : {"win", "group", "comeback", "lead", "ward", "approach", "jungle"}) {
        const std::string line = ask(fmt::format(R"({{"family": "team_plan", "about": "{}"}})", about).c_str());
        // These questions look beyond the moment, so his death may add a remark but mustn't
        // replace the answer.
        EXPECT_THAT(line, testing::Not(StartsWith("Shop now"))) << about;
    }
    EXPECT_THAT(ask(R"({"family": "team_plan", "about": "group"})"), HasSubstr("You're back in 19s."));
    EXPECT_EQ(ask(R"({"family": "team_plan"})"), "Shop now, you're back in 19s. Then go back to your lane.");
}

TEST_F(Strategy, ChoosesALane) {
    constexpr const char* plan = R"({"family": "push_wave", "about": "which"})";
    EXPECT_THAT(ask(plan), StartsWith("Mid with your team, ")) << "nothing speaks for another one";
    dies(5, 30);
    // Darius is dead for 30 seconds, long enough to use the empty lane; the 5 seconds below
    // aren't.
    EXPECT_EQ(ask(plan), "Push top: Darius is dead.");
    dies(5, 5);
    EXPECT_THAT(ask(plan), StartsWith("Mid with your team, ")) << "he is back before anybody gets there";

    constexpr const char* side = R"({"family": "push_wave", "about": "defend", "targetRef": "p5"})";
    // He is still dead from the step above, so even 5 seconds are enough to say that nobody needs
    // to be held off yet.
    EXPECT_THAT(ask(side), StartsWith("No need, Darius is dead"));
    set(5, R"({"isDead": false, "level": 13})");
    // Level 13 against 9 makes it a lost duel, so the advice stays at the tower.
    EXPECT_EQ(ask(side), "Only clear the wave at your tower: Darius beats you alone.");
}

TEST_F(Strategy, SendsNobodyIntoALostFight) {
    constexpr const char* plan = R"({"family": "team_plan", "about": "win"})";
    // The colon follows the next objective, which is named first.
    EXPECT_THAT(ask(plan), HasSubstr(": win that with Jinx"));
    dies(0, 40);
    EXPECT_THAT(ask(plan), HasSubstr(": win that with Jinx")) << "he'll be back";
    // With 4 kills each for three of them the enemies lead 18 to 9, and now the advice must no
    // longer be to win that fight outright.
    for (const std::size_t enemy : {5, 6, 7})
        set(enemy, R"({"scores": {"kills": 4, "deaths": 1, "assists": 1, "creepScore": 90}})");
    EXPECT_THAT(ask(plan), HasSubstr("only fight for it when you're more than they are"));
}

// What the others bought never speaks against his own purchase, nor late strength against the pace.
TEST_F(Strategy, DoesNotContradictItself) {
    // Reads the text of the situation instead of the spoken line, because a contradiction can lie
    // between the two. It therefore calls answer_question itself.
    const auto beside = [&](const char* plan_text) {
        const Json plan = parsed(plan_text), facts = build_live_match_facts(context, 1000, 1000);
        const auto answer = answer_question({context, plan, facts, "7:1", "en-US", 2, 1000});
        return std::string(text_of((*answer)["situation"]));
    };
    constexpr const char *resistance = R"({"family": "next_item", "about": "resistance", "targetRef": "p8"})",
                         *tempo = R"({"family": "team_plan", "about": "tempo"})";
    EXPECT_EQ(beside(resistance), "Armor: they've bought mostly attack damage");
    // Three enemies now have ability power, but Caitlyn, whom the plan names, still has attack
    // damage. Armor against her stays first, and magic resist comes after it.
    for (const std::size_t enemy : {5, 6, 7})
        set(enemy, R"({"items": [{"itemID": 3089, "count": 1}, {"itemID": 3157, "count": 1}]})");
    EXPECT_EQ(beside(resistance), "Magic resist after that: the others have mostly ability power");

    // Clears all purchases except Nautilus's, so that the items set above don't weigh in the next
    // case.
    for (const std::size_t enemy : {5, 6, 7, 8}) set(enemy, R"({"items": []})");
    // His team now leads in kills, 24 to 9. Kayle and Nasus get strong late and Pantheon is strong
    // early, so lead and late strength both have to fit into one piece of advice.
    for (const std::size_t ally : {0, 1, 2})
        set(ally, R"({"scores": {"kills": 6, "deaths": 1, "assists": 1, "creepScore": 120}})");
    set(5, R"({"championName": "Pantheon", "rawChampionName": "game_character_displayname_Pantheon"})");
    set(0, R"({"championName": "Kayle", "rawChampionName": "game_character_displayname_Kayle"})");
    set(1, R"({"championName": "Nasus", "rawChampionName": "game_character_displayname_Nasus"})");
    EXPECT_THAT(ask(tempo), StartsWith("No hurry: you're "));
}

TEST_F(Strategy, FightsNowByWhoIsHere) {
    // The plan is the same for all words, so a difference between two answers comes from what
    // plan_with_number reads in them, such as "now". It goes back to text because ask() takes
    // text.
    const auto fight = [&](const char* words) {
        const Json group = parsed(R"({"family": "fight_assessment", "about": "group"})");
        return ask(plan_with_number(Said(words, build_live_match_facts(context, 1000, 1000)), group).to_text().c_str());
    };
    EXPECT_EQ(fight("should we fight now"), fight("can we win team fights")) << "nobody is here";
    // Sightings count as current only by their time, so the frame and each position get that of
    // the match, 700 seconds. Darius stands about 224 units from him.
    context.sightings.frame_time = context.game_time;
    context.sightings.allies["ahri"] = {.last = {700, {7000, 7000}}};
    context.sightings.enemies["darius"] = {700, {7200, 7100}, "mid"};
    set(5, R"({"level": 14})");
    EXPECT_THAT(fight("should we fight now"), StartsWith("Back off: Darius is on you"));
    EXPECT_THAT(ask(R"({"family": "gank_risk"})"), StartsWith("Back off: Darius is on you"));
    // The general question is about whole teams, so who stands nearby mustn't show in it.
    EXPECT_THAT(fight("can we win team fights"), testing::Not(HasSubstr("Darius")));
    for (const char* ally : {"garen", "vi"}) context.sightings.allies[ally] = {.last = {700, {6900, 7000}}};
    // Garen and Vi stand 100 units away. Three against one outweighs Darius's level 14.
    EXPECT_EQ(fight("should we fight now"), "Fight Darius: you're 3 against 1. Leave if more of them come.");
}

// The next dragon comes in 20 seconds.
TEST_F(Strategy, PushesForNoMonsterThatItLeaves) {
    // Dragon returns 300 seconds after its death: 420 + 300 = 720, and it is 700 now.
    happened(R"([{"EventID": 1, "EventName": "DragonKill", "EventTime": 420.0, "KillerName": "P1",
                  "DragonType": "Fire"}])");
    constexpr const char *which = R"({"family": "push_wave", "about": "which"})",
                         *bot = R"({"family": "push_wave", "lane": "bot"})";
    for (const char* plan : {which, bot}) EXPECT_THAT(ask(plan), HasSubstr("ragon")) << plan;
    // Three allies are dead for 90 seconds, well past the dragon's return, so two would face five
    // there and the push must not be for its sake.
    for (const std::size_t ally : {0, 1, 3}) dies(ally, 90);
    for (const char* plan : {which, bot}) EXPECT_THAT(ask(plan), testing::Not(HasSubstr("ragon"))) << plan;
}

TEST_F(Strategy, LeavesNobodyAloneAtBaron) {
    constexpr const char* plan = R"({"family": "team_plan", "about": "group"})";
    // Baron comes at 1200, so he is there at 1260 and not yet at 1000. With three against five the
    // team goes near him without forcing a fight, and without him it spreads out.
    at(1260);
    for (const std::size_t ally : {0, 1}) dies(ally, 40);
    EXPECT_THAT(ask(plan), StartsWith("Group, Baron has spawned, but don't force the fight"));
    at(1000);
    EXPECT_THAT(ask(plan), StartsWith("Don't group and fight, take side lanes"));
}

TEST_F(Strategy, KnowsWhetherTheyCanEnd) {
    constexpr const char* plan = R"({"family": "team_plan", "about": "end", "side": "enemy"})";
    at(1500);
    EXPECT_EQ(ask(plan), "Not yet, all your inhibitors stand.");
    happened(R"([{"EventID": 1, "EventName": "InhibKilled", "EventTime": 1450.0, "KillerName": "P6",
                  "InhibKilled": "Barracks_T1_C1"}])");
    // The inhibitor fell at 1450 and stays down until 1750, so the way is open at 1500. What still
    // stops them is the number of defenders.
    EXPECT_THAT(ask(plan), StartsWith("Not while 5 of you defend"));
    for (const std::size_t ally : {0, 1, 2, 3}) dies(ally, 40);
    EXPECT_THAT(ask(plan), StartsWith("They could end now: 5 of them against 1 of you"));
}

TEST_F(Strategy, WeighsWhatHeChoosesBetween) {
    // The options take precedence over the grubs that the plan itself names.
    constexpr const char* plan = R"({"family": "objective_fight", "objective": "grubs", "options": [
        {"family": "objective_fight", "objective": "baron"}, {"family": "objective_fight", "objective": "dragon"}]})";
    EXPECT_EQ(ask(plan), "Dragon: " + ask(R"({"family": "objective_fight", "objective": "dragon"})"))
        << "there is no Baron yet";
    // Neither monster is there at 700, so the earlier one wins: Herald at 900 is 200 seconds away,
    // Baron at 1200 is 500.
    EXPECT_EQ(ask(R"({"family": "objective_fight", "options": [{"family": "objective_fight", "objective": "baron"},
                      {"family": "objective_fight", "objective": "herald"}]})"),
              "Herald first. Herald in 3 min 20s. Baron in 8 min 20s.");
}

TEST_F(Strategy, SaysYesOfWhomHeNamesFirst) {
    const Json facts = build_live_match_facts(context, 1000, 1000);
    // Darius is the target in every plan; only the order of the names in the words tells whether
    // the question is about him or about the friend.
    const auto is_about_them = [&](std::string_view words, const char* friends_id) {
        const Json plan = Json::object(
            {{"family", "scoreboard"}, {"about", "comparison"}, {"targetRef", "p5"}, {"allyRef", friends_id}});
        return plan_with_yes_or_no(Said(words, facts), plan)["isAboutThem"] == Json(true);
    };
    EXPECT_TRUE(is_about_them("is darius ahead of me", "p2"));
    EXPECT_TRUE(is_about_them("is darius ahead of garen", "p0"));
    EXPECT_FALSE(is_about_them("is garen ahead of darius", "p0"));
    const Json late = parsed(R"({"family": "scoreboard", "about": "scaling"})");
    EXPECT_EQ(plan_with_yes_or_no(Said("is darius stronger than us", facts), late)["isAboutThem"], Json(true));
}

TEST(YesOrNo, ComesFirst) {
    // "affirms" says whether the line speaks for the good side of the matter, not whether the
    // question gets a yes. The question's own direction decides that.
    const auto told = [](std::string_view words, bool affirms, std::string_view line, std::string_view locale) {
        const Json answer = Json::object({{"voiceLine", line}, {"conclusion", line}, {"affirms", affirms}});
        const Json plan = plan_with_yes_or_no(Said(words, {}), Json::object({{"family", "scoreboard"}}));
        return std::string(text_of(begin_with_yes_or_no(plan, locale, answer)["voiceLine"]));
    };
    EXPECT_EQ(told("are we winning?", true, "You're ahead.", "en-US"), "Yes, you're ahead.");
    // The line is as good as before, but he asked about losing, so it becomes a no.
    EXPECT_EQ(told("are we losing?", true, "You're ahead.", "en-US"), "No, you're ahead.");
    EXPECT_EQ(told("who is winning?", true, "You're ahead.", "en-US"), "You're ahead.");
    // A question about what to do can't be answered by the state of the match, so nothing is put
    // before the line.
    EXPECT_EQ(told("should we surrender?", true, "You're ahead.", "en-US"), "You're ahead.");
    EXPECT_EQ(told("do you think we should give up?", true, "You're ahead.", "en-US"), "You're ahead.");
    EXPECT_EQ(told("我们领先吗", false, "我们落后。", "zh-CN"), "不，我们落后。");
    // In Chinese the answer takes up the verb of the question, here 能 and below 没有, where a plain
    // yes or no would sound wrong.
    EXPECT_EQ(told("这把能赢吗", true, "胜率大概75%。", "zh-CN"), "能，胜率大概75%。");
    EXPECT_EQ(told("塔还有没有镀层", false, "塔皮14分钟就没了。", "zh-CN"), "没有，塔皮14分钟就没了。");
    // The line begins with the word that would be added, so it isn't said twice.
    EXPECT_EQ(told("打得赢吗", true, "能打：5打4。", "zh-CN"), "能打：5打4。");
    // "Taken" is the opposite of standing, so a line that affirms the tower gives a no.
    EXPECT_EQ(told("has their tower been taken?", true, "It still stands.", "en-US"), "No, it still stands.");
}

TEST(YesOrNo, IsAboutWhomHeAsks) {
    const Json ahri = parsed(R"({"family": "scoreboard", "about": "comparison", "targetRef": "p7"})");
    for (const char* words : {"is ahri ahead of me", "阿狸比我领先吗", "are they ahead of us"})
        EXPECT_EQ(plan_with_yes_or_no(Said(words, {}), ahri)["isAboutThem"], Json(true)) << words;
    // When he himself is the subject the mark is missing altogether; it isn't set to false.
    for (const char* words : {"am i ahead of ahri", "我比阿狸领先吗"})
        EXPECT_TRUE(plan_with_yes_or_no(Said(words, {}), ahri)["isAboutThem"].is_null()) << words;
    const Json dragons = parsed(R"({"family": "scoreboard", "about": "dragons"})");
    EXPECT_TRUE(plan_with_yes_or_no(Said("do they have soul point", {}), dragons)["wish"].is_null());
    EXPECT_TRUE(plan_with_yes_or_no(Said("does anyone have the soul", {}), dragons)["asksWhether"].is_null());
}

}
}
