/*
 * Checks what is told to the player beside a damage figure: how far it can be relied on, what it
 * leaves out, and what it takes for granted. combo_coverage() draws on the combo, the runes and
 * the items, while combo_assumption() needs only the champion, the actions and a choice of
 * language.
 */
#include "coach/combo/coverage.hpp"
#include <gmock/gmock.h>
#include "coach/combo/test_fight.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;
using testing::ElementsAre;

TEST(ComboCoverage, TellsWhatTheFigureLeavesOut) {
    const LiveMatch match = live_match(R"({"activePlayer": {"fullRunes": {"generalRunes":
            [{"id": 8010}, {"id": 9111}, {"id": 8017}, {"id": 8299}, {"id": 12345}], "statRunes": [{"id": 5008}]}},
        "allPlayers": [{"items": [{"itemID": 3153}, {"itemID": 3302}, {"itemID": 3302}, {"itemID": 3340}]}]})");
    const LivePlayer& attacker = match.players[0];
    const ComboCoverage annie = combo_coverage("annie", actions_of("Q W R"), attacker, match.own);
    EXPECT_EQ(annie.grade, "untested");
    // Both lists come in the order of their text, so rune 12345 stands before 8299 although the
    // snapshot has them the other way round. Item 3302 is carried twice but named once.
    EXPECT_THAT(annie.left_out, ElementsAre("征服者换算及先前层数待核验", "砍倒与真实伤害及触发时序的交互待核验",
                                            "符文12345效果", "符文8299效果", "装备3302伤害效果"));
    EXPECT_THAT(annie.unverified,
                ElementsAre("reference:alternate_scenario", "rune:conqueror_adaptive_and_prior_stacks",
                            "rune:cut_down:true_damage_and_timing_unverified"));

    const ComboCoverage zed = combo_coverage("zed", actions_of("R Q"), {}, {});
    EXPECT_EQ(zed.grade, "over");
    EXPECT_TRUE(zed.unverified.empty());
    // Without a snapshot the runes and items are reported as unknown, not taken as having none.
    EXPECT_THAT(zed.left_out, ElementsAre("基石符文资料", "次级符文资料", "装备资料"));
    // All four slots have a status, whether or not the combo uses them.
    EXPECT_EQ(zed.slot_status.to_text(), R"({"E":"full","Q":"full","R":"full","W":"no_damage"})");

    const ComboCoverage locke = combo_coverage("locke", actions_of("Q"), attacker, match.own);
    EXPECT_THAT(locke.left_out, Contains("Q技能未完整计算"));
    EXPECT_EQ(locke.slot_status["R"], Json("unsupported"));
    EXPECT_EQ(combo_coverage("jayce", {}, {}, {}).slot_status["Q"], Json("full"));
}

TEST(ComboAssumption, FollowsFromTheActions) {
    // Order and number of the actions matter: an attack before Cho'Gath's E gains nothing from it,
    // and of five after it three are strengthened. "-" stands for no assumption.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"diana", "E Q E", "二次E未算"},
        {"diana", "Q E W E", "W三球、Q重置E"},
        {"chogath", "E AA AA AA AA AA", "E三次、盛宴零层"},
        {"chogath", "AA E", "E未接普攻未计"},
        {"lillia", "Q W R", "Q外圈、W中心、睡后打、被动烧满"},
        {"lillia", "R", "-"},
        {"vex", "E Q R", "E后Q、R中再跟"},
        {"vex", "E", "-"},
        {"orianna", "R AA AA", "球到位、连A衔接"},
        {"nautilus", "W AA E", "被动就绪、W盾不破、E只算首波"},
        {"hecarim", "E AA", "E要接普攻"},
        {"kassadin", "R W", "R零层、蓝量够、W未计"},
        {"irelia", "Q E", "E二段要中"},
        {"mordekaiser", "AA", "光环未计"},
        {"xerath", "W", "-"},
        {"annie", "Q", "-"},
    };
    for (const auto& [champion, combo, expected] : cases)
        EXPECT_EQ(combo_assumption(champion, actions_of(combo), false).value_or("-"), expected)
            << champion << ": " << combo;
    EXPECT_EQ(combo_assumption("zac", actions_of("Q R"), true), "Q first hit, R one bounce");
}

}
}
