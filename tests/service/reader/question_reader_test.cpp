#include "service/reader/questions/question_reader.hpp"
#include <gtest/gtest.h>
#include "service/learning/readings.hpp"
#include "support/parsed.hpp"

namespace tarnivel::reader {
namespace {

// Syndra plays against Ahri; p6 is their jungler, Lee Sin.
std::string plan_for(std::string_view said) { return plan_in_words(read_question(said, match_of_questions())); }

TEST(QuestionReader, FindsTheFamilyAndWhatItIsAbout) {
    const std::pair<const char*, const char*> cases[] = {
        {"when is dragon?", "objective_timer dragon"},
        {"大龙啥时候刷", "objective_timer baron"},
        {"下一个资源什么时候", "objective_timer next"},
        {"should we take herald", "objective_fight herald"},
        {"小龙打不打", "objective_fight dragon"},
        {"小龍打不打", "objective_fight dragon"},
        {"can i push bot", "push_wave bot"},
        {"该推线吗", "push_wave"},
        {"should i recall", "push_wave"},
        {"can i beat darius", "fight_assessment p5"},
        {"我打得过他吗", "fight_assessment p7"},
        {"我和對面盲僧誰強", "fight_assessment p6"},
        {"how much damage does my combo do to caitlyn", "combat_budget p8"},
        {"我一套能打阿狸多少血", "combat_budget p7"},
        {"do i have enough mana for my combo", "mana_budget"},
        {"am i about to get ganked", "gank_risk"},
        {"对面打野在哪", "gank_risk"},
        {"where is ahri", "none"},
        {"should i go help at dragon", "participation_brief dragon"},
        {"他们打起来了我要不要去", "participation_brief fight"},
        {"what should i buy next", "none"},
        {"who stole baron", "none"},
        {"要不要换线", "none"},
        {"阿狸到六别让我上去换血", "none"},
        {"盖伦叫我去，去不去", "participation_brief p0"},
        {"how old are you", "none"},
        {"nice one garen", "none"},
    };
    for (const auto& [said, meant] : cases) EXPECT_EQ(plan_for(said), meant) << said;
}

TEST(QuestionReader, SaysWhoseDamageCountsAndWhichAbilities) {
    const auto plan = [](std::string_view said) { return read_question(said, match_of_questions()); };
    EXPECT_EQ(plan("how much mana do q and e cost")["skills"], parsed(R"(["Q", "E"])"));
    EXPECT_FALSE(plan("do i have enough mana for my combo").contains("skills"));
    EXPECT_EQ(plan("can ahri kill me")["assassinDamageRecipient"], Json("self"));
    EXPECT_EQ(plan("can i trade with ahri")["duelMode"], Json("trade"));
    EXPECT_EQ(plan("how much damage does ahri do to jinx")["targetEvidence"],
              parsed(R"({"reason": "other_damage_recipient"})"));
    EXPECT_EQ(plan("can i beat teemo")["targetEvidence"], parsed(R"({"reason": "opponent_unresolved"})"))
        << "nobody plays him";
}

// Nobody words a plan of his own here, so it is the monster that comes, else his lane.
TEST(QuestionReader, KnowsWhatComesNext) {
    Json match = match_of_questions();
    match.set("objectives", parsed(R"([{"objective": "dragon", "spawnInSec": 200, "gone": false},
                                       {"objective": "grubs", "spawnInSec": 0, "gone": true}])"));
    EXPECT_EQ(plan_in_words(read_question("what now?", match)), "push_wave");
    match = changed_at(match, "/objectives/0/spawnInSec", 40);
    EXPECT_EQ(plan_in_words(read_question("接下来干嘛", match)), "objective_fight dragon");
    match.erase("laneOpponent");
    match = changed_at(match, "/objectives/0/spawnInSec", 200);
    EXPECT_EQ(plan_in_words(read_question("what now?", match)), "objective_fight next");
}

TEST(QuestionReader, GoesOnFromTheQuestionBefore) {
    const auto after = [](const char* previous, std::string_view said) {
        return plan_in_words(read_question(said, match_of_questions(), parsed(previous)));
    };
    EXPECT_EQ(after(R"({"family": "objective_timer", "objective": "dragon"})", "and baron?"), "objective_timer baron");
    EXPECT_EQ(after(R"({"family": "fight_assessment", "targetRef": "p7"})", "那盲僧呢"), "fight_assessment p6");
    EXPECT_EQ(after(R"({"family": "fight_assessment", "targetRef": "p7"})", "when is baron?"), "objective_timer baron");
    EXPECT_EQ(after(R"({"family": "fight_assessment", "targetRef": "p7"})", "nash when"), "objective_timer baron");
}

}
}
