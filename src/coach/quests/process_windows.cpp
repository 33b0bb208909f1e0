/*
 * Turns side-lane pressure into at most one event per call, placed by whether the player is near
 * the pressed lane. The match time is first reduced to the start of its scoring window. Then the
 * clearer of the top and bottom lanes is picked, and the player's position is checked against that
 * lane. The position source that results, empty if there is none, decides the list, the points,
 * the label and the evidence alike. Nothing is kept between calls, so calls within one window can
 * give the same event again.
 */
#include "coach/quests/process_windows.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <cmath>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "coach/facts/position_reports.hpp"
#include "coach/jungle/near_lane.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

// When the time that the match is at began to be looked at; none outside the task's time
std::optional<double> current_window(const Json& task, double game_time) {
    constexpr double shortest = 60, usual = 180;
    if (!task_window(task).contains(game_time)) return {};
    const Json& scoring = first_present_key(task, {"processScoring", "process_scoring"});
    // The scoring block may set its own start and end. Each one that is missing falls back to the
    // task window computed with the mid-game default.
    const TaskWindow active = task_window(task, mid_game);
    const TaskWindow scored{
        .start = json_first_number({scoring["startSec"], scoring["start_sec"]}).value_or(active.start),
        .end = json_first_number({scoring["endSec"], scoring["end_sec"]}).value_or(active.end)};
    if (!scored.contains(game_time)) return {};
    // A missing interval becomes 180 s and anything below 60 s is raised to 60, which also keeps
    // the division below away from zero.
    const double interval =
        std::max(json_first_number({scoring["intervalSec"], scoring["interval_sec"]}).value_or(usual), shortest);
    // Windows are counted from match time 0, not from the start of scoring. At 1000 s with an
    // interval of 180, floor(5.55) * 180 gives 900; if scoring starts at 950, the result is 950
    // and that first window is shorter.
    return std::max(std::floor(game_time / interval) * interval, scored.start);
}

// One lane's rolling pressure figures. The lane and trend are views, so the text they point to has
// to outlive this struct.
struct PressedLane {
    std::string_view lane, trend;
    std::int64_t samples = 0;
    double confidence = 0, priority = 0, pressure = 0;

    bool is_ours() const { return trend == "ally_priority"; }
    // Every limit must be met before a lane counts at all: one of the two priority trends, two
    // samples, confidence 0.5 and priority 0.6. The lowest score that can pass is therefore 0.5 *
    // 0.6 = 0.3.
    bool is_clear() const {
        return one_of(trend, {"ally_priority", "enemy_priority"}) && samples >= 2 && confidence >= 0.5 &&
               priority >= 0.6;
    }
    double score() const { return confidence * priority; }
};

PressedLane read_lane(std::string_view name, const Json& lane) {
    auto number = [&](const char* camel, const char* snake) {
        return json_first_number({lane[camel], lane[snake]}).value_or(0);
    };
    // Missing figures become 0 and so fail the clarity check. Priority is the larger of the two
    // sides' shares; whose pressure it is comes from the trend alone.
    return {.lane = name,
            .trend = json_first_string(lane, {"trend"}),
            .samples = json_first_integer(lane, {"sampleCount", "sample_count"}).value_or(0),
            .confidence = lane["confidence"].as_f64().value_or(0),
            .priority = std::max(number("allyPriorityPct", "ally_priority_pct"),
                                 number("enemyPriorityPct", "enemy_priority_pct")),
            .pressure = number("avgPressureScore", "avg_pressure_score")};
}

std::optional<PressedLane> most_pressed_side_lane(const Json& lane_pressure) {
    const Json& lanes = lane_pressure["lanes"];
    std::optional<PressedLane> most;
    for (std::string_view name : {"top", "bot"}) {
        const PressedLane lane = read_lane(name, lanes[name]);
        // The comparison is strict, so top, which is read first, wins a tie.
        if (lane.is_clear() && (!most || lane.score() > most->score())) most = lane;
    }
    return most;
}

