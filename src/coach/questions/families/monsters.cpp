#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/families/answer_forms.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/end_answer.hpp"
#include "coach/questions/scoreboard/scoreboard_answer.hpp"
#include "coach/questions/strategy/named_advice.hpp"
#include "coach/questions/strategy/verdicts.hpp"

namespace tarnivel::coach::families {

bool is_there_within(const CoachLiveContext& context, std::string_view objective, double seconds) {
    const ObjectiveTimerSet timers = objective_timers(context.match(), context.game_time);
    const ObjectiveTimer* timer = timers.find(objective, context.game_time);
    return timer && !timer->is_gone && whole_seconds(timer->spawns_at - context.game_time) <= seconds;
}

namespace {

bool is_there(const CoachLiveContext& context, std::string_view objective) {
    return is_there_within(context, objective, 0);
}

bool is_gone(const CoachLiveContext& context, std::string_view objective) {
    const ObjectiveTimerSet timers = objective_timers(context.match(), context.game_time);
    const ObjectiveTimer* timer = timers.find(objective, context.game_time);
    return !timer || timer->is_gone;
}

}

Result<Json> answer_timer(const QuestionInputs& in) {
    const std::string_view objective = in.plan["objective"].as_text().value_or("next");
    if (in.plan["about"].as_text() == "leaves") {
        LiveAnswer leaves = answer_objective_leaving(in.context, objective, in.locale);
        // "Is it too late for Herald?" wants to know when it comes, if it isn't there yet.
        if (in.plan["wish"] == Json("in_time") && !is_there(in.context, objective))
            leaves = answer_objective_timer(in.context, objective, in.locale);
        leaves.affirms = !is_gone(in.context, objective);
        return written(leaves, "objective_timer");
    }
    LiveAnswer timer = answer_objective_timer(in.context, objective, in.locale);
    if (in.plan["about"] == Json("place") && !is_gone(in.context, objective))
        return written(
            answer_with_second(plain_answer("objective_timer", "place",
                                            std::string(native_text(in.locale, one_of(objective, {"dragon", "elder"})
                                                                                   ? "answer.timer.place.lower"
                                                                                   : "answer.timer.place.upper")),
                                            in.locale),
                               timer.conclusion),
            "objective_timer");
    // "Is Baron up?"; in Chinese the timer itself says it.
    if (in.locale == "en-US" && timer.stance == "timer") timer.affirms = is_there(in.context, objective);
    // "When is the dragon, and do we need it?"
    if (in.plan["wish"] == Json("needed") && objective == "dragon") {
        const Json plan = Json::object({{"about", "dragons"}, {"wish", "needed"}, {"side", "ally"}});
        const LiveAnswer needed = answer_scoreboard({in.context, in.facts, plan, in.locale});
        timer = answer_with_second(plain_answer("objective_timer", "needed", timer.conclusion, in.locale),
                                   needed.conclusion);
    }
    return written(timer, "objective_timer");
}

namespace {

// "Dragon in 50 seconds", and the time in it while there is one to wait for
struct Appearance {
    std::string sentence, time;
};

Appearance appearance_of(const QuestionInputs& in, std::string_view objective) {
    const LiveAnswer timer = answer_objective_timer(in.context, objective, in.locale);
    const double eta = timer.evidence["etaS"].as_f64().value_or(0);
    return {begin_sentence(timer.conclusion, in.locale), eta > 0 ? timing_phrase(eta, in.locale) : std::string()};
}

// Beside a verdict on the monster that doesn't say when
void tell_when(Json& answer, const Appearance& monster) {
    const bool is_said = !monster.time.empty() && text_of(std::as_const(answer)["voiceLine"]).contains(monster.time);
    answer.set("situation", is_said ? std::string_view() : monster.sentence);
}

// "Can the two of us do Baron?", while others live who can come
std::optional<LiveAnswer> answer_to_few(const QuestionInputs& in, std::string_view objective) {
    constexpr std::uint64_t few = 2;
    const auto party = in.plan["party"].as_u64();
    const int enemies = count_living_players(in.context.match()).enemy;
    if (!party || *party > few || enemies == 0 || !one_of(objective, {"baron", "elder"})) return {};
    LiveAnswer answer = plain_answer("objective_fight", "skip",
                                     native_text(in.locale, *party == 1 ? "objective.alone" : "objective.two",
                                                 fmt::arg("monster", monster_phrase(objective, in.locale)),
                                                 fmt::arg("enemies", enemies), fmt::arg("s", enemies == 1 ? "s" : "")),
                                     in.locale);
    answer.evidence.set("askedObjective", objective);
    return answer;
}

}

Result<Json> answer_fight_for_objective(const QuestionInputs& in) {
    // "Dragon or end?": who can end the match leaves the dragon.
    if (in.plan["orEnd"] == Json(true))
        if (const auto end = end_in_reach(in.context, in.locale); end && end->stance == "end")
            return written(*end, "objective_fight");
    const std::string_view objective = in.plan["objective"].as_text().value_or("next");
    // Who is told to leave one that is there, or to wait for the others, isn't told the opposite here.
    const auto may_fight = [&] {
        return !is_there(in.context, objective) ||
               call_for_monster(in.context, objective, in.locale, in.now_ms) == MonsterCall::fight;
    };
    if (in.plan["wish"] == Json("give") && !is_gone(in.context, objective) && may_fight())
        return written(strategy::give_away({in.context, in.facts, in.plan, in.locale}, objective), "objective_fight");
    // "Can the two of us do it?", while it isn't there yet
    if (in.plan["party"].is_number() && one_of(objective, {"dragon", "herald", "grubs"}) &&
        !is_there(in.context, objective) && !is_gone(in.context, objective))
        return written(strategy::party({in.context, in.facts, in.plan, in.locale}), "objective_fight");
    const auto too_few = answer_to_few(in, objective);
    const LiveAnswer answer = too_few ? *too_few : answer_objective_fight(in.context, objective, in.locale, in.now_ms);
    Json result = written(answer, "objective_fight");
    result.set("caption", answer.caption());  // has several lines
    // "Don't start it yet" sounds as if it were there.
    if (const Appearance monster = appearance_of(in, objective); !monster.time.empty()) tell_when(result, monster);
    return result;
}

}
