/*
 * Checks how a started gank is followed until one record closes it. A tick with the call still
 * active returns null and may add a position; the record comes when the call vanishes, runs out,
 * reaches 45 seconds or the match changes. Followed starts call 7:1 at a fixed time with 3000 ms
 * to live, and its tick() moves both clocks together, so a case is described by milliseconds and
 * the call passed in.
 */
#include "coach/runtime/status/gank_followup.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t start = 1'000'000;

JungleCall gank(std::uint64_t from, std::uint64_t until, std::string lane = "top") {
    return {
        .kind = JungleCallKind::gank, .lane = lane, .instance = "w1", .observed_at_ms = from, .expires_at_ms = until};
}

struct Followed {
    GankFollowupState state;

    Followed() { start_gank_followup(state, "7:1", gank(start, start + 3000), {.now_ms = start, .game_time = 600}); }

    // So many milliseconds after the start; the game's clock runs along.
    Json tick(std::uint64_t after, const JungleCall* active, std::optional<MapPoint> at = {}) {
        FollowupTick tick{
            .now_ms = start + after, .game_time = 600 + static_cast<double>(after) / 1000, .active_call = active};
        if (at) tick.position = FollowupPositionSample{*at, start + after};
        return update_gank_followup(state, tick);
    }
};

TEST(GankFollowup, ACallThatGoesOnIsFollowedFor45Seconds) {
    Followed followed;
    for (std::uint64_t after = 1000; after < 45'000; after += 1000) {
        // Each renewal lasts 3000 ms, so the call is still valid when the next tick comes a second
        // later.
        const JungleCall renewed = gank(start + after, start + after + 3000);
        ASSERT_TRUE(followed.tick(after, &renewed, MapPoint{1000, 8000}).is_null()) << after;
    }
    const JungleCall renewed = gank(start + 45'400, start + 48'400);
    const Json record = followed.tick(45'400, &renewed);
    EXPECT_EQ(record["endReason"], Json("45_seconds"));
    // The record is cut at the limit: the tick came at 45,400 ms, yet the end is 600 + 45 = 645
    // and not 645.4. Positions were given at seconds 1 to 44, which makes 44 observed seconds.
    EXPECT_EQ(record["endGameTime"], Json(645.0));
    EXPECT_EQ(record["totalSeconds"], Json(45));
    EXPECT_EQ(record["observedPositionSeconds"], Json(44));
    EXPECT_EQ(record["enteredTargetLane"], Json(true));
    EXPECT_FALSE(followed.state.pending);
}

TEST(GankFollowup, TellsACallThatIsGoneFromOneThatRanOut) {
    Followed gone;
    // At 2000 ms the call still had 1000 ms left, so its absence means that it disappeared.
    EXPECT_EQ(gone.tick(2000, nullptr)["endReason"], Json("status_disappeared"));

    Followed ran_out;
    const Json record = ran_out.tick(5000, nullptr);
    EXPECT_EQ(record["endReason"], Json("expired"));
    // The tick comes at game time 605, but the call ran out after 3000 ms, so the record ends at
    // 603.
    EXPECT_EQ(record["endGameTime"], Json(603.0));

    Followed replaced;
    // A gank on another lane doesn't continue this one, even with the same instance.
    const JungleCall other = gank(start + 1000, start + 4000, "bot");
    EXPECT_EQ(replaced.tick(1000, &other)["endReason"], Json("status_disappeared"));

    Followed interrupted;
    // The old call ended at 3000 ms. One observed at 3001 leaves a gap and can't renew it; one
    // observed at 3000 can, even when the tick that brings it comes at 3001.
    const JungleCall again = gank(start + 3001, start + 6000);
    EXPECT_EQ(interrupted.tick(3001, &again)["endReason"], Json("expired"));
    Followed renewed;
    const JungleCall in_time = gank(start + 3000, start + 6000);
    EXPECT_TRUE(renewed.tick(3001, &in_time).is_null());
}

TEST(GankFollowup, KeepsTheFirstPositionOfEachSecond) {
    Followed followed;
    const JungleCall call = gank(start, start + 10'000);
    followed.tick(100, &call, MapPoint{14820, 0});
    followed.tick(900, &call, MapPoint{1, 1});
    // This sample is in a new second, but x 14820.5 is refused where 14820 was accepted. The one
    // at 900 ms fell into the second that the sample from 100 ms had already filled.
    followed.tick(1100, &call, MapPoint{14820.5, 0});
    ASSERT_EQ(followed.state.pending->positions.size(), 1u);
    EXPECT_EQ(followed.state.pending->positions.at(0).at, (MapPoint{14820, 0}));
}

TEST(GankFollowup, OnlyOneGankIsFollowedAtATime) {
    Followed followed;
    // A start while another gank is pending changes nothing. Further down, a call of another kind
    // doesn't begin a follow-up even when none is pending.
    start_gank_followup(followed.state, "7:2", gank(start, start + 3000, "bot"), {.now_ms = start});
    EXPECT_EQ(followed.state.pending->call_event_id, "7:1");

    GankFollowupState other;
    JungleCall objective = gank(start, start + 3000);
    objective.kind = JungleCallKind::objective_go;
    start_gank_followup(other, "7:3", objective, {.now_ms = start});
    EXPECT_FALSE(other.pending);
}

TEST(GankFollowup, AnotherMatchEndsIt) {
    Followed followed;
    followed.state.game_id = 7;
    EXPECT_TRUE(observe_followup_game(followed.state, 7, 600, start + 1000).is_null());
    EXPECT_TRUE(observe_followup_game(followed.state, 7, 570, start + 1000).is_null()) << "a small jump of the clock";
    // A clock that falls back to 539 counts as another match although the id is still 7. The
    // record then takes its end from the last game time observed.
    const Json record = observe_followup_game(followed.state, 7, 539, start + 1000);
    EXPECT_EQ(record["endReason"], Json("status_disappeared"));
    EXPECT_EQ(record["gameTimeEndSource"], Json("last_observed"));
    EXPECT_FALSE(followed.state.pending);

    Followed next;
    next.state.game_id = 7;
    // Without a game id the follow-up ends as well, and its record is still returned.
    EXPECT_FALSE(observe_followup_game(next.state, {}, 600, start + 60'000).is_null());
}

}
}
