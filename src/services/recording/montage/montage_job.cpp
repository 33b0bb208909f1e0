/*
 * Renders a planned list of clips into one video and puts it at the wanted place only when it has
 * turned out as planned. The work runs in one direction: test the clips, look for sound in the
 * films, write captions into a work folder, run ffmpeg there, examine the result, copy it out.
 * Cancelling is noticed between these steps, during rendering and just before the target file is
 * replaced. Lower-level failures of writing, rendering and copying are turned into the job's own
 * codes.
 */
#include "services/recording/montage/montage_job.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/core/atomic_copy.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/full_disk.hpp"
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/work_folder.hpp"
#include "services/recording/montage/montage_script.hpp"

namespace tarnivel::recording {

namespace {

constexpr const char* was_cancelled = "montage_cancelled";

// Twelve clips of 30 seconds just fit, as they make 360; seven of 60 don't. Overlaps by
// crossfading aren't subtracted. The negated condition refuses NaN, too.
bool can_be_joined(std::span<const MontageClip> clips) {
    constexpr std::size_t most = 12;
    constexpr double longest = 360;
    double total = 0;
    for (const MontageClip& clip : clips) {
        const double length = clip.end - clip.start;
        if (!(clip.start >= 0 && length >= shortest_clip && length <= longest_clip)) return false;
        total += length;
    }
    return !clips.empty() && clips.size() <= most && total <= longest;
}

// A set, so that a film used by several clips is examined once.
std::set<fs::path> films_of(std::span<const MontageClip> clips) {
    std::set<fs::path> films;
    for (const MontageClip& clip : clips) films.insert(clip.film);
    return films;
}

bool has_stream(const Json& video, const auto& test) { return std::ranges::any_of(video["streams"].items(), test); }

bool is_as_planned(const Json& video, const MontageOptions& options, double length) {
    constexpr double allowed = 0.25;
    const auto [width, height] = montage_size(options);
    const auto told = json_f64_or_text(video["format"]["duration"]);
    // The length may differ by a quarter of a second: a plan of 10 seconds accepts 9.75 to 10.25.
    return told && std::abs(*told - length) <= allowed && has_stream(video, [&](const Json& stream) {
               return stream["codec_name"] == "h264" && stream["width"].as_i64() == width &&
                      stream["height"].as_i64() == height;
           });
}

// ffmpeg adds to its report twice a second.
std::optional<double> seconds_done(const fs::path& report) {
    // The line break in front keeps the key from matching inside another one. Searching from the
    // end finds the latest entry: "out_time_us=2500000" gives 2.5 seconds. Without an entry or a
    // readable number there is no answer, and render counts that as 0.
    constexpr std::string_view key = "\nout_time_us=";
    const std::string text = read_file(report).value_or("");
    const std::size_t last = text.rfind(key);
    if (last == text.npos) return {};
    const std::string_view rest = std::string_view(text).substr(last + key.size());
    const auto us = parse_i64(rest.substr(0, rest.find('\n')));
    return us ? std::optional(static_cast<double>(*us) / 1e6) : std::nullopt;
}

Result<> write_captions(const fs::path& folder, const VideoTools& tools, std::span<const MontageClip> clips) {
    // Has to exist before the copy is tried, for it tells a full disk from a font that can't be
    // had.
    const FullDiskWatch disk;
    if (!replace_with_copy(folder / caption_font, tools.font))
        return fail(disk.was_full() ? "montage_temp_unavailable" : "montage_font_unavailable");
    for (std::size_t i = 0; i < clips.size(); ++i)
        if (!replace_file(folder / caption_file(i), clips[i].caption)) return fail("montage_temp_unavailable");
    return {};
}

Result<> render(const Scope& scope, const VideoTools& tools, const fs::path& folder, const MontageScript& script,
                const MontageJob& job) {
    constexpr double almost = 0.99;  // the rest is for checking it
    // Below zero, so that the first report of 0 gets through. Later ones are passed on only when
    // they are higher, so progress never runs backwards even if a report is read half-written.
    double told = -1;
    const auto ended = tools.run(scope, folder, script.arguments, [&] {
        // The length can't be zero here, because can_be_joined has refused clips shorter than a
        // second.
        const double done = std::clamp(seconds_done(folder / progress_file).value_or(0) / script.length, 0.0, almost);
        if (done > told) job.report_progress(done);
        told = std::max(told, done);
        return job.is_wanted();
    });
    if (ended) return {};
    constexpr std::uint64_t too_little = 1 << 20;
    // When the free space can't be found out, it counts as enough and nothing is noted.
    if (available_disk_space(folder).value_or(too_little) < too_little) FullDiskWatch::note();
    const std::string& why = ended.error().cause();
    return fail(why == cancelled       ? was_cancelled
                : why == "not_started" ? "montage_ffmpeg_unavailable"
                                       : "montage_encode_failed");
}

}

Result<Json> run_montage_job(const Scope& scope, const VideoTools& tools, const MontageJob& job) {
    if (!can_be_joined(job.clips)) return fail("montage_invalid_clips");
    const auto check_wanted = [&]() -> Result<> {
        if (!scope.check() || !job.is_wanted()) return fail(was_cancelled);
        return {};
    };
    const auto describe = [&](const fs::path& video) {
        auto description = tools.describe(scope, video);
        // Once the scope has ended, the job counts as cancelled, whatever came of the description.
        return scope.check() ? std::move(description) : fail(was_cancelled);
    };
    bool has_sound = !job.options.mute;
    // Joining needs sound from all clips or from none, so one film without it makes the whole
    // video silent. The films are described even for a muted video, and one that can't be
    // described ends the job.
    for (const fs::path& film : films_of(job.clips))
        has_sound &=
            has_stream(TRY(describe(film)), [](const Json& stream) { return stream["codec_type"] == "audio"; });
    const auto folder = WorkFolder::make();
    if (!folder) return fail("montage_temp_unavailable");
    if (job.options.show_caption) TRY(write_captions(folder->path(), tools, job.clips));
    TRY(check_wanted());

    const MontageScript script = montage_script(job.clips, job.options, has_sound);
    TRY(render(scope, tools, folder->path(), script, job));
    const fs::path made = folder->path() / montage_file;
    Json video = TRY(describe(made));
    // Compares with the script's length, which allows for whole frames and crossfades, and not
    // with the sum of the clips.
    if (!is_as_planned(video, job.options, script.length)) return fail("montage_output_invalid");

    // Asks once more at the last moment, so that a job cancelled during the copy leaves the target
    // as it was.
    if (const auto kept = replace_with_copy(job.file, made, {.before_replacing = check_wanted}); !kept)
        return fail(kept.error().cause() == was_cancelled ? was_cancelled : "montage_output_unavailable");
    job.report_progress(1);
    return video;
}

}
