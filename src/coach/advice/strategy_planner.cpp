/*
 * Decides from one tick whether a strategy is worth asking for, and about what. The planner tries
 * its candidates in a fixed order and yields at most one trigger. A second step weighs that
 * trigger against the events noticed for supports, and builds a leaner trigger itself when an
 * event wins. Nothing is kept between calls: the planner only borrows the tick and the grounds,
 * and whatever the next steps need travels inside the trigger.
 */
#include "coach/advice/strategy_planner.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "coach/advice/level_six.hpp"
#include "coach/advice/plan_deviation.hpp"
#include "coach/advice/plan_knowledge.hpp"
#include "coach/advice/role_policies.hpp"
#include "coach/facts/monster_kills.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/notices/short_reminder.hpp"
#include "coach/quests/bound_task_context.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t usual_horizon_sec = 180, pilot_horizon_sec = 90;

// What the player may be advised on, the least important first
constexpr std::string_view by_importance[] = {"plan_deviation_strategy", "leave_lane_strategy", "level_3_strategy",
                                              "base_departure_strategy", "objective_strategy"};
// The place in the list is the weight: a plan deviation has 0, an objective 4. A kind outside the
// list gets -1, "level_6_strategy" among them, which is how choose_strategic_trigger drops it.
std::ptrdiff_t importance_of(std::string_view kind) {
    const auto found = std::ranges::find(by_importance, kind);
    return found == std::end(by_importance) ? -1 : found - std::begin(by_importance);
}

// Only the beginning counts, so whatever follows the monster's name in the key does no harm. A key
// with none of the three beginnings is told as the dragon.
std::string_view monster_name(std::string_view objective) {
    if (objective.starts_with("baron")) return "大龙";
    if (objective.starts_with("herald")) return "先锋";
    return objective.starts_with("voidgrubs") ? "巢虫" : "小龙";
}

std::optional<std::uint64_t> own_level(const TickView& tick) {
    return tick.match.me() ? tick.match.me()->level : std::nullopt;
}

class StrategyPlanner {
public:
    StrategyPlanner(const TickView& tick, const StrategyGrounds& grounds)
        : tick_(tick), grounds_(grounds), level_(own_level(tick)) {}

    // The order is the priority. Level 6 falls through to the later candidates when its gate
    // refuses, but the two after it end the search once they apply.
    std::optional<StrategicTrigger> plan() const {
        // The pilot for supports never asks about their own level 6, so that mustn't hide what it does ask about.
        if (tick_.role != MatchRole::support)
            if (auto trigger = level_six()) return trigger;
        // In a lane role the whole of level 3 belongs to this trigger, so neither an objective nor
        // a deviation is looked at until the level changes.
        if (level_ == 3 && is_lane_role(tick_.role)) return level_three();
        const auto objective = next_objective_window(tick_.game_time, monster_kills(tick_.match));
        // This returns even when before_objective finds nothing. A support without a bound task
        // gets no trigger during a relevant window, although a status light might have allowed a
        // deviation.
        if (objective && objective_trigger_relevant(tick_.role, *objective)) return before_objective(*objective);
        return plan_deviation();
    }

private:
    std::optional<StrategicTrigger> level_six() const {
        if (level_ != 6) return {};
        const std::string champion = strategy_focus_champion(tick_.role, tick_.match, tick_.client_context);
        Json gate = level6_strategy_eligibility(
            tick_.role, champion,
            {grounds_.live_policy_context, grounds_.coach_plan, grounds_.coach_session_profile, tick_.client_context});
        // Only a clear true opens the gate. The const view keeps the lookup from changing the
        // document, which is handed on with the trigger below.
        if (std::as_const(gate)["enabled"].as_bool() != true) return {};
        // The key holds no time, so it stays the same on each tick at level 6 for the same role
        // and champion.
        return trigger(fmt::format("{}:own_level_6:{}", tick_.role, normalize_champion_key(champion)),
                       {.trigger = "level_6_strategy",
                        .target = "6 级窗口",
                        .node_kind = "own_level_6_strategy",
                        .role_policy = policy("用户自己的英雄 6 级质变；队友 6 级联动留给状态灯/后端规则"),
                        .strong6_gate = std::move(gate)});
    }

    StrategicTrigger level_three() const {
        return trigger(fmt::format("{}:lane_level_3", tick_.role),
                       {.trigger = "level_3_strategy",
                        .target = "3 级窗口",
                        .node_kind = "lane_level_3_strategy",
                        .role_policy = policy("线上 3 级方向节点；JUNGLE 不使用 3 级 AI 战略气泡")});
    }

