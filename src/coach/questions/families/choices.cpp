/*
 * Answers "this or that?" by answering each option as a question of its own and comparing the
 * results. Options that can't be answered drop out, and if none is left the question is invalid.
 * When all that remain are about monsters, timers decide along with worth; otherwise, or when a
 * timer is missing, worth alone does. The winner's JSON becomes the answer, with its texts
 * rewritten where both options should be heard.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/families/answer_forms.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/own_answers.hpp"

namespace tarnivel::coach::families {

namespace {

// What speaks for one of the things between which he chooses
struct Choice {
    Json answer;
    int worth = 0;
    std::string line;
};

// The lowest worth, for advice against a thing and for stances that worth_of() doesn't list.
// Comparisons with it tell whether there is anything good to choose.
constexpr int bad = 1;

int worth_of(const Json& answer) {
    const std::string_view stance = text_of(answer["stance"]);
    if (one_of(stance, {"take", "contest", "join.win", "group.win", "push", "push_resource", "roam", "recall", "gank",
                        "defend", "fight", "end", "buy"}))
        return 4;
    return stance == "even" ? 3 : stance == "build_lead" ? 2 : bad;
}

// Which of two great monsters decides more
int rank_of(std::string_view monster) {
    // The place in the list is the rank: grubs 0, elder 4. It breaks ties between monsters of
    // equal worth.
    constexpr std::string_view by_rank[] = {"grubs", "herald", "dragon", "baron", "elder"};
    return static_cast<int>(std::ranges::find(by_rank, monster) - std::begin(by_rank));
}

// "Grubs or dragon?": what is gone is no choice, and of two that are yet to come the first comes first.
std::optional<Json> answer_choice_of_monsters(const QuestionInputs& in, const std::vector<Choice>& choices) {
    // Sorts the monsters into gone, awaited and there. One that is there beats those awaited.
    // Without a timer for each of them it returns nothing, and the caller compares by worth
    // instead.
    const ObjectiveTimerSet timers = objective_timers(in.context.match(), in.context.game_time);
    constexpr double worth_waiting = 30;  // for the one that decides more
    struct Awaited {
        // Spawn time, less the bonus for baron and elder; the lowest is named first. A dragon at
        // 1200 and a baron at 1220 cost 1200 and 1190, so the baron leads though it comes later.
        double cost;
        std::string told;
        std::string_view monster;
    };
    std::vector<Awaited> awaited;
    std::string gone;
    int there = 0;
    const Choice* best = nullptr;
    std::string_view name;
    // Sentences are joined with a space in English and without one elsewhere.
    const std::string_view gap = in.locale == "en-US" ? " " : "";
    for (std::size_t i = 0; i < choices.size(); ++i) {
        const std::string_view monster = text_of(choices[i].answer["evidence"]["askedObjective"]);
        const ObjectiveTimer* timer = timers.find(monster, in.context.game_time);
        if (!timer) return {};
        const std::string told =
            native_text(in.locale, "answer.short",
                        fmt::arg("conclusion", answer_objective_timer(in.context, monster, in.locale).conclusion));
        if (timer->is_gone) {
            gone += told + std::string(gap);
        } else if (whole_seconds(timer->spawns_at - in.context.game_time) > 0) {
            awaited.push_back(
                {timer->spawns_at - (one_of(monster, {"baron", "elder"}) ? worth_waiting : 0), told, monster});
        } else {
            ++there;
            // Worth is compared first and rank second: a dragon worth 4 beats a baron worth 1, but
            // at 4 each the baron wins. A full tie keeps the one asked first.
            if (best && std::pair(best->worth, rank_of(name)) >= std::pair(choices[i].worth, rank_of(monster)))
                continue;
            best = &choices[i];
            name = monster;
        }
    }
    std::ranges::sort(awaited, {}, &Awaited::cost);
    std::string line = gone;
    if (best) {
        const std::string_view called = monster_phrase(name, in.locale);
        // If even the best of several is bad, the line turns down both. Otherwise the monster's
        // name is put in front, unless the line has it already.
        line += there > 1 && best->worth <= bad
                    ? native_text(in.locale, "answer.neither", fmt::arg("monster", begin_sentence(called, in.locale)),
                                  fmt::arg("line", best->line))
                : ascii_lower(best->line).contains(ascii_lower(called))
                    ? best->line
                    : native_text(in.locale, "answer.about", fmt::arg("name", begin_sentence(called, in.locale)),
                                  fmt::arg("line", best->line));
        // When what is there isn't worth taking, he hears what to wait for.
        if (best->worth <= bad && !awaited.empty()) line += std::string(gap) + awaited.front().told;
    } else {
        if (awaited.size() > 1)
            line += native_text(
                in.locale, "answer.first",
                fmt::arg("monster", begin_sentence(monster_phrase(awaited.front().monster, in.locale), in.locale)));
        // Comparing addresses finds the last one, which gets no gap after it.
        for (const Awaited& one : awaited) line += one.told + std::string(&one == &awaited.back() ? "" : gap);
    }
    // With none there, the first option lends its evidence and other fields. This needs at least
    // one choice, which answer_choice() has checked.
    Json answer = best ? best->answer : choices.front().answer;
    for (const char* key : {"voiceLine", "conclusion", "caption"}) answer.set(key, line);
    answer.set("situation", "");
    return answer;
}

}

Result<Json> answer_choice(const QuestionInputs& in) {
    std::vector<Choice> choices;
    for (const Json& plan : in.plan["options"].items()) {
        auto answer = answer_question(
            {in.context, plan, in.facts, in.snapshot_id, in.locale, in.plan_version, in.now_ms, in.tasks, in.purchase});
        if (!answer) continue;
        // Line and worth are taken before the answer is moved into the list below.
        std::string line(text_of(std::as_const(*answer)["voiceLine"]));
        const int worth = worth_of(*answer);
        choices.push_back({*std::move(answer), worth, std::move(line)});
    }
    if (choices.empty()) return std::unexpected(invalid());
    if (std::ranges::all_of(choices, [](const Choice& each) {
            return std::as_const(each.answer)["evidence"]["askedObjective"].is_text();
        }))
        if (auto answer = answer_choice_of_monsters(in, choices)) return *std::move(answer);

    // Among equals the first is found, so the order of the question decides.
    const auto best = std::ranges::max_element(choices, {}, &Choice::worth);
    // The first option besides the best; a third isn't told. Two of worth 3 are spoken together,
    // while at 4 against 1 the other becomes the situation.
    const auto other = std::ranges::find_if(choices, [&](const Choice& each) { return &each != &*best; });
    if (other == choices.end() || other->line == best->line) return std::move(best->answer);
    // Where nothing decides, he hears what can be said of each.
    if (best->worth == other->worth && best->worth > bad)
        for (const char* key : {"voiceLine", "conclusion", "caption"})
            best->answer.set(key, fmt::format("{}{}{}", best->line, in.locale == "en-US" ? " " : "", other->line));
    else
        best->answer.set("situation", other->line);
    return std::move(best->answer);
}

}
