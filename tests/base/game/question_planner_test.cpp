/*
 * Checks how a sentence in English or Chinese becomes a plan: a family that says what kind of
 * answer is wanted, and members that say about whom or what. The facts of a match go in with the
 * sentence, since names, roles and pronouns mean something only among its players. Plans refer to
 * players by their ids. Talk that asks nothing gives the family not_question, so it must not be
 * taken for a request.
 */
#include "base/game/question_planner.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(QuestionPlanner, UnderstandsPlainWords) {
    struct Case {
        const char *words, *plan;
    };
    const Case cases[] = {
        {"When is dragon?", R"({"family": "objective_timer", "objective": "dragon"})"},
        {"小龙什么时候刷新", R"({"family": "objective_timer", "objective": "dragon"})"},
        {"大龙还有多久", R"({"family": "objective_timer", "objective": "baron"})"},
        {"how long until the next objective", R"({"family": "objective_timer", "objective": "next"})"},
        {"Can we take the dragon?", R"({"family": "objective_fight", "objective": "dragon"})"},
        {"小龙打吗", R"({"family": "objective_fight", "objective": "dragon"})"},
        {"should I join the fight", R"({"family": "participation_brief", "destination": "fight"})"},
        {"要去下路支援吗", R"({"family": "participation_brief", "destination": "bot"})"},
        {"push mid?", R"({"family": "push_wave", "lane": "mid"})"},
        {"should I push", R"({"family": "push_wave"})"},
        {"Will I be ganked", R"({"family": "gank_risk"})"},
        {"can I kill Ahri?", R"({"family": "fight_assessment", "targetRef": "p7", "assassinTargetExplicit": true})"},
        {"我和对面阿狸谁强", R"({"family": "fight_assessment", "targetRef": "p7", "assassinTargetExplicit": true})"},
        {"can I beat their jungler",
         R"({"family": "fight_assessment", "targetRef": "p6", "assassinTargetExplicit": true})"},
        {"can I fight him", R"({"family": "fight_assessment", "targetRef": "p7", "assassinTargetExplicit": false})"},
        {"how much damage to her",
         R"({"family": "combat_budget", "targetRef": "p7", "assassinTargetExplicit": false})"},
        {"what does my combo do", R"({"family": "combat_budget", "targetRef": "p7", "assassinTargetExplicit": false})"},
        {"R多少血能秒李青", R"({"family": "combat_budget", "targetRef": "p6", "assassinTargetExplicit": true})"},
        {"Can I kill Ahri with Q, R?",
         R"({"family": "combat_budget", "targetRef": "p7", "assassinTargetExplicit": true})"},
        {"能秒吗", R"({"family": "combat_budget", "targetRef": "p7", "assassinTargetExplicit": false})"},
        {"Can we take baron, is my R up?", R"({"family": "objective_fight", "objective": "baron"})"},
        {"加点燃", R"({"family": "not_question"})"},
        {"can I kill Garen", R"({"family": "not_question", "isLesson": true})"},
        {"I was dragging a box when", R"({"family": "not_question"})"},
        {"nice dragon", R"({"family": "not_question"})"},
        {"", R"({"family": "not_question"})"},
    };
    const Json facts = parsed(R"({"laneOpponent": "p7", "players": [
        {"id": "p0", "side": "ally", "token": "garen", "role": "TOP"},
        {"id": "p6", "side": "enemy", "token": "leesin", "role": "JUNGLE"},
        {"id": "p7", "side": "enemy", "token": "ahri", "role": "MID"}]})");
    for (const Case& c : cases) {
        Json plan = plan_question(c.words, facts);
        plan.erase("mayBeLesson");  // which changes with the known sentences
        EXPECT_EQ(plan, parsed(c.plan)) << c.words;
    }
}

