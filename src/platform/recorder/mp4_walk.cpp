#include "platform/recorder/mp4_walk.hpp"
#include "base/core/text.hpp"

namespace tarnivel::recorder {

namespace {

constexpr int deepest = 9;
constexpr std::uint32_t isnt_key = 0x10000;

// A full box begins with its version and its flags.
int version_of(std::string_view payload) { return static_cast<unsigned char>(payload[0]); }
std::uint32_t flags_of(std::string_view payload) { return u32_at(payload, 0) & 0xffff; }

std::uint64_t saturating_product(std::uint64_t a, std::uint32_t count) {
    return count && a > std::numeric_limits<std::uint64_t>::max() / count ? std::numeric_limits<std::uint64_t>::max()
                                                                          : a * count;
}

struct Run {
    std::uint32_t flags = 0, count = 0;
    std::string bytes;

    bool has(std::uint32_t flag) const { return flags & flag; }
    std::size_t header_size() const { return 8u + (has(0x1) ? 4 : 0) + (has(0x4) ? 4 : 0); }
    std::size_t record_size() const {
        std::size_t size = 0;
        for (const std::uint32_t field : {0x100u, 0x200u, 0x400u, 0x800u}) size += has(field) ? 4 : 0;
        return size;
    }
    // The sum of a field that all samples have, or so many times what holds for those without it.
    std::uint64_t total(std::uint32_t field, std::size_t offset, std::uint32_t otherwise) const {
        if (!has(field)) return saturating_product(otherwise, count);
        std::uint64_t sum = 0;  // of 32-bit numbers, fewer than 2^32
        for (std::size_t i = 0; i < count; ++i) sum += u32_at(bytes, header_size() + i * record_size() + offset);
        return sum;
    }
    std::uint32_t first_flags(std::uint32_t otherwise) const {
        if (has(0x4)) return u32_at(bytes, header_size() - 4);
        if (!has(0x400)) return otherwise;
        return u32_at(bytes, header_size() + (has(0x100) ? 4 : 0) + (has(0x200) ? 4 : 0));
    }
};

}

Result<> Mp4Walk::run() {
    for (std::uint64_t at = 0; at < file_.size();) {
        const auto box = file_.box_at(at, file_.size());
        if (!box) return end_at_prefix(box.error());
        has_type = has_type || box->type == "ftyp";
        has_index = has_index || box->type == "mfra";
        if (box->type == "moov") TRY(read_movie(*box));
        if (box->type == "moof")
            if (const auto read = read_fragment(*box); !read) return end_at_prefix(read.error());
        if (box->type == "mdat")
            if (const auto read = read_media(*box); !read) return end_at_prefix(read.error());
        at = box->end;
    }
    if (pending_) return end_at_prefix(invalid_video("missing_media_data").error());
    return {};
}

// What came before the fault may be a file of its own.
Result<> Mp4Walk::end_at_prefix(Error otherwise) {
    if (!has_type || !movie || !has_complete_fragment || !has_media || !video_samples || !last_complete_end)
        return std::unexpected(std::move(otherwise));
    is_cut_off = true;
    return {};
}

Result<> Mp4Walk::read_movie(const Mp4Box& box) {
    movie = box;
    return file_.each_child(box, [&](const Mp4Box& child) -> Result<> {
        if (child.type == "mvhd") return read_movie_header(child);
        if (child.type == "mvex")
            return file_.each_child(child, [&](const Mp4Box& each) { return read_fragment_defaults(each); });
        if (child.type == "trak") return read_track(child);
        return {};
    });
}

Result<> Mp4Walk::read_movie_header(const Mp4Box& box) {
    const int version = version_of(TRY(file_.payload(box, 1)));
    if (version > 1) return invalid_video("unsupported_mvhd_version");
    const std::string bytes = TRY(file_.payload(box, version ? 32 : 20));
    movie_timescale = u32_at(bytes, version ? 20 : 12);
    movie_duration = version ? u64_at(bytes, 24) : u32_at(bytes, 16);
    return {};
}

Result<> Mp4Walk::read_fragment_defaults(const Mp4Box& box) {
    if (box.type == "mehd") {
        const int version = version_of(TRY(file_.payload(box, 1)));
        if (version == 0) fragment_duration = u32_at(TRY(file_.payload(box, 8)), 4);
        if (version == 1) fragment_duration = u64_at(TRY(file_.payload(box, 12)), 4);
    }
    if (box.type == "trex") {
        const std::string bytes = TRY(file_.payload(box, 24));
        Mp4Track& track = tracks[u32_at(bytes, 4)];
        track.default_duration = u32_at(bytes, 12);
        track.default_size = u32_at(bytes, 16);
        track.default_flags = u32_at(bytes, 20);
    }
    return {};
}

Result<> Mp4Walk::read_track(const Mp4Box& box) {
    Mp4Track track;
    TRY(read_track_boxes(box, track, 0));
    if (track.is_video) {
        stored_video_samples = std::max<std::uint64_t>(stored_video_samples, track.sample_count);
        if (track.id && !video_track) video_track = track.id;
    }
    if (track.is_audio) {
        stored_audio_samples = std::max<std::uint64_t>(stored_audio_samples, track.sample_count);
        if (track.id && !audio_track) audio_track = track.id;
    }
    if (track.id) tracks[track.id] = track;
    return {};
}

Result<> Mp4Walk::read_track_boxes(const Mp4Box& parent, Mp4Track& track, int depth) {
    if (depth >= deepest) return invalid_video("box_depth_exceeded");
    return file_.each_child(parent, [&](const Mp4Box& box) -> Result<> {
        if (one_of(box.type, {"mdia", "minf", "stbl"})) return read_track_boxes(box, track, depth + 1);
        if (one_of(box.type, {"tkhd", "mdhd"})) {
            const int version = version_of(TRY(file_.payload(box, 1)));
            if (version > 1) return {};
            const std::string bytes = TRY(file_.payload(box, version ? 24 : 16));
            if (box.type == "tkhd") track.id = u32_at(bytes, version ? 20 : 12);
            if (box.type == "mdhd") track.timescale = u32_at(bytes, version ? 20 : 12);
        }
        if (one_of(box.type, {"hdlr", "stsz", "stz2"})) {
            const std::string bytes = TRY(file_.payload(box, 12));
            if (box.type != "hdlr") track.sample_count = std::max(track.sample_count, u32_at(bytes, 8));
            if (box.type == "hdlr" && bytes.ends_with("vide")) track.is_video = true;
            if (box.type == "hdlr" && bytes.ends_with("soun")) track.is_audio = true;
        }
        return {};
    });
}

Result<> Mp4Walk::read_fragment(const Mp4Box& box) {
    if (pending_) return invalid_video("moof_without_mdat");
    pending_ = Fragment{.start = box.start};
    std::uint32_t position = 0;
    return file_.each_child(box, [&](const Mp4Box& child) -> Result<> {
        return child.type == "traf" ? read_track_part(child, ++position) : Result<>();
    });
}

Result<> Mp4Walk::read_track_part(const Mp4Box& box, std::uint32_t position) {
    std::optional<TrackPart> part;
    TRY(file_.each_child(box, [&](const Mp4Box& child) -> Result<> {
        if (child.type == "tfhd") part = TRY(read_part_header(child, position));
        if (child.type == "tfdt" && part) {
            const int version = version_of(TRY(file_.payload(child, 1)));
            const std::string bytes = TRY(file_.payload(child, version ? 12 : 8));
            part->time = version ? u64_at(bytes, 4) : u32_at(bytes, 4);
        }
        return child.type == "trun" && part ? read_run(child, *part) : Result<>();
    }));
    if (part) pending_->parts.push_back(*part);
    return {};
}

Result<Mp4Walk::TrackPart> Mp4Walk::read_part_header(const Mp4Box& box, std::uint32_t position) {
    const std::string bytes = TRY(file_.payload(box, std::min<std::uint64_t>(box.end - box.payload, 40)));
    if (bytes.size() < 8) return invalid_video("truncated_box_payload");
    TrackPart part{.track = u32_at(bytes, 4), .position = position};
    if (const auto track = tracks.find(part.track); track != tracks.end()) {
        part.time = track->second.end_time;
        part.defaults = {track->second.default_duration, track->second.default_size, track->second.default_flags};
    }
    const std::uint32_t flags = flags_of(bytes);
    std::size_t at = 8;
    const auto take = [&](std::uint32_t flag, std::size_t size) -> Result<std::optional<std::uint64_t>> {
        if (!(flags & flag)) return std::nullopt;
        if (bytes.size() < at + size) return invalid_video("truncated_box_payload");
        at += size;
        return size == 8 ? u64_at(bytes, at - size) : u32_at(bytes, at - size);
    };
    part.base = TRY(take(0x1, 8));
    TRY(take(0x2, 4));
    for (const auto& [flag, value] : {std::pair{0x8u, &part.defaults.duration}, std::pair{0x10u, &part.defaults.size},
                                      std::pair{0x20u, &part.defaults.flags}})
        if (const auto given = TRY(take(flag, 4))) *value = static_cast<std::uint32_t>(*given);
    return part;
}

Result<> Mp4Walk::read_run(const Mp4Box& box, TrackPart& part) {
    Run run { .bytes = TRY(file_.payload(box, 8)) };
    run.flags = flags_of(run.bytes);
    run.count = u32_at(run.bytes, 4);
    run.bytes = TRY(file_.payload(box, run.header_size() + run.record_size() * run.count));

    const std::uint64_t duration = run.total(0x100, 0, part.defaults.duration);
    const std::uint64_t size = run.total(0x200, run.has(0x100) ? 4 : 0, part.defaults.size);
    if (run.count && !part.begins_with_key) part.begins_with_key = !(run.first_flags(part.defaults.flags) & isnt_key);
    part.duration = saturating_sum(part.duration, duration);
    if (run.has(0x1) && size) TRY(add_data(part, static_cast<std::int32_t>(u32_at(run.bytes, 8)), size));
    if (part.track == video_track) {
        pending_->video_samples = saturating_sum(pending_->video_samples, run.count);
        pending_->video_duration = saturating_sum(pending_->video_duration, duration);
    } else if (part.track == audio_track) {
        pending_->audio_samples = saturating_sum(pending_->audio_samples, run.count);
    }
    return {};
}

Result<> Mp4Walk::add_data(const TrackPart& part, std::int32_t offset, std::uint64_t size) {
    const __int128 start = static_cast<__int128>(part.base.value_or(pending_->start)) + offset, end = start + size;
    if (start < 0 || end > std::numeric_limits<std::uint64_t>::max()) return invalid_video("invalid_trun_offset");
    DataRange range{static_cast<std::uint64_t>(start), static_cast<std::uint64_t>(end)};
    if (pending_->data)
        range = {std::min(range.start, pending_->data->start), std::max(range.end, pending_->data->end)};
    pending_->data = range;
    return {};
}

Result<> Mp4Walk::read_media(const Mp4Box& box) {
    const bool filled = box.payload < box.end;
    if (!pending_) {
        has_media = has_media || filled;
        return {};
    }
    const Fragment fragment = *std::exchange(pending_, std::nullopt);
    const auto& data = fragment.data;
    if (!filled || (data && (data->start < box.payload || data->end > box.end)))
        return invalid_video("incomplete_fragment_mdat");
    complete(fragment, box.end);
    return {};
}

void Mp4Walk::complete(const Fragment& fragment, std::uint64_t end) {
    has_media = has_complete_fragment = true;
    last_complete_end = end;
    video_samples = saturating_sum(video_samples, fragment.video_samples);
    audio_samples = saturating_sum(audio_samples, fragment.audio_samples);
    video_duration = saturating_sum(video_duration, fragment.video_duration);
    for (const TrackPart& part : fragment.parts) {
        std::uint64_t& known = tracks[part.track].end_time;
        known = std::max(known, saturating_sum(part.time, part.duration));
        if (part.track == video_track && part.begins_with_key == true)
            entries.push_back({part.time, fragment.start, part.position});
    }
}

}
