/*
 * Works out what a task has earned at one moment of the match, along with soft events to show and
 * a status. evaluate_role_task_metrics puts task and tick into a Measurement and looks for a
 * fitting row in role_metrics; without one, the task is measured by its lane if lane_of finds one,
 * and otherwise by other_metrics. The measuring functions return nothing: they hand their evidence
 * to the Measurement, which collects the resulting task events in its outcome. What earlier ticks
 * earned comes back through keep_earned, out of the previous state.
 */
#include "coach/quests/role_task_metrics.hpp"
#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "coach/facts/event_evidence.hpp"
#include "coach/quests/clean_deaths.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/jungle_duel.hpp"
#include "coach/quests/lane_duels.hpp"
#include "coach/quests/lane_economy.hpp"
#include "coach/quests/lane_events.hpp"
#include "coach/quests/lane_moments.hpp"
#include "coach/quests/process_windows.hpp"
#include "coach/quests/resource_tasks.hpp"
#include "coach/quests/task_events.hpp"
#include "coach/quests/task_evidence.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

// A task at a moment of the match, and what has been found for it
class Measurement {
public:
    // Task and tick are kept as references, so a Measurement must not outlive the call that made
    // it.
    Measurement(const Json& measured, const TaskTick& at) : task(measured), tick(at), task_id(task_kind(measured).id) {}

    const Json& task;
    const TaskTick& tick;
    std::string_view task_id;
    TaskMetricOutcome outcome;

    bool has(std::string_view method_id) const { return has_task_completion_method(task, method_id); }

    // Each adds to what the task has earned.
    void keep_earned(Words method_ids) {
        // An evaluator that judges how the players stand now can't find a past minute again, so
        // earlier events of these methods are taken from the previous state. A method left out of
        // the list is missing from the outcome unless this tick finds it anew.
        add(task_progress_events_for_methods(tick.previous_state, task_id, method_ids));
    }
    void count(const EvidenceBooking& booking, const std::vector<Json>& evidence) {
        add(book_evidence(task_id, booking, evidence));
    }
    void count(const std::vector<MethodEvidence>& evidence) { add(book_evidence(task_id, evidence)); }
    // For evaluators that find one thing at most. Without it nothing is added and the status stays
    // as it was.
    void count(const std::optional<MethodEvidence>& evidence) {
        if (evidence) add({build_task_event(task_id, evidence->method_id, evidence->evidence)});
    }
    // The record's status replaces one set earlier, so the order of calls decides which status
    // remains.
    void count_with_status(const EvidenceBooking& booking, const RoleMetricRecord& record) {
        count(booking, record.progress_events);
        outcome.status = record.status;
    }
    void show(std::vector<Json> soft_events) { append(outcome.soft_events, std::move(soft_events)); }

    void add(std::vector<Json> events) { append(outcome.progress_events, std::move(events)); }

private:
    static void append(std::vector<Json>& all, std::vector<Json> more) {
        std::ranges::move(more, std::back_inserter(all));
    }
};

// The status is that of the duel alone: the creep deficit and the lead window add events but leave
// it as it is.
void keep_up(Measurement& m, Words earned, const RoleMetricRecord& record) {
    m.keep_earned(earned);
    m.count_with_status(own_method, record);
    m.count(track_cs_deficit(m.task, m.tick));
    m.count(lead_resource_window(m.task, m.tick));
}

// The template id decides which duel is used: one that starts with adc_ gets the carry's, and any
// other, also a missing one, gets the support's.
RoleMetricRecord evaluate_adc_not_behind(const Measurement& m) {
    const bool is_carrys_own = json_first_string(m.task, {"templateId", "template_id"}).starts_with("adc_");
    return is_carrys_own ? evaluate_carry_not_behind(m.task, m.tick) : evaluate_support_not_behind(m.tick);
}

using LaneEvaluator = std::vector<MethodEvidence> (*)(const Json&, const TaskTick&);
using DuelEvaluator = RoleMetricRecord (*)(const Json&, const TaskTick&);

