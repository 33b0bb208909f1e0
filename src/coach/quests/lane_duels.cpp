/*
 * Compares laners with their direct opponents in creeps and levels and turns what was earned into
 * runtime events. ADC, mid and top tasks share one path: find both players, take the minute's
 * marker, hold each lead against what the task's method needs. For a support the two ADCs are
 * compared instead, by fixed tables of checks and not by methods read from the task. Nothing is
 * kept between ticks; a call builds its whole result from the tick, so the ids must show which
 * events are repeats.
 */
#include "coach/quests/lane_duels.hpp"
#include <fmt/format.h>
#include <string>
#include "base/core/spellings.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view duo_sustain = "duo_economy_sustain", solo_sustain = "solo_economy_sustain";

struct Laner {
    MatchRole role;
    // The opponent's name goes into the middle of labels. The one for the ADC ends in a space,
    // since 敌方 ADC 拉开 needs one there and 敌方中路拉开 doesn't.
    std::string_view key, opponent;  // the key begins the ids of his methods and conditions
    std::string_view event_type;
};
constexpr Laner carry{MatchRole::adc, "adc", "敌方 ADC ", duo_sustain},
    mid{MatchRole::mid, "mid", "敌方中路", solo_sustain}, top{MatchRole::top, "top", "敌方上路", solo_sustain};

// Both levels go into the evidence whatever was compared, so a creep event can be read together
// with the levels of that tick.
Json duel_event(const Duel& duel, std::string_view condition, const RuntimeFinding& finding) {
    Json evidence = duel_evidence(duel, condition);
    set_both(evidence, "allyLevel", "ally_level", duel.own.level);
    set_both(evidence, "enemyLevel", "enemy_level", duel.opponent.level);
    return build_runtime_event(finding, std::move(evidence));
}

RoleMetricRecord evaluate_not_behind(const Laner& laner, const Json& task, const TaskTick& tick) {
    const LivePlayer *me = tick.match.me(), *opponent = tick.match.enemy_in(laner.role);
    if (!me || !opponent) return {.status = "observing"};
    RoleMetricRecord record{.status = "active"};
    const auto minute = cs_marker_minute(tick.game_time);
    // The opponent is known, so the task stays active, but without a marker nothing can be earned
    // on this tick.
    if (!minute) return record;

    const Duel duel{*me, *opponent, laner.role};
    // Adds one event if the task has the method and the lead is known and large enough. What is
    // needed is a function because it can depend on the method's settings, and it is asked only
    // once the method has proved to be an object. For mid, cs_lead becomes the method
    // mid_cs_lead_minute with the condition mid_creep_score_lead.
    auto judge = [&](std::string_view method, std::optional<std::int64_t> lead, auto needed, std::string_view condition,
                     const std::string& label) {
        const std::string method_id = fmt::format("{}_{}_minute", laner.key, method);
        const Json& own_method = find_completion_method(task, method_id);
        if (!own_method.is_object() || !lead || *lead < needed(own_method)) return;
        // Time and id are the marker and not the tick's time, which would make a new event of each
        // tick.
        record.progress_events.push_back(duel_event(duel, fmt::format("{}_{}", laner.key, condition),
                                                    {.method_id = method_id,
                                                     .type = laner.event_type,
                                                     .game_time = static_cast<double>(*minute),
                                                     .id = *minute,
                                                     .label = label}));
    };
    // Being even is enough: a lead of 0 passes, -1 doesn't.
    auto none = [](const Json&) { return 0; };
    judge("cs_not_behind", duel.creep_lead(), none, "creep_score_not_behind",
          fmt::format("补刀没有被{}拉开", laner.opponent));
    judge("cs_lead", duel.creep_lead(), needed_creep_lead, "creep_score_lead",
          fmt::format("补刀领先{}至少一波", laner.opponent));
    judge("level_not_behind", duel.level_lead(), none, "level_not_behind",
          fmt::format("等级没有被{}拉开", laner.opponent));
    return record;
}

// The player may be the support, so our ADC is looked up by role and not with me().
std::optional<Duel> find_bot_carries(const TaskTick& tick) {
    const LivePlayer *own = tick.match.ally_in(carry.role), *enemy = tick.match.enemy_in(carry.role);
    return own && enemy ? std::optional(Duel{*own, *enemy, carry.role}) : std::nullopt;
}

// One row of the tables below. The member pointer lets creeps and levels go through the same code.
// A row's needed is the least lead that passes, and from is when a checkpoint falls due; the rows
// for each minute leave both at 0 and take their time from the marker.
struct CarryCheck {
    std::string_view method_id, label, condition;
    std::optional<std::int64_t> (Duel::*lead)() const;
    std::int64_t needed = 0;
    std::int64_t from = 0;  // seconds
};
void judge_carry(RoleMetricRecord& record, const Duel& duel, const CarryCheck& check, std::string_view event_type,
                 std::int64_t time) {
    const auto lead = (duel.*check.lead)();
    if (!lead || *lead < check.needed) return;
    record.progress_events.push_back(duel_event(duel, check.condition,
                                                {.method_id = check.method_id,
                                                 .type = event_type,
                                                 .game_time = static_cast<double>(time),
                                                 .id = time,
                                                 .label = check.label}));
}

