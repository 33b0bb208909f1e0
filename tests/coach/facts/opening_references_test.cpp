/*
 * Checks two hints drawn from the same opening plan: the skill to level next and the items to
 * start with. Both compare the plan with the running match first and name a reason when it doesn't
 * fit. The shared context and plan fit each other, and a test changes single fields of them. The
 * starter hint also keeps a state, which holds what was shown and what was logged.
 */
#include <gtest/gtest.h>
#include "coach/facts/own_skill_upgrade.hpp"
#include "coach/facts/starter_reference.hpp"
#include "support/captured.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// The plan's patch is "16.24", so the last part of the version doesn't count, while "16.23.1" is
// another patch.
const Json version = "16.24.1";
// A tenth of a second before the starter window closes at 30.
const Json context = parsed(R"({"gameId":"7001","role":"MID","fresh":true,"gameTime":29.9,"observedAtMs":1000})");
const Json opening = parsed(R"({"schemaVersion":"opening_advisor_v1","grantsActionPermission":false,
    "statisticalReference":true,"automaticSpeech":false,"nativeGameId":"7001","nativeRole":"MID","sourcePatch":"16.24",
    "starterOptions":[{"items":[{"itemId":1056,"quantity":1,"name":"Doran's Ring"}],"pickRate":0.8}],
    "ownSkillOrder":{"role":"MID","estimated":true,"source":"existing_ranked_statistical_level_order","patch":"16.24",
        "champion":"Ahri","levelOrder":["Q","E","W","Q","E","R","Q"]}})");

// The ranks are in the order Q, W, E, R. The changes go into the context, not into the plan.
Json upgrade(std::uint64_t level, std::array<std::uint64_t, 4> ranks, const char* champion = "ahri",
             const Json& plan = opening, const char* changes = "{}") {
    LiveMatch match{.players = {{.champion = champion, .level = level}}, .own_place = 0};
    std::ranges::copy(ranks, match.own.ranks.begin());
    return own_skill_upgrade(changed(context, changes), match, plan, version);
}

TEST(OwnSkillUpgrade, SaysOnWhatMostPlayersSpendTheNextPoint) {
    // Five points are spent as the first five entries of the order say: Q, E, W, Q, E make Q2 W1
    // E2. The sixth entry is R. With Q1 W2 E2 the number is the same but not the split, so the
    // player has deviated.
    const Json next = upgrade(6, {2, 1, 2, 0});
    EXPECT_EQ(next["planStatus"], Json("aligned"));
    EXPECT_EQ(next["recommendedSlot"], Json("R"));
    EXPECT_EQ(next["unspentPoints"], Json(1));
    // Level 6 and the 5 points spent end the key, so it changes with the next point.
    EXPECT_EQ(next["opportunityKey"], Json("7001:MID:103:6:5"));
    EXPECT_EQ(upgrade(6, {1, 2, 2, 0})["planStatus"], Json("deviated"));

    for (const char* other : {R"({"nativeGameId":"7002"})", R"({"nativeRole":"TOP"})", R"({"ownSkillOrder":null})"})
        EXPECT_EQ(upgrade(6, {2, 1, 2, 0}, "ahri", changed(opening, other))["planStatus"], Json("unavailable"))
            << other;
    EXPECT_EQ(upgrade(6, {2, 1, 2, 0}, "lux")["planStatus"], Json("unavailable"));
}

TEST(OwnSkillUpgrade, NeedsAPointToSpend) {
    EXPECT_TRUE(upgrade(5, {2, 1, 2, 0}).is_null());
    // Eleven points would be left, but no skill can have seven ranks, so the reading is rejected.
    EXPECT_TRUE(upgrade(18, {7, 0, 0, 0}).is_null());
    EXPECT_TRUE(upgrade(6, {2, 1, 2, 0}, "aphelios").is_null());
    for (const char* unknown :
         {R"({"gameId":"runtime_game"})", R"({"gameId":"Unknown"})", R"({"role":"BOTTOM"})", R"({"fresh":false})"})
        EXPECT_TRUE(upgrade(6, {2, 1, 2, 0}, "ahri", opening, unknown).is_null()) << unknown;

    // Her R has a rank from the start that isn't paid for. One rank minus one free leaves 0 spent
    // at level 1, so one point is open. Without that free rank the reading can't be right and
    // gives null.
    EXPECT_EQ(upgrade(1, {0, 0, 0, 1}, "elise")["unspentPoints"], Json(1)) << "hers costs no point";
    EXPECT_EQ(upgrade(1, {0, 0, 0, 1}, "elise")["freePoints"], Json(1));
    EXPECT_TRUE(upgrade(1, {0, 0, 0, 0}, "elise").is_null());
    EXPECT_TRUE(upgrade(9, {0, 0, 0, 2}, "jayce").is_null());
}

TEST(StarterReference, GivesTheFirstReasonAgainstIt) {
    // Some cases break two rules to fix the order: a stale context is named before a wrong game
    // id. A missing time counts as a window that has passed, and another role is reported like
    // another game.
    const struct {
        const char *context, *opening, *reason;
    } cases[] = {
        {R"({"gameTime":30})", "{}", "window_passed"},
        {R"({"gameTime":null})", "{}", "window_passed"},
        {R"({"fresh":false})", R"({"nativeGameId":"1"})", "not_fresh"},
        {"{}", R"({"nativeGameId":"1"})", "game_id_mismatch"},
        {R"({"role":"BOTTOM"})", "{}", "game_id_mismatch"},
        {"{}", R"({"sourcePatch":"16.23.1"})", "patch_mismatch"},
        {"{}", R"({"starterOptions":[]})", "no_starter_options"},
        {"{}", R"({"starterOptions":[{"items":[{"itemId":1056,"quantity":0,"name":"Ring"}]}]})", "no_starter_options"},
        {"{}", R"({"starterOptions":[{"items":[{"itemId":1056,"quantity":1,"name":" "}]}]})", "no_starter_options"},
        {"{}", R"({"starterOptions":[{"items":[{"itemId":1056,"quantity":1,"name":"Ring"}],"pickRate":1.2}]})",
         "no_starter_options"},
    };
    for (const auto& c : cases) {
        // A new state for each case, so that nothing kept from one can answer the next.
        StarterReferenceState state;
        EXPECT_EQ(starter_reference(state, changed(context, c.context), changed(opening, c.opening), version),
                  Json(c.reason))
            << c.context << c.opening;
    }
    StarterReferenceState state;
    EXPECT_EQ(starter_reference(state, context, {}, version), Json("opening_content_missing"));
}

TEST(StarterReference, StaysAsItWasFirstAndIsLoggedOnce) {
    test::CapturedLog log;
    StarterReferenceState state;
    starter_reference(state, changed(context, R"({"fresh":false})"), opening, version);
    starter_reference(state, changed(context, R"({"fresh":false})"), opening, version);
    const Json shown = starter_reference(state, context, opening, version);
    // 0.1 seconds are left of the window, so it ends 100 ms after the observation at 1000.
    EXPECT_EQ(shown["windowExpiresAtMs"], Json(1100));
    // What was shown stays, even when the plan has lost its options. A refusal isn't kept, or the
    // call before would have failed. Four calls leave two lines: the refusal once and the hint
    // once.
    EXPECT_EQ(starter_reference(state, context, changed(opening, R"({"starterOptions":[]})"), version), shown);
    EXPECT_EQ(log.lines().size(), 2u);
}

}
}
