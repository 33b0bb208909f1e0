#include "coach/reminders/library/champion_lessons.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "coach/reminders/packs/pack_rules.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t apart = 12, most_delay = 600;  // seconds
constexpr int most_spoken = 2;                         // at one moment; the rest is shown
constexpr const char* muted = "同一时刻干货较多，已转为字幕";

// What is known of a rule while the lessons are chosen
struct Lesson {
    Json rule;
    std::string moment;  // empty for what is no lesson
    int specificity = 0;
};

std::vector<Lesson> lessons_of_match(Json::Items rules, const ReminderBookContext& match,
                                     std::span<const std::string> disabled_owners) {
    std::vector<Lesson> kept;
    for (Json& rule : rules) {
        if (!rule.contains("championBook")) {
            kept.push_back({std::move(rule)});
            continue;
        }
        const BookMatch fit = rule_champion_book_verdict(match, rule, {}, disabled_owners);
        if (fit.verdict == BookVerdict::differs || !std::as_const(rule)["id"].is_text()) continue;
        if (fit.verdict == BookVerdict::pending) rule.set("teachingBookFallback", true);
        std::string moment = rule_condition_signature(rule);
        kept.push_back({std::move(rule), std::move(moment), fit.specificity});
    }
    return kept;
}

void keep_best_fits(std::vector<Lesson>& lessons) {
    std::map<std::string, int> best;
    for (const Lesson& lesson : lessons) {
        int& specificity = best[lesson.moment];
        specificity = std::max(specificity, lesson.specificity);
    }
    std::erase_if(lessons, [&](const Lesson& lesson) {
        return !lesson.moment.empty() && lesson.specificity < best[lesson.moment];
    });
}

void say_one_after_another(std::vector<Lesson>& lessons) {
    std::map<std::string, int> said;
    for (Lesson& lesson : lessons) {
        if (lesson.moment.empty()) continue;
        const int before = said[lesson.moment]++;
        if (before >= most_spoken) {
            lesson.rule.set("speak", false);
            lesson.rule.set("showText", true);
            lesson.rule.set("teachingMuteReason", muted);
        } else if (before > 0) {
            const std::uint64_t own = std::as_const(lesson.rule)["delaySec"].as_u64().value_or(0);
            lesson.rule.set("delaySec", std::min(own + apart, most_delay));
        }
    }
}

}

void plan_book_rule_delivery(Json& rules, const ReminderBookContext& match,
                             std::span<const std::string> disabled_owners) {
    const auto is_lesson = [](const Json& rule) { return rule.contains("championBook"); };
    if (std::ranges::none_of(std::as_const(rules).items(), is_lesson)) return;
    std::vector<Lesson> lessons = lessons_of_match(rules.take_items(), match, disabled_owners);
    keep_best_fits(lessons);
    std::ranges::stable_partition(
        lessons, [](const Lesson& lesson) { return text_of(lesson.rule["teachingOrigin"]) == "imported"; });
    say_one_after_another(lessons);
    rules = Json::array();
    for (Lesson& lesson : lessons) rules.push(std::move(lesson.rule));
}

}
