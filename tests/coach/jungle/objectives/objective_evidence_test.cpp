/*
 * Checks three kinds of evidence for a fight over the dragon: which lanes can help, how strong the
 * player's own jungler is and where the enemy's is. All start from MonsterMatch and change a few
 * fields. In the lane tests the order of calls matters, since a look stores a lane's state under
 * the current key for later questions. The two tables build a fresh match for each row, so no row
 * affects the next.
 */
#include <gmock/gmock.h>
#include "coach/jungle/objectives/enemy_jungler_relation.hpp"
#include "coach/jungle/objectives/jungle_power.hpp"
#include "monster_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

TEST(ObjectiveLanes, WhatTheCameraSawCountsForFiveSeconds) {
    MonsterMatch match;
    const std::uint64_t now = match.now_ms;
    match.look_at("top");
    EXPECT_THAT(match.coverage().remaining, ElementsAre("mid", "bot")) << "the top lane is far from the dragon";

    // Bot is pressing when the camera sees it and unsure afterwards, so its support has to come
    // from the memory, here 4900 ms old.
    match.look_at("bot", now - 4900);
    match.lanes.bot.ally_pressing_by_map = false;  // since then nothing is sure any more
    match.lanes.bot.enemy_alive_known = false;
    match.lanes.bot.ally_even_or_better_by_map = true;
    EXPECT_THAT(match.coverage().supported, ElementsAre("bot"));
    EXPECT_THAT(match.coverage().verified_states, ElementsAre("bot:supported"));
    // 101 ms later the sighting is 5001 ms old and no longer counts.
    EXPECT_THAT(classify_objective_lanes(match.key, match.memory, match.lanes, now + 101).unknown, ElementsAre("bot"));
    EXPECT_THAT(classify_objective_lanes(match.key, match.memory, match.lanes, now - 4901).unknown, ElementsAre("bot"))
        << "seen at a time that is still to come";

    // An ally at home voids a remembered support but not a remembered block, as the next step
    // shows.
    match.lanes.bot.teammates_seen.at_home = true;
    EXPECT_THAT(match.coverage().unknown, ElementsAre("bot"));
    // Entry 0 is bot: the earlier look at top, which has no part in the dragon, left nothing ahead
    // of it.
    match.memory.seen[0].status = "blocked";
    EXPECT_THAT(match.coverage().blocked, ElementsAre("bot"));

    match.key = "dragon:600";
    // A new key drops what was seen under the old one, even with no lane in view.
    match.look_at("");
    EXPECT_TRUE(match.memory.seen.empty());
    // A blank key names no objective, so even a look at mid, one of the dragon's lanes, isn't
    // tracked.
    match.key = " ";
    match.look_at("mid");
    EXPECT_FALSE(match.coverage().tracks_camera);
}

TEST(ObjectiveLanes, ALaneWithoutAnyEvidenceIsntKnown) {
    MonsterMatch match;
    match.lanes.bot = {};
    // Only mid counts now. The look at bot then adds one, though its evidence is still empty.
    EXPECT_EQ(match.coverage().known_count, 1u);
    match.look_at("bot");
    EXPECT_EQ(match.coverage().known_count, 2u) << "the camera was there";
}