// An empty position source means the player wasn't found near the lane. The evidence then says so
// in its boundary text and leaves out the source field.
Json evidence_of(const PressedLane& lane, std::string_view position_source) {
    Json evidence = Json::object({{"source", "lane_pressure_rolling_stats_v1"},
                                  {"lane", lane.lane},
                                  {"trend", lane.trend},
                                  {"confidence", lane.confidence}});
    set_both(evidence, "schemaVersion", "schema_version", "sidewave_pressure_window_evidence_v1");
    set_both(evidence, "priorityPct", "priority_pct", lane.priority);
    set_both(evidence, "sampleCount", "sample_count", lane.samples);
    set_both(evidence, "avgPressureScore", "avg_pressure_score", lane.pressure);
    set_both(evidence, "selfPositionMatched", "self_position_matched", !position_source.empty());
    if (position_source.empty()) {
        evidence.set("boundary",
                     "stable side-lane pressure is soft evidence unless self position is near the same side lane");
    } else {
        set_both(evidence, "selfPositionSource", "self_position_source", position_source);
        evidence.set("boundary",
                     "scores only when stable side-lane pressure and self position near the same side lane are both "
                     "present");
    }
    return evidence;
}

// The id is made of the method, the lane and the window start, for example
// "sidewave_pressure_window_top_900". It stays the same for the whole window as long as lane and
// coverage do. Covered and uncovered events differ in method id but share one event type, so the
// type can't tell them apart.
Json window_event(const PressedLane& lane, double start, std::string_view position_source) {
    const bool is_covered = !position_source.empty();
    const std::string_view method_id = is_covered ? "sidewave_pressure_window" : "sidewave_pressure_uncovered",
                           side = lane.is_ours() ? "我方边线压力" : "敌方边线压力";
    // The clock shown is the start of the window, not the moment at which the player was seen.
    const std::string time = format_game_clock(start);
    Json event =
        Json::object({{"id", fmt::format("{}_{}_{:.0f}", method_id, lane.lane, std::trunc(start))},
                      {"source", "ostrel_lane_pressure"},
                      {"time", time},
                      {"label", fmt::format("{} {}{}{}窗口{}", time, is_covered ? "靠近" : "", lane_label_zh(lane.lane),
                                            side, is_covered ? "" : "出现，但未确认你靠近照看")},
                      {"points", is_covered ? 1 : 0},
                      {"confidence", "medium"},
                      {"evidence", evidence_of(lane, position_source)}});
    set_both(event, "eventType", "event_type", "sidewave_pressure_window");
    set_both(event, "gameTimeSec", "game_time_sec", start);
    set_both(event, "methodId", "method_id", method_id);
    set_both(event, "confidenceLabel", "confidence_label", "中置信");
    if (!is_covered) {
        set_both(event, "scorePoints", "score_points", 0);
        event.set("reason", "边线照看需要同时看到边线压力和你靠近对应边线；单独的压线统计只作为记录。");
    }
    return event;
}

}

ProcessWindows score_process_window(const Json& task, const TaskTick& tick) {
    const auto start = current_window(task, tick.game_time);
    // The lane is looked for only when there is a window, so the check of the lane below also
    // guarantees that start holds a value.
    const auto lane = start ? most_pressed_side_lane(tick.lane_pressure) : std::nullopt;
    if (!lane) return {};

    const OwnChampion self{team_label(tick.match.own_team), tick.match.own_champion()};
    // Strong proximity evidence is preferred. The position reported by the client is consulted
    // only when there is none, and then goes by its own source name.
    std::string_view position_source = strong_proximity_source(tick.screen, tick.client_context, self, lane->lane, {});
    if (position_source.empty() && reported_at_lane(tick.client_context, lane->lane))
        position_source = "runtime_self_position";
    // Exactly one of the two lists receives the event; the other stays empty.
    ProcessWindows windows;
    (position_source.empty() ? windows.uncovered : windows.covered)
        .push_back(window_event(*lane, *start, position_source));
    return windows;
}

}
