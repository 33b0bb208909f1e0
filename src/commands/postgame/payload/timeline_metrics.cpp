/*
 * Reads a match's economy out of the official timeline in three ways: a gold curve over the whole
 * match, a comparison with the lane's opponent at fixed minutes, and the state around each review
 * episode. The last two first choose a frame that can stand for a moment, then read the players in
 * it. Frames are passed on as references into the timeline, which has to outlive them, and a
 * shared null stands for no frame. In the snapshots and differences an unknown figure stays null,
 * so it can't be mistaken for a zero.
 */
#include "commands/postgame/payload/timeline_metrics.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/payload/review_timeline.hpp"

namespace tarnivel::commands {

namespace {

using Figure = std::optional<double>;

// NaN and infinity aren't whole: for both the difference is NaN, and no comparison with it holds.
bool is_whole(double value) {
    constexpr double largest = 9223372036854775808.0;
    return std::abs(value - std::trunc(value)) < std::numeric_limits<double>::epsilon() && std::abs(value) <= largest;
}

// Whole figures are written as integers: 1250.0 becomes 1250, while 6.5 stays as it is. An unknown
// figure becomes null.
Json economy_number(Figure value) {
    if (!value) return {};
    return is_whole(*value) ? Json(rounded_i64(*value)) : Json(*value);
}

// Each figure may be missing by itself. That blanks only its own entry and the difference made
// from it, not the whole snapshot.
struct Economy {
    Figure level, gold, xp, lane_minions, jungle_minions, cs;
};

Economy economy_of(const Json& player) {
    return {.level = json_finite_f64(player["level"]),
            .gold = json_finite_f64(player["totalGold"]),
            .xp = json_finite_f64(player["xp"]),
            .lane_minions = json_finite_f64(player["minionsKilled"]),
            .jungle_minions = json_finite_f64(player["jungleMinionsKilled"]),
            .cs = frame_total_cs(player)};
}

Json snapshot_of(const Json& player) {
    if (player.is_null()) return {};
    const Economy economy = economy_of(player);
    return Json::object({
        {"level", economy_number(economy.level)},
        {"gold", economy_number(economy.gold)},
        {"xp", economy_number(economy.xp)},
        {"laneMinions", economy_number(economy.lane_minions)},
        {"jungleMinions", economy_number(economy.jungle_minions)},
        {"cs", economy_number(economy.cs)},
    });
}

// Own minus theirs, so a lead is positive: 85 cs against 92 gives -7. If either side is unknown
// the difference is null, since a 0 would claim that they were level.
Json differences(const Economy& own, const Economy& theirs) {
    const auto diff = [](Figure a, Figure b) { return a && b ? economy_number(*a - *b) : Json(); };
    return Json::object({
        {"cs", diff(own.cs, theirs.cs)},
        {"gold", diff(own.gold, theirs.gold)},
        {"xp", diff(own.xp, theirs.xp)},
        {"level", diff(own.level, theirs.level)},
    });
}

// Null when none is close by.
const Json& nearest_frame(const Json& timeline, double time) {
    constexpr double longest_distance = 45;
    // The functions return references, so null needs an object that outlives the call.
    static const Json none;
    const auto frames = timeline["frames"].items();
    const auto distance = [&](const Json& frame) {
        const double at = frame_seconds(frame);
        // A frame without a positive time is put infinitely far away, which the limit below then
        // refuses.
        return at > 0 ? std::abs(at - time) : std::numeric_limits<double>::infinity();
    };
    // Of two frames equally far away the earlier in the document wins. For 600 s a frame at 601 s
    // is taken, but with frames only at 540 s and 660 s both are 60 s away and the result is null.
    // An empty list gives end(), which must be tested before it is read.
    const auto nearest = std::ranges::min_element(frames, {}, distance);
    return nearest != frames.end() && distance(*nearest) <= longest_distance ? *nearest : none;
}

// The last frame before a time, if it isn't too old; else the nearest. Null when neither can stand for it.
const Json& frame_for(const Json& timeline, double time) {
    constexpr double longest_age = 90;
    const Json* before = nullptr;
    double time_before = 0;
    for (const Json& frame : timeline["frames"].items()) {
        const double at = frame_seconds(frame);
        // The frames needn't be in order: whatever is later than the time, or older than the best
        // so far, is passed over.
        if (at <= 0 || at > time || at < time_before) continue;
        before = &frame;
        time_before = at;
    }
    // For 299 s with frames at 240 s and 300 s this takes the one at 240 s, though the other is
    // closer, because it shows the state before the moment. For 30 s with a first frame at 60 s
    // there is none before, and the nearest one stands in.
    return before && time - time_before <= longest_age ? *before : nearest_frame(timeline, time);
}

// A frame comes some milliseconds to seconds after its minute, and the one before tells the minute before.
const Json& frame_of_minute(const Json& timeline, double time) {
    // frame_for alone would be a minute off here: with frames at 540 s and 600.3 s it gives the
    // first for 600 s. It is asked only when nothing lies within 45 s, and may then still find a
    // frame up to 90 s old.
    const Json& nearest = nearest_frame(timeline, time);
    return nearest.is_null() ? frame_for(timeline, time) : nearest;
}

// The segment starts as not available and keeps its minute even without a frame, so each
// checkpoint has its entry. With the player there but not the opponent it is still available,
// marked "focus_only".
Json economy_segment(const Json& timeline, int minute, std::int64_t focus, std::int64_t opponent) {
    const double target = 60.0 * minute;
    Json segment = Json::object({{"minute", minute}, {"target_s", target}, {"available", false}});
    const Json& frame = frame_of_minute(timeline, target);
    if (frame.is_null()) {
        segment.set("dataState", "timeline_frame_missing");
        return segment;
    }
    const Json& own = timeline_participant_frame(frame, focus);
    const Json& theirs = timeline_participant_frame(frame, opponent);
    // The frame may lie well off the minute, so its real time is given beside "target_s".
    segment.set("actual_s", frame_seconds(frame));
    segment.set("available", !own.is_null());
    segment.set("dataState", own.is_null() || theirs.is_null() ? "focus_only" : "available");
    segment.set("focus", snapshot_of(own));
    segment.set("laneOpponent", snapshot_of(theirs));
    segment.set("diff", differences(economy_of(own), economy_of(theirs)));
    return segment;
}

Json cs_panel(const Json& segments) {
    Json panel = Json::object();
    for (const Json& segment : segments.items()) {
        const auto minute = segment["minute"].as_i64();
        const auto diff = segment["diff"]["cs"].as_f64();
        // Minute 15 stays in the segments but gets no entry in the panel. A segment without a
        // frame has no "diff" and is passed over here too.
        if (minute == 15 || !diff) continue;
        // The panel holds text: a difference of -7 becomes "-7" under "cs_diff_10", and 6.5
        // becomes "6.5".
        panel.set(fmt::format("cs_diff_{}", *minute),
                  is_whole(*diff) ? std::to_string(rounded_i64(*diff)) : fmt::format("{:.1f}", *diff));
    }
    return panel;
}

// Sums up both sides of one frame as seen from the player's team. Null when his team isn't known
// or nobody in the frame has one, as there would be nothing to compare.
Json team_totals(const Json& frame, std::int64_t focus, const MatchRoster& roster) {
    struct Side {
        double gold = 0, xp = 0;
        int players = 0;
    } own, theirs;
    const std::string_view own_team = roster.team(focus);
    if (own_team.empty()) return {};
    for (const auto& [id, player] : players_in_frame(frame)) {
        const std::string_view team = roster.team(id);
        if (team.empty()) continue;
        Side& side = team == own_team ? own : theirs;
        // Unlike in the snapshots, a missing figure adds 0 and its player is still counted. The
        // coverage therefore tells how many players were found, not how many had figures.
        side.gold += json_finite_f64((*player)["totalGold"]).value_or(0);
        side.xp += json_finite_f64((*player)["xp"]).value_or(0);
        ++side.players;
    }
    if (!own.players && !theirs.players) return {};
    return Json::object({
        {"ally_total_gold", economy_number(own.gold)},
        {"enemy_total_gold", economy_number(theirs.gold)},
        {"gold_diff", economy_number(own.gold - theirs.gold)},
        {"ally_total_xp", economy_number(own.xp)},
        {"enemy_total_xp", economy_number(theirs.xp)},
        {"xp_diff", economy_number(own.xp - theirs.xp)},
        {"participant_coverage", Json::object({{"ally", own.players}, {"enemy", theirs.players}})},
    });
}

// The player may be missing from a frame that is there: then "available" is false, but the team's
// totals can still be filled.
Json timeline_state(const Json& frame, std::int64_t focus, const MatchRoster& roster) {
    if (frame.is_null())
        return Json::object({{"available", false}, {"reason", "official_participant_frame_unavailable"}});
    const Json& player = timeline_participant_frame(frame, focus);
    return Json::object({
        {"available", !player.is_null()},
        {"actual_s", frame_seconds(frame)},
        {"focus", snapshot_of(player)},
        {"team", team_totals(frame, focus, roster)},
        {"alive_counts",
         Json::object({{"available", false}, {"reason", "official_participant_frames_do_not_encode_respawn_state"}})},
    });
}

// The first of the keys that is there decides, even if it holds no number.
double seconds_at(const Json& episode, Keys keys, double otherwise) {
    return json_finite_f64(first_present_key(episode, keys)).value_or(otherwise);
}

}

Json::Items gold_trend(const Json& timeline, const MatchRoster& roster) {
    constexpr int team_size = 5;
    std::vector<std::pair<double, double>> points;
    for (const Json& frame : timeline["frames"].items()) {
        int allies = 0, enemies = 0;
        double diff = 0;
        const auto players = players_in_frame(frame);
        // The test also does the counting: as it goes through the players it adds up both sides
        // and the gold. It stops at the first player without gold or team, which leaves the sums
        // unfinished, but such a frame isn't used.
        const bool is_whole_frame = std::ranges::all_of(players, [&](const auto& entry) {
            const Figure gold = json_finite_f64((*entry.second)["totalGold"]);
            const std::string_view team = roster.team(entry.first);
            if (!gold || *gold < 0 || team.empty()) return false;
            const bool is_ally = team == "ALLY";
            ++(is_ally ? allies : enemies);
            diff += is_ally ? *gold : -*gold;
            return true;
        });
        // The counts are needed as well, because all_of is true for a frame without players.
        // Anything but five against five is left out, so a missing player can't look like a swing
        // in gold.
        if (is_whole_frame && allies == team_size && enemies == team_size)
            points.emplace_back(frame_seconds(frame), diff);
    }
    const auto time = [](const auto& point) { return point.first; };
    // unique() only finds neighbours, so the points are sorted first. The sort is stable, so of
    // several frames with the same time the first in the document stays: 60, 120, 60 becomes 60,
    // 120.
    std::ranges::stable_sort(points, {}, time);
    const auto repeated = std::ranges::unique(points, {}, time);
    points.erase(repeated.begin(), repeated.end());
    Json::Items trend;
    for (const auto& [t, diff] : points) trend.push_back(Json::object({{"diff", diff}, {"t", t}}));
    return trend;
}

Json lane_economy_checkpoints(const Json& timeline, std::string_view source, std::int64_t focus,
                              std::int64_t opponent) {
    const bool has_frames = timeline["frames"].is_array();
    // A source that was given wins over the text for a missing one.
    const auto otherwise = [&](std::string_view text) { return source.empty() ? text : source; };
    Json metrics = Json::object({
        {"schemaVersion", "postgame_segmented_metrics_v1"},
        {"available", false},
        {"source", otherwise(has_frames ? "unknown" : "unavailable")},
        {"sourceAuthority", "official_timeline_participant_frames"},
    });
    // Without frames or a known player it ends early, with a reason and no segments. An unknown
    // opponent doesn't stop it: the player's own figures are still worth having.
    if (!has_frames || focus < 1) {
        metrics.set("reason", has_frames ? "focus_participant_unavailable" : "official_timeline_unavailable");
        return metrics;
    }
    Json minutes = Json::array({10, 14, 15, 20}), segments = Json::array();
    bool is_available = false;
    for (const Json& minute : std::as_const(minutes).items()) {
        // The reference is good only until the next push, which may move the segments, so it is
        // read at once.
        const Json& segment =
            segments.push(economy_segment(timeline, static_cast<int>(*minute.as_i64()), focus, opponent));
        is_available |= segment["available"].as_bool() == true;
    }
    // The panel is read out of the segments, so it is made before they are moved away. It is
    // itself moved last, after "preferredForDataPanel" has asked whether it is empty.
    Json panel = cs_panel(segments);
    metrics.set("available", is_available);
    metrics.set("timelineFrames", frame_count(timeline));
    metrics.set("focusParticipantId", focus);
    metrics.set("laneOpponentParticipantId", opponent > 0 ? Json(opponent) : Json());
    metrics.set("checkpoints", std::move(minutes));
    metrics.set("segments", std::move(segments));
    metrics.set("promptUsage", Json::object({{"preferredForDataPanel", !panel.empty()},
                                             {"doNotInferSingleMomentMicro", true},
                                             {"claimScope", "lane_economy_checkpoint_summary"}}));
    metrics.set("data_panel", std::move(panel));
    return metrics;
}

// Changes the episodes in place and passes over whatever isn't an object. The events' times must
// be seconds on the same clock as the episodes.
void enrich_review_episodes(std::span<Json> episodes, const Json& timeline, std::span<const Json> events,
                            std::int64_t focus, const MatchRoster& roster) {
    constexpr double usual_length = 12, before = 8, after = 20;
    for (Json& episode : episodes) {
        if (!episode.is_object()) continue;
        const double start = seconds_at(episode, {"start_s", "start"}, 0);
        // An episode that starts at 300 s and has no end is taken to end at 312 s. Its frames are
        // then sought for 299 s and 313 s, and its events from 292 s to 332 s, both borders
        // included.
        const double end = seconds_at(episode, {"end_s", "end"}, start + usual_length);
        const Json& first = frame_for(timeline, std::max(0.0, start - 1));
        // With a frame about every minute, a short episode can get the same one before and after,
        // and the two states are then equal.
        const Json& last = frame_for(timeline, end + 1);
        Json within = Json::array(), changes = Json::array();
        for (const Json& event : events) {
            const double time = json_finite_f64(event["t"]).value_or(-1);
            if (time < start - before || time > end + after) continue;
            within.push(event);
            // These events stand in both lists: the window keeps everything, and this one only
            // what changed on the map.
            if (one_of(event["type"], {"BUILDING_KILL", "TURRET_PLATE_DESTROYED", "ELITE_MONSTER_KILL"}))
                changes.push(event);
        }
        episode.set("schemaVersion", "postgame_review_episode_v2");
        episode.set("pre_state", timeline_state(first, focus, roster));
        episode.set("post_state", timeline_state(last, focus, roster));
        episode.set("window_events", std::move(within));
        episode.set("resource_building_changes", std::move(changes));
        episode.set("context_quality", Json::object({{"official_frame_available", !first.is_null() || !last.is_null()},
                                                     {"alive_counts_available", false},
                                                     {"event_window_authority", "official_timeline"}}));
    }
}

}
