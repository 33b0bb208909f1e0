#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "services/sidecar/minimap_track.hpp"

// How a recording keeps the frames of its minimap: one line each.
namespace tarnivel::recording {

using sidecar::MinimapTrackFrame;

inline constexpr std::uintmax_t largest_track_file = 25'165'824;

// Whether the frame may be kept, and counts when it is read again
bool track_frame_valid(const MinimapTrackFrame& frame);
bool is_trackable(const MinimapTrackFrame::Position& position);  // of a champion, on the map, and somehow sure

std::string track_line(const MinimapTrackFrame& frame, std::string_view segment_id);

struct TrackLine {
    std::string segment_id;
    MinimapTrackFrame frame;
};
std::optional<TrackLine> parse_track_line(std::string_view line);

Json position_json(const MinimapTrackFrame::Position& position);  // champion, x, y, confidence
Json settlement_json(const MinimapTrackFrame::Settlement& settlement);

}
