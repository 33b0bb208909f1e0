/*
 * Cuts one scene of a recorded match out of its film and returns it as JSON with the video inside.
 * make_scene_clip finds the scene and its clock, lets stretch_around_scene choose the seconds of
 * game time to show, converts them to video time and only then has cut_out run ffmpeg. The choice
 * rests on the time of the scene, the official events before it and the health recorded for the
 * player. Both times are plain seconds in the same type: the GameStretch that cut_out gets holds
 * video time.
 */
#include "services/recording/montage/scene_clip.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/work_folder.hpp"
#include "services/recording/lookup/recorded_samples.hpp"

namespace tarnivel::recording {

namespace {

// In seconds. They bound the stretch in game time, and make_scene_clip holds the length in the
// video against them again.
constexpr double longest_stretch = 20, shortest_stretch = 3;
constexpr const char* not_covered = "visual_clip_coverage_insufficient";
constexpr const char* not_extracted = "visual_video_extraction_failed";

// The first two places give milliseconds, the last one seconds. A sample that has none of them
// ends up at -1 and is refused below.
std::optional<HealthPoint> health_point(const Json& sample) {
    const auto ms = first_present_key(sample, {"gameTimeMs"}).as_f64(),
               ms_of_clock = sample["timeV2"]["gameTimeMs"].as_f64(), seconds = sample["gameTime"].as_f64();
    const Json& stats = sample["allGameData"]["activePlayer"]["championStats"];
    const auto now = stats["currentHealth"].as_f64(), full = stats["maxHealth"].as_f64();
    const double time = ms ? *ms / 1000 : ms_of_clock ? *ms_of_clock / 1000 : seconds.value_or(-1);
    // Asked this way round, a time that is not a number is refused too. A maximum of 0 must not
    // get to the division. With 450 of 1800 the point gets 0.25.
    if (!(time >= 0) || !now || !full || *full <= 0) return {};
    return HealthPoint{time, std::clamp(*now / *full, 0.0, 1.0)};
}

std::vector<HealthPoint> recorded_health(std::int64_t game_id) {
    constexpr std::size_t most_samples = 1200;
    std::vector<HealthPoint> points;
    // Samples without a usable time or health are passed over. The points stay in the order of the
    // lookup; stretch_around_scene sorts them.
    for (const Json& sample : live_client_samples_for_game(game_id, most_samples))
        if (const auto point = health_point(sample)) points.push_back(*point);
    return points;
}

// When the player began to lose health before the scene
std::optional<double> first_blow(std::span<const HealthPoint> health, double from) {
    constexpr double clear_loss = 0.08;
    // Only neighbours are compared, so health that falls by less than 0.08 from each sample to the
    // next is no blow. The answer is the time of the sample before the loss: 0.90 at 100 s and
    // 0.80 at 101 s give 100, even if `from` is 100.5.
    const auto blow = std::ranges::adjacent_find(health, [&](const HealthPoint& before, const HealthPoint& after) {
        return after.time >= from && before.health - after.health >= clear_loss;
    });
    return blow == health.end() ? std::nullopt : std::optional(blow->time);
}

// Takes the part in seconds of the video. The result is the bytes of an MP4 without sound, at most
// 10 MiB of them.
Result<std::string> cut_out(const Scope& scope, const VideoTools& tools, const fs::path& film, GameStretch part) {
    constexpr std::size_t most_bytes = 10 << 20;
    constexpr const char* file = "clip.mp4";
    const auto folder = WorkFolder::make();
    if (!folder) return fail("visual_temp_unavailable");
    // -ss and -t stand before -i, so ffmpeg seeks in the film and reads only that part of it. The
    // second scale rounds both sides down to even numbers, which yuv420p with libx264 needs: a
    // height of 719 becomes 718. As the callback always agrees, only the scope can end the work
    // early.
    const auto cut = tools.run(
        scope, folder->path(),
        {"-hide_banner",
         "-loglevel",
         "error",
         "-nostdin",
         "-filter_complex_threads",
         "1",
         "-protocol_whitelist",
         "file",
         "-f",
         "mov",
         "-ss",
         fmt::format("{:.6f}", part.start),
         "-t",
         fmt::format("{:.6f}", part.end - part.start),
         "-i",
         film.string(),
         "-vf",
         "scale=1280:720:force_original_aspect_ratio=decrease:flags=lanczos,scale=trunc(iw/2)*2:trunc(ih/2)*2",
         "-an",
         "-map_metadata",
         "-1",
         "-map_chapters",
         "-1",
         "-c:v",
         "libx264",
         "-preset",
         "veryfast",
         "-crf",
         "23",
         "-pix_fmt",
         "yuv420p",
         "-movflags",
         "+faststart",
         file},
        [] { return true; });
    if (!cut) return fail(not_extracted);
    auto clip = read_file(folder->path() / file, most_bytes);
    // Too large a clip has a code of its own; other read errors and an empty file count as a
    // failed extraction.
    if (!clip && clip.error().cause() == "too_large") return fail("visual_video_budget_exceeded");
    if (!clip || clip->empty()) return fail(not_extracted);
    return clip;
}

}

// A teamfight at 100 s in a recording from 0 to 1800 s ends at 104, may begin at 84 and begins at
// 86 for now. An official event at 85 asks for 82, which is held at 84, so 20 s are shown. Events
// and blows only ever move the start back.
std::optional<GameStretch> stretch_around_scene(double time, std::string_view kind, GameStretch recorded,
                                                std::span<const double> official_events,
                                                std::vector<HealthPoint> health) {
    const bool is_large = one_of(kind, {"teamfight", "objective"});
    const double lead = is_large ? 14 : 12, tail = is_large ? 4 : 3;
    // The earliest start is counted from the end that was already cut to the recording, so the
    // stretch can't get longer than 20 s.
    const double end = std::min(time + tail, recorded.end), earliest = std::max(end - longest_stretch, recorded.start);
    double start = std::max(time - lead, earliest);
    const auto begin_by = [&](double moment) { start = std::min(start, std::max(moment, earliest)); };

    // What happened up to `before` seconds ahead of the earliest start still counts, though the
    // stretch can't reach it: it then pulls the start back as far as allowed.
    const auto led_to_it = [&](double moment, double before) {
        return moment >= std::max(earliest - before, recorded.start) && moment <= time;
    };
    std::optional<double> first_event;
    for (const double event : official_events)
        if (led_to_it(event, 6)) first_event = std::min(event, first_event.value_or(event));
    if (first_event) begin_by(*first_event - 3);

    // The 4 s of margin leave first_blow a sample from before the earliest start, to compare with
    // the first one after it.
    std::erase_if(health, [&](const HealthPoint& point) { return !led_to_it(point.time, 4); });
    // first_blow compares neighbours, so the points must be in order of time.
    std::ranges::stable_sort(health, {}, &HealthPoint::time);
    if (const auto blow = first_blow(health, earliest)) begin_by(*blow - 2);

    // The difference is negative when the scene ends before the recording starts, which gives
    // nothing as well.
    return end - start >= shortest_stretch ? std::optional(GameStretch{start, end}) : std::nullopt;
}

Result<Json> make_scene_clip(const Scope& scope, const RecordedMatch& match, std::string_view scene_id,
                             std::span<const double> official_events) {
    const MatchPlayback playback = TRY(find_match_playback(match));
    const Json& scene = find_scene(playback.scenes, scene_id);
    const auto time = scene["game_time"].as_f64();
    if (!time) return fail("visual_scene_unavailable");
    const auto clock = clock_of_scene(scene);
    if (!clock) return fail("visual_clock_mapping_missing");
    const auto stretch = stretch_around_scene(*time, text_of(scene["type"]), {clock->start, clock->end},
                                              official_events, recorded_health(match.game_id));
    if (!stretch) return fail(not_covered);
    const auto start = clock->video_time(stretch->start), end = clock->video_time(stretch->end);
    if (!start || !end) return fail("visual_clock_mapping_missing");
    const double length = *end - *start;
    // The length is measured anew in video time, with half a second of tolerance at the top.
    // Values that are not numbers fail this test too.
    if (!(*start >= 0 && length >= shortest_stretch && length <= longest_stretch + 0.5)) return fail(not_covered);

    const auto film = playback.film_of(scene);
    if (!film) return fail("montage_recording_unavailable");
    // Finding the tools starts programs, so it waits until the scene, its clock and its film are
    // known to be there.
    const VideoTools tools = TRY(find_video_tools(scope));
    const std::string clip = TRY(cut_out(scope, tools, *film, {*start, *end}));
    // The start and end are game time, while durationSec is the length in the video. The hash is
    // that of the video's bytes, not of their base64 text.
    return Json::object({{"gameId", match.game_id},
                         {"sceneId", scene_id},
                         {"clipId", fmt::format("recorded-{}", scene_id)},
                         {"videoClip", Json::object({{"mimeType", "video/mp4"},
                                                     {"dataUrl", "data:video/mp4;base64," + to_base64(clip)},
                                                     {"sha256", sha256_hex(clip)},
                                                     {"startGameTimeSec", stretch->start},
                                                     {"endGameTimeSec", stretch->end},
                                                     {"durationSec", length},
                                                     {"viewMode", "player_recorded_window"},
                                                     {"visionMode", "unknown"}})}});
}

}