// What happens in a lane, and a lead in creeps there
void press_lane(Measurement& m, std::string_view lead_window, const EvidenceBooking& creep_lead,
                LaneEvaluator evaluate_events, DuelEvaluator evaluate_duel) {
    m.keep_earned({creep_lead.method_id, lead_window});
    m.count(lead_resource_window(m.task, m.tick));
    m.count(evaluate_events(m.task, m.tick));
    // The lane events above count for each task that gets here, the creep lead only for one that
    // has its method.
    if (!m.has(creep_lead.method_id)) return;
    // The same duel evaluators serve the not_behind tasks, so events of other methods are taken
    // out. Their status is left behind too, and the outcome of a pressed lane carries none.
    std::vector<Json> leads = evaluate_duel(m.task, m.tick).progress_events;
    std::erase_if(leads, [&](const Json& event) { return !is_by_method(event, {creep_lead.method_id}); });
    m.count(creep_lead, leads);
}

void convert_lead_to_towers(Measurement& m) {
    // The first of these methods that the task has gets the towers. If it has none of them, they
    // are booked as mid_tower_convert.
    const auto method = first_task_method(
        m.task, {"top_tower_convert", "mid_tower_convert", "adc_tower_convert", "support_tower_convert"});
    m.count({.method_id = method.value_or("mid_tower_convert")},
            window_tower_events(m.tick.domain_events, task_window(m.task, mid_game)));
}

void care_for_side_lanes(Measurement& m) {
    m.keep_earned({sidewave_pressure.method_id});
    // One evaluation gives both sides: covered windows earn progress, uncovered ones are only
    // shown as soft events.
    const ProcessWindows windows = score_process_window(m.task, m.tick);
    m.count(sidewave_pressure, windows.covered);
    m.count(sidewave_pick, side_lane_kill_events(m.tick.domain_events, task_window(m.task)));
    m.show(book_evidence(m.task_id, sidewave_uncovered, windows.uncovered));
    // Without lane pressure data the task is observing, but the kills and earlier windows
    // collected above stay in the outcome.
    if (!m.tick.lane_pressure.is_object()) m.outcome.status = "observing";
}

void win_early_lane(Measurement& m) {
    m.keep_earned({"level2_race_win"});
    m.count(evaluate_level2_race(m.task, m.tick));
    // A race won on an earlier tick has come back through keep_earned, so losing sight of the bot
    // lane players afterwards doesn't turn the task back to observing.
    if (m.outcome.progress_events.empty() && !find_bot_lane_players(m.tick)) m.outcome.status = "observing";
}

// Kills on the side of the map that the team plays for, and the towers that come of it
void cover_strong_side(Measurement& m) {
    const Json& source = first_present_key(m.task, {"sourceEvidence", "source_evidence"});
    // Made lower case for the comparisons below. If the task names no lane, or some other word, no
    // kills count and only the towers are left, which aren't narrowed by lane.
    const std::string lane = ascii_lower(json_first_string(source, {"strongsideLane", "strongside_lane"}));
    if (lane == "mid")
        m.count({.method_id = "strongside_cover_pick"},
                mid_window_kill_events(m.tick.domain_events, task_window(m.task, mid_game)));
    if (one_of(lane, {"top", "bot"})) {
        // These events may come from either side lane, so a kill whose lane isn't the strong one
        // is taken out: with bot as the strong side, a kill marked top goes.
        std::vector<Json> kills = side_lane_kill_events(m.tick.domain_events, task_window(m.task));
        std::erase_if(kills, [&](const Json& kill) { return text_of(kill["lane"]) != lane; });
        m.count({.method_id = "strongside_cover_pick"}, kills);
    }
    m.count({.method_id = "strongside_cover_tower"},
            window_tower_events(m.tick.domain_events, task_window(m.task, mid_game)));
}

