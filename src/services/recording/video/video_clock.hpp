#pragma once
#include "services/recording/video/playback_video.hpp"

// Finds moments of a match in its video, by the clock that was stored with it ("recording_visual_clock_v1"). Game and
// video don't go on together everywhere, so each stretch is mapped by itself, and only where the record proves it.
namespace tarnivel::recording {

// The record's intervals, or why it can't be trusted.
Result<std::vector<CalibratedInterval>> verify_visual_clock_record(const Json& record, double video_duration);

// Unbroken stretches of the match: "startSec", "endSec", "mediaStartSec", "mediaEndSec" and their "clockSegments".
// Empty for a record that can't be trusted.
Json build_video_clock_segments(const Json& record, double video_duration);
std::optional<double> media_time_for_game_time(const Json& segment, double game_time);

// What a player needs to open the video at a game time and to stay within a window around it. Null when the video
// doesn't show that moment, or shows it twice.
struct GameWindow {
    double start = 0, end = 0;
};
Json video_clock_summary(const Json& segments, double video_duration, double game_time, GameWindow window);

}
