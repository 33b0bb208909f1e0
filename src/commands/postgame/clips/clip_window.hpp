#pragma once
#include <optional>
#include <vector>
#include "base/core/json.hpp"

// Which part of a match a clip shows, in the game's seconds
namespace tarnivel::commands {

struct ClipWindow {
    double start = 0, end = 0;
    double length() const { return end - start; }
    bool contains(double time) const { return time >= start && time <= end; }
};

struct WishedWindow {
    std::optional<double> start, end;
    std::optional<double> anchor;  // what it is about
};
// From 20 to 45 seconds around what was wished for, within the match; a duration of 0 isn't known.
ClipWindow normalize_clip_window(const WishedWindow& wished, double duration);

WishedWindow wished_window(const Json& scene);
double match_duration(const Json& match);  // 0 when it doesn't say

// What happens in the clip: first what the scene is about, then the other events.
std::vector<double> marker_times(const Json& scene, const ClipWindow& window);

}
