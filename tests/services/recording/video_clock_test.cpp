#include "services/recording/video/video_clock.hpp"
#include <gtest/gtest.h>
#include "services/recording/video/clock_anchors.hpp"
#include "support/parsed.hpp"

namespace tarnivel::recording {
namespace {

// Game time 10 to 14 s lies at 5 to 9 s of the video, then a pause, and 20 to 22 s at 9 to 11 s.
Json record() {
    VideoClock clock;
    clock.anchors = {{10'000, 5, 1000, 5, 0},
                     {12'000, 7, 3000, 5, 0},
                     {14'000, 9, 5000, 5, 0},
                     {20'000, 9, 9000, 5, 1},
                     {22'000, 11, 11'000, 5, 1}};
    clock.calibrated = {{10'000, 12'000, 5, 7, 5, 0}, {12'000, 14'000, 7, 9, 5, 0}, {20'000, 22'000, 9, 11, 5, 1}};
    return visual_clock_record(clock);
}

TEST(VideoClock, BelievesOnlyRecordsThatProveThemselves) {
    const struct {
        const char* place;
        Json value;
        double duration;
        const char* failure;
    } cases[] = {
        {"/extra", 1, 86'400, "ok"},
        {"/extra", 1, 86'400.5, "visual_clock_intervals_invalid"},
        {"/extra", 1, std::nan(""), "visual_clock_intervals_invalid"},
        {"/extra", 1, 10.8, "visual_clock_intervals_invalid"},
        {"/clock_source", "guess", 60, "visual_clock_mapping_unverified"},
        {"/anchors", {}, 60, "visual_clock_anchors_invalid"},
        {"/coverage_intervals", {}, 60, "visual_clock_intervals_invalid"},
        {"/coverage_intervals", Json::array(), 60, "visual_clock_coverage_unavailable"},
        {"/coverage_intervals/1/capture_segment", 1, 60, "visual_clock_anchor_mismatch"},
        {"/coverage_intervals/1/uncertainty_ms", 1351, 60, "visual_clock_intervals_invalid"},
        {"/anchors/1/media_time_sec", 7.1, 60, "visual_clock_anchor_mismatch"},
    };
    for (const auto& each : cases) {
        const auto found = verify_visual_clock_record(changed_at(record(), each.place, each.value), each.duration);
        EXPECT_EQ(found ? "ok" : found.error().text(), each.failure) << each.place << " " << each.duration;
    }
}

TEST(VideoClock, FindsMomentsPieceByPiece) {
    const Json segments = build_video_clock_segments(record(), 60);
    ASSERT_EQ(segments.items().size(), 2u);
    EXPECT_EQ(segments[0]["clockSegments"].items().size(), 2u);
    EXPECT_EQ(build_video_clock_segments(record(), 10.95).items().size(), 1u) << "it ends behind the video";

    EXPECT_EQ(video_clock_summary(segments, 60, 13, {11, 21}), parsed(R"({"video_start_game_time":11.0,
        "video_end_game_time":14.0,"video_seek_time":8.0,"video_duration_sec":60.0,
        "video_clock_source":"live_client_with_qpc_wgc","video_clock_segments":[
        {"startSec":11.0,"endSec":12.0,"mediaStartSec":6.0,"mediaEndSec":7.0},
        {"startSec":12.0,"endSec":14.0,"mediaStartSec":7.0,"mediaEndSec":9.0}]})"));
    EXPECT_EQ(video_clock_summary(segments, 60, 21, {0, 99})["video_seek_time"], 10.0);
    EXPECT_TRUE(video_clock_summary(segments, 60, 17, {0, 99}).is_null()) << "in the pause";
    EXPECT_TRUE(video_clock_summary(segments, 60, 13, {20, 22}).is_null()) << "not in the window";
}

TEST(VideoClock, TellsWhereGameAndVideoGoOnTogether) {
    VideoClock clock;
    const auto see = [&](double media_time, std::uint32_t width = 640) {
        observe_capture_frame(clock, {media_time, 1000 + static_cast<std::uint64_t>(media_time * 1000), width, 480});
    };
    const auto ask = [&](double game_time, std::uint64_t at, std::uint64_t took = 40) {
        add_clock_anchor(clock, game_time, at - took, at);
    };
    ask(99, 1000);
    EXPECT_TRUE(clock.anchors.empty()) << "nothing was seen yet";
    for (int i = 0; i <= 20; ++i) see(i / 10.0);
    ask(100, 2020);
    EXPECT_EQ(clock.anchors.at(0).media_time_sec, 1.0) << "by the picture that was there then, not by the last one";
    for (int i = 21; i <= 40; ++i) see(i / 10.0);
    ask(102, 4020);
    ASSERT_EQ(clock.calibrated.size(), 1u);
    EXPECT_EQ(game_time_at_monotonic(clock, 3000), 101);
    ask(102, 4820);
    EXPECT_EQ(clock.unknowns, std::vector<std::string>{"game_clock_paused"});
    EXPECT_EQ(clock.capture_segment, 0u);

    ask(103, 5500, 2001);
    ask(-1, 5500);
    see(4.5, 800);
    see(4.5, 800);
    mark_capture_clock_unavailable(clock);
    mark_capture_clock_unavailable(clock);
    const std::vector<std::string> why{"game_clock_paused",     "clock_anchor_stale",
                                       "clock_anchor_invalid",  "capture_dimensions_changed",
                                       "capture_discontinuity", "capture_clock_unavailable"};
    EXPECT_EQ(clock.unknowns, why);
    EXPECT_EQ(clock.capture_segment, 6u);
    EXPECT_TRUE(verify_visual_clock_record(visual_clock_record(clock), 5));
}

}
}
