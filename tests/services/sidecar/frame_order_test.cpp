/*
 * Checks how a frame's identity is read, how two identities are ordered and how FreshnessTracker
 * uses that order. A cursor is parsed from a frame's id plus some form of time or source sequence;
 * cursor_is_newer compares two of them. The tracker accepts, rejects or recognises a frame by its
 * age, its run and the last accepted cursor, and it learns from the accepted frames how long one
 * stays fresh. The tests pass the time in as a number, so nothing waits.
 */
#include <gtest/gtest.h>
#include "services/sidecar/freshness.hpp"
#include "support/parsed.hpp"

namespace tarnivel::sidecar {
namespace {

TEST(ObservationCursor, OnlyWholeIdentitiesCount) {
    // A null id means that no cursor may come out. An empty frame_id isn't replaced by frameId,
    // and half a capture interval or two of the three source members spoil the cursor even though
    // game_time is there. A sequence number of 0 is valid.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"frame_id": 42, "game_time": 1})", "42"},
        {R"({"frameId": "f", "timestamp_ms": 1})", "f"},
        {R"({"frame_id": "", "frameId": "f", "game_time": 1})", nullptr},
        {R"({"frame_id": "f"})", nullptr},
        {R"({"frame_id": "f", "game_time": -1})", nullptr},
        {R"({"frame_id": "f", "game_time": 1, "capturedAtMs": 5})", nullptr},
        {R"({"frame_id": "f", "captureStartedAtMs": 6, "capturedAtMs": 5})", nullptr},
        {R"({"frame_id": "f", "sourceInstanceId": "a", "sourceGeneration": 1, "observationSeq": 0})", "f"},
        {R"({"frame_id": "f", "game_time": 1, "sourceInstanceId": "a", "sourceGeneration": 1})", nullptr},
    };
    for (const auto& [document, id] : cases) {
        const auto cursor = parse_observation_cursor(parsed(document));
        EXPECT_EQ(cursor ? cursor->frame_id : "none", id ? id : "none") << document;
    }
}

TEST(ObservationCursor, FramesHaveAnOrder) {
    // Another source instance counts as newer although its number and times are lower. Within one
    // instance the generation outranks the sequence number: 3 with 9 comes before 4 with 1.
    // Overlapping capture intervals such as 899 to 1001 and 900 to 1000 have no newer one, and
    // neither have cursors with different kinds of time.
    const struct {
        const char *cursor, *previous;
        bool is_newer;
    } cases[] = {
        {R"({"sourceInstanceId": "b", "sourceGeneration": 1, "observationSeq": 1, "captureStartedAtMs": 1, "capturedAtMs": 2})",
         R"({"sourceInstanceId": "a", "sourceGeneration": 1, "observationSeq": 9, "captureStartedAtMs": 8, "capturedAtMs": 9})",
         true},
        {R"({"sourceInstanceId": "a", "sourceGeneration": 3, "observationSeq": 9})",
         R"({"sourceInstanceId": "a", "sourceGeneration": 4, "observationSeq": 1})", false},
        {R"({"sourceInstanceId": "a", "sourceGeneration": 4, "observationSeq": 2})",
         R"({"sourceInstanceId": "a", "sourceGeneration": 4, "observationSeq": 1})", true},
        {R"({"captureStartedAtMs": 900, "capturedAtMs": 1000})", R"({"captureStartedAtMs": 900, "capturedAtMs": 1000})",
         false},
        {R"({"captureStartedAtMs": 899, "capturedAtMs": 1001})", R"({"captureStartedAtMs": 900, "capturedAtMs": 1000})",
         false},
        {R"({"timestamp_ms": 5})", R"({"captureStartedAtMs": 1, "capturedAtMs": 2})", false},
        {R"({"timestamp_ms": 5})", R"({"timestamp_ms": 4})", true},
        {R"({"game_time": 12.5})", R"({"game_time": 12.5})", false},
        {R"({"game_time": 5})", R"({"sourceInstanceId": "a", "sourceGeneration": 1, "observationSeq": 1})", false},
    };
    for (const auto& c : cases) {
        Json later = parsed(c.cursor), earlier = parsed(c.previous);
        // Without an id parsing gives no cursor, and value() would throw.
        later.set("frame_id", "later");
        earlier.set("frame_id", "earlier");
        EXPECT_EQ(cursor_is_newer(parse_observation_cursor(later).value(), parse_observation_cursor(earlier).value()),
                  c.is_newer)
            << c.cursor << " after " << c.previous;
    }
}

constexpr std::uint64_t now = 1'750'000'000'000;

Json frame_taken(std::uint64_t taken_ms) {
    return Json::object({{"frame_id", taken_ms}, {"captureStartedAtMs", taken_ms}, {"capturedAtMs", taken_ms}});
}

TEST(FreshnessTracker, TakesEachFrameOnceAndInOrder) {
    using enum FreshnessTracker::Acceptance;
    // A negative age is a frame from the future. The cast wraps, and the unsigned subtraction
    // wraps back: -250 gives now + 250, the furthest that is still accepted.
    for (const auto& [age_ms, expected] :
         {std::pair{3000, accepted}, {3001, rejected}, {-250, accepted}, {-251, rejected}})
        EXPECT_EQ(
            FreshnessTracker("own").accept_observation(frame_taken(now - static_cast<std::uint64_t>(age_ms)), now, 0),
            expected)
            << age_ms;

    FreshnessTracker tracker("own");
    EXPECT_EQ(tracker.accept_observation(frame_taken(now), now, 1), rejected) << "of another run";
    EXPECT_EQ(tracker.accept_observation(frame_taken(now), now, 0), accepted);
    // The known frame is recognised before its age is judged, since 5000 ms would be past the
    // limit of 3000.
    EXPECT_EQ(tracker.accept_observation(frame_taken(now), now + 5000, 0), same_frame);
    EXPECT_EQ(tracker.accept_observation(frame_taken(now - 1), now, 0), rejected);
    // The frame names no source, so the tracker's own name and run are reported. The sequence is 1
    // because the repeat and the rejected frames don't count.
    EXPECT_EQ(tracker.source_freshness(1200),
              parsed(R"({"sourceInstanceId": "own", "sourceGeneration": 0, "observationSeq": 1, "freshForMs": 1200})"));
    tracker.reset();
    // After a reset the run is 1 and the last cursor is forgotten, so the same frame is accepted
    // again.
    EXPECT_EQ(tracker.accept_observation(frame_taken(now), now, 1), accepted);
    EXPECT_EQ(tracker.source_freshness(1200)["sourceGeneration"], Json(1));
}

TEST(FreshnessTracker, BeginsAnewWhenTheClockIsSetBack) {
    using enum FreshnessTracker::Acceptance;
    constexpr std::uint64_t hour_ms = 3'600'000;
    FreshnessTracker tracker("own");
    EXPECT_EQ(tracker.accept_observation(frame_taken(now), now, 0), accepted);
    // Going back 500 ms doesn't start a new order, so the older frame loses to the last accepted
    // one. A step of an hour does.
    EXPECT_EQ(tracker.accept_observation(frame_taken(now - 500), now - 500, 0), rejected) << "a small step passes by";
    EXPECT_EQ(tracker.accept_observation(frame_taken(now), now - hour_ms, 0), rejected) << "taken before the step";
    EXPECT_EQ(tracker.accept_observation(frame_taken(now - hour_ms), now - hour_ms, 0), accepted);
    EXPECT_EQ(tracker.accept_observation(frame_taken(now - hour_ms), now - hour_ms, 0), same_frame);
}

TEST(FreshnessTracker, LearnsHowOftenFramesCome) {
    // The results fit the frame period plus 500 ms, held between 1200 and 3000: 0.5 fps gives 2000
    // + 500, 4 fps stays at the lower bound and 0.01 fps at the upper. Four even intervals of 1000
    // replace the configured rate and give 1500; three are too few, and one uneven gap, even a
    // fifth, brings the configured rate back.
    const struct {
        std::vector<std::uint64_t> intervals;
        double fps;
        std::uint64_t fresh_for_ms;
    } cases[] = {
        {{}, 4, 1200},
        {{}, 0.5, 2500},
        {{}, 0, 1200},
        {{}, std::numeric_limits<double>::infinity(), 1200},
        {{}, 0.01, 3000},
        {{1000, 1000, 1000}, 4, 1200},
        {{1000, 1000, 1000, 1000}, 4, 1500},
        {{1000, 1000, 1000, 1600}, 4, 1200},
        {{1000, 1000, 1000, 1000, 2600}, 4, 1200},
    };
    for (const auto& c : cases) {
        FreshnessTracker tracker("own");
        std::uint64_t time = now;
        // The first frame opens the first interval, so four intervals take five frames.
        tracker.accept_observation(frame_taken(time), time, 0);
        for (const std::uint64_t interval : c.intervals) {
            time += interval;
            tracker.accept_observation(frame_taken(time), time, 0);
        }
        EXPECT_EQ(tracker.fresh_for_ms(c.fps), c.fresh_for_ms) << c.fps << " after " << c.intervals.size();
    }
}

}
}
