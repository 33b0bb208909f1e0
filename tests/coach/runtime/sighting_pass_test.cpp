/*
 * Checks the pass that works on a waiting sighting between ticks. The fixture puts a context and a
 * pending sighting into the live state, and the tests count requests to the game to see whether
 * the pass did any work. Further tests hand a sighting straight to the panel update and read the
 * reference that a recording gets.
 */
#include "coach/runtime/sighting_pass.hpp"
#include <gtest/gtest.h>
#include "coach/runtime/replay_reference.hpp"
#include "coach/runtime/running_coach.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::string_view game_data = "GET https://127.0.0.1:2999/liveclientdata/allgamedata";

// A rule waits for the enemy jungler, and something was seen since the last tick.
struct SightingPass : testing::Test, RunningCoach {
    // The folder belongs to the RunningCoach base, which is built before this member, so the file
    // can be written here.
    test::Variable authority{"TARNIVEL_LIVE_CLIENT_CA", folder.write("ca.pem", "PEM").string()};

    SightingPass() {
        http.answer(game_data, snapshot);
        const auto state = live.lock();
        state->tick.watches_enemy_jungler = true;
        state->forwarding.context = std::make_shared<const SightingContext>(SightingContext{
            .taken_at_ms = clock.unix_ms_u64(), .game_time = 600, .game_key = "7", .role = MatchRole::mid});
        state->forwarding.pending = PendingSighting{.game_key = "7", .role = MatchRole::mid};
    }
    // times_seen counts from the start of the test, so an unchanged number means that this pass
    // asked nothing.
    int readings_of_game() {
        run_sighting_pass(services, live, Scope(clock));
        return http.times_seen(game_data);
    }
};

TEST_F(SightingPass, ReadsTheGameAnewWhileTheTickStillCounts) {
    // A context that is 2500 ms old still allows a reading. One millisecond later the count stays
    // at 1.
    clock.advance(2500ms);
    EXPECT_EQ(readings_of_game(), 1);
    clock.advance(1ms);
    EXPECT_EQ(readings_of_game(), 1);
}

TEST_F(SightingPass, IsForWhoeverWaitsForTheJungler) {
    live.lock()->tick.watches_enemy_jungler = false;
    EXPECT_EQ(readings_of_game(), 0);
    live.lock()->tick.watches_enemy_jungler = true;
    const auto pending = std::exchange(live.lock()->forwarding.pending, {});
    EXPECT_EQ(readings_of_game(), 0) << "nothing was seen";
    live.lock()->forwarding.pending = pending;
    EXPECT_EQ(readings_of_game(), 1);
}

TEST_F(SightingPass, TakesInWhatWasSeenSinceTheTick) {
    snapshot = parsed(R"({"gameData": {"gameTime": 600}, "activePlayer": {"riotId": "Me#1"}, "allPlayers": [
        {"riotId": "Me#1", "team": "ORDER", "championName": "Ahri", "isDead": false},
        {"riotId": "Lee#1", "team": "CHAOS", "championName": "Lee Sin", "position": "JUNGLE", "isDead": false}]})");
    Json seen = parsed(R"({"availability": {"usable": true}, "sourceFrameId": "1", "minimap_positions": [
        {"champion": "leesin", "team": "enemy", "confidence": 0.9, "game_coord": {"x": 9000, "y": 4000},
         "bindingAuthority": "official_roster_unique_token"}]})");
    seen.set("observedAtMs", clock.unix_ms_u64());
    // Each call puts in a fresh pending sighting, since an accepted one is used up. The evidence
    // keeps its first observedAtMs, so once the clock has moved by 1201 ms the same frame is 1201
    // ms old.
    const auto takes = [&](std::string_view match) {
        live.lock()->forwarding.pending =
            PendingSighting{.game_key = std::string(match), .role = MatchRole::mid, .evidence = seen};
        return update_panel_sightings(services, live, tick());
    };
    EXPECT_FALSE(takes("8")) << "another match";
    EXPECT_TRUE(takes("7"));
    // The icon's leesin is matched with Lee Sin, the enemy jungler of the snapshot, and x 9000
    // with y 4000 lies on the lower side.
    EXPECT_EQ(live.lock()->sightings.jungler.last->side, "lower");
    EXPECT_FALSE(update_panel_sightings(services, live, tick())) << "it was taken";
    clock.advance(1201ms);
    EXPECT_FALSE(takes("7")) << "too old";
}

TEST_F(SightingPass, ARecordingTellsWhatTheCoachKnew) {
    live.lock()->quests.current_quest_plan = parsed(R"({"planId": "p"})");
    EXPECT_EQ(replay_coach_reference(live),
              parsed(R"({"openingAdvisor": null, "enemySkillContext": null, "questPlan": {"planId": "p"}})"));
}

}
}
