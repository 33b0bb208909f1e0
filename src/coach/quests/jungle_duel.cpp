/*
 * Compares the player with the enemy jungler as they stand at this tick and turns each comparison
 * that he passes into a progress event with its evidence. The carry evaluation builds one
 * JungleDuel and runs it through the minute's test, the two checkpoints and last the level lead,
 * after which the status is settled. The process evaluation has only tests by the minute and works
 * out its differences itself. Ids are made from the method and its time, so a result that comes up
 * again on a later tick has the same id.
 */
#include "coach/quests/jungle_duel.hpp"
#include <fmt/format.h>
#include <optional>
#include <string>
#include "base/core/spellings.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

// In seconds: 8:00 and 14:00.
constexpr std::int64_t first_check = 480, last_check = 840;
// The limit itself still passes: a difference of -1200 is even, -1201 is behind. It serves for the
// power score in JungleDuel and for the economy value in the process evaluation.
constexpr double even_value = -1200;  // what is not yet behind

// The own side is the player himself, without a look at his role; the opponent is whoever the
// enemy has in the jungle. If either is missing, there is no duel.
std::optional<Duel> junglers(const TaskTick& tick) {
    const LivePlayer *me = tick.match.me(), *opponent = tick.match.enemy_in(MatchRole::jungle);
    return me && opponent ? std::optional(Duel{*me, *opponent, MatchRole::jungle}) : std::nullopt;
}

// Callers choose what an unknown level means. The player's own becomes 0; the opponent's is taken
// as equal to the player's, so that missing data on him neither puts the player behind nor gives
// him a lead.
std::int64_t level_of(const LivePlayer& player, std::int64_t otherwise = 0) {
    return player.level ? static_cast<std::int64_t>(*player.level) : otherwise;
}

struct Finding {
    std::string id;
    std::string_view method_id;
    std::int64_t time = 0;  // seconds
    std::string label;
    bool is_estimate = false;
};
// Turns a finding into the event that the evaluations return. An estimate is marked as medium in
// the evidence as well as on the event.
Json progress_event(const Finding& finding, Json evidence) {
    const auto time = static_cast<double>(finding.time);
    if (finding.is_estimate) evidence.set("confidence", "medium");
    Json event = Json::object({{"id", finding.id},
                               {"time", format_game_clock(time)},
                               {"gameTimeSec", time},
                               {"methodId", finding.method_id},
                               {"label", finding.label},
                               {"points", 1},
                               {"evidence", std::move(evidence)}});
    if (finding.is_estimate) {
        event.set("confidence", "medium");
        event.set("confidenceLabel", "中置信");
    }
    return event;
}

// The minute is a game time in seconds, as it goes to the clock and to the finding's time: 480
// gives an id that ends in "_480" and a label that begins with the clock at 8:00.
Json minute_event(std::string_view method_id, std::int64_t minute, std::string_view label, Json evidence,
                  bool is_estimate) {
    return progress_event({.id = fmt::format("{}_{}", method_id, minute),
                           .method_id = method_id,
                           .time = minute,
                           .label = fmt::format("{} {}", format_game_clock(static_cast<double>(minute)), label),
                           .is_estimate = is_estimate},
                          std::move(evidence));
}

// How the two junglers stand. The game doesn't tell who killed which camp: all creeps together stand for that.
struct JungleDuel {
    explicit JungleDuel(const Duel& duel)
        : level(level_of(duel.own)),
          enemy_level(level_of(duel.opponent, level)),
          creeps(duel.own.scores.creeps),
          enemy_creeps(duel.opponent.scores.creeps),
          creep_lead(duel.creep_lead()),
          value_lead(player_power_score(duel.own) - player_power_score(duel.opponent)) {}

    // The level must be declared before the enemy's, because members are initialized in this order
    // and the enemy's level falls back on it.
    std::int64_t level, enemy_level;
    std::optional<std::uint64_t> creeps, enemy_creeps;
    // Empty when it can't be told. Then sustained_minute doesn't hold the creeps against the
    // player, and judge_checkpoint doesn't credit a lead in them.
    std::optional<std::int64_t> creep_lead;
    double value_lead;

    // Both conditions are needed. Level 7 against 8 is even while the value is no lower than
    // -1200; level 6 against 8 isn't, whatever the value.
    bool is_even() const { return level + 1 >= enemy_level && value_lead >= even_value; }
    Json levels() const { return Json::object({{"allyLevel", level}, {"enemyLevel", enemy_level}}); }
};

// Any one of three signs is enough to withhold the minute. Level 9 against 10 with 15 creeps fewer
// and a value of -1999 still passes; with 16 creeps fewer, or at -2000, it doesn't.
std::optional<Json> sustained_minute(const JungleDuel& duel, std::int64_t minute) {
    const bool has_low_level = duel.enemy_level >= duel.level + 2,
               has_few_creeps = duel.creep_lead && *duel.creep_lead < -15, has_low_value = duel.value_lead <= -2000;
    if (has_low_level || has_few_creeps || has_low_value) return {};
    Json evidence = duel.levels();
    evidence.set("source", "level_value_and_cs_proxy");
    evidence.set("condition", "carry_economy_not_collapsing");
    evidence.set("valueDiff", duel.value_lead);
    evidence.set("csDiff", duel.creep_lead);
    // After the return above these three are false; they show which tests the minute has passed.
    set_both(evidence, "levelClearlyBehind", "level_clearly_behind", has_low_level);
    set_both(evidence, "csProxyCollapsing", "cs_proxy_collapsing", has_few_creeps);
    set_both(evidence, "valueClearlyBehind", "value_clearly_behind", has_low_value);
    return minute_event("jungle_carry_sustain_minute", minute, "发育没有被敌方打野拉开", std::move(evidence), true);
}

