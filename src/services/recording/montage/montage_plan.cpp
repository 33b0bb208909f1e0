/*
 * Turns the scenes a player chose into clips: a film, a start and end in its seconds, and a
 * caption. For each scene the film and its clock are found, a stretch of game time is chosen, cut
 * to what the clock covers and converted to video time. One scene that can't be shown fails the
 * whole plan.
 */
#include "services/recording/montage/montage_plan.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::recording {

namespace {

// As the list of scenes names it, too
std::string_view caption_key(const Json& scene, const Json& reviewed) {
    // A tag from the manifest goes before the scene's own type. Kills of several kinds share one
    // caption, unless the player was only a helper; unknown tags become "moment".
    const auto judged = reviewed["tag_code"].as_text();
    const std::string_view tag = judged ? *judged : text_of(scene["type"]);
    if (one_of(tag, {"kill", "multikill", "objective_setup"}))
        return reviewed["anchor"]["part"].as_text() == "helper" ? "assist" : "kill";
    return one_of(tag, {"death", "baron", "dragon", "herald", "teamfight", "objective", "repeat_death",
                        "shutdown_death", "allied_shutdown_death"})
               ? tag
               : "moment";
}

std::string caption_of(double time, std::string_view key, bool in_english) {
    return fmt::format("{}  {}", format_game_clock(time),
                       native_text(in_english ? "en-US" : "zh-CN", fmt::format("montage.scene.{}", key)));
}

struct Stretch {
    double start = 0, end = 0;
};

// Where the film shows what it has of that part of the match; nothing when it is too short or too long.
std::optional<Stretch> in_video(const SceneClock& clock, Stretch game) {
    // Cuts the stretch to the scene's clock before converting it. With a clock from 100 to 165, a
    // wish for 99 to 104 becomes 100 to 104. The length is then measured in video time, and an end
    // before the start fails as too short.
    const auto start = clock.video_time(std::max({game.start, clock.start, 0.0})),
               end = clock.video_time(std::min(game.end, clock.end));
    if (!start || !end || *start < 0) return {};
    const double length = *end - *start;
    return length >= shortest_clip && length <= longest_clip ? std::optional(Stretch{*start, *end}) : std::nullopt;
}

std::optional<Stretch> around(const SceneClock& clock, double moment, const MontageOptions& options) {
    constexpr Seconds most{30, 25};
    const Seconds usual = options.full_fight ? around_fight : around_moment;
    // Each side falls back by itself: with only seconds_before set to 10, a plain moment at 200
    // gets 190 to 202.
    const double before = options.seconds_before.value_or(usual.before),
                 after = options.seconds_after.value_or(usual.after);
    // Values beyond the limits are refused and not clamped, so the player never gets a clip other
    // than the one asked for. NaN fails these comparisons as well.
    const bool can_be = moment >= clock.start && moment <= clock.end && before >= 0 && before <= most.before &&
                        after >= 0 && after <= most.after;
    return can_be ? in_video(clock, {moment - before, moment + after}) : std::nullopt;
}

std::optional<MontageClip> clip_of(const Json& scene, const Json& reviewed, const MatchPlayback& playback,
                                   const MontageOptions& options, bool in_english) {
    const auto moment = json_finite_f64(scene["game_time"]), length = json_finite_f64(scene["video_duration_sec"]);
    const auto clock = clock_of_scene(scene);
    auto film = playback.film_of(scene);
    const bool is_shown = film && scene["video_purpose"].as_text() == "user_playback_only";
    if (!is_shown || !moment || *moment < 0 || !length || !clock) return {};
    // A window of the player's own replaces the padding altogether and needn't contain the moment.
    // The caption still names the moment's time. If a scene has several windows, the first counts.
    const auto own =
        std::ranges::find(options.windows, text_of(scene["scene_id"]), &MontageOptions::SceneWindow::scene);
    const auto part =
        own == options.windows.end() ? around(*clock, *moment, options) : in_video(*clock, {own->start, own->end});
    // The clock may reach further than the video itself, so the end is held against the video's
    // length, too.
    if (!part || part->end > *length) return {};
    return MontageClip{caption_of(*moment, caption_key(scene, reviewed), in_english), *std::move(film), part->start,
                       part->end};
}

}

Result<std::vector<MontageClip>> plan_montage_clips(const MatchPlayback& playback, const Json& manifest,
                                                    const MontageOptions& options, bool in_english) {
    std::vector<MontageClip> clips;
    // Clips follow the order of the ids, and an id given twice makes two clips. A scene the
    // manifest doesn't know yields null there and is captioned by its own type.
    for (const std::string& id : options.scenes) {
        const Json& scene = find_scene(playback.scenes, id);
        if (scene.is_null()) return fail("montage_invalid_clips");
        auto clip = clip_of(scene, find_scene(manifest["scenes"], id), playback, options, in_english);
        if (!clip) return fail("montage_clip_clock_unavailable");
        clips.push_back(*std::move(clip));
    }
    return clips;
}

}