// A row holds for tasks that have one of its methods, or for all if it names none.
struct Metric {
    std::string_view task_id, method_id, other_method_id;
    // A plain function pointer, so the lambdas in the tables can't capture anything. What they
    // need has to come through the Measurement.
    void (*measure)(Measurement&);

    // A task that lacks the row's methods is passed over, not refused: top_lane_impact without
    // top_lane_kill_assist goes on to lane_of and is measured as a lane or by other_metrics.
    bool fits(const Measurement& m) const {
        return task_id == m.task_id && (method_id.empty() || m.has(method_id) || m.has(other_method_id));
    }
};
// The first row that fits is used, and each task id stands here once. The table is tried before
// the lane, so bot_objective_presence gets its own measure although its bot_ prefix would also
// give it a lane.
constexpr Metric role_metrics[] = {
    {"roam_impact", "", "", [](Measurement& m) { m.count(evaluate_support_roam_kill_assists(m.task, m.tick)); }},
    {"lead_to_tower", "", "", convert_lead_to_towers},
    {"sidewave_care", "", "", care_for_side_lanes},
    {"adc_not_behind", "", "",
     [](Measurement& m) {
         keep_up(m,
                 {"adc_cs_not_behind_minute", "adc_level_not_behind_minute", "adc_cs_deficit_hold_minute",
                  "adc_cs_lead_minute", "adc_lead_resource_window"},
                 evaluate_adc_not_behind(m));
     }},
    {"mid_not_behind", "", "",
     [](Measurement& m) {
         keep_up(m,
                 {"mid_cs_not_behind_minute", "mid_level_not_behind_minute", "mid_cs_deficit_hold_minute",
                  "mid_cs_lead_minute", "mid_lead_resource_window"},
                 evaluate_mid_not_behind(m.task, m.tick));
     }},
    {"top_not_behind", "", "",
     [](Measurement& m) {
         keep_up(m,
                 {"top_cs_not_behind_minute", "top_level_not_behind_minute", "top_cs_deficit_hold_minute",
                  "top_cs_lead_minute", "top_lead_resource_window"},
                 evaluate_top_not_behind(m.task, m.tick));
     }},
    {"adc_lane_impact", "adc_bot_kill_assist", "adc_post_laning_kill_assist",
     [](Measurement& m) {
         press_lane(m, "adc_lead_resource_window", adc_cs_lead, evaluate_carry_event_metrics,
                    evaluate_carry_not_behind);
     }},
    {"top_lane_impact", "top_lane_kill_assist", "",
     [](Measurement& m) {
         press_lane(m, "top_lead_resource_window", top_cs_lead, evaluate_top_lane_events, evaluate_top_not_behind);
     }},
    {"mid_lane_pressure", "mid_lane_kill_assist", "",
     [](Measurement& m) {
         press_lane(m, "mid_lead_resource_window", mid_cs_lead, evaluate_mid_lane_events, evaluate_mid_not_behind);
     }},
    {"mid_roam_impact", "mid_side_lane_kill_assist", "",
     [](Measurement& m) { m.count(evaluate_mid_side_lane_kills(m.task, m.tick)); }},
    {"lane_phase_early", "level2_race_win", "", win_early_lane},
    {"bot_breakthrough", "bot_lane_kill_assist", "",
     [](Measurement& m) { m.count(evaluate_bot_breakthrough(m.task, m.tick)); }},
    {"strongside_cover", "", "", cover_strong_side},
    {"adc_carry_economy", "", "",
     [](Measurement& m) { m.count_with_status(own_method, evaluate_adc_carry_economy(m.tick)); }},
    {"mid_lane_priority", "", "",
     [](Measurement& m) {
         m.count(mid_lane_pick, mid_window_kill_events(m.tick.domain_events, task_window(m.task, mid_game)));
     }},
    {"scaling_spike_play", "", "",
     [](Measurement& m) { m.count_with_status(spike_play_kill, evaluate_scaling_spike_play(m.tick)); }},
    {"bot_objective_presence", "", "",
     [](Measurement& m) { m.count(evaluate_bot_objective_presence(m.task, m.tick)); }},
};

