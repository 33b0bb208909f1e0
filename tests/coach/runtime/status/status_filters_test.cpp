/*
 * Checks the corrections that a chosen status goes through before it is shown: dropping one that
 * concerns only the player's own health or mana, holding back a jungle gank that rests on the
 * minion count, and turning a go into a prepare when the jungler or a needed ally isn't ready. The
 * statuses are small JSON documents with just the evidence that a rule reads. Most checks are
 * tables in which neighbouring rows differ in one value, so that a failing row names the broken
 * rule.
 */
#include "coach/runtime/status/status_filters.hpp"
#include <gtest/gtest.h>
#include "coach/runtime/status/status_refinement.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// A danger is dropped when self_health blocks it and the other gates concern the player too:
// low_mana with self_health goes, while self_health with uncovered_local_threat stays. Mana alone
// doesn't count as survival, so low_mana by itself is kept.
TEST(PassiveSupply, DropsWhatOnlyConcernsThePlayerHimself) {
    struct Case {
        const char *name, *bubble, *player;
        bool is_kept;
    };
    const Case cases[] = {
        {"low health alone",
         R"({"tone": "danger", "evidence": {"roleDecision": {"action": "trade", "blockedGates": ["low_mana", "self_health"]}}})",
         "{}", false},
        {"and a threat",
         R"({"tone": "danger", "evidence": {"roleDecision": {"action": "trade", "blockedGates": ["self_health", "uncovered_local_threat"]}}})",
         "{}", true},
        {"and the wave",
         R"({"tone": "danger", "evidence": {"topDecision": {"action": "push_lane", "blockedGates": ["self_health", "wave_not_worse"]}}})",
         "{}", true},
        {"mana isn't survival",
         R"({"tone": "danger", "evidence": {"roleDecision": {"action": "trade", "blockedGates": ["low_mana"]}}})", "{}",
         true},
        {"a state of low health", R"({"tone": "danger", "stateKey": "low_health"})", "{}", false},
        {"a go is always kept", R"({"tone": "go", "copyId": "x.blocked.self_health.y"})", "{}", true},
        {"blocked by health", R"({"tone": "prepare", "copyId": "x.blocked.self_health.y"})", "{}", false},
        {"save mana", R"({"tone": "prepare", "label": "先留蓝量"})", "{}", false},
        {"recall without a reason", R"({"tone": "prepare", "evidence": {"roleDecision": {"action": "recall"}}})", "{}",
         false},
        {"recall to shop", R"({"tone": "prepare", "evidence": {"roleDecision": {"action": "recall"}}})",
         R"({"needShop": true})", true},
        {"anything else", R"({"tone": "prepare"})", "{}", true},
    };
    // The player's JSON becomes activePlayer of the match, which is where needShop turns a dropped
    // recall into a kept one.
    for (const Case& c : cases) {
        const Json status = Json::object({{"statusBubble", parsed(c.bubble)}});
        const LiveMatch match = live_match(Json::object({{"activePlayer", parsed(c.player)}}));
        EXPECT_EQ(passive_supply_allows(status, match, MatchRole::mid), c.is_kept) << c.name;
    }
}

// A jungler's frame that is fresh at 1000 ms, and the picture that it was made from
TopStatusEvidence frame() {
    return {.role = MatchRole::jungle,
            .source_frame_id = "f1",
            .observed_at_ms = 1000,
            .fresh_for_ms = 5000,
            .visual_source = true};
}
// The picture shares the frame id f1 but holds for 3000 ms instead of 5000. At 4001 ms it is 3001
// ms old and expired while the frame would still be fresh, so the old-frame row tests the
// picture's own term.
Json picture() {
    return parsed(
        R"({"availability": {"usable": true}, "observedAtMs": 1000, "freshForMs": 3000, "sourceFrameId": "f1"})");
}

// The score is fixed at 62, and a case moves only the minion difference and the threshold. The
// entry for mid stands second in lanes and the first has no threshold, so the entry has to be
// found by its lane.
Json gank(int minions, int threshold) {
    return parsed(fmt::format(
        R"({{"statusBubble": {{"tone": "go", "stateKey": "gank_window_go_mid", "evidence": {{"jungleGankWindow": {{"lane": "mid"}},
            "midLane": {{"cameraMinionCountVerified": true, "minionDelta": {}, "cameraGankPermissionScore": 62}},
            "junglePlanLaneBias": {{"lanes": [{{"lane": "top"}}, {{"lane": "mid", "scoreModifier": 0, "cameraGoThreshold": {}}}]}}}}}}}})",
        minions, threshold));
}

