/*
 * Drives evaluate_top_status frame by frame and checks which advice it shows, with what record
 * behind it. TopLane changes the screen and the snapshot, judge() turns them into evidence and
 * evaluates it, and the tests read the state key it returns or the decision kept in status. The
 * TopStatusState lives as long as the TopLane, so earlier frames influence later answers, and a
 * test that wants no history makes a new TopLane. Time moves only when a test moves it, which lets
 * the limits be tried to the millisecond.
 */
#include "coach/lanes/top_status.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/lanes/lane_trade.hpp"
#include "coach/lanes/laning_screen.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;

// A top laner beside his opponent, frame after frame
struct TopLane : Screen {
    // Both top laners get an inventory that is known and empty, so a later purchase has something
    // to be compared with.
    TopLane() {
        place("CHAOS", "TOP", {3000, 9700});
        for (const char* team : {"ORDER", "CHAOS"}) player(team, "TOP").set("items", Json::array());
        own_stats().set("resourceValue", 100);
        own_stats().set("currentHealth", 100);
        visual.set("cameraView", parsed(R"({"currentLane": "top"})"));
        visual.set("lane_minion_counts", parsed(R"({"top": {"confidence": 0.7, "ally": 6, "enemy": 6}})"));
    }
    // This is a reference into the snapshot, so what is set through it is what the next build()
    // reads.
    Json& own_stats() { return snapshot.member("activePlayer").member("championStats"); }
    void set_levels(int own, int opponent) {
        player("ORDER", "TOP").set("level", own);
        enemy("TOP").set("level", opponent);
    }
    // Moves the clock and gives the frame a new time and a new id together. A test that moves only
    // now shows the same frame again, which doesn't count as another observation.
    void next_frame(std::uint64_t after_ms) {
        now += after_ms;
        visual.set("observedAtMs", now);
        visual.set("sourceFrameId", fmt::format("f{}", now));
    }
    // What is shown, in short; the whole status is kept.
    std::string judge() {
        // When build() yields nothing, the evaluation gets a null pointer and has to cope with it.
        // Otherwise the pointer is good for this one call, as the evidence is a local.
        const auto evidence = build();
        return judge(evidence ? &*evidence : nullptr);
    }
    // Takes evidence made by hand, past build(), but with the same state and clock. The result
    // replaces status, and an empty string means that there is no advice to show.
    std::string judge(const TopStatusEvidence* evidence) {
        const TickView seen = tick();
        status = evaluate_top_status(state, {seen, visual, tracking, objective, evidence}, opportunity,
                                     evaluate_lane_trade(MatchRole::top, {}));
        return std::string(text_of(std::as_const(status)["statusBubble"]["stateKey"]));
    }
    // The reference points into status, so it must be fetched again after the next judge().
    const Json& decision() const { return status["statusBubble"]["evidence"]["topDecision"]; }

    TopStatusState state;
    LaneOpportunity opportunity;
    Json status;
};

TEST(TopStatus, WhoIsBehindAtAKeyLevelDoesntTrade) {
    struct Case {
        int own, opponent;
        const char* expected;
    };
    // The opponent's reaching 6 or 2 first is a danger, while being one level behind at 7 or 3
    // only holds the trade back at "prepare".
    for (const Case& c : {Case{5, 6, "top_status_short_trade_danger_top"},
                          {1, 2, "top_status_short_trade_danger_top"},
                          {6, 7, "top_status_short_trade_prepare_top"},
                          {2, 3, "top_status_short_trade_prepare_top"}}) {
        TopLane lane;
        lane.set_levels(c.own, c.opponent);
        EXPECT_EQ(lane.judge(), c.expected) << c.own;
        // Comparing two conditions checks both directions: the key level is the first blocked gate
        // in the danger cases, and isn't in the others.
        EXPECT_EQ(lane.decision()["blockedGates"][0] == "enemy_key_level_first",
                  lane.decision()["verdict"] == "danger");
    }
}

