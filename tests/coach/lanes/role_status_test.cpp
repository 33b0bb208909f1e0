/*
 * Follows advice from evidence to the status bubble, where the tests read its state key, copy id
 * and role decision. OtherLane gets its evidence either from a frame that build() reads or from a
 * TopStatusEvidence filled in by a case. Its BotLevelsState lives on from one judge() to the next,
 * so where time matters the order of go_on() and judge() is part of the test. The sampling of
 * levels is also tried alone, with a memory of its own.
 */
#include "coach/lanes/role_status.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/lanes/lane_trade.hpp"
#include "coach/lanes/laning_screen.hpp"

namespace tarnivel::coach {
namespace {

// A player of one of the other lanes, by frames or by evidence that a test makes up
struct OtherLane : Screen {
    // The mid laners and carries of both teams begin with empty item lists, so neither side is
    // ahead in items.
    explicit OtherLane(std::string_view own_role) : Screen(own_role) {
        for (const char* team : {"ORDER", "CHAOS"})
            for (const char* each : {"MID", "ADC"}) player(team, each).set("items", Json::array());
    }
    // Both enemies at the bottom, 700 units away
    void meet_enemy_pair() {
        // This has to come before the enemies are placed: it moves the icons already in the frame,
        // the player's among them, to the bottom lane.
        for (Json& icon : visual.member("minimap_positions").items()) icon.set("lane_region", "bot");
        // A range of 550 gives a reach of 750, so enemies at 700 are inside it.
        snapshot.member("activePlayer").member("championStats").set("attackRange", 550);
        place("CHAOS", "ADC", {3000, 9700}).set("lane_region", "bot");
        place("CHAOS", "SUPPORT", {3700, 9000}).set("lane_region", "bot");
    }
    // The time moves first, since both the age and the id of the frame are taken from the clock as
    // it then stands. Without the new stamp the old frame would be judged again.
    void go_on(std::uint64_t after_ms = 1000) {
        set_time(time + static_cast<double>(after_ms) / 1000);
        visual.set("observedAtMs", now);
        visual.set("sourceFrameId", fmt::format("f{}", now));
    }
    std::string judge() {
        const auto evidence = build();
        // A frame that yields no evidence is passed on as null, which is also how a player without
        // any frame is judged.
        return judge(evidence ? &*evidence : nullptr);
    }
    // Judges with the state left by earlier calls and replaces status. The result is empty when
    // there is no advice.
    std::string judge(const TopStatusEvidence* evidence) {
        const TickView seen = tick();
        status = evaluate_bot_levels_status(state, {seen, visual, tracking, objective, evidence}, opportunity,
                                            evaluate_lane_trade(match_role_named(role), {}));
        // status isn't const here, so as_const picks the const lookup; decision() gets it by being
        // a const method.
        return std::string(text_of(std::as_const(status)["statusBubble"]["stateKey"]));
    }
    // Refers into status, so it has to be read before the next judge().
    const Json& decision() const { return status["statusBubble"]["evidence"]["roleDecision"]; }

