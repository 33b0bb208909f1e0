/*
 * Asks for advice against particular enemies, in English and Chinese, and looks for a telling
 * fragment in each answer rather than the whole text. Questions go through expect() in pairs of
 * words and fragment, or through ask() where something must be absent from the line.
 */
#include <gmock/gmock.h>
#include "coach/questions/question_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::HasSubstr;
using testing::Not;

// He is Ahri, with Garen, Vi, Jinx and Thresh, against Darius, Lee Sin, Syndra, Caitlyn and Nautilus.
struct EnemyAdvice : AskedForAdvice {};

// Who names an ability of somebody hears about that, by whatever name, and never about his own.
TEST_F(EnemyAdvice, TakesUpTheAbilityThatHeNames) {
    expect({{"how do i trade with syndra when she has her e", "Syndra's E is used"},
            {"what do i do about nautilus hook", "Nautilus's Q is used"},
            {"how do we play around caitlyn traps", "Caitlyn's traps"},
            {"女警的夹子怎么办", "女警的夹子"},
            {"how do i dodge syndras ult", "You can't dodge Syndra's ultimate"},
            {"泰坦一直勾我怎么打", "交了Q"}});
    EXPECT_THAT(ask("how do i beat syndra with my e"), Not(HasSubstr("Syndra's E is back")));
}

// Getting away isn't fighting.
TEST_F(EnemyAdvice, SendsNobodyInWhoWantsOut) {
    // These are planned as fight_assessment on purpose: the words have to outweigh a family that
    // would otherwise judge the fight.
    for (const char* words :
         {"how do i get away when lee comes out of the fog", "瞎子q中了我还能走掉不", "how do i escape from darius",
          "怎么甩掉瞎子", "lee sin is chasing me what do i do", "瞎子追我怎么办", "被瞎子追怎么跑"}) {
        const std::string line = ask(words, "fight_assessment");
        // The list mixes both languages, so either fragment will do.
        EXPECT_THAT(line, testing::AnyOf(HasSubstr("get away"), HasSubstr("跑"))) << words;
        EXPECT_THAT(line, Not(HasSubstr("go in"))) << words;
    }
    // The same "get away" with the enemy as its subject turns the meaning round, so looking for
    // the phrase alone would give the wrong advice.
    EXPECT_THAT(ask("how does lee always get away from me"), Not(HasSubstr("run to"))) << "he wants to catch him";
}

TEST_F(EnemyAdvice, SaysWhatEachCanDo) {
    // No ability is named here by the enemy's letter or nickname, so the advice has to come from
    // the champions, the lanes and the state of the match.
    expect({{"what is syndra weak against", "Syndra has no dash"},
            {"how should garen play against darius", "Garen"},
            {"lee keeps jumping on jinx what do we do", "Stay beside Jinx"},
            {"how do i stop syndra from scaling", "Syndra at every minion"},
            {"被瞎子抓了三次了怎么办", "河道插眼"},
            {"syndra wont let me farm", "Syndra"},
            {"do i start the fight or wait for them", "fight"},
            {"输了团怎么守", "等队友都复活"},
            {"my team wont group what do i do", "don't fight alone"},
            {"do i need qss against nautilus", "Yes, Nautilus has hard CC"},
            {"how do i cancel caitlyns ult", "You have hard CC: E"},
            {"darius is diving me how do i position", "Keep your distance from Darius"},
            {"how do i survive teamfights with no frontline", "Stay behind Vi"},
            {"my jungler never ganks what do i do", "Trade but don't all-in"},
            {"how do we make them come to us", "then they have to come"}});
}

}
}
