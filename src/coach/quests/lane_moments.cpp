/*
 * Credits kills, towers and objectives to the completion methods of a task, one point for each
 * event. The public functions build a judge that names the method and label for an event, or
 * nothing, and credited_events runs it over the tick's domain events within the task's window.
 * Methods the task doesn't have are skipped, and its own lists of lanes and roles mostly replace
 * the usual ones. No state is kept: a tick's events are judged afresh on each call.
 */
#include "coach/quests/lane_moments.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <optional>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/event_evidence.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

// What a moment counts for, and how it is told
struct Credit {
    // Views into literals. A text built at run time would have to outlive the judge that returns
    // it.
    std::string_view method_id, label;
};
using MaybeCredit = std::optional<Credit>;

// The judge gives one credit at the most, so an event can't count for two methods, and where
// several fit, the order of tests in the judge decides.
template <class Judge>
std::vector<MethodEvidence> credited_events(const Json& task, const TaskTick& tick, const Judge& judge) {
    const TaskWindow window = task_window(task);
    std::vector<MethodEvidence> found;
    for (const Json& event : tick.domain_events) {
        const double time = domain_event_time(event);
        if (!window.contains(time)) continue;
        const MaybeCredit credit = judge(event);
        if (!credit) continue;
        // Label and points are written to the result's own copy of the event; the tick's events
        // stay as they are.
        Json& evidence = found.emplace_back(std::string(credit->method_id), event).evidence;
        evidence.set("label", fmt::format("{} {}", format_game_clock(time), credit->label));
        evidence.set("points", 1);
    }
    return found;
}

// What a moment must be like to count: an empty list allows everything.
struct Targets {
    std::vector<std::string> lanes, roles;
    double from = 0;

    bool include(const Json& event) const {
        // A role that can't be normalized becomes an empty text, which passes if the list of roles
        // is empty but not if it holds, say, ADC and SUPPORT.
        const std::string_view role = normalize_role(text_of(event["evidence"]["targetRole"])).value_or("");
        return allows(lanes, text_of(event["lane"])) && allows(roles, role) && domain_event_time(event) >= from;
    }

private:
    static bool allows(const std::vector<std::string>& list, std::string_view text) {
        return list.empty() || std::ranges::find(list, text) != list.end();
    }
};
// The task's own list replaces the usual one; they are not merged.
std::vector<std::string> or_else(std::vector<std::string> own, std::vector<std::string> usual) {
    return own.empty() ? std::move(usual) : std::move(own);
}

bool is_solo_kill(const Json& event) { return event["evidence"]["soloKill"].as_bool() == true; }

// What one role can earn in his lane. Support and carry share the lane bot but not the method ids,
// so the caller has to choose by role.
struct LaneCredits {
    std::string_view lane;
    Credit kill, solo_kill, first_tower, plate;
};
constexpr LaneCredits top{.lane = "top",
                          .kill = {"top_lane_kill_assist", "参与击杀敌方上路"},
                          .solo_kill = {"top_lane_solo_kill", "单杀敌方上路"},
                          .first_tower = {"top_first_tower", "团队拿下上路一塔"},
                          .plate = {"top_plate", "团队取得上路塔皮"}},
    mid{.lane = "mid",
        .kill = {"mid_lane_kill_assist", "参与击杀敌方中路"},
        .solo_kill = {"mid_lane_solo_kill", "单杀敌方中路"},
        .first_tower = {"mid_first_tower", "参与拿下中路一塔"},
        .plate = {"mid_plate", "团队取得中路塔皮"}},
    support{.lane = "bot",
            .kill = {"bot_lane_kill_assist", "参与击杀敌方下路"},
            .solo_kill = {},
            .first_tower = {"bot_first_tower", "团队拿下下路一塔"},
            .plate = {"bot_plate", "团队取得下路塔皮"}},
    carry{.lane = "bot",
          .kill = {"adc_bot_kill_assist", "参与击杀敌方下路"},
          .solo_kill = {"adc_bot_solo_kill", "单杀敌方下路英雄"},
          .first_tower = {"adc_bot_first_tower", "团队拿下下路一塔"},
          .plate = {"adc_bot_plate", "团队取得下路塔皮"}};

