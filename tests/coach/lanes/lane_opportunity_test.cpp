/*
 * Checks when a lane may use the death of an opponent: the verdict, the action and its priority,
 * the time the way leaves, and the status made from it. Judge builds on LaningMatch and hands the
 * evaluator the current tick together with what is known of the enemy jungler. Calls share
 * match.state, so a test that judges several times also tests what is remembered between them, and
 * the order of its steps matters.
 */
#include "coach/lanes/lane_opportunity.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/lanes/laning_match.hpp"
#include "coach/lanes/role_status.hpp"

namespace tarnivel::coach {
namespace {

struct Judge : LaningMatch {
    using LaningMatch::LaningMatch;

    LaneOpportunity judge() {
        // Evidence from the screen is passed only when a test has set it; otherwise the pointer is
        // null and jungle_tracking has to tell of the jungler.
        return evaluate_lane_opportunity(
            state, {tick(), visual_evidence, jungle_tracking, "", evidence ? &*evidence : nullptr}, "7:me");
    }
    // What a decision says in short, else why there is none
    std::string verdict() {
        const LaneOpportunity found = judge();
        // Empty if there is not even a reason, which the table expects where there is no chance at
        // all.
        if (!found.decision) return std::string(text_of(found.evidence["verdict"]));
        const LaneOpportunityDecision& decision = *found.decision;
        return fmt::format("{} {} {} {}", decision.verdict, decision.candidate_action, decision.priority,
                           decision.target_champion.empty() ? "-" : decision.target_champion);
    }
    void track_jungler(std::string_view side, double confidence) {
        // Stamped with the clock as it is now, so call it after any change of time.
        jungle_tracking = parsed(fmt::format(R"({{"schemaVersion": "enemy_jungle_tracking_state_v1", "available": true,
            "updatedAt": {}, "gameTime": {}, "currentHypothesis": {{"projectedSide": "{}", "confidence": {}}}}})",
                                             now, time, side, confidence));
    }

    Json visual_evidence, jungle_tracking;
    std::optional<TopStatusEvidence> evidence;
};

TEST(LaneOpportunity, WhoIsAloneMayPush) {
    struct Case {
        const char* name;
        std::string_view role;
        void (*prepare)(Judge&);
        const char* expected;
    };
    // The jungler on the other side or dead makes it go at 80, in doubt it is prepare at 66; on
    // this side 0.65 is a veto while 0.5 is only doubt. A respawnTimer of 5.2 is too short for the
    // way, 5.0 is already left to the notice of his return, and 0.0 counts as unknown.
    const Case cases[] = {
        {"his jungler may be anywhere", "TOP", [](Judge&) {}, "prepare opponent_dead_push 66 chaostop"},
        {"he is on the other side", "TOP", [](Judge& m) { m.track_jungler("lower", 0.9); },
         "go opponent_dead_push 80 chaostop"},
        {"he may be near", "TOP", [](Judge& m) { m.track_jungler("upper", 0.5); },
         "prepare opponent_dead_push 66 chaostop"},
        {"he is near", "TOP", [](Judge& m) { m.track_jungler("upper", 0.65); }, "vetoed"},
        {"he is dead", "TOP", [](Judge& m) { m.kill(m.enemy("JUNGLE"), 30); }, "go opponent_dead_push 80 chaostop"},
        {"the way doesn't pay", "TOP", [](Judge& m) { m.enemy("TOP").set("respawnTimer", 5.2); }, "insufficient_time"},
        {"he is nearly back", "TOP", [](Judge& m) { m.enemy("TOP").set("respawnTimer", 5.0); },
         "respawn_notice_handoff"},
        {"nobody says for how long", "TOP", [](Judge& m) { m.enemy("TOP").set("respawnTimer", 0.0); }, ""},
        {"the turret has fallen", "TOP", [](Judge& m) { m.fell("Turret_T1_L_03_A"); }, ""},
        {"another turret has fallen", "TOP", [](Judge& m) { m.fell("Turret_T1_R_03_A"); },
         "prepare opponent_dead_push 66 chaostop"},
        {"laning is over", "TOP", [](Judge& m) { m.set_time(840); }, ""},
        {"the player is dead too", "TOP", [](Judge& m) { m.kill(m.player("ORDER", "TOP"), 10); }, ""},
        {"a level that can't be", "TOP", [](Judge& m) { m.enemy("TOP").set("level", 19); }, ""},
        {"two against one", "ADC", [](Judge&) {}, "prepare bot_numbers_press 66 -"},
        {"the partner is dead", "ADC", [](Judge& m) { m.kill(m.player("ORDER", "SUPPORT"), 10); },
         "prepare opponent_dead_push 66 -"},
        {"nobody knows the partner", "ADC", [](Judge& m) { m.player("ORDER", "SUPPORT").set("position", ""); },
         "prepare opponent_dead_push 66 -"},
        {"both are dead", "SUPPORT", [](Judge& m) { m.kill(m.enemy("SUPPORT"), 40); },
         "prepare opponent_dead_push 66 -"},
        {"a jungler has no lane", "JUNGLE", [](Judge&) {}, ""},
    };
    for (const Case& c : cases) {
        Judge match(c.role);
        // Comes before prepare, so that a row can change the respawn time or kill a second player.
        // For roles other than TOP the dead one is the ADC, even when the player is the SUPPORT.
        match.kill(match.enemy(c.role == "TOP" ? "TOP" : "ADC"), 40);
        c.prepare(match);
        EXPECT_EQ(match.verdict(), c.expected) << c.name;
    }
}

