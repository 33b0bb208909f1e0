/*
 * Turns candidates into stretches of the video, in the order given, so an earlier one wins over a
 * later one that overlaps it. Each clip is measured in game time around its reminder, must lie in
 * one segment, and is then converted to video time and checked again there.
 */
#include <algorithm>
#include <cmath>
#include "services/recording/moments/moments_job.hpp"
#include "services/recording/video/video_clock.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t most_clips = 2;
constexpr double before_reminder = 8, after_reminder = 12, after_fight = 4;
constexpr double shortest_clip_sec = 12, longest_clip_sec = 50, most_drift = 1;

double seconds(std::uint64_t ms) { return static_cast<double>(ms) / 1000; }

// The part of the video that shows this stretch of the match without a gap
const Json* segment_showing(const Json& segments, double from, double to) {
    // Both ends may touch the segment's bounds. A segment without readable bounds is passed over.
    for (const Json& segment : segments.items()) {
        const auto start = segment["startSec"].as_f64(), end = segment["endSec"].as_f64();
        if (start && end && *start <= from && *end >= to) return &segment;
    }
    return nullptr;
}

std::optional<PlannedClip> plan_clip(MomentCandidate candidate, const Json& segments) {
    const double at = seconds(candidate.at);
    // With a reminder at 600 and the last kill 20 seconds later, this is 24, and the clip shows
    // the match from 592 to 624.
    const double after = candidate.outcome ? seconds(candidate.outcome->last_ms) + after_fight : after_reminder;
    const Json* segment = segment_showing(segments, at - before_reminder, at + after);
    if (!segment) return {};
    const auto start = media_time_for_game_time(*segment, at - before_reminder),
               end = media_time_for_game_time(*segment, at + after);
    if (!start || !end || *start < 0) return {};
    const ClipWindow window{*start, *end};
    // The length in the video must be close to that in the match: those 32 seconds may become 33,
    // but not 33.5. With equal lengths, a last kill more than 38 seconds after the reminder makes
    // the clip too long.
    if (window.length() < shortest_clip_sec || window.length() > longest_clip_sec ||
        std::abs(window.length() - (before_reminder + after)) > most_drift)
        return {};
    if (candidate.outcome) {
        const auto reminder = media_time_for_game_time(*segment, at),
                   last = media_time_for_game_time(*segment, at + seconds(candidate.outcome->last_ms));
        // Reminder and last kill must lie strictly inside the clip and in this order, so a kill at
        // the very time of the reminder gives no clip.
        if (!reminder || !last || !(*start < *reminder && *reminder < *last && *last < *end)) return {};
        // Changes this function's own copy of the candidate; the caller's list stays as it was.
        candidate.outcome->cue_sec = *reminder - *start;
    }
    return PlannedClip{std::move(candidate), window};
}

}

std::vector<PlannedClip> plan_moment_clips(const std::vector<MomentCandidate>& candidates, const Json& segments) {
    std::vector<PlannedClip> planned;
    for (const MomentCandidate& candidate : candidates) {
        if (planned.size() == most_clips) break;
        auto clip = plan_clip(candidate, segments);
        // Clips that merely touch, such as 10 to 30 and 30 to 50, are both kept. A candidate
        // without a usable clip doesn't use up a place.
        if (clip && std::ranges::none_of(planned, [&](const PlannedClip& other) {
                return other.window.overlaps(clip->window.start, clip->window.end);
            }))
            planned.push_back(std::move(*clip));
    }
    return planned;
}

}