    BotLevelsState state;
    LaneOpportunity opportunity;
    Json status;
};

TEST(RoleStatus, TwoEnemiesWithNewAbilitiesAreADanger) {
    OtherLane lane("ADC");
    lane.meet_enemy_pair();
    // The others are at 6, so both enemies have their new ability and he doesn't: the key level is
    // 6.
    lane.player("ORDER", "ADC").set("level", 5);
    EXPECT_EQ(lane.judge(), "adc_short_trade_danger_bot");
    EXPECT_EQ(lane.decision()["botLevels"]["keyLevel"], 6);
    EXPECT_EQ(lane.decision()["targetChampion"], Json()) << "a pair has no name";
    EXPECT_EQ(std::as_const(lane.status)["statusBubble"]["copyId"], "bot_levels.enemy_pair_key_level_risk.adc.level6");
    const Json& observation = bot_levels_record(lane.status);
    // The key is made of the game second, 500, and the id of the frame.
    EXPECT_EQ(observation["key"], "bot-contact:500:f1");
    EXPECT_EQ(observation["freshForMs"], 1200);

    lane.go_on();
    lane.enemy("SUPPORT").set("level", 5);
    lane.judge();
    EXPECT_TRUE(bot_levels_record(lane.status).is_null()) << "one of them still lacks it, and a level has fallen";
    lane.go_on();
    EXPECT_NE(lane.judge(), "adc_short_trade_danger_bot");
    // Our ADC comes first with his 5 and the enemy support last with his. With one enemy still at
    // 5 the pair is no danger any more.
    EXPECT_EQ(lane.decision()["botLevels"]["levels"], parsed("[5, 6, 6, 5]"));
    EXPECT_TRUE(bot_levels_record(lane.status).is_null());
}

TEST(BotLevels, ASampleHoldsAsLongAsTheGameSaysTheSame) {
    LaningMatch match("SUPPORT");
    BotLevelsMemory memory;
    // The memory is shared by all calls of this lambda, so each expectation builds on the ones
    // before it.
    const auto observe = [&] { return observe_bot_levels(memory, match.tick()) != nullptr; };
    EXPECT_TRUE(observe());
    match.now += 1500;
    EXPECT_TRUE(observe()) << "the same game second again";
    // That makes 1501 ms with the game clock at rest, one more than is allowed.
    match.now += 1;
    EXPECT_FALSE(observe());

    // A new game second makes the sample good again.
    match.set_time(501);
    EXPECT_TRUE(observe());
    match.enemy("ADC").set("level", 7);
    EXPECT_FALSE(observe()) << "a new level within the same second";
    match.set_time(502);
    EXPECT_TRUE(observe());
    match.set_time(503);
    match.enemy("ADC").set("level", 6);
    EXPECT_FALSE(observe()) << "levels don't fall";
    // Level 6 is accepted now although 7 was seen earlier: the refusal has dropped the old sample,
    // and this one has nothing to be compared with.
    match.set_time(504);
    EXPECT_TRUE(observe());
    match.now += 5000;
    // 490 is earlier than the 504 sampled last.
    match.set_time(490);
    EXPECT_FALSE(observe()) << "the game went back";

    struct Case {
        const char* name;
        void (*prepare)(LaningMatch&);
    };
    const Case cases[] = {
        {"laning is over", [](LaningMatch& m) { m.set_time(840); }},
        {"he is dead", [](LaningMatch& m) { m.kill(m.player("ORDER", "SUPPORT"), 9); }},
        {"two say they are the enemy support", [](LaningMatch& m) { m.enemy("TOP").set("position", "UTILITY"); }},
        {"a level that can't be", [](LaningMatch& m) { m.enemy("ADC").set("level", 19); }}};
    for (const Case& c : cases) {
        LaningMatch other("SUPPORT");
        BotLevelsMemory fresh;
        // The first sample has to succeed, so that the refusal below is due to what the case
        // changes. The step to 501 alone would be accepted, as the test above shows.
        ASSERT_TRUE(observe_bot_levels(fresh, other.tick()));
        other.set_time(501);
        c.prepare(other);
        EXPECT_FALSE(observe_bot_levels(fresh, other.tick())) << c.name;
        // The old sample is forgotten as well, not merely held back.
        EXPECT_FALSE(fresh.stored) << c.name;
    }
}

TEST(RoleStatus, TheMostPressingActionWins) {
    using Evidence = TopStatusEvidence;
    // Each case changes a few fields of the evidence made in the loop below, which by itself leads
    // to no advice.
    struct Case {
        const char *name, *role;
        void (*prepare)(Evidence&);
        const char *expected, *copy_id;
    };
    const Case cases[] = {
        {"nothing", "MID", [](Evidence&) {}, "", ""},
        {"low health beside an enemy", "MID",
         [](Evidence& e) {
             e.near_enemy_count = 1;
             // 0.35 still means backing off. At 0.36, in the next case, low health no longer does
             // that but blocks the trade.
             e.self_hp_ratio = 0.35;
         },
         "mid_back_off_danger_mid", "role_status.back_off.danger.mid.mid"},
        {"nobody knows whom he would fight", "MID",
         [](Evidence& e) {
             e.near_enemy_count = 1;
             e.self_hp_ratio = 0.36;
         },
         "mid_short_trade_prepare_mid", "trade_copy.mid.short_trade.blocked.self_health.mid"},
        {"the opponent has just reached 6", "MID",
         [](Evidence& e) {
             e.near_enemy_count = 1;
             // He lacks the level that the opponent has, and at 6 this makes the trade a danger.
             // The same gap at 3, with 2 against it, just blocks the trade.
             e.self_level = 5;
             e.opponent = OpponentSummary{.level = 6};
         },
         "mid_short_trade_danger_mid", "role_status.mid.short_trade.danger.mid.mid"},
        {"the opponent is at 3", "MID",
         [](Evidence& e) {
             e.near_enemy_count = 1;
             e.self_hp_ratio = 1;
             e.self_mana_ok = Answer::yes;
             e.self_level = 2;
             e.opponent = OpponentSummary{.level = 3};
         },
         "mid_short_trade_prepare_mid", "trade_copy.mid.short_trade.blocked.level_not_worse.mid"},
        {"a fight while the lanes are played", "ADC", [](Evidence& e) { e.outnumbered_near_allies = true; }, "", ""},
        {"a fight later on", "MID",
         [](Evidence& e) {
             // The case before has the same outnumbered allies at 500 and gets no advice. From 840
             // on laning is over, and joining the fight is worth a go if health, mana and the side
             // wave allow it.
             e.game_time = 840;
             e.outnumbered_near_allies = e.all_near_allies_ready = true;
             e.self_hp_ratio = 0.55;
             e.self_mana_ok = e.safe_sidewave = Answer::yes;
         },
         "mid_follow_fight_go_mid", "role_status.follow_fight.go.mid.mid"},
        {"a support who lacks his carry", "SUPPORT",
         [](Evidence& e) {
             e.lane_minions_seen = true;
             e.overextended = Answer::no;
             // His own state is fine, but no teammate is listed, so the partner counts as missing
             // and the verdict is prepare.
             e.self_hp_ratio = 1;
         },
         "support_protect_carry_prepare_bot", "role_conclusion.missing.partner_alive_or_near.support.support.bot"},
        {"a support beside his carry", "SUPPORT",
         [](Evidence& e) {
             e.lane_minions_seen = true;
             e.overextended = Answer::no;
             e.self_hp_ratio = 0.45;
             // 1200 units are near enough for go; the carry in the next case has his support at
             // 1201 and is blocked.
             e.teammates = {{.exact_distance = 1200, .lane = MatchRole::adc, .alive = Answer::yes}};
         },
         "support_protect_carry_go_bot", "support.protected_lane.go.lane.bot"},
        {"a carry whose support is far", "ADC",
         [](Evidence& e) {
             e.lane_minions_seen = true;
             e.overextended = Answer::no;
             e.self_hp_ratio = 1;
             e.teammates = {{.exact_distance = 1201, .hp_ratio = 1, .lane = MatchRole::support, .alive = Answer::yes}};
         },
         "adc_farm_with_cover_prepare_bot", "role_conclusion.blocked.partner_near.adc.adc.bot"},
        {"only the game's word", "ADC",
         [](Evidence& e) {
             // Without a picture of the lane the advice falls back to checking supplies.
             e.visual_source = false;
             e.recall_local_ok = true;
         },
         "adc_supply_check_prepare_bot", "role_conclusion.missing.recall_or_supply.adc.bot"},
    };
    for (const Case& c : cases) {
        OtherLane lane(c.role);
        TopStatusEvidence evidence{.role = match_role_named(c.role),
                                   .source_frame_id = "f1",
                                   .observed_at_ms = lane.now,
                                   .game_time = 500,
                                   .visual_source = true,
                                   .self_lane_region = lane.role == "MID" ? "mid" : "bot"};
        c.prepare(evidence);
        EXPECT_EQ(lane.judge(&evidence), c.expected) << c.name;
        EXPECT_EQ(text_of(std::as_const(lane.status)["statusBubble"]["copyId"]), c.copy_id) << c.name;
    }
}

TEST(RoleStatus, ATradeAtTheBottomMustOfferItselfForASecond) {
    OtherLane lane("ADC");
    // Both carries get the same items, so the trade rests on levels, 7 against 6 and 5, and on
    // health.
    const Json items = parsed(R"({"available": true, "nominalValue": 2000, "completedCount": 0})");
    TopStatusEvidence evidence{.role = MatchRole::adc,
                               .source_frame_id = "f1",
                               .observed_at_ms = lane.now,
                               .game_time = 500,
                               .visual_source = true,
                               .self_hp_ratio = 1,
                               .self_level = 7,
                               .self_lane_region = "bot",
                               .enemy_laner_levels = {6, 5},
                               .ally_adc_item_mechanics = items,
                               .enemy_adc_item_mechanics = items,
                               .near_enemy_count = 1};
    // Moves the observation on by ms and judges again; the times below are steps, not totals.
    const auto after = [&](std::uint64_t ms) {
        evidence.observed_at_ms += ms;
        return lane.judge(&evidence) == "adc_short_trade_go_bot";
    };
    EXPECT_FALSE(after(0));
    EXPECT_FALSE(after(999));
    // 999 + 1 complete the 1000 ms for which the trade has to be on offer.
    EXPECT_TRUE(after(1));
    EXPECT_FALSE(after(2501)) << "it was gone for too long";
    // The count began anew at the sample after the long gap. A gap of 2500 is still bridged and is
    // far more than the second needed.
    EXPECT_TRUE(after(2500));

    // At a confidence of 0.5 the jungler turns go into prepare; at 0.9 the trade isn't proposed at
    // all.
    evidence.enemy_jungler_projection = JunglerProjection{"lower", 0.5};
    lane.judge(&evidence);
    EXPECT_EQ(std::as_const(lane.status)["statusBubble"]["copyId"], "role_status.bot_short_trade.prepare.adc.bot");
    evidence.enemy_jungler_projection->confidence = 0.9;
    lane.judge(&evidence);
    EXPECT_NE(lane.decision()["candidateAction"], "bot_short_trade") << "he is near";
}

TEST(RoleStatus, AReturningOpponentIsNamedWithoutAFrame) {
    OtherLane lane("MID");
    // Without a picture there is no evidence from the frame, so the opportunity alone has to carry
    // the advice.
    lane.visual = {};
    // This adds a rival, the supply check. The return wins, and the trace must list the loser as
    // suppressed.
    lane.snapshot.member("activePlayer").set("recallReady", true);
    lane.opportunity = {
        .evidence = Json::object({{"kind", "enemy_lane_return"}}),
        .decision = LaneOpportunityDecision{.target_champion = "Somebody",
                                            .candidate_action = "enemy_lane_return",
                                            .action = "state_change",
                                            .verdict = "prepare",
                                            .status_key = "lane_opportunity.enemy_lane_return.{role}.{lane}",
                                            .lane = "mid",
                                            .priority = 62}};
    EXPECT_EQ(lane.judge(), "mid_state_change_prepare_mid");
    EXPECT_EQ(lane.decision()["targetChampion"], "Somebody");
    EXPECT_EQ(lane.decision()["targetLane"], "mid");
    EXPECT_EQ(lane.decision()["decisionTrace"]["suppressedCandidates"][0]["action"], "supply_check");
}

}
}