// The first sight of a good trade gives only "prepare", with stability as the one gate still to
// pass. A second frame 1000 ms later turns it into "go", and one after 999 ms doesn't.
TEST(TopStatus, AnActionIsRecommendedOnceItHasLasted) {
    for (const bool is_long_enough : {false, true}) {
        TopLane lane;
        lane.set_levels(7, 6);
        EXPECT_EQ(lane.judge(), "top_status_short_trade_prepare_top");
        EXPECT_EQ(lane.decision()["missingGates"], Json::array({"stable_distinct_observations"}));
        EXPECT_EQ(std::as_const(lane.status)["statusBubble"]["copyId"],
                  "top_status.short_trade.prepare.top.stabilizing.v0");
        lane.next_frame(is_long_enough ? 1000 : 999);
        EXPECT_EQ(lane.judge(),
                  is_long_enough ? "top_status_short_trade_go_top" : "top_status_short_trade_prepare_top");
    }
    TopLane lane;
    lane.set_levels(7, 6);
    lane.judge();
    // Only the clock moves. The frame is 1000 ms old and still fresh enough to be judged, so it is
    // its unchanged id that keeps the trade from being confirmed.
    lane.now += 1000;
    EXPECT_EQ(lane.judge(), "top_status_short_trade_prepare_top") << "the same frame again";
    // This frame is a new one, but it comes 1201 ms after the last judgement and 2201 ms after the
    // last frame, so the count of stable observations starts again.
    lane.next_frame(1201);
    EXPECT_EQ(lane.judge(), "top_status_short_trade_prepare_top") << "what was before is too long ago";
}

TEST(TopStatus, TheRecordTellsWhatItRestsOn) {
    TopLane lane;
    lane.set_levels(7, 6);
    lane.judge();
    // Two frames a second apart bring the trade to "go", the state that the keys and texts below
    // belong to.
    lane.next_frame(1000);
    lane.judge();
    // Taken after the last judge(), as an earlier reference would point into a status that has
    // been replaced.
    const Json& record = lane.decision();
    EXPECT_EQ(record["targetChampion"], "chaostop");
    EXPECT_EQ(record["spacePolicy"], "shared_lane_veto_v1");
    EXPECT_EQ(record["tradeEconomy"]["advantageThresholdGold"], 800);
    // The advice lapses three seconds after the frame it was judged on.
    EXPECT_EQ(record["expiresAtMs"], lane.now + 3000);
    EXPECT_EQ(record["decisionTrace"]["suppressedCandidates"], Json::array());
    EXPECT_EQ(record["limitingCause"], Json());
    const Json& status = lane.status;
    // The key joins the lane, the state, the target and two lists, both empty here. A change in
    // one of these parts makes it another key.
    EXPECT_EQ(status["priorityKey"],
              "status:top:top_status_short_trade_go_top:"
              "Some(\"chaostop\"):[]:[]");
    EXPECT_EQ(status["statusBubble"]["label"], "对线有换血机会");
    EXPECT_EQ(status["coachNote"]["message"], "对线有换血机会 / 短换血 · 稳线补刀");
}

TEST(TopStatus, AChanceNamesItsOwnTarget) {
    TopLane lane;
    // An opportunity that brings its own decision is shown before the short trade, which then
    // appears as the first suppressed candidate. Its target isn't the opponent on the screen, so
    // no health reading is bound to it.
    lane.opportunity = {
        .evidence = Json::object({{"kind", "enemy_lane_return"}}),
        .decision = LaneOpportunityDecision{.target_champion = "Somebody",
                                            .candidate_action = "enemy_lane_return",
                                            .action = "state_change",
                                            .verdict = "prepare",
                                            .status_key = "lane_opportunity.enemy_lane_return.{role}.{lane}",
                                            .lane = "top",
                                            .priority = 62}};
    EXPECT_EQ(lane.judge(), "top_status_state_change_prepare_top");
    EXPECT_EQ(lane.decision()["targetChampion"], "Somebody");
    EXPECT_EQ(lane.decision()["opponentHealthBinding"], Json());
    EXPECT_EQ(lane.decision()["decisionTrace"]["suppressedCandidates"][0]["action"], "short_trade");
}