// The role that the id stands for comes first, then the bot_ prefix, then the lane that the task
// names. A task that gets a lane here never reaches other_metrics, so a new id for that table must
// not match any of the three.
std::optional<std::string_view> lane_of(const Measurement& m) {
    if (const auto role = task_lane_role(m.task_id)) return role_lane_word(*role);
    return m.task_id.starts_with("bot_") ? "bot" : task_target_lane(m.task);
}

// Kills earn progress, while soft chances and towers are only shown. A level 6 task differs in its
// method and its start: for mid it books level6_kill_mid from 360 seconds, or from the task's own
// minimum, where another task books kill_mid from 0.
void measure_lane(Measurement& m, std::string_view lane) {
    constexpr double usual_from = 360;
    const bool is_for_level_6 = m.task_id.contains("_level6_");
    const double from =
        is_for_level_6 ? json_first_number({m.task["minGameTimeSec"], m.task["min_game_time_sec"]}).value_or(usual_from)
                       : 0;
    const LaneMoments moments{.lane = lane, .from = from};
    const std::string method_id = (is_for_level_6 ? "level6_kill_" : "kill_") + std::string(lane);
    m.count({.method_id = method_id}, lane_kill_events(m.tick.domain_events, moments));

    // Where the team is to lose as little as possible, a kill that cost it a great monster is none.
    const auto active = m.tick.active_task_ids.items();
    // Has to come after the kills are counted, as it takes them out of the events already
    // collected. All active tasks are looked at, so a lane task can lose a kill because of another
    // task that runs beside it.
    if (std::ranges::any_of(active, [](const Json& id) {
            return one_of(id, {"resource_loss_minimization", "crossmap_trade"});
        }))
        drop_kill_participations_near_objectives(m.outcome.progress_events, m.tick.domain_events);

    m.show(book_tower_or_soft_window(m.task_id, lane_soft_opportunity_events(m.tick.domain_events, moments)));
    m.show(book_tower_or_soft_window(m.task_id, lane_tower_events(m.tick.domain_events, moments)));
    // Level 6 tasks keep an empty status even while the tick is observing.
    if (m.tick.is_observing && !is_for_level_6) m.outcome.status = "observing";
}

// No event of the match says that a death didn't happen, so the evidence is put together here. Its
// id and time are fixed and don't come from the tick, so an event that build_task_event makes of
// it has the same key each time.
Json safe_scaling_checkpoint(const Json& task, std::string_view method_id) {
    // The method may name an event type of its own; death_window is used if it doesn't.
    const std::string_view own_type =
                               json_first_string(find_completion_method(task, method_id), {"eventType", "event_type"}),
                           type = own_type.empty() ? "death_window" : own_type;
    Json evidence = Json::object({{"id", "safe_scaling_no_bad_death_checkpoint"},
                                  {"source", "runtime_state"},
                                  {"time", format_game_clock(laning_ends)},
                                  {"label", method_id.starts_with("support_") ? "14 分钟前没有记录到无收益下路死亡"
                                                                              : "14 分钟前没有记录到无收益野区死亡"},
                                  {"points", 1}});
    set_both(evidence, "eventType", "event_type", type);
    set_both(evidence, "gameTimeSec", "game_time_sec", laning_ends);
    return evidence;
}

// The checkpoint is earned only once the laning phase is over and its window is clear; while a
// clear phase is still running, the status stays empty. If the window isn't clear, the task fails
// only after the phase and only with a low-quality death to show, and is observing otherwise.
void scale_safely(Measurement& m) {
    // Comes first because the choice between failed and observing below looks at these soft
    // events.
    m.show(book_evidence(m.task_id, bad_death, low_quality_death_events(m.tick)));
    const std::string_view method =
        first_task_method(m.task, {"support_safe_scaling_no_bad_death", "safe_scaling_no_bad_death"})
            .value_or("safe_scaling_no_bad_death");
    const bool is_over = m.tick.game_time >= laning_ends;
    if (!no_death_in_window(m.tick, {.start = 0, .end = laning_ends}))
        m.outcome.status = is_over && !m.outcome.soft_events.empty() ? "failed" : "observing";
    else if (is_over)
        m.count({.method_id = method}, {safe_scaling_checkpoint(m.task, method)});
}

