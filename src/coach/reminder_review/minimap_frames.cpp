/*
 * Turns minimap positions into review frames, from the track files first and from the video's
 * backfill only where neither samples nor track gave anything. Both ways go through Samples, which
 * finds the sample a sight belongs to, Teams, which makes icons with side and lane, and frame_of,
 * which joins the two. Samples and the merge rely on match.frames being in time order.
 * read_match_with_minimap has to run before take_minimap_of_video, because has_minimap_track tells
 * the latter to leave the match alone.
 */
#include "coach/reminder_review/minimap_frames.hpp"
#include <algorithm>
#include <cmath>
#include <fstream>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_projection.hpp"
#include "base/game/live_match.hpp"
#include "base/game/map_places.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/minimap_icons.hpp"
#include "services/recording/minimap/backfill_results.hpp"
#include "services/recording/minimap/track_lines.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::coach {

namespace {

// Limits the frames taken from the tracks and also the merged match.
constexpr std::size_t most_frames = 12'000;
constexpr std::uint64_t between_frames_ms = 950;

// Who plays for whom, by champion
class Teams {
public:
    // When the own team is unknown, sides_ stays empty, so every icon comes out null and
    // are_all_known() is false.
    explicit Teams(const ReviewFrame& frame) {
        const LiveMatch match = read_live_match(frame.snapshot);
        is_order_ = match.own_team == Team::order;
        if (match.own_team == Team::unknown) return;
        for (const LivePlayer& player : match.players)
            if (match.player(player.champion) == &player)  // else nobody can tell whose icon it is
                sides_.emplace(player.champion, match.is_ally(player) ? "ally" : "enemy");
        // A player who was skipped above leaves a gap here: nine sides for ten players are not
        // all.
        are_all_known_ = !sides_.empty() && sides_.size() == match.players.size();
    }

    bool are_all_known() const { return are_all_known_; }

    std::string_view side_of(std::string_view champion) const {
        const auto found = sides_.find(champion_key_from_alias(champion));
        return found == sides_.end() ? std::string_view() : found->second;
    }

    // The place of a champion as the sidecar tells it; null when nobody plays him.
    Json icon(std::string_view champion, MapPoint at, double confidence) const {
        const std::string_view side = side_of(champion);
        if (side.empty()) return {};
        Json icon = Json::object({{"champion", champion},
                                  {"champion_key", champion},
                                  {"team", side},
                                  {"confidence", confidence},
                                  {"bindingAuthority", "official_roster_unique_token"},
                                  {"game_coord", Json::object({{"x", at.x}, {"y", at.y}, {"xy_valid", true}})}});
        // A point without a place name counts as lane, so it still gets its chance of a
        // projection.
        const std::string_view place = map_place_name(at, is_order_).value_or("lane");
        const bool may_be_in_lane = place.ends_with("lane") || place.ends_with("river");
        if (const auto lane = may_be_in_lane && !is_in_base(at) ? nearest_lane_projection(at) : std::nullopt) {
            icon.set("lane_region", lane->lane);
            // A champion 3000 along a lane of length 12000 has progress 0.25. The clamp keeps a
            // projection beyond the ends within 0 to 1.
            icon.set("semantic",
                     Json::object({{"progress", std::clamp(lane->at.along / length_of(lane->lane), 0.0, 1.0)}}));
        }
        return icon;
    }

private:
    // Both coordinates must lie in the corner: (2000, 2600) is in a base, (2000, 2700) is not.
    static bool is_in_base(MapPoint at) { return std::max(at.x, at.y) <= 2600 || std::min(at.x, at.y) >= 12200; }

    static double length_of(std::string_view lane) {
        const auto path = lane_path(lane);
        double length = 0;
        for (std::size_t i = 1; i < path.size(); ++i) length += distance(path[i - 1], path[i]);
        return length;
    }

    // The values are views of string literals, so they outlive the match that the constructor
    // read.
    std::map<std::string, std::string_view, std::less<>> sides_;
    bool is_order_ = false, are_all_known_ = false;
};

// Finds the sample that was taken just before a moment. The moments come in their order.
class Samples {
public:
    // Keeps only a reference, so the frames must outlive this object and stay unchanged while it
    // is in use.
    explicit Samples(const std::vector<ReviewFrame>& frames) : frames_(frames) {}