// Each condition on its own, over evidence that says nothing else
TEST(TopStatus, TheMostPressingActionWins) {
    using Evidence = TopStatusEvidence;
    struct Case {
        const char* name;
        // A plain function pointer takes only lambdas without captures, so a case can't lean on
        // anything but the evidence it is given.
        void (*prepare)(Evidence&);
        const char *expected, *copy_id;  // the state without its beginning and its lane
    };
    const Case cases[] = {
        {"nothing", [](Evidence&) {}, "", ""},
        {"low health beside an enemy",
         [](Evidence& e) {
             // At 0.32 health beside one enemy he must back off, and at 0.33 in the next case he
             // needn't. The next case also moves the time to 840, so the two differ in more than
             // health.
             e.near_enemy_count = 1;
             e.self_hp_ratio = 0.32;
         },
         "back_off_danger", "top_status.back_off.danger.top"},
        {"a little more health",
         [](Evidence& e) {
             e.near_enemy_count = 1;
             e.self_hp_ratio = 0.33;
             e.game_time = 840;
         },
         "", ""},
        {"deep, and nobody knows where they are", [](Evidence& e) { e.overextended = Answer::yes; },
         "push_lane_prepare", "top_status.push_lane.prepare.top"},
        {"deep beside their jungler",
         [](Evidence& e) {
             // Being deep alone gives "prepare" in the case before. A threat known to be near
             // makes it a danger.
             e.overextended = Answer::yes;
             e.local_threat = true;
         },
         "push_lane_danger", "top_status.push_lane.danger.top"},
        {"a fight without the rest of them",
         [](Evidence& e) {
             // Health of 0.55 is enough for a fight, so what holds it back is that the enemies
             // aren't all located, and the copy id says so.
             e.outnumbered_near_allies = e.all_near_allies_ready = true;
             e.self_hp_ratio = 0.55;
         },
         "teamfight_prepare", "top_status.teamfight.prepare.enemy_locations.top"},
        {"a fight that nobody can enter",
         [](Evidence& e) {
             // With the enemies located and mana in order the fight still isn't a "go", and the
             // copy id falls back to "other".
             e.outnumbered_near_allies = e.all_near_allies_ready = e.enemies_all_located = true;
             e.self_hp_ratio = 0.55;
             e.self_mana_ok = Answer::yes;
         },
         "teamfight_prepare", "top_status.teamfight.prepare.other.top.v2"},
        {"a fight with little health",
         [](Evidence& e) {
             // At 0.54, one hundredth less than above, the fight becomes a danger instead of
             // something to prepare.
             e.outnumbered_near_allies = true;
             e.self_hp_ratio = 0.54;
         },
         "teamfight_danger", "top_status.teamfight.danger.top"},
        {"shopping beside an enemy", [](Evidence& e) { e.recall_local_ok = e.off_lane_zone = e.local_threat = true; },
         "recall_prepare", "top_status.recall.prepare.top.v2"},
        {"a side wave before he knows his health",
         [](Evidence& e) {
             // Health stays unset here. That keeps the side wave at "prepare" but doesn't suppress
             // it.
             e.game_time = 840;
             e.lane_minions_seen = true;
         },
         "sidewave_prepare", "top_status.sidewave.prepare.top.v1"},
        {"a side wave beside an enemy jungler",
         [](Evidence& e) {
             e.game_time = 840;
             e.lane_minions_seen = e.local_threat = true;
         },
         "sidewave_danger", "top_status.sidewave.danger.top"},
        {"the wave holds him",
         [](Evidence& e) {
             // The state of the wave is left unknown, which is enough to hold him: the resource
             // stays the action, and the wave is named as the reason to wait.
             e.objective_key = "herald";
             e.near_objective_pit = true;
         },
         "resource_support_prepare", "top_status.resource_support.prepare.wave.top"},
        {"a weak wave goes before the resource",
         [](Evidence& e) {
             // Only the answer about the wave differs from the case before. A definite no makes
             // the wave itself the action, ahead of the resource.
             e.objective_key = "herald";
             e.near_objective_pit = true;
             e.wave_hp_mass_ok = Answer::no;
         },
         "wave_wait_prepare", "top_status.wave_wait.prepare.top"},
        {"a teleport that nobody has seen",
         [](Evidence& e) {
             // The condition list holds a single yes, and having the spell is told by a flag of
             // its own. The advice stays at "prepare", with the teleport named in the copy id.
             e.support_needed = e.self_has_teleport = true;
             e.teleport_conditions.conditions = {{"support_needed", Answer::yes}};
         },
         "teleport_prepare", "top_status.advanced.prepare.teleport.teleport.top.v1"},
        {"only the game's word",
         [](Evidence& e) {
             // An enemy near and health of 0.1 would mean backing off if they had been seen.
             // Without a visual source the advice is no more than to check supplies.
             e.visual_source = false;
             e.recall_local_ok = true;
             e.near_enemy_count = 1;
             e.self_hp_ratio = 0.1;
         },
         "supply_check_prepare", "top_status.supply_check.prepare.top"},
    };
    // Each case gets its own lane, so neither the stability count nor recent changes can leak from
    // one into the next.
    for (const Case& c : cases) {
        TopLane lane;
        // The evidence is as old as the clock, so it passes the freshness check. Whatever a case
        // doesn't set keeps its default.
        TopStatusEvidence evidence{.role = MatchRole::top,
                                   .source_frame_id = "f1",
                                   .observed_at_ms = lane.now,
                                   .game_time = 500,
                                   .visual_source = true,
                                   .self_lane_region = "top"};
        c.prepare(evidence);
        const std::string state = lane.judge(&evidence);
        // The short form is put back into a full key: "back_off_danger" becomes
        // "top_status_back_off_danger_top". An empty expectation stays empty, as nothing is shown.
        EXPECT_EQ(state, *c.expected ? fmt::format("top_status_{}_top", c.expected) : "") << c.name;
        EXPECT_EQ(text_of(std::as_const(lane.status)["statusBubble"]["copyId"]), c.copy_id) << c.name;
    }
}

