/*
 * Turns a task and its rating into the short Chinese texts for the player. Two tables map a task's
 * id or type to a waiting state and to an importance; the other texts follow from the rating
 * alone. Informational tasks are sorted out first, then pending ones, and a grade is shown just
 * for the rest. task_compact_line joins labels that its caller has already worked out, so it needs
 * neither the tables nor the game time.
 */
#include "coach/quests/task_texts.hpp"
#include <fmt/format.h>
#include "coach/quests/task_rules.hpp"

namespace tarnivel::coach {

namespace {

// While a task can't be judged yet
enum class Waiting { planned, for_3_minutes, for_8_minutes, holding };
// Tasks without a row here get the general waiting text in waiting_label.
constexpr TaskRule<Waiting> waiting_tasks[] = {
    {"", "level_spike_gank", Waiting::planned},
    {"jungle_not_behind", "", Waiting::for_3_minutes},
    {"top_not_behind", "", Waiting::for_3_minutes},
    {"adc_not_behind", "", Waiting::for_3_minutes},
    {"mid_not_behind", "", Waiting::for_3_minutes},
    {"adc_carry_economy", "", Waiting::for_8_minutes},
    {"jungle_carry_economy", "", Waiting::for_8_minutes},
    {"", "duo_economy", Waiting::for_8_minutes},
    {"", "solo_economy", Waiting::for_8_minutes},
    {"", "jungle_economy", Waiting::for_8_minutes},
    {"no_low_quality_death", "", Waiting::holding},
    {"safe_scaling", "", Waiting::holding},
    {"", "risk_control", Waiting::holding},
};

constexpr std::string_view core = "核心", focus = "重点", challenge = "挑战", base = "保底", timing = "时机",
                           plain = "任务";
// The order matters where a task fits by id and by type. One with the id adc_carry_economy and the
// type duo_economy is labelled as core, because its id row stands before the type row, which would
// make it base.
constexpr TaskRule<std::string_view> importance_labels[] = {
    {"crossmap_trade", "", focus},
    {"early_resources", "", core},
    {"enemy_jungle_pressure", "", challenge},
    {"resource_loss_minimization", "", base},
    {"", "enemy_jungle_pressure", challenge},
    {"adc_carry_economy", "", core},
    {"jungle_carry_economy", "", core},
    {"jungle_not_behind", "", base},
    {"top_not_behind", "", base},
    {"adc_not_behind", "", base},
    {"mid_not_behind", "", base},
    {"no_low_quality_death", "", base},
    {"safe_scaling", "", base},
    {"", "duo_economy", base},
    {"", "solo_economy", base},
    {"", "risk_control", base},
    {"", "jungle_economy", base},
    {"", "level_spike_gank", timing},
    {"", "lane_breakthrough", focus},  // or the core, where it is the task itself
};

// Applies to pending tasks. A task that waits for 3 minutes moves on to the later marks if it is
// still pending: at 100 seconds it shows 3 minutes, at 200 it shows 8, and at 500 it shows 14.
std::string_view waiting_label(const TaskKind& task, double game_time) {
    const auto* rule = find_task_rule(waiting_tasks, task);
    if (!rule) return "待结算";
    switch (rule->value) {
        case Waiting::planned:
            return "计划中";
        case Waiting::holding:
            return "保持中";
        case Waiting::for_3_minutes:
            if (game_time < 180) return "待3分钟";
            [[fallthrough]];
        case Waiting::for_8_minutes:
            return game_time < 480 ? "待8分钟" : "待14分钟";
    }
    // Each state returns above, so this is reached just by a value outside the enum.
    return {};
}

// Below C, the points tell whether the player has begun: a D with 5 points is under way, a D with
// 0 is not started.
std::string_view grade_label(std::string_view grade, std::int64_t earned) {
    if (grade == "S") return "表现优秀";
    if (grade == "A") return "表现良好";
    if (grade == "B") return "已达标";
    return grade == "C" || earned > 0 ? "推进中" : "未起步";
}

}

std::string next_grade_text(const TaskRating& rating) {
    if (rating.is_informational) return "指导型任务";
    return rating.next ? fmt::format("+{}到{}", rating.next->missing_points, rating.next->grade) : "S达成";
}

// With 12 points, grade C, 4 points missing to B and a target of 30, the text is
// "12分·C（+4到B，S30）". A pending task shows the target but no grade, as there is nothing to judge
// yet.
std::string task_progress_text(const TaskRating& rating) {
    if (rating.is_informational) return "指导任务，不进入评分";
    if (rating.is_pending) return fmt::format("待结算（S{}）", rating.target);
    return fmt::format("{}分·{}（{}，S{}）", rating.earned, rating.grade(), next_grade_text(rating), rating.target);
}

std::string_view task_status_label(const TaskKind& task, const TaskRating& rating, double game_time) {
    if (rating.is_informational) return "指导";
    return rating.is_pending ? waiting_label(task, game_time) : grade_label(rating.grade(), rating.earned);
}

std::string_view task_importance_label(const Json& task, const TaskRating& rating) {
    constexpr std::int64_t high_par = 30, first_places = 2;
    const auto* rule = find_task_rule(importance_labels, task_kind(task));
    if (!rule) return plain;
    // Raises a lane breakthrough from focus to core. It must sit in the "task" slot, and either be
    // at display order 0 or 1, where a missing order counts as 0, or have a par of at least 30. So
    // order 5 with par 30 is core, while order 2 with par 29 stays focus.
    const bool is_core = rule->type == "lane_breakthrough" && json_first_string(task, {"slot"}) == "task" &&
                         (json_first_integer(task, {"displayOrder", "display_order"}).value_or(0) < first_places ||
                          rating.score_par >= high_par);
    return is_core ? core : rule->value;
}

// The points part grows with what is known: nothing for an informational task, " 12分" for a
// pending one, " 12分·C" for a judged one. Its leading blank is in the part itself, so a line
// without points has no double gap. The line holds a reference to the rating, which has to live
// until this returns.
std::string task_compact_line(const TaskLine& line, std::string_view metric) {
    const TaskRating& rating = line.rating;
    std::string points;
    if (!rating.is_informational) points = fmt::format(" {}分", rating.earned);
    if (!rating.is_informational && !rating.is_pending) points += fmt::format("·{}", rating.grade());
    return fmt::format("{} {}{}｜{}｜{}", line.importance, line.name, points, line.status, metric);
}

}