constexpr CarryCheck each_minute[] = {
    {"adc_cs_not_behind_minute", "ADC 补刀没有被敌方 ADC 拉开", "adc_creep_score_not_behind", &Duel::creep_lead},
    {"adc_level_not_behind_minute", "ADC 等级没有被敌方 ADC 拉开", "adc_level_not_behind", &Duel::level_lead}};

constexpr std::int64_t first_check = 480, last_check = 840;
constexpr CarryCheck checkpoints[] = {
    {"adc_level_even_8", "8 分钟 ADC 等级不落后敌方 ADC", "adc_level_even_or_ahead", &Duel::level_lead, 0, first_check},
    {"adc_cs_proxy_lead_8", "8 分钟 ADC 补刀不落后或领先敌方 ADC", "adc_creep_score_even_or_ahead", &Duel::creep_lead,
     0, first_check},
    {"adc_level_even_14", "14 分钟 ADC 等级不落后敌方 ADC", "adc_level_even_or_ahead", &Duel::level_lead, 0,
     last_check},
    {"adc_cs_proxy_lead_14", "14 分钟 ADC 补刀不落后或领先敌方 ADC", "adc_creep_score_even_or_ahead", &Duel::creep_lead,
     0, last_check},
    {"adc_level_lead_14", "14 分钟 ADC 等级领先敌方 ADC", "adc_level_ahead", &Duel::level_lead, 1, last_check}};

bool has_level_2(const LivePlayer& player) { return player.level >= 2u; }

}

RoleMetricRecord evaluate_carry_not_behind(const Json& task, const TaskTick& tick) {
    return evaluate_not_behind(carry, task, tick);
}
RoleMetricRecord evaluate_mid_not_behind(const Json& task, const TaskTick& tick) {
    return evaluate_not_behind(mid, task, tick);
}
RoleMetricRecord evaluate_top_not_behind(const Json& task, const TaskTick& tick) {
    return evaluate_not_behind(top, task, tick);
}

RoleMetricRecord evaluate_support_not_behind(const TaskTick& tick) {
    const auto carries = find_bot_carries(tick);
    RoleMetricRecord record{.status = carries ? "active" : "observing"};
    const auto minute = cs_marker_minute(tick.game_time);
    if (carries && minute)
        for (const CarryCheck& check : each_minute) judge_carry(record, *carries, check, duo_sustain, *minute);
    return record;
}

RoleMetricRecord evaluate_adc_carry_economy(const TaskTick& tick) {
    const auto carries = find_bot_carries(tick);
    if (!carries) return {.status = "observing"};
    RoleMetricRecord record{.status = "active"};
    // A row that is due is judged by the lead of the present tick, while its event carries the
    // checkpoint's second as time and id.
    for (const CarryCheck& check : checkpoints)
        if (tick.game_time >= static_cast<double>(check.from))
            judge_carry(record, *carries, check, "duo_economy_checkpoint", check.from);
    // One event is enough to complete the task. With a level lead of 1 and a creep lead of -5, the
    // three level rows pass and the two creep rows don't: completed. With -1 and -5 none passes:
    // failed.
    if (tick.game_time >= static_cast<double>(last_check))
        record.status = record.progress_events.empty() ? "failed" : "completed";
    return record;
}

std::optional<BotLanePlayers> find_bot_lane_players(const TaskTick& tick) {
    const LiveMatch& match = tick.match;
    const LivePlayer *carry_of_ours = match.ally_in(MatchRole::adc), *support = match.ally_in(MatchRole::support),
                     *enemy_carry = match.enemy_in(MatchRole::adc), *enemy_support = match.enemy_in(MatchRole::support);
    if (!carry_of_ours || !support || !enemy_carry || !enemy_support) return {};
    // The result holds references to these players and no copies, so it must not be kept longer
    // than the match it was read from.
    return BotLanePlayers{*carry_of_ours, *support, *enemy_carry, *enemy_support};
}

std::vector<MethodEvidence> evaluate_level2_race(const Json& task, const TaskTick& tick) {
    const auto players = find_bot_lane_players(tick);
    if (!players || !task_window(task).contains(tick.game_time)) return {};
    // Compares the levels of this tick and remembers no order. Levels 2 and 2 against 2 and 1 win,
    // as one opponent is still short; 2 and 2 against 2 and 2 don't.
    const bool is_won = has_level_2(players->ally_carry) && has_level_2(players->ally_support) &&
                        !(has_level_2(players->enemy_carry) && has_level_2(players->enemy_support));
    if (!is_won) return {};

    Json evidence = Json::object(
        {{"source", "liveclientdata.allgamedata.allPlayers"}, {"condition", "ally_duo_level2_before_enemy_duo"}});
    set_both(evidence, "allyAdcLevel", "ally_adc_level", players->ally_carry.level);
    set_both(evidence, "allySupportLevel", "ally_support_level", players->ally_support.level);
    set_both(evidence, "enemyAdcLevel", "enemy_adc_level", players->enemy_carry.level);
    set_both(evidence, "enemySupportLevel", "enemy_support_level", players->enemy_support.level);
    constexpr std::string_view method_id = "level2_race_win";
    Json event = build_runtime_event({.method_id = method_id,
                                      .type = "level2_race",
                                      .game_time = tick.game_time,
                                      .label = "己方下路双人组先到 2 级"},
                                     std::move(evidence));
    // The race can look won on many ticks in a row, so the id is a fixed text without a time in
    // it.
    event.set("id", "support_level2_race_win");  // once a match
    return {{std::string(method_id), std::move(event)}};
}

}