// A gank waits if its score reaches the threshold only thanks to the minion bonus. One minion more
// is worth 5: 62 without it is 57, which misses 60 but reaches 56. With two more, 62 must fall
// below 51, so that bonus is above 11. A score that misses the threshold even with the bonus is
// left alone.
TEST(JungleGank, OneThatRestsOnTheMinionCountWaits) {
    struct Case {
        const char* name;
        Json status;
        std::uint64_t now;
        bool is_unchanged;
    };
    // The same gank as in the first row, which has to wait. The presence of the rescue window,
    // even an empty one, is what lets it pass.
    Json urgent = gank(1, 60);
    urgent.member("statusBubble").member("evidence").set("lowHpRescueWindow", Json::object());
    const Case cases[] = {
        {"62 reaches 60 with the bonus only", gank(1, 60), 1000, false},
        {"57 reaches 56 anyway", gank(1, 56), 1000, true},
        {"63 isn't reached at all", gank(1, 63), 1000, true},
        {"fewer minions give no bonus", gank(-1, 60), 1000, true},
        {"many give a greater one", gank(2, 51), 1000, false},
        {"an old frame", gank(1, 60), 4001, true},
        {"a rescue doesn't wait", urgent, 1000, true},
    };
    // Whole documents are compared below, so an unchanged row also proves that no evidence was
    // added.
    const TopStatusEvidence seen = frame();
    for (const Case& c : cases)
        EXPECT_EQ(refine_jungle_gank_status(c.status, &seen, picture(), c.now) == c.status, c.is_unchanged) << c.name;
    // Without a frame there is nothing to check the gank against, and it comes back as it was.
    EXPECT_EQ(refine_jungle_gank_status(gank(1, 60), nullptr, picture(), 1000), gank(1, 60));
}

// A go needs a known health ratio above 0.32 and a clear yes. 0.40 is enough; a missing ratio or
// an unknown answer counts like a no.
TEST(JungleSelfState, MustBeReadyForAGo) {
    struct Case {
        SelfReadiness readiness;
        const char* tone;
    };
    const Case cases[] = {
        {{0.40, Answer::yes}, "go"},    {{0.30, Answer::yes}, "prepare"}, {{0.32, Answer::yes}, "prepare"},
        {{{}, Answer::yes}, "prepare"}, {{0.40, Answer::no}, "prepare"},  {{0.40, Answer::unknown}, "prepare"},
    };
    for (const Case& c : cases) {
        Json status = gank(1, 60);
        verify_jungle_self_state(status, c.readiness);
        const Json& bubble = std::as_const(status)["statusBubble"];
        EXPECT_EQ(bubble["tone"], Json(c.tone));
        // The changed key and the added evidence belong to a downgrade, so a go that was kept ends
        // here.
        if (std::string_view(c.tone) == "go") continue;
        EXPECT_EQ(bubble["stateKey"], Json("gank_window_go_mid_self_state_verify"));
        EXPECT_EQ(bubble["evidence"]["selfReadiness"]["health"], Json(c.readiness.hp_ratio));
    }
    // A null status stays null instead of growing a bubble.
    Json none;
    verify_jungle_self_state(none, {});
    EXPECT_TRUE(none.is_null());
}

// A go that leans on an ally becomes a prepare when that ally was just hit or is moving off. Which
// ally matters depends on the action: Vi being hit spoils follow_fight but not protect_carry, and
// push_lane needs nobody. An opponent_dead_push candidate is exempt even in a teamfight.
TEST(DependentAlly, ChangesAGoWhenHeIsHitOrGoesAway) {
    TopStatusEvidence seen = frame();
    seen.role = MatchRole::mid;
    seen.any_ready_near_ally = true;
    seen.teammates = {{.exact_distance = 1500, .champion_key = "Vi", .lane = MatchRole::jungle, .alive = Answer::yes},
                      {.exact_distance = 900,
                       .hp_ratio = 0.9,
                       .champion_key = "Jinx",
                       .lane = MatchRole::adc,
                       .alive = Answer::yes,
                       .mana_ok = Answer::yes}};
    struct Case {
        const char *name, *decision, *member;
        bool is_changed;
    };
    // Vi stands at 1500 in the frame in both distance cases, so the different results come from
    // the member's own distance: 1250 while separating is too far, 1150 is not.
    const char* leaving =
        R"({"champion": "Vi", "role": "JUNGLE", "localObserved": true, "alive": true, "separating": true, "distance": 1250})";
    const char* near =
        R"({"champion": "Vi", "role": "JUNGLE", "localObserved": true, "alive": true, "separating": true, "distance": 1150})";
    const char* hit =
        R"({"champion": "Vi", "role": "JUNGLE", "localObserved": true, "alive": true, "recentDamage": true})";
    const Case cases[] = {
        {"he goes away", R"({"action": "teamfight"})", leaving, true},
        {"he is still near", R"({"action": "teamfight"})", near, false},
        {"he was hit", R"({"action": "follow_fight"})", hit, true},
        {"another one is needed", R"({"action": "protect_carry"})", hit, false},
        {"nobody is needed", R"({"action": "push_lane"})", hit, false},
        {"the opponent is dead", R"({"action": "teamfight", "candidateAction": "opponent_dead_push"})", hit, false},
    };
    for (const Case& c : cases) {
        Json status = parsed(R"({"statusBubble": {"tone": "go", "stateKey": "s", "evidence": {"roleDecision": )" +
                             std::string(c.decision) + "}}}");
        const Json participation = Json::object({{"members", Json::array({parsed(c.member)})}});
        recheck_dependent_ally(status, seen, participation);
        const Json& bubble = std::as_const(status)["statusBubble"];
        EXPECT_EQ(bubble["tone"], Json(c.is_changed ? "prepare" : "go")) << c.name;
        // The participation is attached whether or not the tone changes.
        EXPECT_EQ(bubble["evidence"]["allyParticipation"], participation) << c.name;
        if (!c.is_changed) continue;
        EXPECT_EQ(bubble["stateKey"], Json("s_ally_recheck"));
        EXPECT_EQ(bubble["evidence"]["roleDecision"]["missingGates"], Json::array({"dependent_ally_state_changed"}));
    }
}

}
}