    const ReviewFrame* before(double game_time) {
        constexpr double holds = 3;
        while (next_ < frames_.size() && frames_[next_].game_time <= game_time) ++next_;
        // With samples at 10, 12 and 20, the moment 14.5 gets the one at 12, while 16 gets null
        // because four seconds are too many. The cursor doesn't go back: once 20 was asked for, 19
        // gets null too.
        const ReviewFrame* last = next_ ? &frames_[next_ - 1] : nullptr;
        return last && game_time >= last->game_time && game_time - last->game_time <= holds ? last : nullptr;
    }

private:
    const std::vector<ReviewFrame>& frames_;
    std::size_t next_ = 0;
};

struct MapSight {
    double game_time = 0;
    std::uint64_t at_ms = 0;
    std::string_view source;
    std::uint64_t generation = 0;
    std::string frame_id;
    Json icons;
};
ReviewFrame frame_of(const ReviewFrame& sample, MapSight sight) {
    constexpr std::uint64_t holds_ms = 2500;
    // All that isn't replaced below, such as the snapshot, stays as old as the sample, which may
    // be up to three seconds.
    ReviewFrame frame = sample;
    frame.game_time = sight.game_time;
    frame.observed_at_ms = sight.at_ms;
    Json seen = Json::object({{"availability", Json::object({{"usable", true}})},
                              {"sourceInstanceId", sight.source},
                              {"sourceGeneration", sight.generation},
                              {"sourceFrameId", sight.frame_id},
                              {"sourceGameTimeSec", sight.game_time},
                              {"observedAtMs", sight.at_ms},
                              {"generatedAtMs", sight.at_ms},
                              {"ageMs", 0},
                              {"freshForMs", holds_ms},
                              {"minimap_positions", std::move(sight.icons)}});
    // The whole of seen is replaced, so the sample's waves would be lost without this.
    if (const Json* waves = sample.seen->find("minimap_waves")) seen.set("minimap_waves", *waves);
    frame.seen = std::move(seen);
    return frame;
}

std::vector<ReviewFrame> frames_of_track(const ReviewedMatch& match, const recording::ReminderSources& sources,
                                         const Scope& scope) {
    // Needs at least one frame, as front() of an empty vector is undefined.
    const Teams teams(match.frames.front());
    Samples samples(match.frames);
    std::vector<ReviewFrame> frames;
    std::optional<std::uint64_t> last_ms;
    for (const auto& [file, session] : sources.minimap_tracks) {
        std::error_code unknown;
        // On an error file_size returns the largest number, so such a file is skipped like one
        // that is too big.
        if (std::filesystem::file_size(file, unknown) > recording::largest_track_file || unknown) continue;
        std::ifstream lines(file, std::ios::binary);
        for (std::string text; std::getline(lines, text);) {
            // When the scope ends or the limit is reached, the frames found so far are still
            // returned.
            if (!scope.check() || frames.size() == most_frames) return frames;
            const auto line = recording::parse_track_line(text);
            if (!line || line->frame.game_id != sources.game_id ||
                line->frame.scope != recording::MinimapTrackFrame::Scope::both_teams ||
                !recording::is_segment_of(line->segment_id, session) || !recording::track_frame_valid(line->frame))
                continue;
            const auto& seen = line->frame;
            // After a frame at 60,000 ms, 60,949 is skipped and 60,950 is kept. An earlier moment
            // passes here, and Samples decides whether it still has a sample for it.
            if (last_ms && seen.game_time_ms >= *last_ms && seen.game_time_ms < *last_ms + between_frames_ms) continue;
            const double game_time = static_cast<double>(seen.game_time_ms) / 1000;
            const ReviewFrame* sample = samples.before(game_time);
            if (!sample) continue;
            Json icons = Json::array();
            for (const auto& [champion, x, y, confidence] : seen.positions)
                if (Json icon = teams.icon(champion, {double(x), double(y)}, confidence); !icon.is_null())
                    icons.push(std::move(icon));
            if (icons.empty()) continue;
            // Set only once a line has both a sample and icons, so that a useless line doesn't
            // block the next one.
            last_ms = seen.game_time_ms;
            frames.push_back(frame_of(
                *sample, {game_time, seen.captured_at_ms, seen.source, seen.generation,
                          fmt::format("track-{}", seen.source_frame_id.value_or(seen.sequence)), std::move(icons)}));
        }
    }
    return frames;
}

bool tells_of_lanes(const ReviewFrame& frame) {
    return shows_minimap(frame) && std::ranges::any_of(frame.seen["minimap_positions"].items(), [](const Json& icon) {
               return icon["lane_region"].is_text() && icon["semantic"]["progress"].is_number();
           });
}

constexpr auto time_of = [](const ReviewFrame& frame) { return std::pair(frame.game_time, frame.observed_at_ms); };

// Whether one of the frames, which are in their order, is so near to the moment
bool has_frame_near(const std::vector<ReviewFrame>& frames, double game_time, double seconds) {
    // Both ends count: with 0.45 seconds around 100, frames from 99.55 to 100.45 are near.
    const auto first = std::ranges::lower_bound(frames, game_time - seconds, {}, &ReviewFrame::game_time);
    return first != frames.end() && first->game_time <= game_time + seconds;
}

void add_minimap_track(ReviewedMatch& match, const recording::ReminderSources& sources, const Scope& scope) {
    constexpr double same_sight = 0.45, same_moment = 0.95;
    if (!match.can_be_replayed() || sources.minimap_tracks.empty()) return;
    std::vector<ReviewFrame> track = frames_of_track(match, sources, scope);
    std::ranges::stable_sort(track, {}, time_of);

    // Samples that saw the map as well are better than the track, and it is better than all others.
    std::vector<ReviewFrame> seeing;
    std::ranges::copy_if(match.frames, std::back_inserter(seeing), tells_of_lanes);
    // This must come before the samples are thinned. Take a sample with lanes at 100, one without
    // at 100.9 and a track frame at 100.2: the track frame goes, so the sample at 100.9 stays. The
    // other way round, both would be lost.
    std::erase_if(track, [&](const ReviewFrame& frame) { return has_frame_near(seeing, frame.game_time, same_sight); });
    // has_minimap_track stays unset here, which leaves the way open for the video.
    if (track.empty()) return;
    std::erase_if(match.frames, [&](const ReviewFrame& frame) {
        return !tells_of_lanes(frame) && has_frame_near(track, frame.game_time, same_moment);
    });
    std::ranges::move(track, std::back_inserter(match.frames));
    std::ranges::stable_sort(match.frames, {}, time_of);
    // The frames are sorted by now, so the cut takes the latest ones.
    if (match.frames.size() > most_frames) match.frames.resize(most_frames);
    match.has_minimap_track = true;
}

}

