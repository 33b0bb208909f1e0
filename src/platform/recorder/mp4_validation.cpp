#include "platform/recorder/mp4_validation.hpp"
#include <cmath>
#include "platform/recorder/mp4_repair.hpp"
#include "platform/recorder/mp4_walk.hpp"
#include "platform/recorder/picture_order.hpp"

namespace tarnivel::recorder {

namespace {

constexpr std::uint64_t smallest_file = 24;

std::uint32_t capped(std::uint64_t count) {
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(count, std::numeric_limits<std::uint32_t>::max()));
}

double duration_of(const Mp4Walk& file) {
    if (file.video_track && file.video_duration)
        if (const std::uint32_t timescale = file.tracks.at(*file.video_track).timescale)
            return static_cast<double>(file.video_duration) / timescale;
    if (!file.movie_timescale) return 0;
    return static_cast<double>(std::max(file.movie_duration, file.fragment_duration)) / file.movie_timescale;
}

Result<PlaybackMp4Summary> summary_of(const Mp4Walk& file, std::uint64_t size) {
    if (!file.has_type || !file.movie) return invalid_video("missing_required_boxes");
    if (!file.has_media) return invalid_video("missing_media_data");
    const std::uint64_t video = saturating_sum(file.stored_video_samples, file.video_samples);
    if (!video) return invalid_video("missing_video_samples");
    const double duration = duration_of(file);
    if (!(duration > 0) || !std::isfinite(duration)) return invalid_video("invalid_movie_duration");
    const std::uint64_t audio = saturating_sum(file.stored_audio_samples, file.audio_samples);
    const std::uint64_t valid = file.is_cut_off ? file.last_complete_end : size;
    return PlaybackMp4Summary{.duration_seconds = duration,
                              .valid_length = valid,
                              .video_sample_count = capped(video),
                              .audio_sample_count = capped(audio),
                              .fragmented = file.has_complete_fragment,
                              .has_audio_samples = file.audio_track && audio,
                              .needs_truncation = valid < size};
}

Result<> cut_to(const std::filesystem::path& file, std::uint64_t size) {
    const auto editor = FileEditor::open(file);
    if (!editor) return failed_step("repair_open", editor.error());
    if (const auto cut = editor->set_size(size); !cut) return failed_step("repair_truncate", cut.error());
    if (const auto kept = editor->flush_to_disk(); !kept) return failed_step("repair_sync", kept.error());
    return {};
}

}

Result<PlaybackMp4Summary> validate_playback_mp4(const std::filesystem::path& file) {
    Mp4Reader reader = TRY(Mp4Reader::open(file));
    if (reader.size() < smallest_file) return invalid_video("file_too_small");
    Mp4Walk walk(reader);
    TRY(walk.run());
    return summary_of(walk, reader.size());
}

Result<PlaybackMp4Summary> validate_and_repair_playback_mp4(const std::filesystem::path& file) {
    PlaybackMp4Summary summary = TRY(validate_playback_mp4(file));
    if (summary.fragmented && summary.needs_truncation) {
        TRY(cut_to(file, summary.valid_length));
        summary = TRY(validate_playback_mp4(file));
    }
    if (summary.fragmented) {
        TRY(complete_fragmented_file(file));
        summary = TRY(validate_playback_mp4(file));
    }
    TRY(fix_picture_order(file));
    return summary;
}

}