// The first that the task has
MaybeCredit credit_of(const Json& task, std::initializer_list<Credit> credits) {
    for (const Credit& credit : credits)
        if (has_task_completion_method(task, credit.method_id)) return credit;
    return {};
}

MaybeCredit kill_credit(const Json& task, const LaneCredits& credits, const Targets& targets, const Json& event) {
    if (!targets.include(event)) return {};
    // The order is the preference. If the task has both methods, a solo kill on top counts as
    // top_lane_solo_kill alone; if it has just top_lane_kill_assist, the kill counts as that.
    return is_solo_kill(event) ? credit_of(task, {credits.solo_kill, credits.kill}) : credit_of(task, {credits.kill});
}

MaybeCredit tower_credit(const Json& task, const LaneCredits& credits, const Json& event) {
    if (text_of(event["lane"]) != credits.lane) return {};
    const std::string_view kind = event_tower_kind(event);
    if (kind == "first_tower") return credit_of(task, {credits.first_tower});
    // Towers behind the first one earn nothing here.
    return kind == "plate" ? credit_of(task, {credits.plate}) : std::nullopt;
}

std::vector<MethodEvidence> evaluate_lane_events(const Json& task, const TaskTick& tick, const LaneCredits& credits,
                                                 std::vector<std::string> victims) {
    const Targets kills{.lanes = {std::string(credits.lane)}, .roles = std::move(victims)};
    return credited_events(task, tick, [&](const Json& event) {
        if (is_kill_with_player(event)) return kill_credit(task, credits, kills, event);
        return is_own_tower(event) ? tower_credit(task, credits, event) : std::nullopt;
    });
}

std::vector<std::string> victims_of(const Json& task, std::string_view method_id, std::vector<std::string> usual) {
    return or_else(method_target_roles(find_completion_method(task, method_id)), std::move(usual));
}

}

std::vector<MethodEvidence> evaluate_top_lane_events(const Json& task, const TaskTick& tick) {
    return evaluate_lane_events(task, tick, top, victims_of(task, top.kill.method_id, {"TOP"}));
}

std::vector<MethodEvidence> evaluate_mid_lane_events(const Json& task, const TaskTick& tick) {
    // The victim must be MID, whatever roles the task's method names; top and bot read theirs from
    // it.
    return evaluate_lane_events(task, tick, mid, {"MID"});
}

std::vector<MethodEvidence> evaluate_bot_breakthrough(const Json& task, const TaskTick& tick) {
    return evaluate_lane_events(task, tick, support, victims_of(task, support.kill.method_id, {"ADC", "SUPPORT"}));
}

std::vector<MethodEvidence> evaluate_carry_event_metrics(const Json& task, const TaskTick& tick) {
    constexpr Credit late_kill{"adc_post_laning_kill_assist", "参与击杀或助攻"},
        late_tower{"adc_tower_convert", "团队推掉一座防御塔"};
    const Json &late_kills = find_completion_method(task, late_kill.method_id),
               &late_towers = find_completion_method(task, late_tower.method_id);
    const Targets after_laning{.lanes = {},
                               .roles = method_target_roles(late_kills),
                               .from = completion_method_min_game_time(late_kills).value_or(laning_ends)},
        in_lane{.lanes = {"bot"}, .roles = victims_of(task, carry.kill.method_id, {"ADC", "SUPPORT"})};
    const double towers_from = completion_method_min_game_time(late_towers).value_or(laning_ends);
    // Without the plain method a solo kill in the lane earns nothing either, even if the task has
    // adc_bot_solo_kill.
    const bool counts_lane_kills = has_task_completion_method(task, carry.kill.method_id);

    return credited_events(task, tick, [&](const Json& event) -> MaybeCredit {
        if (is_kill_with_player(event)) {
            // Late kills are tried first and may happen in any lane. If the method starts at 900,
            // a kill in bot at 950 is a late one, and one at 700 is judged as a lane kill. A late
            // kill whose victim isn't among the method's roles gets that second chance too.
            if (late_kills.is_object() && after_laning.include(event)) return late_kill;
            return counts_lane_kills ? kill_credit(task, carry, in_lane, event) : std::nullopt;
        }
        if (!is_own_tower(event)) return {};
        // A plate is not a late tower at any time and goes on to tower_credit. From towers_from
        // on, a first tower counts as a late one if the task has that method, and as the first
        // tower otherwise.
        const bool is_late = domain_event_time(event) >= towers_from && event_tower_kind(event) != "plate";
        return late_towers.is_object() && is_late ? late_tower : tower_credit(task, carry, event);
    });
}

