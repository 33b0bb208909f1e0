/*
 * Turns the times that a scene names into a window of the match that can be filmed, and picks the
 * moments to mark in it. wished_window reads the scene and match_duration the match;
 * normalize_clip_window takes what they return, and marker_times then needs the finished window,
 * since it drops what lies outside.
 */
#include "commands/postgame/clips/clip_window.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::commands {

namespace {

constexpr double shortest = 20, longest = 45;

bool is_time(const std::optional<double>& value) { return value && std::isfinite(*value) && *value >= 0; }

}

// A wish for 100 to 110 without an anchor, in a match of 1800 seconds, gets its middle, 105, as
// anchor. Its 10 seconds are too short, so it becomes 95 to 115.
ClipWindow normalize_clip_window(const WishedWindow& wished, double duration) {
    constexpr double around = 15;
    const double likely_end = wished.end ? *wished.end : wished.anchor ? *wished.anchor + around : longest;
    // Without a known duration the wished end stands in for the match's end, but not less than 20
    // seconds, so that the shortest clip still fits.
    const double whole = std::isfinite(duration) && duration > 0 ? duration : std::max(shortest, likely_end);
    const double first = wished.start.value_or(0);
    const double middle = (first + wished.end.value_or(first + 2 * around)) / 2;
    const double anchor = std::clamp(is_time(wished.anchor) ? *wished.anchor : middle, 0.0, whole);
    const auto around_anchor = [&](double length) {
        const double start = std::max(anchor - length / 2, 0.0);
        return ClipWindow{start, start + length};
    };

    ClipWindow window;
    window.start = is_time(wished.start) ? *wished.start : std::max(anchor - around, 0.0);
    const bool has_end = wished.end && std::isfinite(*wished.end) && *wished.end > window.start;
    window.end = has_end ? *wished.end : anchor + around;
    if (window.length() > longest) window = around_anchor(longest);
    if (window.length() < shortest) window = around_anchor(shortest);
    // Moves the window back instead of cutting it: an anchor at 1795 of 1800 gives 1780 to 1810,
    // and then 1770 to 1800.
    if (window.end > whole) window = {std::max(window.start - (window.end - whole), 0.0), whole};
    if (whole >= shortest && window.length() < shortest) window.start = std::max(window.end - shortest, 0.0);
    if (window.start >= window.end) window.end = window.start + 1;
    return {to_thousandths(window.start), to_thousandths(window.end)};
}

WishedWindow wished_window(const Json& scene) {
    return {.start = json_finite_f64(scene["start"]),
            .end = json_finite_f64(scene["end"]),
            .anchor = json_finite_f64(first_present_key(scene, {"game_time", "gameTime", "eventTime"}))};
}

double match_duration(const Json& match) {
    for (const Json* value :
         {&match["gameDuration"], &match["game_duration"], &match.at_pointer("/gameData/gameDuration")})
        if (const auto duration = json_finite_f64(*value)) return std::max(*duration, 0.0);
    return 0;
}

std::vector<double> marker_times(const Json& scene, const ClipWindow& window) {
    constexpr double same = 0.05, in_ms_from = 100'000;
    std::vector<double> events;
    for (const Json& event : first_present_key(scene, {"official_events", "officialEvents"}).items()) {
        auto time = json_finite_f64(first_present_key(event, {"t_s", "timeSec", "gameTime", "timestamp"}));
        // Some events give milliseconds: 754200 becomes 754.2.
        if (time && *time > in_ms_from) *time /= 1000;
        if (time && window.contains(*time)) events.push_back(*time);
    }
    std::ranges::sort(events);

    std::vector<double> markers;
    if (const auto anchor = wished_window(scene).anchor; anchor && window.contains(*anchor)) markers.push_back(*anchor);
    // Compared with the markers that were kept: of 60.00, 60.03 and 60.06 the second is dropped
    // and the third stays.
    for (const double time : events)
        if (std::ranges::none_of(markers, [&](double known) { return std::abs(known - time) < same; }))
            markers.push_back(time);
    return markers;
}

}
