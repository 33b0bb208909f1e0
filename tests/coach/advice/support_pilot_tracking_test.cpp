/*
 * Feeds observations to the tracking one by one and checks what it makes of them over time:
 * pending events, a hold after danger, and the moments to prepare the backend. The game time
 * stands still at 300 in all of them, so every duration here comes from the clock passed to see().
 * Each test gets its own pilot and tracking, and within a test each call builds on the ones before
 * it.
 */
#include "coach/advice/support_pilot_tracking.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct PilotTracking : testing::Test {
    SupportPilotState pilot{.enabled_until_ms = 900'000};
    SupportPilotTracking tracking;

    // The position is known but the base is not decided either way, since in_base is left empty.
    static SupportPilotObservation calm() {
        return {.window_key = "7",
                .game_time = 300,
                .fact = parsed(R"({"self": {"positionCell": [1, 1]}})"),
                .own_health = 1,
                .is_dead = false};
    }
    static SupportPilotObservation in_base(bool is_there) {
        SupportPilotObservation seen = calm();
        seen.in_base = is_there;
        return seen;
    }
    static SupportPilotObservation on_lane(const char* revision, std::optional<bool> may_leave = {}) {
        SupportPilotObservation seen = calm();
        seen.comparison_revision = revision;
        seen.may_leave_lane = may_leave;
        return seen;
    }
    // Returns true when it is time to get the backend ready.
    bool see(std::uint64_t now_ms, SupportPilotObservation seen) {
        return track_support_pilot(pilot, tracking, std::move(seen), now_ms);
    }
    std::vector<std::string> noticed() const {
        std::vector<std::string> kinds;
        for (const SupportPilotEvent& event : pilot.pending_events) kinds.push_back(event.kind);
        return kinds;
    }
};

TEST_F(PilotTracking, LeavingTheBaseCountsAfterThreeSeconds) {
    // The stay in the base has to last three seconds as well before it counts; these two looks are
    // exactly that far apart.
    for (std::uint64_t at : {1'000, 4'000}) see(at, in_base(true));
    EXPECT_EQ(pilot.entered_base_at, 300);
    // He is first seen outside at 5'000, so 7'999 is one millisecond short.
    for (std::uint64_t at : {5'000, 7'999}) see(at, in_base(false));
    EXPECT_THAT(noticed(), IsEmpty());
    see(8'000, in_base(false));
    EXPECT_THAT(noticed(), ElementsAre("base_departure_strategy"));
    EXPECT_EQ(pilot.departure["enteredAtGameTime"], Json(300.0));

    // Back for a moment only
    see(9'000, in_base(true));
    // Three seconds outside, but the stay before them was a single look, so no second departure is
    // noticed.
    for (std::uint64_t at : {10'000, 13'000}) see(at, in_base(false));
    EXPECT_THAT(noticed(), ElementsAre("base_departure_strategy"));
    // The event dates from 8'000 and is now 10'001 ms old.
    see(18'001, in_base(false));
    EXPECT_THAT(noticed(), IsEmpty()) << "it is too long ago";
}

TEST_F(PilotTracking, WhoIsLostFromSightHasLeftNothing) {
    for (std::uint64_t at : {1'000, 4'000}) see(at, in_base(true));
    see(5'000, calm());
    EXPECT_TRUE(pilot.entered_base_at) << "between the base and the way out he is still seen";
    SupportPilotObservation lost = calm();
    // Without a position he could be anywhere, so the stay is dropped and the later looks outside
    // have nothing to depart from.
    lost.fact = parsed(R"({"self": {"positionCell": null}})");
    see(6'000, lost);
    EXPECT_FALSE(pilot.entered_base_at);
    for (std::uint64_t at : {7'000, 10'000}) see(at, in_base(false));
    EXPECT_THAT(noticed(), IsEmpty());
}

TEST_F(PilotTracking, AnotherSituationOnTheLaneCountsAfterThreeSeconds) {
    see(1'000, on_lane("a"));
    see(2'000, on_lane("b"));
    // Going back to "a" restarts the count. Without it, the "b" of 2'000 would be stable at 5'000
    // already; now it takes until 7'000.
    see(3'000, on_lane("a"));
    for (std::uint64_t at : {4'000, 6'999}) see(at, on_lane("b"));
    EXPECT_TRUE(pilot.revision_change.is_null());
    see(7'000, on_lane("b"));
    EXPECT_EQ(pilot.revision_change, parsed(R"({"source": "ostrel_observations", "previousRevision": "a",
        "currentRevision": "b", "observedAtGameTime": 300.0, "stableDurationMs": 3000})"));
    EXPECT_THAT(noticed(), ElementsAre("leave_lane_strategy"));
    see(8'000, on_lane("c"));
    EXPECT_THAT(noticed(), IsEmpty()) << "it holds no longer, and he must stay";
    // "c" has been there for just two seconds by the end, so this event comes from the permission
    // to leave and not from a stable change.
    see(9'000, on_lane("c", true));
    see(10'000, on_lane("c", true));
    EXPECT_THAT(noticed(), ElementsAre("leave_lane_strategy")) << "he may leave: told once";
}

TEST_F(PilotTracking, IsQuietWhileThePlayerFights) {
    SupportPilotObservation hit = calm(), scratched = calm(), threatened = calm();
    // Losing 0.02 of health counts as a hit and holds advice for five seconds, to 7'000. The next
    // loss, 0.98 - 0.966 = 0.014, is too small to extend it.
    hit.own_health = 0.98;
    scratched.own_health = 0.966;
    threatened.enemy_is_near = true;
    see(1'000, calm());
    EXPECT_EQ(pilot.hold_until_ms, 0u);
    see(2'000, hit);
    EXPECT_EQ(pilot.hold_until_ms, 7'000u);
    see(3'000, scratched);
    EXPECT_EQ(pilot.hold_until_ms, 7'000u);
    see(4'000, threatened);
    EXPECT_EQ(pilot.hold_until_ms, 9'000u);

    SupportPilotObservation next_match = calm();
    // A new window key clears what belonged to the old match, but the time until which the pilot
    // is enabled outlives it.
    next_match.window_key = "8";
    see(5'000, next_match);
    EXPECT_EQ(pilot.hold_until_ms, 0u);
    EXPECT_EQ(pilot.enabled_until_ms, 900'000u);
}

TEST_F(PilotTracking, TheBackendGetsReadyEvery45Seconds) {
    EXPECT_TRUE(see(1'000, calm()));
    EXPECT_FALSE(see(45'999, calm()));
    EXPECT_TRUE(see(46'000, calm()));
    // The 45 seconds are long over, but the pilot ends at 900'000 and that moment no longer
    // belongs to it.
    EXPECT_FALSE(see(900'000, calm())) << "the pilot is off";
}

TEST(PilotFingerprint, StandsForMatchAndFacts) {
    const std::string one = support_pilot_fingerprint("a", Json::object());
    EXPECT_EQ(one.size(), 16u);
    EXPECT_NE(one, support_pilot_fingerprint("b", Json::object()));
    EXPECT_NE(one, support_pilot_fingerprint("a", parsed(R"({"self": 1})")));
}

}
}