TEST(JunglePower, HowMuchStrongerTheJunglerIs) {
    struct Case {
        const char *own, *other;
        double health;
        const char* state;
    };
    // Neighbouring rows sit on either side of a limit. With one level more and 24 creeps, the
    // third kill turns ahead into dominant, and health of 0.54 instead of 0.55 overrides that. At
    // equal levels 32 creeps are dominant, 31 only ahead and 19 neither. Level 1 against 4 is
    // taken as a sign of outdated stats, not of weakness.
    const Case cases[] = {
        {R"({"level": 7, "scores": {"creepScore": 24, "kills": 2}})", R"({"level": 6})", 0.55, "ahead"},
        {R"({"level": 7, "scores": {"creepScore": 24, "kills": 3}})", R"({"level": 6})", 0.55, "dominant"},
        {R"({"level": 7, "scores": {"creepScore": 24, "kills": 3}})", R"({"level": 6})", 0.54, "low_health"},
        {R"({"level": 6, "scores": {"creepScore": 31}})", R"({"level": 6})", 0.9, "ahead"},
        {R"({"level": 6, "scores": {"creepScore": 32}})", R"({"level": 6})", 0.9, "dominant"},
        {R"({"level": 6, "scores": {"creepScore": 19}})", R"({"level": 6})", 0.9, "even_or_unknown"},
        {R"({"level": 1})", R"({"level": 4})", 0.9, "stale_live_client_self_stats"},
    };
    for (const Case& c : cases) {
        MonsterMatch match;
        match.snapshot.set("gameData", parsed(R"({"gameTime": 180})"));
        // The maximum is 1000, so this sets the fraction in the row: 0.55 becomes 550.
        match.snapshot.member("activePlayer").member("championStats").set("currentHealth", c.health * 1000);
        match.player(vi) = changed(match.player(vi), c.own);
        match.player(lee_sin) = changed(match.player(lee_sin), c.other);
        const Json power = build_jungle_power_context(live_match(match.snapshot));
        EXPECT_EQ(power["state"], Json(c.state)) << c.own;
        // Being ahead isn't enough to allow a contest.
        EXPECT_EQ(power["allowsContest"], Json(std::string_view(c.state) == "dominant")) << c.own;
    }
}

// Leaves Lee Sin's icon in place but binds it by appearance, which isn't enough for the icon to
// answer. That lets the weaker sources in the table have their turn.
void hide(MonsterMatch& match) { match.icon(lee_sin).set("bindingAuthority", "appearance"); }

TEST(EnemyJunglerRelation, TheSurestSourceAnswers) {
    struct Case {
        const char* name;
        void (*prepare)(MonsterMatch&);
        const char *source, *relation, *threat;
        bool is_known;
    };
    const Case cases[] = {
        {"seen at the top", [](MonsterMatch&) {}, "ostrel_minimap_positions", "opposite_side", "low", true},
        {"seen at the dragon, in no lane",
         [](MonsterMatch& m) {
             // With no usable lane the coordinates decide, and these are right beside Vi at the
             // dragon.
             m.icon(lee_sin).set("lane_region", "unknown");
             m.icon(lee_sin).set("game_coord", parsed(R"({"x": 9800, "y": 4500})"));
         },
         "ostrel_minimap_positions", "same_side", "high", true},
        {"dead", [](MonsterMatch& m) { m.champions.member("enemy").member("JUNGLE").set("dead", true); },
         "liveclientdata.allPlayers.isDead", "dead", "none", true},
        {"tracked",
         [](MonsterMatch& m) {
             hide(m);
             m.champions.set("enemyJungleTrackingState", parsed(R"({"available": true, "currentHypothesis": {
                 "projectedSide": "lower", "status": "visible", "confidence": 0.7, "lastSightingAgeSec": 5}})"));
         },
         "enemy_jungle_tracking_state_v1", "same_side", "high", true},
        {"tracked some time ago",
         [](MonsterMatch& m) {
             hide(m);
             // A hundredth of a second past five makes the sighting too old. The tracker is still
             // named as the source, but relation and threat become unknown.
             m.champions.set("enemyJungleTrackingState", parsed(R"({"available": true, "currentHypothesis": {
                 "projectedSide": "lower", "status": "visible", "confidence": 0.7, "lastSightingAgeSec": 5.01}})"));
         },
         "enemy_jungle_tracking_state_v1", "unknown", "unknown", false},
        {"told by others",
         [](MonsterMatch& m) {
             hide(m);
             // A report from the far side lowers the threat, yet the relation stays unknown: it
             // isn't taken as a sighting.
             m.champions.set("enemyJungleTracking", parsed(R"({"area": "baron"})"));
         },
         "runtime_evidence_cache", "unknown", "low", false},
        {"nothing", hide, "missing", "unknown", "unknown", false},
    };
    for (const Case& c : cases) {
        MonsterMatch match;
        c.prepare(match);
        const Json found = enemy_jungler_objective_relation(match.view());
        EXPECT_EQ(found["source"], Json(c.source)) << c.name;
        EXPECT_EQ(found["relationToObjective"], Json(c.relation)) << c.name;
        EXPECT_EQ(found["threat"], Json(c.threat)) << c.name;
        EXPECT_EQ(found["known"], Json(c.is_known)) << c.name;
    }
}

}
}
