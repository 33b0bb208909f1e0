/*
 * Judges a tick's domain events for tasks about the player's deaths and about the first kill he
 * has a part in once he has grown. The clean-minute evaluation reads its limits from the task,
 * rounds the clock down to a full interval and asks no_death_in_window about the stretch before
 * it. Nothing is remembered between calls: a later tick in the same interval gives an event with
 * the same id again.
 */
#include "coach/quests/clean_deaths.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <cmath>
#include <iterator>
#include "base/core/json_fields.hpp"
#include "base/game/laning.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/event_evidence.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/task_evidence.hpp"

namespace tarnivel::coach {

namespace {

// Seconds of game time, used where the task gives no number: from 3:00 to the end of laning, once
// a minute, looking back over 180 seconds.
struct CleanDeathRule {
    double start = 180, end = laning_ends, interval = 60, window = 180;
};

// Each limit is looked up by itself, so a task can set one and keep the others: scoring first,
// then the method's evaluation window, then the last source handed in. With endSec 600 in the
// scoring and an active window from 240 to 840, the rule runs from 240 to 600.
CleanDeathRule clean_death_rule(const Json& task) {
    const Json &scoring = first_present_key(task, {"processScoring", "process_scoring"}),
               &active = first_present_key(task, {"activeWindow", "active_window"});
    const auto methods = task_completion_methods(task).items();
    const auto method = std::ranges::find_if(methods, [](const Json& each) {
        return one_of(json_first_string(each, {"id", "methodId", "method_id"}),
                      {"support_clean_death_window", "no_low_quality_death_clean_minute"});
    });
    static const Json none;
    const Json& evaluation =
        method == methods.end() ? none : first_present_key(*method, {"evaluationWindowSec", "evaluation_window_sec"});

    auto read = [&](const char* camel, const char* snake, const Json& last, double usual) {
        return json_first_number(
                   {scoring[camel], scoring[snake], evaluation[camel], evaluation[snake], last[camel], last[snake]})
            .value_or(usual);
    };
    // The active window can set the start and the end, but not the interval or the look-back;
    // those two get a null as their last source.
    const CleanDeathRule usual;
    return {.start = read("startSec", "start_sec", active, usual.start),
            .end = read("endSec", "end_sec", active, usual.end),
            .interval = read("intervalSec", "interval_sec", none, usual.interval),
            .window = read("windowSec", "window_sec", none, usual.window)};
}

}

std::vector<Json> low_quality_death_events(const TaskTick& tick) {
    std::vector<Json> deaths;
    std::ranges::copy_if(tick.domain_events, std::back_inserter(deaths), is_low_value_death);
    return deaths;
}

bool no_death_in_window(const TaskTick& tick, TaskWindow window) {
    return deaths_accounted_by_events(tick.domain_events, tick.match) &&
           std::ranges::none_of(tick.domain_events, [&](const Json& event) {
               return is_player_death(event) && window.contains(domain_event_time(event));
           });
}

std::vector<Json> evaluate_clean_death_minute(const Json& task, const TaskTick& tick) {
    const CleanDeathRule rule = clean_death_rule(task);
    // Written as negations so that a NaN is refused as well. An interval of zero must not reach
    // the division below.
    if (!(tick.game_time >= rule.start) || !(rule.interval > 0)) return {};
    // At 437 seconds with an interval of 60, this gives 420 and a window from 240 to 420. Past the
    // end of the rule the result stays at the end, and so does the id.
    const double checked = std::min(std::floor(tick.game_time / rule.interval) * rule.interval, rule.end);
    const TaskWindow window{.start = checked - rule.window, .end = checked};
    // A time after the start can round down to one before it: with a start of 200, 230 seconds
    // becomes 180, which is too early to judge.
    if (checked < rule.start || !no_death_in_window(tick, window)) return {};

    constexpr std::string_view method_id = "no_low_quality_death_clean_minute";
    const std::string time = format_game_clock(checked);
    return {Json::object({{"id", fmt::format("{}_{:.0f}", method_id, std::trunc(checked))},
                          {"time", time},
                          {"gameTimeSec", checked},
                          {"methodId", method_id},
                          {"label", time + " 前 3 分钟没有低质死亡"},
                          {"points", 1},
                          {"evidence", Json::object({{"windowStartSec", window.start},
                                                     {"windowEndSec", window.end},
                                                     {"condition", "no_low_quality_death_in_window"}})}})};
}

RoleMetricRecord evaluate_scaling_spike_play(const TaskTick& tick) {
    constexpr TaskWindow grown{.start = 360, .end = laning_ends};
    constexpr std::uint64_t ultimate = 6;
    const LivePlayer* me = tick.match.me();
    // A player whose level isn't known fails the comparison, so the task stays active until the
    // level is told.
    if (!(tick.game_time >= grown.start && me && me->level >= ultimate)) return {.status = "active"};

    const Json* first = nullptr;
    for (const Json& event : tick.domain_events) {
        const double time = domain_event_time(event);
        // The events needn't be in order of time, as the earliest is searched for. At equal times
        // the one found first stays.
        if (is_kill_with_player(event) && grown.contains(time) && (!first || time < domain_event_time(*first)))
            first = &event;
    }
    if (!first) return {.status = "active"};
    // The label and the points go on a copy, because the event belongs to the tick, where others
    // read it too.
    Json play = *first;
    play.set("label", "6级后参与一次击杀");
    play.set("points", 1);
    return {.status = "completed", .progress_events = {std::move(play)}};
}

}