bool shows_minimap(const ReviewFrame& frame) { return frame.seen["availability"]["usable"].as_bool() == true; }

ReviewedMatch read_match_with_minimap(const recording::ReminderSources& sources, std::string_view account,
                                      const Scope& scope) {
    ReviewedMatch match = read_reviewed_match(sources, account, scope);
    add_minimap_track(match, sources, scope);
    return match;
}

bool take_minimap_of_video(ReviewedMatch& match, const recording::ReminderSources& sources) {
    constexpr std::size_t most_icons = 20, fewest_frames = 3;
    if (!match.can_be_replayed() || match.has_minimap_track || std::ranges::any_of(match.frames, shows_minimap))
        return false;
    const auto seen = recording::read_postgame_minimap_backfill(
        {sources.live_client_sample_paths, sources.all_sessions_finished, sources.game_id});
    const Teams teams(match.frames.front());
    // The points are compared with the side of their champion below, so a roster with gaps won't
    // do.
    if (!seen || !teams.are_all_known()) return false;

    Samples samples(match.frames);
    std::vector<ReviewFrame> frames;
    std::uint64_t from_ms = 0;
    for (const Json& sight : *seen) {
        const auto game_ms = sight["time_ms"].as_u64();
        // from_ms only grows, so sights that are out of order are dropped as well as those that
        // follow too closely.
        if (!game_ms || *game_ms < from_ms || *game_ms > sidecar::last_game_ms) continue;
        const double game_time = static_cast<double>(*game_ms) / 1000;
        const ReviewFrame* sample = samples.before(game_time);
        if (!sample) continue;
        Json icons = Json::array();
        // Only the first 20 points are looked at, and those refused below use up places too.
        for (const Json& point : sight["points"].items().first(std::min(most_icons, sight["points"].size()))) {
            const auto x = point["x"].as_f64(), y = point["y"].as_f64(), confidence = point["confidence"].as_f64();
            const std::string_view champion = text_of(point["champion"]);
            // The video's team must agree with the roster. If both are empty they agree as well,
            // but then icon() gives null and the point is still left out.
            if (!x || !y || !is_on_map({*x, *y}) || !confidence || *confidence < sure_icon || *confidence > 1 ||
                point["estimated"].as_bool() == true || text_of(point["team"]) != teams.side_of(champion))
                continue;
            if (Json icon = teams.icon(champion_key_from_alias(champion), {*x, *y}, *confidence); !icon.is_null())
                icons.push(std::move(icon));
        }
        if (icons.empty()) continue;
        // A sight has only a game time, so its clock time is counted on from the sample: observed
        // at 5,000,000 ms for second 100, a sight at 101.5 gets 5,001,500. The difference can't be
        // negative, since before() returns no later sample.
        const std::uint64_t at_ms = sample->observed_at_ms + rounded_u64((game_time - sample->game_time) * 1000);
        frames.push_back(frame_of(*sample, {game_time, at_ms, "postgame_video_minimap", 1,
                                            fmt::format("video-{}", *game_ms), std::move(icons)}));
        from_ms = *game_ms + between_frames_ms;
    }
    // Nothing in the match has changed up to here, so a refusal leaves it as it was.
    if (frames.size() < fewest_frames) return false;
    match.frames = std::move(frames);
    return true;
}

}