std::vector<MethodEvidence> evaluate_mid_side_lane_kills(const Json& task, const TaskTick& tick) {
    // The lane and the tower credits can stay empty: kill_credit goes by the targets, and towers
    // are not judged here.
    constexpr LaneCredits credits{.lane = {},
                                  .kill = {"mid_side_lane_kill_assist", "参与边路击杀或助攻"},
                                  .solo_kill = {"mid_side_lane_solo_kill", "在边路完成单杀"},
                                  .first_tower = {},
                                  .plate = {}};
    const Json& method = find_completion_method(task, credits.kill.method_id);
    const Targets targets{.lanes = or_else(method_target_lanes(method), {"top", "bot"}),
                          .roles = or_else(method_target_roles(method), {"TOP", "ADC", "SUPPORT"})};
    return credited_events(task, tick, [&](const Json& event) {
        return is_kill_with_player(event) ? kill_credit(task, credits, targets, event) : std::nullopt;
    });
}

std::vector<MethodEvidence> evaluate_support_roam_kill_assists(const Json& task, const TaskTick& tick) {
    constexpr Credit late_roam{"support_post_laning_roam_kill_assist", "支援参与击杀或助攻"},
        roam{"roam_kill_assist", "游走参与击杀中/上"};
    // The task is of one kind or the other, and having the late method decides it for all events.
    // The late kind starts when laning ends and the early one at 0, unless the method sets a time
    // of its own.
    const bool is_late = has_task_completion_method(task, late_roam.method_id);
    const Credit credit = is_late ? late_roam : roam;
    const Json& method = find_completion_method(task, credit.method_id);
    Targets targets{.lanes = method_target_lanes(method),
                    .roles = method_target_roles(method),
                    .from = completion_method_min_game_time(method).value_or(is_late ? laning_ends : 0)};
    // An empty list would allow every lane. That is meant for the late kind, while an early roam
    // has to lead to mid or top.
    if (!is_late) targets.lanes = or_else(std::move(targets.lanes), {"mid", "top"});
    return credited_events(task, tick, [&](const Json& event) {
        return is_kill_with_player(event) && targets.include(event) ? MaybeCredit(credit) : std::nullopt;
    });
}

std::vector<MethodEvidence> evaluate_bot_objective_presence(const Json& task, const TaskTick& tick) {
    return credited_events(task, tick, [&](const Json& event) -> MaybeCredit {
        // Goes by what the team took; where the player was is not looked at.
        if (domain_event_type(event) != "objective_taken" || event["evidence"]["allyObjective"].as_bool() != true)
            return {};
        const std::string_view objective = event_objective_type(event);
        if (objective.empty()) return {};
        for (std::string_view method_id :
             {"support_dragon_presence", "support_grubs_presence", "support_herald_presence"}) {
            const Json& method = find_completion_method(task, method_id);
            // The objective named in the method's settings decides, not the method's id. If two
            // methods name the same one, the first in the list gets the credit.
            if (json_first_string(method, {"objectiveType", "objective_type"}) != objective) continue;
            return Credit{method_id, objective == "dragon"        ? "团队拿下小龙"
                                     : objective == "rift_herald" ? "团队拿下先锋"
                                     : objective == "grubs"       ? "团队拿下一组巢虫"
                                                                  : "团队拿下河道资源"};
        }
        return {};
    });
}

}
