/*
 * Pins down what is said of the dragon and the baron: the label and copy key of a decision, who
 * counts as present at the pit, and the note built from it. Three of the tests are tables whose
 * rows change a fresh MonsterMatch through a function pointer and then state the outcome. The
 * change comes first, then the looks at the lanes, then judge(), as a judgement rests on both.
 * Presence is asked of match.view() directly, without a look at any lane.
 */
#include <gmock/gmock.h>
#include "coach/jungle/objectives/resource_note.hpp"
#include "monster_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;
using testing::ElementsAre;

constexpr auto nothing = [](MonsterMatch&) {};
void send_lee_to_the_dragon(MonsterMatch& match) { match.icon(lee_sin).set("lane_region", "bot"); }
// Starts with the enemy jungler near the dragon, so the rows that use it test both handicaps at
// once; a dead teammate in each of the two lanes leaves neither able to help.
void leave_no_lane_to_help(MonsterMatch& match) {
    send_lee_to_the_dragon(match);
    match.lanes.bot.teammates.any_dead = match.lanes.mid.teammates.any_dead = true;
}

TEST(ObjectiveResources, WhatTheJunglerIsToldOfTheDragon) {
    struct Case {
        const char* name;
        void (*prepare)(MonsterMatch&);
        const char *label, *copy_key;
    };
    // Rows that share a label are told apart by the copy key: lee_sin in the bottom region leaves
    // 小龙条件已齐 as it is but turns the key into the entrance_first one. The dragon is due at 300, so
    // 299 is still too early.
    const Case cases[] = {
        {"not there yet", [](MonsterMatch& m) { m.game_time = 299; }, "小龙尚未刷新",
         "objective_resource_verify.default_dragon.v0"},
        {"all is well", nothing, "小龙条件已齐", "objective_resource_commit.dragon"},
        {"the enemy jungler is near", send_lee_to_the_dragon, "小龙条件已齐",
         "objective_resource_commit.{objective}.entrance_first"},
        {"no lane can come", [](MonsterMatch& m) { m.lanes.bot = m.lanes.mid; }, "小龙条件不足",
         "objective_resource_skip.{objective}"},
        {"two fewer", [](MonsterMatch& m) { m.player(0).set("isDead", true), m.player(4).set("isDead", true); },
         "小龙争夺不利", "objective_resource_risk.{objective}"},
        {"a lane that can't come, and he is near", leave_no_lane_to_help, "小龙争夺不利",
         "objective_resource_risk.{objective}"},
        {"a laner is dead, but so are two of theirs",
         [](MonsterMatch& m) {
             // The same start gave 小龙争夺不利 in the row above. With one ally and two enemies dead it
             // is four against three, which outweighs the lanes; lee_sin still stands near, hence
             // entrance_first.
             leave_no_lane_to_help(m);
             for (const std::size_t each : {0, 5, 7}) m.player(each).set("isDead", true);
         },
         "小龙条件已齐", "objective_resource_commit.{objective}.entrance_first"},
        {"far away", [](MonsterMatch& m) { m.icon(vi).member("game_coord").set("x", 6000.0); }, "自身离小龙较远",
         "objective_resource_verify.self_not_near.{objective}.v0"},
        {"hurt",
         [](MonsterMatch& m) { m.snapshot.member("activePlayer").member("championStats").set("currentHealth", 540); },
         "自身状态不足", "objective_resource_verify.presence_not_ready.{objective}.v0"},
        {"one enemy nowhere to be seen, Jinx is there", [](MonsterMatch& m) { m.icon(zed).set("champion", "Ahri"); },
         "小龙条件已齐", "objective_resource_commit.dragon"},
        {"three enemies nowhere to be seen",
         [](MonsterMatch& m) {
             // One enemy out of sight still allowed a commit; three whose positions are only
             // estimated do not.
             for (std::size_t each : {darius, lee_sin, zed}) m.icon(each).set("estimated", true);
         },
         "资源人数条件不足", "objective_resource_verify.presence_not_ready.{objective}.v4"},
    };
    for (const Case& c : cases) {
        MonsterMatch match;
        c.prepare(match);
        // Both lanes have to be looked at, or the answer could be to wait for the remaining one,
        // as in the next test.
        match.look_at("mid");
        match.look_at("bot");
        const JungleResourceDecision decision = match.judge();
        EXPECT_EQ(decision.label, c.label) << c.name << jungle_resource_review(decision).to_pretty_text();
        EXPECT_EQ(decision.copy_key, c.copy_key) << c.name;
    }
}