    // Those who prepare for the monster are advised only when one of their tasks is about it.
    std::optional<StrategicTrigger> before_objective(const std::string& objective) const {
        if (one_of(tick_.role, {MatchRole::support, MatchRole::jungle}) &&
            quest_bound_task_context(grounds_.quest_state).is_null())
            return {};
        const std::string told = fmt::format("{}约 45 秒准备窗", monster_name(objective));
        return trigger(fmt::format("{}:{}", tick_.role, objective),
                       {.trigger = "objective_strategy",
                        .objective = told,
                        .target = told,
                        .node_kind = "objective_strategy",
                        .role_policy = policy("资源前战略节点；v1 对 JUNGLE/SUPPORT 触发，TOP 只允许巢虫节点")});
    }

    std::optional<StrategicTrigger> plan_deviation() const {
        const auto& status = grounds_.status;
        // The status light has to permit a new plan at this moment. Supports need a major change
        // on top of that, checked in the next line.
        if (!status || !strategic_replan_allowed(*status, tick_.now_ms)) return {};
        if (tick_.role == MatchRole::support && !major_plan_change_allowed(*status)) return {};
        const std::string told =
            status->short_text.empty() ? status->label : fmt::format("{} / {}", status->label, status->short_text);
        // The time is that of the status entry, not of the tick. An entry from 912.4 gives 912 on
        // each tick, so the key changes only with the role or the entry.
        return trigger(fmt::format("plan_deviation:{}:{}:{:.0f}", tick_.role, status->state_key, status->game_time),
                       {.trigger = "plan_deviation_strategy",
                        .objective = told,
                        .target = told,
                        .node_kind = "plan_deviation_strategy",
                        .role_policy = policy("主线偏离解释节点；必须来自状态灯/规则已确认的备用结果"),
                        .deviation_kind = "status_rule_fallback",
                        .deviation_direction = "rule_forced_plan_b",
                        .plan_deviation = build_rule_forced_plan_deviation(tick_.role, *status),
                        .video_knowledge_routes =
                            role_knowledge_slots(tick_.role, grounds_.coach_plan, grounds_.coach_session_profile)});
    }

    std::string policy(std::string_view text) const { return fmt::format("{} {}", tick_.role, text); }

    // Fills in what the planned triggers have in common. It overwrites these four fields, so a
    // caller that sets one of them loses its value.
    StrategicTrigger trigger(std::string_view key, StrategicTrigger made) const {
        made.level = level_;
        made.game_time = tick_.game_time;
        made.power_lead = team_power_diff(tick_.match);
        made.time_horizon_sec = usual_horizon_sec;
        return new_strategic_trigger(key, std::move(made));
    }

    const TickView& tick_;
    const StrategyGrounds& grounds_;
    const std::optional<std::uint64_t> level_;
};

// Unlike the planner's keys for levels and objectives, this one holds the tick's time in whole
// seconds, so the same kind noticed later gets a new key.
StrategicTrigger pilot_trigger(const TickView& tick, std::string_view kind) {
    return new_strategic_trigger(fmt::format("SUPPORT:{}:{:.0f}", kind, tick.game_time),
                                 {.level = own_level(tick),
                                  .trigger = std::string(kind),
                                  .node_kind = std::string(kind),
                                  .role_policy = "Observed support decision window; explain only the bound mainline",
                                  .game_time = tick.game_time,
                                  .power_lead = team_power_diff(tick.match),
                                  .time_horizon_sec = pilot_horizon_sec});
}

}

std::optional<StrategicTrigger> plan_strategic_trigger(const TickView& tick, const StrategyGrounds& grounds) {
    return StrategyPlanner(tick, grounds).plan();
}

std::optional<StrategicTrigger> choose_strategic_trigger(const TickView& tick,
                                                         std::span<const SupportPilotEvent> noticed,
                                                         std::optional<StrategicTrigger> planned) {
    // Among events of equal weight max_element yields the first, so the order of the span matters.
    const auto first =
        std::ranges::max_element(noticed, {}, [](const auto& event) { return importance_of(event.kind); });
    const std::ptrdiff_t of_noticed = first == noticed.end() ? -1 : importance_of(first->kind);
    const std::ptrdiff_t of_planned = planned ? importance_of(planned->trigger) : -1;
    if (std::max(of_noticed, of_planned) < 0) return {};
    // A tie goes to the planned trigger, which carries more detail. A planned deviation (0) loses
    // to a noticed "leave_lane_strategy" (1). When the right side is taken, of_noticed is at least
    // 0, so first points at an event.
    return of_planned >= of_noticed ? std::move(planned) : pilot_trigger(tick, first->kind);
}

}
