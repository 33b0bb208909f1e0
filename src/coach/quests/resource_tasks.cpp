/*
 * Finds what a resource task has earned on a tick: great monsters that the player's team took, and
 * kills or camps that answer the other side's monsters or hold the jungle. evaluate_resource_task
 * narrows the domain events to the task's window and sorts them by time, then goes through them
 * for the team's monsters and, for three kinds of task, once more for kills and camps. Awarded is
 * shared by both passes, so a key credited in the first isn't credited again. ObjectiveAwards
 * keeps state from one monster to the next, which is why the order of the events matters.
 */
#include "coach/quests/resource_tasks.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include "base/core/json_fields.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/event_evidence.hpp"
#include "coach/jungle/soft_events.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

struct Award {
    std::string_view method_id, label;
    std::int64_t points = 10;
};
constexpr Award first_dragon{"first_dragon", "控下第一条小龙 +10分"},
    dragon_1{"early_dragon_1", "控下第一条小龙 +10分"}, dragon_2{"early_dragon_2", "控下第二条小龙 +10分"},
    grubs{"early_grubs_group", "控下一组三只巢虫 +10分"}, mid_game{"mid_objective_secured", "控下中期资源 +15分", 15},
    other_side{"crossmap_objective", "反侧拿到资源 +10分"}, crossmap_early{"crossmap_grubs", "拿到一波前期资源 +10分"},
    loss_minimized{"resource_loss_minimized", "拿到一波前期资源 +10分"},
    trade_kill{"resource_trade_kill", "敌方动资源时击杀换到收益 +10分"},
    trade_camp{"resource_trade_counter_jungle", "敌方动资源时反到关键野怪组 +5分", 5},
    area_camp{"jungle_area_recovered_camp", "追回或反到关键野怪组 +8分", 8},
    area_kill{"enemy_invade_punished", "野区入口参与击杀敌方打野 +10分"};
using MaybeAward = std::optional<Award>;

bool is_objective(const Json& event) {
    return domain_event_type(event) == "objective_taken" && is_great_monster(event_objective_type(event));
}
// An objective whose flag is missing or isn't true counts as the other side's, so ResourceTrade
// takes it as something to answer.
bool is_ours(const Json& objective) { return objective["evidence"]["allyObjective"].as_bool() == true; }
bool is_camp(const Json& event) { return domain_event_type(event) == "counter_jungle_camp"; }

// The view points into the event, so the event has to outlive whatever keeps the key. Without an
// id the label decides, and two such events with equal labels count as one.
std::string_view event_key(const Json& event) {
    const std::string_view key = first_nonempty_text(event, {"domainDedupeKey", "domain_dedupe_key", "sourceEventId",
                                                             "source_event_id", "eventId", "event_id", "id"});
    return key.empty() ? text_of(event["label"]) : key;
}

// What the team's next great monster is worth
class ObjectiveAwards {
public:
    ObjectiveAwards(const Json& task, std::string_view task_id) : task_(task), task_id_(task_id) {}

    // The answer depends on earlier calls, so monsters have to come in order of time. Kinds that
    // aren't settled by their id, such as early_resources, fall through to the grubs and dragon
    // rules at the end.
    MaybeAward next(std::string_view objective) {
        // There is no limit here: three monsters with different keys give 15 points each, 45 in
        // all.
        if (task_id_ == "objective_setup") return mid_game;
        if (task_id_ == "first_dragon") return objective == "dragon" ? once(first_dragon) : std::nullopt;
        if (task_id_ == "resource_loss_minimization") return once(loss_minimized);
        // The task's own methods decide which award it gets. Both use up the same flag, so a
        // second monster gives nothing.
        if (task_id_ == "crossmap_trade")
            return once(has_task_completion_method(task_, other_side.method_id) ? other_side : crossmap_early);
        if (objective == "grubs") return once(grubs);
        if (objective != "dragon" || task_id_ == "grubs_advantage") return {};
        // For early_resources, dragons at 400, 700 and 1000 seconds give early_dragon_1,
        // early_dragon_2 and nothing.
        ++dragons_;
        return dragons_ == 1 ? MaybeAward(dragon_1) : dragons_ == 2 ? MaybeAward(dragon_2) : std::nullopt;
    }

private:
    // std::exchange returns the old flag while setting it, so the first call gives the award and
    // later ones give none.
    MaybeAward once(const Award& award) { return std::exchange(is_given_, true) ? std::nullopt : MaybeAward(award); }

