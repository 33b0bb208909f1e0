/*
 * Checks a stored clock record and turns it into segments that map game time to media time.
 * verify_visual_clock_record accepts or rejects the record as a whole; build_video_clock_segments
 * calls it and joins intervals that follow each other without a gap. media_time_for_game_time
 * interpolates within the pieces of such a segment, and video_clock_summary relies on it to find
 * the one segment that shows a moment and to cut it to a window. Game time is in milliseconds in
 * the record, but in seconds in the segments.
 */
#include "services/recording/video/video_clock.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/record_reader.hpp"

namespace tarnivel::recording {

namespace {

constexpr double longest_video = 86'400;
constexpr std::size_t longest_list = 30'000;
// Media times are doubles, so they count as equal within a microsecond; game times are whole
// milliseconds and are compared exactly.
constexpr double same_moment = 0.000001;
constexpr std::string_view clock_source = "live_client_with_qpc_wgc";

bool read(const Json& record, ClockAnchor& anchor) {
    RecordReader reader(record);
    anchor = {reader.u64("game_time_ms"), reader.f64("media_time_sec"), reader.u64("monotonic_ms"),
              reader.u64("uncertainty_ms"), reader.u32("capture_segment")};
    return reader.result().has_value();
}
bool read(const Json& record, CalibratedInterval& interval) {
    RecordReader reader(record);
    interval = {reader.u64("game_start_ms"), reader.u64("game_end_ms"),    reader.f64("media_start_sec"),
                reader.f64("media_end_sec"), reader.u64("uncertainty_ms"), reader.u32("capture_segment")};
    return reader.result().has_value();
}

// One entry that can't be read discards the whole list. An empty array is no failure: it gives an
// empty vector, which the caller can tell apart from nothing.
template <class T>
std::optional<std::vector<T>> read_list(const Json& list) {
    if (!list.is_array()) return {};
    std::vector<T> values;
    for (const Json& each : list.items())
        if (!read(each, values.emplace_back())) return {};
    return values;
}

// Intervals may leave gaps, but can't overlap or go back, in media or in game time. The finite
// length also rules out NaN and infinity at either end. An end up to 0.1 seconds after the video
// passes here; build_video_clock_segments leaves such an interval out.
bool is_sound(const CalibratedInterval& interval, const CalibratedInterval& before, double duration) {
    const double length = interval.media_end_sec - interval.media_start_sec;
    return std::isfinite(length) && interval.media_start_sec >= before.media_end_sec &&
           interval.media_end_sec <= duration + 0.1 && length > 0 && length <= 10 &&
           interval.game_start_ms >= before.game_end_ms && interval.game_end_ms > interval.game_start_ms &&
           interval.game_end_ms <= 86'400'000 && interval.uncertainty_ms <= 1350;
}

bool joins(const CalibratedInterval& interval, const ClockAnchor& from, const ClockAnchor& to) {
    return from.game_time_ms == interval.game_start_ms && to.game_time_ms == interval.game_end_ms &&
           std::abs(from.media_time_sec - interval.media_start_sec) < same_moment &&
           std::abs(to.media_time_sec - interval.media_end_sec) < same_moment &&
           from.capture_segment == interval.capture_segment && to.capture_segment == interval.capture_segment &&
           from.monotonic_ms < to.monotonic_ms;
}

// Needs two anchors in a row that match the interval's ends, and lengths that nearly agree. The
// tolerance is twice the uncertainty, kept between 350 and 800 ms: with an uncertainty of 300,
// 2000 ms of game against 1.5 seconds of video passes (500 of 600), with one of 100 it fails (500
// of 350). is_sound has to come first, or a game end before its start would wrap around.
bool is_backed(const CalibratedInterval& interval, const std::vector<ClockAnchor>& anchors) {
    const auto from = std::ranges::adjacent_find(
        anchors, [&](const ClockAnchor& a, const ClockAnchor& b) { return joins(interval, a, b); });
    const double game = static_cast<double>(interval.game_end_ms - interval.game_start_ms);
    const double media = (interval.media_end_sec - interval.media_start_sec) * 1000;
    const double allowed = std::max(350.0, std::min(2.0 * static_cast<double>(interval.uncertainty_ms), 800.0));
    return from != anchors.end() && std::abs(game - media) <= allowed;
}

Json piece_of(double start, double end, const Json& media_start, const Json& media_end) {
    return Json::object(
        {{"startSec", start}, {"endSec", end}, {"mediaStartSec", media_start}, {"mediaEndSec", media_end}});
}

Json media_time(const Json& segment, double game_time) {
    const auto time = media_time_for_game_time(segment, game_time);
    return time ? Json(*time) : Json();
}

// The one segment that shows a moment
const Json* segment_with(const Json& segments, double game_time) {
    const Json* found = nullptr;
    for (const Json& segment : segments.items()) {
        if (!media_time_for_game_time(segment, game_time)) continue;
        // Both ends of a piece count as inside, so a game time at which one segment ends and the
        // next begins is in both and finds none.
        if (found) return nullptr;
        found = &segment;
    }
    return found;
}

// The part of a stretch of game time that lies in the window; nothing when none does.
std::optional<GameWindow> clipped(const Json& stretch, GameWindow window) {
    const auto start = stretch["startSec"].as_f64(), end = stretch["endSec"].as_f64();
    if (!start || !end) return {};
    const GameWindow part{std::fmax(window.start, *start), std::fmin(window.end, *end)};
    // A stretch that only touches the window gives nothing: 10 to 20 in a window from 20 to 30 has
    // no length left.
    return part.start < part.end ? std::optional(part) : std::nullopt;
}

}

Result<std::vector<CalibratedInterval>> verify_visual_clock_record(const Json& record, double duration) {
    const Json &stored_anchors = record["anchors"], &stored_intervals = record["coverage_intervals"];
    // Written as a negation so that a duration of NaN fails too.
    if (!(duration > 0 && duration <= longest_video) || stored_anchors.items().size() > longest_list ||
        stored_intervals.items().size() > longest_list)
        return fail("visual_clock_intervals_invalid");
    if (record["schema_version"] != "recording_visual_clock_v1" || record["clock_source"] != clock_source)
        return fail("visual_clock_mapping_unverified");
    const auto anchors = read_list<ClockAnchor>(stored_anchors);
    if (!anchors) return fail("visual_clock_anchors_invalid");
    auto intervals = read_list<CalibratedInterval>(stored_intervals);
    if (!intervals) return fail("visual_clock_intervals_invalid");
    if (intervals->empty()) return fail("visual_clock_coverage_unavailable");
    // All zeros, so the first interval only has to start at 0 or later.
    CalibratedInterval before;
    for (const CalibratedInterval& interval : *intervals) {
        if (!is_sound(interval, before, duration)) return fail("visual_clock_intervals_invalid");
        if (!is_backed(interval, *anchors)) return fail("visual_clock_anchor_mismatch");
        before = interval;
    }
    return std::move(*intervals);
}

Json build_video_clock_segments(const Json& record, double duration) {
    Json segments = Json::array();
    const auto intervals = verify_visual_clock_record(record, duration);
    if (!intervals) return segments;
    const CalibratedInterval* before = nullptr;
    for (const CalibratedInterval& interval : *intervals) {
        if (interval.media_end_sec > duration) continue;
        // Joined only within one capture segment and without a gap in either time. Game 10 to 12
        // at media 3 to 5 and game 12 to 15 at media 5 to 8 become one segment from 10 to 15; had
        // the second begun at media 5.5, it would open a new one.
        const bool goes_on = before && before->capture_segment == interval.capture_segment &&
                             before->game_end_ms == interval.game_start_ms &&
                             std::abs(before->media_end_sec - interval.media_start_sec) < same_moment;
        before = &interval;
        const Json piece = piece_of(static_cast<double>(interval.game_start_ms) / 1000,
                                    static_cast<double>(interval.game_end_ms) / 1000, interval.media_start_sec,
                                    interval.media_end_sec);
        if (!goes_on) {
            segments.push(piece);
            segments.items().back().set("clockSegments", Json::array());
        }
        // There is a last segment even when goes_on is true, since before is set only for
        // intervals that are added.
        Json& segment = segments.items().back();
        for (const char* end : {"endSec", "mediaEndSec"}) segment.set(end, piece[end]);
        segment.member("clockSegments").push(piece);
    }
    return segments;
}

// Linear within the first piece that covers the time: for game 10 to 12 at media 3 to 5.2, game
// time 11 gives 4.1. A piece without length is passed over, as it would divide by zero.
std::optional<double> media_time_for_game_time(const Json& segment, double game_time) {
    for (const Json& piece : segment["clockSegments"].items()) {
        const auto start = piece["startSec"].as_f64(), end = piece["endSec"].as_f64(),
                   media_start = piece["mediaStartSec"].as_f64(), media_end = piece["mediaEndSec"].as_f64();
        if (!start || !end || !media_start || !media_end) continue;
        if (*start <= game_time && game_time <= *end && *start < *end)
            return *media_start + (*media_end - *media_start) * ((game_time - *start) / (*end - *start));
    }
    return {};
}

Json video_clock_summary(const Json& segments, double duration, double game_time, GameWindow window) {
    const Json* segment = segment_with(segments, game_time);
    const auto shown = segment ? clipped(*segment, window) : std::nullopt;
    if (!shown || !std::isfinite(duration) || game_time < shown->start || game_time > shown->end) return {};
    Json pieces = Json::array();
    // Each piece is cut to the shown part and gets new media times: game 10 to 12 at media 3 to 5,
    // shown from 11 on, becomes 11 to 12 at 4 to 5.
    for (const Json& piece : (*segment)["clockSegments"].items())
        if (const auto part = clipped(piece, *shown))
            pieces.push(
                piece_of(part->start, part->end, media_time(*segment, part->start), media_time(*segment, part->end)));
    return Json::object({{"video_start_game_time", shown->start},
                         {"video_end_game_time", shown->end},
                         {"video_seek_time", media_time(*segment, game_time)},
                         {"video_duration_sec", duration},
                         {"video_clock_segments", std::move(pieces)},
                         {"video_clock_source", clock_source}});
}

}