TEST(ObjectiveResources, OneLookAtALaneMayBeAllThatIsMissing) {
    MonsterMatch match;
    // The same lanes give a skip once both have been looked at; after mid alone the answer is to
    // look at bot first.
    match.lanes.bot = match.lanes.mid;
    match.look_at("mid");
    const JungleResourceDecision decision = match.judge();
    EXPECT_EQ(decision.copy_key, "objective_resource_verify.remaining_bot");
    EXPECT_EQ(decision.package["objectiveOnlyLaneLeft"], Json(true));
    // The second look adds to the first on the same match, so no lane is left and the flag drops.
    match.look_at("bot");
    EXPECT_EQ(match.judge().package["objectiveOnlyLaneLeft"], Json(false));
}

TEST(ObjectiveResources, WhoIsAtThePitAndWhoMayBe) {
    struct Case {
        const char* name;
        void (*prepare)(MonsterMatch&);
        std::vector<std::string> ready, unlocated, missing;
    };
    const std::vector<std::string> both{"vi", "jinx"}, alone{"vi"};
    // An ally's absence is reported only where one is needed: the doubtful portrait and the one
    // from another frame take jinx away and leave a gap, while with every enemy dead vi alone will
    // do. An enemy seen in two places is unlocated, not missing.
    const Case cases[] = {
        {"as it stands", nothing, both, {}, {}},
        {"an enemy stands in two places",
         [](MonsterMatch& m) { m.visual.member("minimap_positions").push(Json(m.icon(zed))); },
         both,
         {"zed"},
         {}},
        {"a portrait that isn't sure",
         [](MonsterMatch& m) { m.champions.member("ally").member("ADC").member("visualHud").set("confidence", 0.64); },
         alone,
         {},
         {"objective_nearby_ready_ally_missing"}},
        {"of another frame",
         [](MonsterMatch& m) {
             m.champions.member("ally").member("ADC").member("visualHud").set("sourceFrameId", "f0");
         },
         alone,
         {},
         {"objective_nearby_ready_ally_missing"}},
        {"all enemies are dead",
         [](MonsterMatch& m) {
             // Takes jinx from the allies, so that vi is alone and the empty missing list is owed
             // to the dead enemies.
             m.icon(jinx).set("team", "enemy");
             for (std::size_t each = darius; each < 10; ++each) m.player(each).set("isDead", true);
         },
         alone,
         {},
         {}},
        {"an enemy is missing",
         [](MonsterMatch& m) { m.player(zed).set("team", "ORDER"); },
         both,
         {},
         {"objective_roster_incomplete"}},
        {"an old frame",
         [](MonsterMatch& m) { m.visual.set("observedAtMs", 90000); },
         {},
         {},
         {"objective_local_positions_unavailable"}},
        {"an unknown monster", [](MonsterMatch& m) { m.key = "scuttle"; }, {}, {}, {"objective_position_unknown"}},
    };
    for (const Case& c : cases) {
        MonsterMatch match;
        c.prepare(match);
        const ObjectivePresence presence = evaluate_objective_presence(match.view());
        EXPECT_EQ(presence.ready_allies, c.ready) << c.name;
        EXPECT_EQ(presence.unlocated_enemies, c.unlocated) << c.name;
        EXPECT_EQ(presence.missing, c.missing) << c.name;
        // Holds for the old frame and the unknown monster too, where ready_allies is empty, so it
        // doesn't mean that the player is on that list.
        EXPECT_EQ(presence.self_ready, true) << c.name;
    }
}