// The time is in seconds, while the minute goes into ids and labels.
struct Checkpoint {
    std::int64_t time, minute, needed_creep_lead;
};

// The two tests don't depend on each other, so a checkpoint can add two events, one or none.
void judge_checkpoint(const JungleDuel& duel, const Checkpoint& check, std::vector<Json>& events) {
    if (duel.is_even()) {
        Json evidence = duel.levels();
        evidence.set("valueDiff", duel.value_lead);
        // The finding holds only a view of the method id, so this string has to live at least
        // until progress_event returns.
        const std::string method_id = fmt::format("jungle_level_even_{}", check.minute);
        events.push_back(progress_event({.id = fmt::format("jungle_carry_even_{}_checkpoint", check.minute),
                                         .method_id = method_id,
                                         .time = check.time,
                                         .label = fmt::format("{} 分钟前等级/经济不落后敌方打野", check.minute)},
                                        std::move(evidence)));
    }
    // At 8:00 a lead of 4 is enough, so 52 creeps against 48 pass; at 14:00 it takes 8.
    if (duel.creep_lead && *duel.creep_lead >= check.needed_creep_lead) {
        const std::string method_id = fmt::format("jungle_cs_proxy_lead_{}", check.minute);
        events.push_back(progress_event({.id = method_id + "_checkpoint",
                                         .method_id = method_id,
                                         .time = check.time,
                                         .label = fmt::format("{} 分钟刷野(CS)领先敌方打野", check.minute)},
                                        Json::object({{"source", "total_creep_score_proxy"},
                                                      {"confidence", "medium"},
                                                      {"allyCs", duel.creeps},
                                                      {"enemyCs", duel.enemy_creeps},
                                                      {"csDiff", duel.creep_lead},
                                                      {"threshold", check.needed_creep_lead}})));
    }
}

}

// Stays "observing" while one of the two isn't known, and "active" until 14:00 whatever has been
// earned.
RoleMetricRecord evaluate_jungle_carry_economy(const TaskTick& tick) {
    const auto both = junglers(tick);
    if (!both) return {.status = "observing"};
    const JungleDuel duel(*both);
    RoleMetricRecord record{.status = "active"};
    std::vector<Json>& events = record.progress_events;
    if (const auto minute = cs_marker_minute(tick.game_time))
        if (auto event = sustained_minute(duel, *minute)) events.push_back(std::move(*event));
    // Each checkpoint is judged from its time on, with the figures of this tick. At 900 seconds a
    // lead of 6 creeps passes the first and misses the second.
    for (const Checkpoint& check : {Checkpoint{first_check, 8, 4}, Checkpoint{last_check, 14, 8}})
        if (tick.game_time >= static_cast<double>(check.time)) judge_checkpoint(duel, check, events);
    if (!(tick.game_time >= static_cast<double>(last_check))) return record;

    // Equal levels give nothing, and so does an unknown enemy level, which counts as equal.
    if (duel.level > duel.enemy_level)
        events.push_back(progress_event({.id = "jungle_level_lead_14_checkpoint",
                                         .method_id = "jungle_level_lead_14",
                                         .time = last_check,
                                         .label = "14 分钟等级领先敌方打野"},
                                        duel.levels()));
    // Only events of this tick count. One is enough to complete the task, even if it is just the
    // one for the minute; with none it fails.
    record.status = events.empty() ? "failed" : "completed";
    return record;
}

// Never ends the task by itself: the status is "active" with both players known, else "observing".
// Between the markers it comes back without events.
RoleMetricRecord evaluate_jungle_economy_process(const TaskTick& tick) {
    const auto both = junglers(tick);
    RoleMetricRecord record{.status = both ? "active" : "observing"};
    const auto minute = cs_marker_minute(tick.game_time);
    if (!both || !minute) return record;

    const std::int64_t level = level_of(both->own), enemy_level = level_of(both->opponent, level);
    if (level + 1 >= enemy_level)
        record.progress_events.push_back(minute_event(
            "jungle_level_not_behind_minute", *minute, "等级没有被敌方打野拉开",
            Json::object({{"allyLevel", level}, {"enemyLevel", enemy_level}, {"condition", "level_not_behind"}}),
            false));
    // The economy value stands here in place of the power score. It is tested apart from the
    // level, so a minute can earn one, both or neither.
    const double value_lead = player_economy_value(both->own) - player_economy_value(both->opponent);
    if (value_lead >= even_value)
        record.progress_events.push_back(
            minute_event("jungle_economy_not_behind_minute", *minute, "经济/刷野价值没有被敌方打野拉开",
                         Json::object({{"economyValueDiff", value_lead}, {"condition", "economy_not_behind"}}), true));
    return record;
}

}
