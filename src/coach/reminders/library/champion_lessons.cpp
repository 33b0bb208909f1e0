/*
 * Chooses which champion lessons the coach tells in a match and spaces them out.
 * plan_book_rule_delivery runs the list through fixed steps: drop what doesn't fit, keep one
 * opening, keep the best fits for each moment, sort by origin, then delay or mute what would sound
 * together. Rules move into Lesson records for this and back into the list at the end.
 * preview_book_selection runs the same plan on copies, once per role, and just compares which
 * lessons went in and came out.
 */
#include "coach/reminders/library/champion_lessons.hpp"
#include <algorithm>
#include <map>
#include <set>
#include "base/core/json_fields.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/reminders/packs/pack_rules.hpp"
#include "coach/reminders/rules/stored_texts.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t apart = 12, most_delay = 600;  // seconds
constexpr int most_spoken = 2;                         // at one moment; the rest is shown

// What is known of a rule while the lessons are chosen
struct Lesson {
    Json rule;
    std::string moment;  // empty for what is no lesson
    // Compared between lessons of the same moment; the higher one wins.
    int specificity = 0;
};

std::vector<Lesson> lessons_of_match(Json::Items rules, const LessonMatch& match) {
    std::vector<Lesson> kept;
    for (Json& rule : rules) {
        if (!rule.contains("championBook")) {
            // Without a moment, the later steps for best fit and spacing pass this rule over.
            kept.push_back({std::move(rule)});
            continue;
        }
        const BookMatch fit = rule_champion_book_verdict(match.context, rule, match.matchup, match.disabled_owners);
        if (fit.verdict == BookVerdict::differs || !std::as_const(rule)["id"].is_text()) continue;
        // The match-up can't be settled yet, so the lesson stays as a fallback and is marked as
        // such.
        if (fit.verdict == BookVerdict::pending) rule.set("teachingBookFallback", true);
        // Cards of the opening are told one by one anyway.
        std::string moment = is_opening_card(rule) ? "" : rule_condition_signature(rule);
        kept.push_back({std::move(rule), std::move(moment), fit.specificity});
    }
    return kept;
}

std::optional<std::string> lesson_id(const Json& rule) {
    // Cards of one lesson share this id, so they stay or go together. It is empty for a rule
    // without one.
    return std::optional<std::string>(rule["_logicalRuleId"].as_text());
}

std::optional<std::string> keep_one_opening(std::vector<Lesson>& lessons, std::optional<std::string> opening) {
    // The first card in the given order decides when no opening is preferred, so this must run
    // before the sort. With cards of openings A, A and B, both cards of A stay.
    const auto first = std::ranges::find_if(lessons, is_opening_card, &Lesson::rule);
    if (!opening && first != lessons.end()) opening = lesson_id(first->rule);
    std::erase_if(lessons, [&](const Lesson& lesson) {
        return is_opening_card(lesson.rule) && lesson_id(lesson.rule) != opening;
    });
    return opening;
}

void keep_best_fits(std::vector<Lesson>& lessons) {
    // The best value of a moment is known just after all lessons were seen, hence two passes.
    // Equal fits all survive: of 3, 1 and 3 the two with 3 stay, and say_one_after_another deals
    // with them.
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
    // The count follows the order of the list, so the sort by rank has to come first. Of three
    // lessons at one moment, the first keeps its delay, the second with a delay of 5 gets 17, and
    // the third is shown but not spoken. Near the cap, 595 becomes 600, not 607.
    std::map<std::string, int> said;
    for (Lesson& lesson : lessons) {
        if (lesson.moment.empty()) continue;
        const int before = said[lesson.moment]++;
        if (before >= most_spoken) {
            lesson.rule.set("speak", false);
            lesson.rule.set("showText", true);
            lesson.rule.set("teachingMuteReason", stored_text("too_many_at_once"));
        } else if (before > 0) {
            const std::uint64_t own = std::as_const(lesson.rule)["delaySec"].as_u64().value_or(0);
            lesson.rule.set("delaySec", std::min(own + apart, most_delay));
        }
    }
}

// The player's lessons, his other reminders, the program's own lessons
int rank_of(const Lesson& lesson) {
    const Json& origin = lesson.rule["teachingOrigin"];
    return text_of(origin) == "imported" ? 0 : one_of(origin, {"builtin_opening", "builtin_situation"}) ? 2 : 1;
}

bool is_lesson(const Json& rule) { return rule.contains("championBook"); }

}

std::optional<std::string> plan_book_rule_delivery(Json& rules, const LessonMatch& match,
                                                   const std::optional<std::string>& preferred_opening) {
    // A list without lessons is left exactly as it is, order included, and no opening is given
    // back.
    if (std::ranges::none_of(std::as_const(rules).items(), is_lesson)) return {};
    std::vector<Lesson> lessons = lessons_of_match(rules.take_items(), match);
    auto opening = keep_one_opening(lessons, preferred_opening);
    keep_best_fits(lessons);
    // Being stable, the sort keeps the given order among rules of the same rank.
    std::ranges::stable_sort(lessons, {}, rank_of);
    say_one_after_another(lessons);
    rules = Json::array();
    for (Lesson& lesson : lessons) rules.push(std::move(lesson.rule));
    return opening;
}

Json preview_book_selection(const Json& rules, const LessonMatch& match) {
    // A copy, because the role is changed for each round while the match holds a constant
    // reference.
    ReminderBookContext context = match.context;
    const std::vector<std::string> roles =
        context.role.empty() ? std::vector<std::string>(CANONICAL_ROLES.begin(), CANONICAL_ROLES.end())
                             : std::vector{context.role};
    // Ordered sets, since set_difference below needs sorted input.
    std::set<std::string, std::less<>> matched, selected;
    const auto add_to = [](auto& ids, const Json& lessons) {
        for (const Json& rule : lessons.items())
            if (auto id = lesson_id(rule)) ids.insert(std::move(*id));
    };
    for (const std::string& role : roles) {
        // A role outside the canonical ones matches nothing, so both lists come out empty.
        if (std::ranges::find(CANONICAL_ROLES, role) == CANONICAL_ROLES.end()) continue;
        context.role = role;
        Json fitting = Json::array();
        for (const Json& rule : rules.items())
            if (is_lesson(rule) &&
                rule_champion_book_verdict(context, rule, match.matchup, match.disabled_owners).verdict !=
                    BookVerdict::differs)
                fitting.push(rule);
        // Has to happen before the plan, which removes the losing lessons from this same list. A
        // muted lesson stays in it and so counts as selected.
        add_to(matched, fitting);
        plan_book_rule_delivery(fitting, {context, match.disabled_owners, match.matchup});
        add_to(selected, fitting);
    }
    std::vector<std::string> overridden;
    // Overridden means fitting in some role but chosen in none: a lesson that loses in one role
    // and stays in another is listed as selected alone.
    std::ranges::set_difference(matched, selected, std::back_inserter(overridden));
    return Json::object(
        {{"selected", Json(Json::Items(selected.begin(), selected.end()))}, {"overridden", overridden}});
}

}