TEST(ObjectiveResources, TheBaronNeedsTheTeamInTheUpperRiver) {
    struct Case {
        const char* name;
        void (*prepare)(MonsterMatch&);
        const char* reason;
        ObjectiveVerdict verdict;
    };
    // One kill for zed is enough to put the team behind and make it a risk; the last row keeps
    // that kill but has zed and darius dead, and the verdict goes back to commit.
    const Case cases[] = {
        {"three are there", nothing, "baron_upper_presence_ready", ObjectiveVerdict::commit},
        {"too few", [](MonsterMatch& m) { m.icon(0).set("lane_region", "bot"), m.icon(2).set("lane_region", "bot"); },
         "baron_upper_presence_insufficient", ObjectiveVerdict::risk},
        {"behind", [](MonsterMatch& m) { m.player(zed).set("scores", parsed(R"({"kills": 1})")); }, "baron_gold_behind",
         ObjectiveVerdict::risk},
        {"behind, but two enemies are dead",
         [](MonsterMatch& m) {
             m.player(zed).set("scores", parsed(R"({"kills": 1})"));
             m.player(zed).set("isDead", true), m.player(darius).set("isDead", true);
         },
         "baron_gold_behind_offset_by_pick_or_numbers", ObjectiveVerdict::commit},
    };
    for (const Case& c : cases) {
        MonsterMatch match;
        match.key = "baron:1200";
        match.game_time = 1210;
        match.lanes.top.ally_pressing_by_map = true;
        for (std::size_t each : {vi, jinx}) match.icon(each).set("game_coord", parsed(R"({"x": 4900, "y": 10400})"));
        match.icon(lee_sin).set("lane_region", "bot");
        // Comes after the common setup, so that a row can overrule it, and before the looks, so
        // that they see the change.
        c.prepare(match);
        match.look_at("top");
        match.look_at("mid");
        const ObjectiveResourceDecision decision = match.judge().grounds;
        // The reason may stand among the stable ones or the risks, and the table doesn't say
        // which, so both lists are searched.
        std::vector<std::string> reasons = decision.reasons.stable;
        reasons.insert(reasons.end(), decision.reasons.risks.begin(), decision.reasons.risks.end());
        EXPECT_THAT(reasons, Contains(c.reason)) << c.name;
        EXPECT_EQ(decision.verdict, c.verdict) << c.name;
    }
}

TEST(ObjectiveResources, TheNoteTellsWhatTheStatusRestsOn) {
    MonsterMatch match;
    match.game_time = 299.9;
    const JungleResourceDecision decision = match.judge();
    // Only judged gets the review; none stays empty and fills the two places of the note's input
    // that have nothing to tell.
    const Json none, judged = jungle_resource_review(decision);
    const Json note = evaluate_objective_resource_status(
        decision, match.coverage(),
        {match.key, "小龙", match.game_time, "opening", "status:jungle", "objective_resource", "", none, none, judged});
    EXPECT_EQ(note["note_id"], Json("jungle_resource:dragon:300:verify_before_commit:19"));
    const Json& window = note["jungle_decision_event_log"]["objective_window"];
    EXPECT_EQ(window["timer_s"], Json(0.1));
    EXPECT_EQ(window["objective"], Json("dragon"));
    EXPECT_EQ(window["reason"], Json("objective_not_spawned_yet"));
    EXPECT_EQ(window["trade_options"], Json::array());
    EXPECT_EQ(window["fallback_options"].size(), 4u);

    // The count is there under both spellings with the same value, so readers of either find it.
    const Json& review = note["condition_evidence"]["resource_decision"];
    EXPECT_EQ(review["allyAliveCount"], Json(5));
    EXPECT_EQ(review["ally_alive_count"], Json(5));
    EXPECT_EQ(review["situation"], Json("小龙尚未刷新"));
    EXPECT_EQ(review["options"], parsed(R"(["看中下", "继续刷野"])"));
    EXPECT_TRUE(review["copyId"].is_text());
}

}
}
