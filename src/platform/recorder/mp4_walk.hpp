#pragma once
#include <algorithm>
#include <limits>
#include <map>
#include <optional>
#include <vector>
#include "platform/recorder/mp4_boxes.hpp"

namespace tarnivel::recorder {

struct Mp4Track {
    std::uint32_t id = 0;
    std::uint32_t timescale = 0;
    std::uint32_t sample_count = 0;
    std::uint32_t default_duration = 0;
    std::uint32_t default_size = 0;
    std::uint32_t default_flags = 0;
    std::uint64_t end_time = 0;  // of its complete fragments, in its own timescale
    bool is_video = false;
    bool is_audio = false;
};

// A place where playing can begin: a complete fragment whose first picture needs no other.
struct Mp4Entry {
    std::uint64_t time = 0;
    std::uint64_t fragment = 0;
    std::uint32_t track_part = 1;  // which of the fragment's "traf" boxes
};

struct DefaultOf {
    std::uint32_t duration = 0, size = 0, flags = 0;
};

inline std::uint64_t saturating_sum(std::uint64_t a, std::uint64_t b) {
    return b > std::numeric_limits<std::uint64_t>::max() - a ? std::numeric_limits<std::uint64_t>::max() : a + b;
}

// Goes through a whole file once and keeps what its boxes say.
class Mp4Walk {
public:
    explicit Mp4Walk(Mp4Reader& file) : file_(file) {}
    Result<> run();

    std::map<std::uint32_t, Mp4Track> tracks;
    std::vector<Mp4Entry> entries;
    std::optional<std::uint32_t> video_track, audio_track;
    std::uint64_t stored_video_samples = 0, stored_audio_samples = 0;        // of the movie box
    std::uint64_t video_samples = 0, audio_samples = 0, video_duration = 0;  // of the complete fragments
    std::uint32_t movie_timescale = 0;
    std::uint64_t movie_duration = 0, fragment_duration = 0;
    std::uint64_t last_complete_end = 0;
    std::optional<Mp4Box> movie;
    bool has_type = false, has_media = false, has_complete_fragment = false, has_index = false;
    bool is_cut_off = false;  // what follows the last complete fragment isn't whole

private:
    struct DataRange {
        std::uint64_t start = 0, end = 0;
    };
    struct TrackPart {
        std::uint32_t track = 0, position = 0;
        std::uint64_t time = 0, duration = 0;
        DefaultOf defaults;
        std::optional<std::uint64_t> base;
        std::optional<bool> begins_with_key;  // known once there is a sample
    };
    struct Fragment {
        std::uint64_t start = 0;
        std::optional<DataRange> data;
        std::uint64_t video_samples = 0, audio_samples = 0, video_duration = 0;
        std::vector<TrackPart> parts;
    };

    Result<> end_at_prefix(Error otherwise);
    Result<> read_movie(const Mp4Box& box);
    Result<> read_movie_header(const Mp4Box& box);
    Result<> read_fragment_defaults(const Mp4Box& box);
    Result<> read_track(const Mp4Box& box);
    Result<> read_track_boxes(const Mp4Box& parent, Mp4Track& track, int depth);
    Result<> read_fragment(const Mp4Box& box);
    Result<> read_track_part(const Mp4Box& box, std::uint32_t position);
    Result<TrackPart> read_part_header(const Mp4Box& box, std::uint32_t position);
    Result<> read_run(const Mp4Box& box, TrackPart& part);
    Result<> add_data(const TrackPart& part, std::int32_t offset, std::uint64_t size);
    Result<> read_media(const Mp4Box& box);
    void complete(const Fragment& fragment, std::uint64_t end);

    Mp4Reader& file_;
    std::optional<Fragment> pending_;
};

}