    const Json& task_;
    std::string_view task_id_;
    bool is_given_ = false;
    int dragons_ = 0;
};

// Kills and camps that the player got while the other side was busy with a great monster
class ResourceTrade {
public:
    ResourceTrade(const Json& task, const std::vector<const Json*>& events)
        : seconds_(std::max(
              json_first_number({task["resourceTradeWindowSec"], task["resource_trade_window_sec"]}).value_or(40),
              0.0)) {
        for (const Json* event : events)
            if (is_objective(*event) && !is_ours(*event)) enemy_times_.push_back(domain_event_time(*event));
    }

    MaybeAward award(const Json& event) const {
        const bool is_kill = is_kill_with_player(event);
        if (!is_kill && !is_camp(event)) return {};
        const double time = domain_event_time(event);
        // The distance counts both ways, before and after the monster. With the usual 40 seconds
        // and a monster lost at 600, events from 560 to 640 answer it and one at 641 doesn't.
        const bool is_answer = std::ranges::any_of(
            enemy_times_, [&](double enemy_time) { return std::abs(time - enemy_time) <= seconds_; });
        if (!is_answer) return {};
        return is_kill ? trade_kill : trade_camp;
    }

    void mark(Json& event) const { mark_resource_trade_attribution(event, seconds_); }

private:
    double seconds_;
    std::vector<double> enemy_times_;
};

// A camp needs no further check, while a kill counts only if the victim was a jungler and the
// player had a part in it.
MaybeAward jungle_area_award(const Json& event) {
    if (is_camp(event)) return area_camp;
    const bool is_jungler = text_of(event["evidence"]["targetRole"]) == "JUNGLE";
    return is_jungler && is_kill_with_player(event) ? MaybeAward(area_kill) : std::nullopt;
}

// What counts, each thing once
class Awarded {
public:
    bool is_new(const Json& event) { return keys_.insert(event_key(event)).second; }

    // Points are written to the stored evidence, as the domain event itself is const. The
    // reference returned points into items and holds only until the next add, so it has to be used
    // at once, as mark does.
    Json& add(const Json& event, const Award& award) {
        Json& evidence = items.emplace_back(std::string(award.method_id), event).evidence;
        set_soft_event_points(evidence, award.label, award.points);
        return evidence;
    }

    std::vector<MethodEvidence> items;

private:
    std::set<std::string_view> keys_;
};

// The pointers lead into domain_events, which has to outlive them. The sort is stable, so events
// with equal times keep the order they came in.
std::vector<const Json*> events_in_order(const Json& task, std::span<const Json> domain_events) {
    const TaskWindow window = task_window(task);
    std::vector<const Json*> events;
    for (const Json& event : domain_events)
        if (window.contains(domain_event_time(event))) events.push_back(&event);
    std::ranges::stable_sort(events, {}, [](const Json* event) { return domain_event_time(*event); });
    return events;
}

}

std::vector<MethodEvidence> evaluate_resource_task(const Json& task, const TaskTick& tick) {
    const std::string_view task_id = task_kind(task).id;
    const std::vector<const Json*> events = events_in_order(task, tick.domain_events);
    Awarded awarded;
    ObjectiveAwards objectives(task, task_id);
    for (const Json* event : events)
        if (is_objective(*event) && is_ours(*event))
            if (const auto award = objectives.next(event_objective_type(*event)); award && awarded.is_new(*event))
                awarded.add(*event, *award);

    if (one_of(task_id, {"crossmap_trade", "resource_loss_minimization"})) {
        const ResourceTrade trade(task, events);
        for (const Json* event : events)
            if (const auto award = trade.award(*event); award && awarded.is_new(*event))
                trade.mark(awarded.add(*event, *award));
    } else if (task_id == "jungle_area_control") {
        for (const Json* event : events)
            if (const auto award = jungle_area_award(*event); award && awarded.is_new(*event))
                awarded.add(*event, *award);
    }
    return std::move(awarded.items);
}

}