// Whoever is named comes before the player's own opponent, who is Ahri.
TEST(QuestionPlanner, AnswersAreAboutWhoIsNamed) {
    // Unlike the facts above these mark the player as self, which lets plans list p2 among those
    // who fight. There is an ally and an enemy in the top lane, so that one can be compared with
    // the other.
    const Json facts = parsed(R"({"laneOpponent": "p7", "players": [
        {"id": "p0", "side": "ally", "token": "garen", "role": "TOP"},
        {"id": "p2", "side": "ally", "token": "syndra", "role": "MID", "self": true},
        {"id": "p5", "side": "enemy", "token": "volibear", "role": "TOP"},
        {"id": "p6", "side": "enemy", "token": "leesin", "role": "JUNGLE"},
        {"id": "p7", "side": "enemy", "token": "ahri", "role": "MID"}]})");
    // Nicknames and descriptions count as names: "that bear" is Volibear. Being mentioned isn't
    // enough, though. In "can i kill her before lee comes?" Lee Sin only sets the time, so "her"
    // remains the lane opponent p7.
    const std::pair<const char*, const char*> targets[] = {
        {"can volibear kill me?", "p5"},
        {"can that bear kill me from full?", "p5"},
        {"lee is so annoying, can i just jump him?", "p6"},
        {"can i kill her before lee comes?", "p7"},
        {"狗熊能杀我吗", "p5"},
    };
    for (const auto& [words, target] : targets)
        EXPECT_EQ(plan_question(words, facts)["targetRef"], Json(target)) << words;

    // The player has no part in these duels, so the plan compares two others. The ally goes into
    // allyRef and the enemy into targetRef whichever of them is named first: in the second
    // sentence Volibear comes first and the plan is the same.
    for (const char* words :
         {"can garen beat volibear on his own?", "can volibear one shot garen yet", "盖伦秒得掉狗熊吗"})
        EXPECT_EQ(plan_question(words, facts),
                  parsed(R"({"family": "scoreboard", "about": "comparison", "allyRef": "p0", "targetRef": "p5"})"))
            << words;
    // A pronoun also works beside a named ally: Garen is the one who acts, and "her" is still the
    // lane opponent.
    EXPECT_EQ(plan_question("can garen kill her", facts)["targetRef"], Json("p7"));
    // Friends who talk of a duel ask nothing, and what it is only mentioned for is another question.
    for (const char* words : {"盖伦打不过狗熊", "盖伦可能会被狗熊单杀", "garen cant beat volibear"})
        EXPECT_EQ(plan_question(words, facts), parsed(R"({"family": "not_question"})")) << words;
    // Both sentences name Garen and Volibear, but one asks about armor and the other about the
    // dragon. Two names alone must not make a comparison.
    for (const char* words : {"does garen need armor against volibear?", "盖伦去杀狗熊了，能打小龙吗"})
        EXPECT_NE(plan_question(words, facts)["about"], Json("comparison")) << words;

    // Who dives whom matters. Volibear is the subject here, so the plan says that the enemy dives
    // and refers to him as the target.
    const Json dive = plan_question("can volibear dive garen?", facts);
    EXPECT_EQ(dive["about"], Json("dive"));
    EXPECT_EQ(dive["by"], Json("enemy"));
    EXPECT_EQ(dive["targetRef"], Json("p5"));
    // "ad" can mean a kind of damage or the carry of the bottom lane. Reading it as the carry
    // would make the answer about someone other than Garen.
    EXPECT_EQ(plan_question("is garen ap or ad?", facts)["allyRef"], Json("p0")) << "and no carry is meant";

    // Two who come together are two, and who is missed doesn't count.
    EXPECT_EQ(plan_question("ahri and lee are on me, do i fight?", facts)["players"], parsed(R"(["p7", "p6", "p2"])"));
    // Those named come in the order of the sentence, and the player p2 is added at the end. In the
    // next sentence Garen joins as a helper, so a list can mix both sides.
    EXPECT_EQ(plan_question("狐狸跟瞎子都过来了，打得过吗", facts)["players"], parsed(R"(["p7", "p6", "p2"])"));
    EXPECT_EQ(plan_question("should i dive ahri with garen?", facts)["players"], parsed(R"(["p7", "p0", "p2"])"));
    // Someone who is missing is listed under absent, so that the fight can be judged without him.
    // The Chinese sentence says the same in a clause of its own, not with a word like "without".
    EXPECT_EQ(plan_question("can we win a teamfight without garen?", facts)["absent"], parsed(R"(["p0"])"));
    EXPECT_EQ(plan_question("盖伦不在，这团能打吗", facts)["absent"], parsed(R"(["p0"])"));
}

}
}