void avoid_deaths(Measurement& m) {
    constexpr double recent = 180;
    m.show(book_evidence(m.task_id, bad_death, low_quality_death_events(m.tick)));
    const std::string_view method =
        first_task_method(m.task, {"support_clean_death_window", "no_low_quality_death_clean_minute"})
            .value_or("no_low_quality_death_clean_minute");
    // Clean minutes from earlier ticks are taken over before new ones are added, so a later death
    // doesn't remove them. It can only change the status below.
    m.keep_earned({method});
    m.add(book_death_windows(m.task_id, m.task, method, evaluate_clean_death_minute(m.task, m.tick)));
    const double now = m.tick.game_time;
    // At 600 seconds the window runs from 420 to 600. At 100 it starts at 0, as the match has no
    // time before that.
    if (!no_death_in_window(m.tick, {.start = std::max(0.0, now - recent), .end = now})) m.outcome.status = "observing";
}

// The resource tasks share one evaluator, which tells them apart by the task's id, so their rows
// need no settings of their own.
void measure_resources(Measurement& m) { m.count(evaluate_resource_task(m.task, m.tick)); }

// For tasks without a lane
constexpr Metric other_metrics[] = {
    {"early_resources", "", "", measure_resources},
    {"first_dragon", "", "", measure_resources},
    {"grubs_advantage", "", "", measure_resources},
    {"objective_setup", "", "", measure_resources},
    {"crossmap_trade", "", "", measure_resources},
    {"resource_loss_minimization", "", "", measure_resources},
    {"jungle_area_control", "", "", measure_resources},
    {"jungle_not_behind", "", "",
     [](Measurement& m) {
         // The level and economy minutes are listed beside the plain one, since each method's past
         // minutes come back only if it is named.
         m.keep_earned(
             {"jungle_not_behind_minute", "jungle_level_not_behind_minute", "jungle_economy_not_behind_minute"});
         m.count_with_status(jungle_not_behind, evaluate_jungle_economy_process(m.tick));
     }},
    {"jungle_carry_economy", "", "",
     [](Measurement& m) {
         m.keep_earned({"jungle_carry_sustain_minute"});
         m.count_with_status(jungle_level_even, evaluate_jungle_carry_economy(m.tick));
     }},
    {"enemy_jungle_pressure", "", "",
     [](Measurement& m) { m.count(enemy_jungle_kill, enemy_jungler_kill_events(m.tick.domain_events)); }},
    {"safe_scaling", "", "", scale_safely},
    {"no_low_quality_death", "", "", avoid_deaths},
};

// A template because the two tables differ in length, which is part of an array's type. False
// means that no row fitted and the outcome is untouched.
template <class Metrics>
bool measure_by(const Metrics& metrics, Measurement& m) {
    const auto* metric = std::ranges::find_if(metrics, [&](const Metric& each) { return each.fits(m); });
    if (metric == std::end(metrics)) return false;
    metric->measure(m);
    return true;
}

}

// A task that fits no row and has no lane gets an outcome without events or status, as the result
// of the last measure_by isn't looked at.
TaskMetricOutcome evaluate_role_task_metrics(const Json& task, const TaskTick& tick) {
    Measurement m(task, tick);
    // The outcome is a member of a local object, which a plain return would copy.
    if (measure_by(role_metrics, m)) return std::move(m.outcome);
    if (const auto lane = lane_of(m))
        measure_lane(m, *lane);
    else
        measure_by(other_metrics, m);
    return std::move(m.outcome);
}

}
