/*
 * Turns "this or that?" into a plan with two options. plan_with_options takes the plan made for
 * the whole question, splits the words at the "or", and has deed_of plan each half by itself. Two
 * named monsters are a short cut that needs no planning of halves. If a half is nothing to do, the
 * result is the other half's plan where he would otherwise just stay, or else the plan as it came
 * in.
 */
#include "coach/questions/options_asked.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/question_planner.hpp"
#include "coach/questions/question_topics.hpp"

namespace tarnivel::coach {

namespace {

// Views into the words given to halves_of, which must outlive them.
struct Halves {
    std::string_view first, second;
};

// What stands before and after the "or". "Or not?" and "or what?" are no choice.
std::optional<Halves> halves_of(std::string_view words) {
    constexpr std::string_view joining[] = {" or ", "还是", "或者"};
    constexpr std::string_view no_choice[] = {"not", "no",  "nah", "nope", "what", "something", "else",  "am",
                                              "is",  "are", "do",  "does", "now",  "later",     "after", "when",
                                              "不",  "别",  "没",  "算了", "先别", "停"};
    // Positions found in the lowered copy are used to cut the original, which works because
    // lowering ASCII letters keeps every byte in its place.
    const std::string lower = ascii_lower(words);
    for (const std::string_view joint : joining) {
        const std::size_t at = lower.find(joint);
        if (at == std::string::npos) continue;
        const std::string_view first = trim(words.substr(0, at)), second = trim(words.substr(at + joint.size()));
        const std::string_view second_lower = trim(std::string_view(lower).substr(at + joint.size()));
        // An English word must equal the whole first word of the second half, so "nothing" isn't
        // taken for "not". Chinese has no blanks between words, so there a matching start is
        // enough.
        const bool is_choice = std::ranges::none_of(no_choice, [&](std::string_view word) {
            return is_ascii(word) ? second_lower.substr(0, second_lower.find(' ')) == word
                                  : second_lower.starts_with(word);
        });
        // If this joint gives no choice, the next kind is tried, but not a second occurrence of
        // the same one.
        if (!first.empty() && !second.empty() && is_choice) return Halves{first, second};
    }
    return {};
}

Json to_take(std::string_view monster) { return Json::object({{"family", "objective_fight"}, {"objective", monster}}); }

// Something to do; null for what only tells him something. Who names a monster as one of two things to choose from
// doesn't ask for its time.
Json deed_of(const Said& half) {
    // The question mark is added because a half such as "help top" no longer carries the one from
    // the end of the question.
    Json plan = plan_with_topic(half, plan_question(fmt::format("{}?", half.question), half.facts));
    const std::string_view family = text_of(std::as_const(plan)["family"]);
    // A monster's bare name may be planned as a question for its time; within a choice it becomes
    // the fight for it.
    if (family == "objective_timer") return to_take(text_of(std::as_const(plan)["objective"]));
    if (one_of(std::as_const(plan)["about"], {"towers", "inhibitors"}))
        return Json::object({{"family", "push_wave"}, {"about", "which"}});
    const bool is_deed = one_of(family, {"objective_fight", "push_wave", "participation_brief", "fight_assessment"});
    plan.erase("isBare");  // it doesn't go on from the question before
    // A doubtful plan counts as none, so a guess never becomes an option.
    return is_deed && std::as_const(plan)["isDoubtful"] != Json(true) ? plan : Json();
}

// "Help top or stay": he only asks whether to do the other thing.
bool stays(std::string_view half) {
    // The blanks added around the text let " stay " match at its very start or end, too.
    constexpr std::string_view staying[] = {" stay ",     " still ",   " keep ", " farm ", " wait ", " hold ",
                                            " one more ", " another ", "留",     "待",     "呆",     "再",
                                            "继续",       "吃线",      "发育",   "等",     "补刀"};
    const std::string lower = fmt::format(" {} ", ascii_lower(half));
    return std::ranges::any_of(staying, [&](std::string_view word) { return lower.contains(word); });
}

bool asks_which(std::string_view question) {
    constexpr std::string_view choosing[] = {"哪", "which", "先", "换"};
    const std::string lower = ascii_lower(question);
    return std::ranges::any_of(choosing, [&](std::string_view word) { return lower.contains(word); });
}

// The result is the first plan itself with both added, so code that ignores the options still
// answers the first.
Json either(const Json& first, const Json& second) {
    Json plan = first;
    plan.set("options", Json::array({first, second}));
    return plan;
}

}

// Works in order of certainty: leave what is no choice, then pair two monsters, then weigh the
// halves. The plan is read through a const reference, while changes are made to copies.
Json plan_with_options(const Said& said, Json plan) {
    const Json& known = plan;
    auto monsters = said.monsters();
    // "Soul or Baron?"
    const bool says_soul = monsters.size() == 1 && monsters.front() != "dragon" && said.one_of("soul");
    // "Soul or Baron?" names just Baron; with the dragon put in there are two monsters to pair.
    if (says_soul) monsters.insert(monsters.begin(), "dragon");
    // "Which do we kill first, grubs or dragon?" is about no player.
    const bool is_of_strongest = known["about"] == Json("strongest");
    const bool is_deed = one_of(known["family"], {"objective_fight", "push_wave", "participation_brief", "team_plan",
                                                  "not_question", "fight_assessment"}) ||
                         (is_of_strongest && monsters.size() == 2) || says_soul;
    // "Split or group?", "gank or farm?" are one question each.
    const bool is_one = one_of(known["about"], {"group", "jungle", "gank", "end", "approach", "position"});
    // Also leaves plans alone that have a voice line or are marked orEnd.
    if (!is_deed || is_one || known.contains("voiceLine") || known["orEnd"] == Json(true)) return plan;

    const bool are_two_monsters =
        (one_of(known["family"], {"objective_fight", "not_question", "team_plan"}) || is_of_strongest || says_soul) &&
        monsters.size() == 2;
    const auto halves = halves_of(said.question);
    // Without an "or", two monsters are still a choice if a word such as "which" asks for one.
    if (!halves)
        return are_two_monsters && asks_which(said.question) ? either(to_take(monsters[0]), to_take(monsters[1]))
                                                             : plan;
    const Said one(halves->first, said.facts), other(halves->second, said.facts);
    // One monster must stand before the "or". In "grubs and dragon or farm" both do, so the choice
    // isn't between them, and the halves are planned below.
    if (are_two_monsters && (says_soul || one.monsters().size() == 1))
        return either(to_take(monsters[0]), to_take(monsters[1]));
    const Json first = deed_of(one), second = deed_of(other);
    // In "help top or stay" the second half stays, so the plan for helping top is returned without
    // options. With the halves turned round the next line does the same.
    if (stays(other.question) && !first.is_null()) return first;
    if (stays(one.question) && !second.is_null()) return second;
    // "Fight or run" is one question, too.
    const bool are_two = !first.is_null() && !second.is_null() && first != second &&
                         !(first["family"] == Json("fight_assessment") && second["family"] == first["family"]);
    // Equal plans would offer the same thing twice, so they fall back to the plan that came in.
    return are_two ? either(first, second) : plan;
}

}