TEST(TopStatus, OnlyAFreshFrameIsJudged) {
    // A frame may be 1200 ms old at most, and 1201 ms is too old.
    for (const std::uint64_t age : {1200u, 1201u}) {
        TopLane lane;
        TopStatusEvidence evidence{.source_frame_id = "f1", .observed_at_ms = lane.now - age, .visual_source = true};
        // Gives the evidence something to say, so that silence can only come from the frame's age.
        evidence.wave_hp_mass_ok = Answer::no;
        EXPECT_EQ(lane.judge(&evidence).empty(), age > 1200);
        // A frame from the future is refused too, even by one millisecond.
        evidence.observed_at_ms = lane.now + 1;
        EXPECT_EQ(lane.judge(&evidence), "");
    }
}

TEST(TopStatus, WhatHasChangedIsNewsForThreeSeconds) {
    TopLane lane;
    // Each call judges once and then reads both changes, so calling it is itself a tick that the
    // state remembers.
    const auto news = [&] {
        lane.judge();
        return fmt::format("{} {}", lane.decision()["recentChange"].to_text(),
                           lane.decision()["opponentChange"]["kind"].to_text());
    };
    EXPECT_EQ(news(), "null null");
    lane.next_frame(1000);
    lane.player("ORDER", "TOP").set("items", parsed(R"([{"itemID": 1055}])"));
    lane.enemy("TOP").set("items", parsed(R"([{"itemID": 3071}])"));
    EXPECT_EQ(news(), R"("equipment_changed" "opponent_completed_item")");
    // The steps add up to 2999 ms after the purchase, and one millisecond more ends the news. They
    // are kept short because a gap over 1200 ms would break the comparison between frames.
    for (const std::uint64_t after : {1000, 1000, 999}) {
        lane.next_frame(after);
        EXPECT_EQ(news(), R"("equipment_changed" "opponent_completed_item")");
    }
    lane.next_frame(1);
    EXPECT_EQ(news(), "null null");
    lane.enemy("TOP").set("items", parsed(R"([{"itemID": 1055}])"));
    lane.next_frame(1201);
    EXPECT_EQ(news(), "null null") << "across a gap nothing is compared";
    // A second item that isn't a finished one counts as an update only. His own items are
    // unchanged, so that side stays null.
    lane.enemy("TOP").set("items", parsed(R"([{"itemID": 1055}, {"itemID": 1055}])"));
    lane.next_frame(1000);
    EXPECT_EQ(news(), R"(null "opponent_equipment_updated")");
}

}
}