TEST(LaneOpportunity, WhatTheScreenShowsGoesFirst) {
    Judge match("ADC");
    match.kill(match.enemy("ADC"), 40);
    match.evidence = TopStatusEvidence{.visual_source = true, .enemy_jungler = EnemyJungler::far};
    EXPECT_EQ(match.verdict(), "go bot_numbers_press 80 -");
    // A partner measured at 1201 is too far to count, so two against one becomes a push alone,
    // though the snapshot still has him alive.
    match.evidence->teammates = {{.exact_distance = 1201, .lane = MatchRole::support}};
    EXPECT_EQ(match.verdict(), "go opponent_dead_push 80 -");
    EXPECT_EQ(match.judge().evidence["veto"]["positionPolicy"], "measured_local");
    match.evidence->enemy_jungler = EnemyJungler::near;
    EXPECT_EQ(match.verdict(), "vetoed");
}

TEST(LaneOpportunity, TheWayIsCountedFromWhereThePlayerIs) {
    Judge match("TOP");
    match.kill(match.enemy("TOP"), 60);
    auto timing = [&] { return match.judge().evidence["timing"]; };
    EXPECT_EQ(timing()["selfPositionSource"], "assumed_on_lane");
    EXPECT_EQ(timing()["selfMoveSpeed"], 325.0);

    mark_player_dead(match.state);
    // The snapshot never has the player dead: with the death marked in the state, the next tick
    // sees him alive and takes him to be at the fountain.
    match.go_on();
    const Json from_fountain = timing();
    EXPECT_EQ(from_fountain["selfPositionSource"], "respawn_fountain");
    EXPECT_NEAR(*from_fountain["selfTravelSeconds"].as_f64(), 16003.7 / 325, 0.1);
    // The timer is at 59 after go_on. The way takes 16003.7 / 325 = 49.2 seconds, so 22 + 59 -
    // 49.2 - 3 leaves about 28.8.
    EXPECT_NEAR(*from_fountain["availableSeconds"].as_f64(), 22 + 59 - 16003.7 / 325 - 3, 0.1);
    match.set_time(match.time + 31);
    EXPECT_EQ(timing()["selfPositionSource"], "assumed_on_lane");

    match.state.own_position = {{981, 10441}, match.now - 2000};
    EXPECT_EQ(timing()["selfPositionSource"], "recent_measured");
}

TEST(LaneOpportunity, AChanceIsAStatusOfItsOwn) {
    Judge match("TOP");
    match.kill(match.enemy("TOP"), 40);
    const Json status = decide_lane_role_status(MatchRole::top, match.judge(), 500);
    const Json& bubble = status["statusBubble"];
    EXPECT_EQ(bubble["stateKey"], "top_push_lane_prepare_top");
    EXPECT_EQ(bubble["copyId"], "lane_opportunity.opponent_dead_push.jungle_caution.top.top");
    EXPECT_EQ(status["priorityKey"], R"(status:TOP:top_push_lane_prepare_top:["enemy_jungle_side_unconfirmed"])");
    const Json& decision = bubble["evidence"]["topDecision"];
    EXPECT_EQ(decision["limitingCause"], "enemy_jungle_side_unconfirmed");
    EXPECT_EQ(decision["targetChampion"], "chaostop");
    EXPECT_EQ(decision["laneOpportunity"]["kind"], "opponent_dead");
    // Without a decision there is no status, not an empty one.
    EXPECT_TRUE(decide_lane_role_status(MatchRole::top, {}, 500).is_null());
}

TEST(LaneOpportunity, AFrozenClockTellsNothing) {
    Judge match("TOP");
    match.kill(match.enemy("TOP"), 40);
    EXPECT_NE(match.verdict(), "");
    // Moves now but not the game time, which is how a frozen clock looks: 1500 ms are tolerated,
    // 1501 are not.
    match.now += 1500;
    EXPECT_NE(match.verdict(), "");
    match.now += 1;
    EXPECT_EQ(match.verdict(), "");
}

TEST(LaneOpportunity, AReturnGoesBeforeEverythingElse) {
    Judge match("TOP");
    match.state.own_lane.events = {{"chaostop", 2, 640, 627, match.now}};
    // Nobody is dead, so the decision can come only from the event, which still holds 2999 ms
    // after it was noted and is gone at 3000.
    match.now += 2999;
    const LaneOpportunity found = match.judge();
    ASSERT_TRUE(found.decision);
    EXPECT_EQ(found.decision->candidate_action, "enemy_lane_return");
    EXPECT_EQ(found.evidence["arrivalAtGameTime"], 640.0);
    EXPECT_EQ(found.evidence["publicationObservation"]["key"], "lane-return:top:chaostop:2");
    match.now += 1;
    EXPECT_FALSE(match.judge().decision);
}

}
}
