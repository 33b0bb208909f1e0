/*
 * Ties the game's clock to positions in the video, with all state in the caller's VideoClock.
 * Pictures fill a short list of recent frames; a reading of the game's time is matched to the
 * nearest of them and becomes an anchor, so pictures have to be observed first. Two neighbouring
 * anchors that advanced together give a calibrated interval, others a tag that says why not. A
 * break in the pictures or an unusable reading opens a new segment, and no interval spans two
 * segments.
 */
#include "services/recording/video/clock_anchors.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/numbers.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t most_anchors = 30'000;
constexpr double longest_game = 86'400;
constexpr std::uint64_t longest_request_ms = 2000, furthest_picture_ms = 250;
// Whoever reads the game's time may have it from another's request, a second ago.
constexpr std::uint64_t kept_pictures_ms = 1500;

// A tag is kept once, in the order of first appearance: the list tells what went wrong, not how
// often.
void add_unknown(VideoClock& clock, std::string_view tag) {
    if (std::ranges::find(clock.unknowns, tag) == clock.unknowns.end()) clock.unknowns.emplace_back(tag);
}

void begin_segment(VideoClock& clock, std::string_view tag) {
    // Stops at the greatest number, since wrapping to 0 would make new anchors look like those of
    // the first segment.
    if (clock.capture_segment < std::numeric_limits<std::uint32_t>::max()) ++clock.capture_segment;
    add_unknown(clock, tag);
}

// The list must not be empty, as the result of the search is dereferenced unchecked; of two
// equally near frames the first is taken.
const CaptureFrame& nearest_frame(const std::vector<CaptureFrame>& frames, std::uint64_t moment) {
    return *std::ranges::min_element(frames, {},
                                     [&](const CaptureFrame& frame) { return ms_apart(frame.monotonic_ms, moment); });
}

// Why game and video didn't go on together between two anchors; nothing when they did.
std::string_view break_between(const VideoClock& clock, const ClockAnchor& from, const ClockAnchor& to) {
    // Converted before subtracting: a clock that went back has to give a negative number, not a
    // huge unsigned one.
    const double game = static_cast<double>(to.game_time_ms) - static_cast<double>(from.game_time_ms);
    if (game < 0) return "game_clock_regression";
    if (game <= 100) return "game_clock_paused";
    const double media = (to.media_time_sec - from.media_time_sec) * 1000;
    // The tolerance lies between 350 and 800 ms. With uncertainties of 150 and 160 the sum of 310
    // is raised to 350, so 5000 ms of game against 5300 ms of video still go together.
    const auto uncertain = static_cast<double>(from.uncertainty_ms + to.uncertainty_ms);
    // The last condition holds after the game's clock went back: with anchors at 60, 40 and 45 s,
    // the step from 40 to 45 is a gap too, because 40 is below the highest time seen.
    const bool together = media > 100 && media <= 10'000 && to.monotonic_ms > from.monotonic_ms &&
                          from.capture_segment == to.capture_segment &&
                          std::abs(game - media) <= std::max(std::min(uncertain, 800.0), 350.0) &&
                          from.game_time_ms >= clock.max_game_time_ms;
    return together ? "" : "clock_mapping_gap";
}

}

// 10,000 steps of 100 ns make a millisecond; the remainder is dropped, so 25,999 gives 2.
std::optional<std::uint64_t> qpc_100ns_to_ms(std::int64_t stamp) {
    if (stamp < 0) return {};
    return static_cast<std::uint64_t>(stamp / 10'000);
}

void observe_capture_frame(VideoClock& clock, const CaptureFrame& frame) {
    if (!std::isfinite(frame.media_time_sec) || frame.media_time_sec < 0) return;
    if (!clock.recent_frames.empty()) {
        const CaptureFrame& last = clock.recent_frames.back();
        const bool resized = frame.width != last.width || frame.height != last.height;
        // Video time has to grow, by one second at most: 13.2 s after 12.0 s begins a new segment.
        // The old frames go as well, or a later reading could be matched to a picture from before
        // the break.
        if (resized || frame.media_time_sec <= last.media_time_sec || frame.media_time_sec - last.media_time_sec > 1) {
            begin_segment(clock, resized ? "capture_dimensions_changed" : "capture_discontinuity");
            clock.recent_frames.clear();
        }
    }
    std::erase_if(clock.recent_frames, [&](const CaptureFrame& old) {
        return ms_apart(old.monotonic_ms, frame.monotonic_ms) > kept_pictures_ms;
    });
    clock.recent_frames.push_back(frame);
}

// With the frames gone, readings are passed over until a picture arrives, and that picture is not
// compared with one from before the outage.
void mark_capture_clock_unavailable(VideoClock& clock) {
    clock.recent_frames.clear();
    begin_segment(clock, "capture_clock_unavailable");
}

void add_clock_anchor(VideoClock& clock, double game_time, std::uint64_t started, std::uint64_t finished) {
    if (clock.anchors.size() >= most_anchors) return add_unknown(clock, "clock_anchor_limit");
    // Written as a negation so that NaN is refused too. The order of the two times has to be
    // checked before they are subtracted as unsigned numbers below.
    if (!(game_time >= 0 && game_time <= longest_game) || finished < started)
        return begin_segment(clock, "clock_anchor_invalid");
    // Without a picture the reading is dropped with no tag and no new segment.
    if (clock.recent_frames.empty()) return;
    const CaptureFrame& frame = nearest_frame(clock.recent_frames, finished);
    const std::uint64_t took = finished - started, apart = ms_apart(finished, frame.monotonic_ms);
    if (took > longest_request_ms || apart > furthest_picture_ms) return begin_segment(clock, "clock_anchor_stale");

    // The game's answer is placed at the middle of the request. Asked at 10,000 and answered at
    // 10,200, with the nearest frame at 10,190 showing 5.0 s, the moment is 10,100, which is 90 ms
    // before the frame: 4.91 s of video, uncertain by 10 + 100 + 100 = 210 ms.
    const std::uint64_t moment = started + took / 2;
    const double since_frame = static_cast<double>(moment) - static_cast<double>(frame.monotonic_ms);
    const ClockAnchor anchor{.game_time_ms = static_cast<std::uint64_t>(std::llround(game_time * 1000)),
                             .media_time_sec = since_frame / 1000 + frame.media_time_sec,
                             .monotonic_ms = moment,
                             .uncertainty_ms = apart + took / 2 + 100,
                             .capture_segment = clock.capture_segment};
    if (anchor.media_time_sec < 0) return begin_segment(clock, "clock_anchor_invalid");
    if (!clock.anchors.empty()) {
        const ClockAnchor& before = clock.anchors.back();
        if (const std::string_view gap = break_between(clock, before, anchor); !gap.empty())
            add_unknown(clock, gap);
        else
            clock.calibrated.push_back({before.game_time_ms, anchor.game_time_ms, before.media_time_sec,
                                        anchor.media_time_sec, std::max(before.uncertainty_ms, anchor.uncertainty_ms),
                                        clock.capture_segment});
    }
    // Only after break_between, which wants the previous anchor to be at the highest time so far;
    // raised earlier, this would turn every advance into a gap. The anchor itself is kept even
    // after a gap, as the start of the next pair.
    clock.max_game_time_ms = std::max(clock.max_game_time_ms, anchor.game_time_ms);
    clock.anchors.push_back(anchor);
}

}
