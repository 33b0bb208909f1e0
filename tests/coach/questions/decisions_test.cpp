#include "coach/questions/question_match.hpp"

namespace tarnivel::coach {
namespace {

// He is Ahri, with Garen, Vi, Jinx and Thresh, against Darius, Lee Sin, Syndra, Caitlyn and Nautilus.
struct Decisions : AskedForAdvice {};

// The answer is one of the two, whichever it is.
TEST_F(Decisions, TakeOneOfTheTwo) {
    expect({{"do we engage or poke", "Poke first"},
            {"硬开还是拉扯", "先消耗"},
            {"do i fight front to back or flank", "From the front"},
            {"should i peel for jinx or dive their backline", "Go for their back line"},
            {"who wins top", "Garen"},
            {"who wins mid", "even"},
            {"should i take the kill or leave it to jinx", "Leave it to Jinx"}},
           "not_question");
}

// A tower that is given up is no side lane to answer, and theirs to start is none to be started.
TEST_F(Decisions, AreAboutWhatHeNames) {
    expect({{"is it ok to give first tower", "Hold it"},
            {"is it worth dying for the tower", "don't die for a tower"},
            {"are they gonna start dragon", "could be there"},
            {"will they contest the dragon", "Expect it"},
            {"should vi gank top", "2 against 1"}},
           "not_question");
}

TEST_F(Decisions, KnowWhatToBuyForWhom) {
    expect({{"what should jinx build against syndra", "Magic resist for Jinx, against Syndra"},
            {"金克丝该出啥防辛德拉", "金克丝出魔抗，防辛德拉"},
            {"which boots against darius", "Plated Steelcaps, against Darius"},
            {"should i buy potions", "while you're in lane"},
            {"do i buy a control ward", "Yes, always carry one"}},
           "next_item");
}

// What is understood in one language is in the other.
TEST_F(Decisions, AreTheSameInBothLanguages) {
    expect({{"should garen go first or me", "Garen"},
            {"我上还是盖伦上", "盖伦"},
            {"is it safe to take lee sin's camps", "Farm your own"},
            {"能去偷盲僧的红吗", "刷自己的"},
            {"nobody groups, what now", "Take safe waves"},
            {"没人抱团怎么办", "先吃附近安全的线"},
            {"who wards baron, me or thresh", "Thresh"},
            {"大龙坑的眼我插还是锤石插", "锤石"},
            {"can i sell my jungle item", "Keep it"},
            {"打野刀能卖了吗", "先别卖"},
            {"can't catch caitlyn", "Not from the front"},
            {"抓不到女警", "女警"},
            {"they're in our base", "waves"},
            {"他们在拆我们家", "清兵"},
            {"who gets the scuttle", "push your wave first"},
            {"河蟹谁拿", "先把线推过去"},
            {"can caitlyn escape", "Caitlyn can dash"},
            {"女警跑得掉吗", "女警有位移"},
            {"every fight goes wrong, why", "It's even"},
            {"我们团战怎么老输", "实力差不多"}},
           "not_question");
    expect({{"qss needed?", "have hard CC"},
            {"水银要吗", "硬控"},
            {"control ward or save up", "The control ward"},
            {"真眼还是攒钱", "先买真眼"},
            {"they're all ap, what do i buy", "2 magic"},
            {"对面全是法师出啥", "2个打魔法"}},
           "next_item");
}

}
}
