#include "coach/questions/said_state.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/question_match.hpp"

namespace tarnivel::coach {
namespace {

// He is Ahri, with Garen, Vi, Jinx and Thresh, against Darius, Lee Sin, Syndra, Caitlyn and Nautilus. All are alive,
// and he has most of his health.
struct SaidState : AskedInWords {};

TEST_F(SaidState, WhoIsLowGoesHome) {
    expect({{"should i recall?", "Stay for now"},
            {"should i recall with 200 hp?", "Recall, you're low"},
            {"im at 20% hp do i recall?", "Recall, you're low"},
            {"i'm low, should i back?", "Recall, you're low"},
            {"我残血了，回不回？", "回吧，血不多了"},
            {"i'm one shot, can i fight him?", "recall first"},
            {"我丝血，能反杀吗？", "先回城"},
            {"i'm low hp, do i help bot?", "recall first"},
            {"should i recall, i have no mana?", "Recall, you're out of mana"},
            {"没蓝了怎么办？", "回吧，没蓝了"}});
}

// Another's health is none of his.
TEST_F(SaidState, IsHisAlone) {
    const auto said = [&](std::string_view words) {
        const Json facts = build_live_match_facts(context, 1000, 1000);
        Json plan = Json::object({{"family", "fight_assessment"}});
        add_said_state(plan, Said(words, facts));
        return std::as_const(plan)["said"].is_null();
    };
    for (const char* words :
         {"he's low, do i chase", "他残血我追不追", "syndra low hp, can i kill her", "盲僧没蓝了能上吗",
          "对面都残血，上不上", "i'm not low, do i fight", "我老是没蓝怎么办", "can i beat her at low level",
          "打野残血了我去帮吗", "tower is almost dead, do i push", "塔没血了推不推"})
        EXPECT_TRUE(said(words)) << words;
}

TEST_F(SaidState, WhoIsTakenForDeadDoesNotFight) {
    expect({{"can we fight?", "either way"},
            {"if lee sin and caitlyn are dead can we fight?", "5 against 3"},
            {"盲僧和女警死了我们能打团吗？", "5打3"}});
}

// Who wants the enemy to push isn't told to push himself.
TEST_F(SaidState, WhoLetsHimPushHearsHowFar) {
    expect({{"can i just let him push?", "only to your tower"}, {"他一直压我线我能不能让他推？", "只能让到你塔前"}});
}

}
}
