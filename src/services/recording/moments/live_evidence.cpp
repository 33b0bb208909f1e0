/*
 * Follows what was collected of a reminder from monotonic time into game time, and from there to a
 * place in a clip. After the match, candidates are first put to the earliest thing seen or heard
 * of them; once a clip is chosen, its frames and sounds are placed in it. Both steps read the same
 * moments and need the clock that their times were taken by. Nothing collected is changed here.
 */
#include "services/recording/moments/live_evidence.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"
#include "services/recording/video/video_clock.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::uint64_t farthest_evidence_ms = 16'000;

class ClipTimes {
public:
    ClipTimes(ClipWindow clip, const VideoClock& clock, const Json& segments)
        : clip_(clip), clock_(clock), segments_(segments) {}

    // Seconds from the start of the clip; nothing for what lies outside
    std::optional<double> place(std::uint64_t monotonic_ms) const {
        // The clock gives the game time, and the first segment that knows this game time gives the
        // place in the video. A time that the clock can't convert has no place.
        const auto game_time = game_time_at_monotonic(clock_, monotonic_ms);
        if (!game_time) return {};
        for (const Json& segment : segments_.items())
            if (const auto time = media_time_for_game_time(segment, *game_time)) {
                // The end doesn't belong to the clip: in one from 10 to 30, a time of 10 becomes
                // 0, and 30 is left out. Later segments aren't asked once one has answered.
                if (*time < clip_.start || *time >= clip_.end) return {};
                return *time - clip_.start;
            }
        return {};
    }

private:
    const ClipWindow clip_;
    // Held by reference, as the segments are, so both must outlive this object.
    const VideoClock& clock_;
    const Json& segments_;
};

// Compares the text itself, so equal pictures get one entry even if they were stored separately.
// The views point into the moment's frames, which must stay in place meanwhile.
std::size_t index_of(std::vector<std::string_view>& images, std::string_view image) {
    const auto known = std::ranges::find(images, image);
    // Taken before push_back, which may invalidate the iterator. For a new image it is the old
    // size, and so the index that the image gets.
    const auto index = static_cast<std::size_t>(known - images.begin());
    if (known == images.end()) images.push_back(image);
    return index;
}

}

std::optional<std::uint64_t> live_evidence_game_ms(const LiveMoment& moment, const VideoClock& clock) {
    std::vector<std::uint64_t> times;
    for (const LiveFrame& frame : moment.frames) times.push_back(frame.time_ms);
    for (const LiveAudio& audio : moment.audio) times.push_back(audio.start_ms);
    if (times.empty()) return {};
    const auto game_time = game_time_at_monotonic(clock, std::ranges::min(times));
    if (!game_time) return {};
    // A time before the start of the match becomes 0, as the result is unsigned.
    return static_cast<std::uint64_t>(std::max<std::int64_t>(rounded_i64(*game_time * 1000), 0));
}

void anchor_candidates_to_live_evidence(std::vector<MomentCandidate>& candidates, const LiveMoments& moments,
                                        const VideoClock& clock) {
    std::erase_if(candidates, [&](MomentCandidate& candidate) {
        const LiveMoment* moment = moments.find(candidate.key);
        const auto seen = moment ? live_evidence_game_ms(*moment, clock) : std::nullopt;
        // A distance of exactly 16 seconds still counts. A candidate at 600000 that was seen at
        // 590000 moves there; one seen at 583000 goes.
        if (!seen || !candidate.clip_target || ms_apart(*seen, candidate.at) > farthest_evidence_ms) return true;
        candidate.at = *seen;
        return false;
    });
}

int live_evidence_code(const LiveMoments& moments, const LiveMomentKey& key) {
    const LiveMoment* moment = moments.find(key);
    // Missing sounds add 2 and missing pictures add 1, so an unknown reminder gives 3.
    return (!moment || moment->audio.empty() ? 2 : 0) + (!moment || moment->frames.empty() ? 1 : 0);
}

Json live_tracks_for_moment(const LiveMoment& moment, ClipWindow clip, const VideoClock& clock, const Json& segments) {
    const ClipTimes times(clip, clock, segments);
    Json frames = Json::array(), audio = Json::array();
    std::vector<std::string_view> images;
    // Images are numbered only for frames inside the clip, so pictures that it doesn't show aren't
    // passed on.
    for (const LiveFrame& frame : moment.frames)
        if (const auto at = times.place(frame.time_ms))
            frames.push(Json::object({{"at", *at},
                                      {"rect", Json::Items(frame.rect.begin(), frame.rect.end())},
                                      {"image", index_of(images, *frame.image)}}));
    for (const LiveAudio& sound : moment.audio)
        if (const auto at = times.place(sound.start_ms))
            audio.push(
                Json::object({{"at", *at}, {"data", sound.data}, {"volume", sound.volume}, {"speech", sound.speech}}));
    if (frames.empty() && audio.empty()) return {};
    return Json::object({{"frames", std::move(frames)},
                         {"images", Json::Items(images.begin(), images.end())},
                         {"audio", std::move(audio)}});
}

}
