/*
 * Checks how teammates are followed from frame to frame to tell who loses health or moves away.
 * The fixture holds one frame that the tests alter and send again under a new time and id, while
 * the tracker remembers earlier ones. A comparison needs enough time between frames, a teammate
 * who is surely the same, and an unbroken run within one match.
 */
#include "coach/jungle/ally_participation.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

struct AllyParticipation : testing::Test {
    AllyParticipationTracker tracker;
    TopStatusEvidence frame{.game_key = "7001", .fresh_for_ms = 3000, .sources = {"minimap"}, .visual_source = true};

    AllyParticipation() { frame.teammates = {ally("Jinx", "ADC"), ally("Lulu", "SUPPORT")}; }
    static TeammateState ally(std::string champion, std::string_view lane) {
        return {.exact_distance = 900,
                .hp_ratio = 0.8,
                .champion_key = std::move(champion),
                .lane = match_role_named(lane),
                .alive = Answer::yes};
    }
    // Looks the teammate up on each call, so no reference is kept across changes to the list.
    TeammateState& jinx() { return frame.teammates[0]; }
    // A new frame at this time
    Json at(std::uint64_t ms) {
        frame.observed_at_ms = ms;
        frame.source_frame_id = fmt::format("f{}", ms);
        return track_ally_participation(tracker, frame, ms);
    }
};

TEST_F(AllyParticipation, TellsWhoIsHurtOrLeaves) {
    EXPECT_EQ(at(10'000)["available"], Json(false));
    // Health falls from 0.8 to 0.62 and distance grows from 900 to 1180, which later gives a drop
    // of 0.18 and a separation of 280.
    jinx().hp_ratio = 0.62;
    jinx().exact_distance = 1180;
    const Json soon = at(10'600);
    EXPECT_EQ(soon["members"][0]["healthDrop"], Json()) << "600 ms tell nothing";
    const Json later = at(12'500);
    EXPECT_EQ(later["available"], Json(true));
    EXPECT_EQ(later["members"][0]["healthDrop"], Json(0.18));
    EXPECT_EQ(later["members"][0]["recentDamage"], Json(true));
    EXPECT_EQ(later["members"][0]["separationDelta"], Json(280.0));
    EXPECT_EQ(later["members"][0]["separating"], Json(true));
    // Measured from the oldest frame still in the window, not from the one at 10'600.
    EXPECT_EQ(later["members"][0]["windowStartedAtMs"], Json(10'000));
    EXPECT_EQ(later["members"][1]["recentDamage"], Json(false));
    // The frame with 0.8 health is now 5,100 ms old. Those after it already hold 0.62, so no drop
    // is left.
    EXPECT_EQ(at(15'100)["members"][0]["healthDrop"], Json(0.0)) << "the first frame is too long ago";
}

TEST_F(AllyParticipation, TellsTheSameOfTheSameFrame) {
    at(10'000);
    const Json first = at(11'500);
    EXPECT_EQ(track_ally_participation(tracker, frame, 11'600), first);
    // An id seen earlier, but not the latest one: instead of repeating the last answer, the
    // tracker reports a duplicate and counts nobody as observed.
    frame.source_frame_id = "f10000";
    const Json old = track_ally_participation(tracker, frame, 11'700);
    EXPECT_EQ(old["reason"], Json("duplicate_frame"));
    EXPECT_EQ(old["members"][0]["localObserved"], Json(false));
}

TEST_F(AllyParticipation, ComparesOnlyWhoIsSurelyTheSame) {
    // Starts with an empty tracker and sends two equal frames 2,000 ms apart. A sure match
    // therefore gives 0.0, while null means that the teammate was not compared.
    auto health_drop = [&] {
        tracker = {};
        at(10'000);
        return at(12'000)["members"][0]["healthDrop"];
    };
    EXPECT_EQ(health_drop(), Json(0.0));
    frame.teammates.push_back(jinx());
    EXPECT_EQ(health_drop(), Json()) << "two of one name";
    frame.teammates.pop_back();
    // Equally far away in both frames, so the distance itself rules out the comparison, not a
    // change in it.
    jinx().exact_distance = 2300;
    EXPECT_EQ(health_drop(), Json());
    jinx().exact_distance = 900;
    jinx().alive = Answer::unknown;
    EXPECT_EQ(health_drop(), Json());
}

TEST_F(AllyParticipation, BeginsAnewAfterAGap) {
    at(10'000);
    // A gap of 3,001 ms discards the earlier frames, and this one becomes a new beginning.
    EXPECT_EQ(at(13'001)["available"], Json(false));
    at(14'001);
    // The frame at 13'001 lies 2,000 ms before the next one, enough for a comparison in the same
    // match, so it is the new key that empties the window.
    frame.game_key = "7002";
    EXPECT_EQ(at(15'001)["available"], Json(false));
    frame.visual_source = false;
    EXPECT_EQ(at(16'001)["reason"], Json("observation_unavailable"));
}

}
}
