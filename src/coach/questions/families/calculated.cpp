/*
 * Answers questions on timers, great monsters, waves and abilities by passing the plan to the
 * matching calculation and putting its result into one JSON form. That form holds kind, voiceLine,
 * caption and evidence, and unknowns where the calculation names some. A plan that leaves out its
 * objective or lane is read with a default, so a gap in it isn't an error here.
 */
#include "base/core/json_fields.hpp"
#include "coach/questions/abilities/ability_budget.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/push_verdict.hpp"

namespace tarnivel::coach::families {

Error invalid() { return Error("question_invalid"); }

Json answer_json(std::string_view kind, std::string_view voice_line, std::string_view caption, Json evidence) {
    return Json::object(
        {{"kind", kind}, {"voiceLine", voice_line}, {"caption", caption}, {"evidence", std::move(evidence)}});
}

namespace {

Json written(const LiveAnswer& answer, std::string_view family) {
    Json result =
        answer_json(family, answer.voice_line(), finish_caption(answer.caption(), answer.locale), answer.evidence);
    // The key is left out when nothing is unknown, so its presence alone tells that something is.
    if (!answer.unknowns.empty()) result.set("unknowns", answer.unknowns);
    return result;
}

}

Result<Json> answer_timer(const QuestionInputs& in) {
    // Without an objective in the plan, "next" is asked for.
    const std::string_view objective = in.plan["objective"].as_text().value_or("next");
    return written(answer_objective_timer(in.context, objective, in.locale), "objective_timer");
}

Result<Json> answer_fight_for_objective(const QuestionInputs& in) {
    const std::string_view objective = in.plan["objective"].as_text().value_or("next");
    const LiveAnswer answer = answer_objective_fight(in.context, objective, in.locale, in.now_ms);
    Json result = written(answer, "objective_fight");
    // It has to come after written(), which stores the caption as finish_caption() returns it;
    // this puts the answer's own text back.
    result.set("caption", answer.caption());  // has several lines
    return result;
}

Result<Json> answer_push(const QuestionInputs& in) {
    // Without a lane in the plan, the question is about "own".
    const std::string_view lane = in.plan["lane"].as_text().value_or("own");
    return written(answer_push_wave(in.context, lane, in.locale), "push_wave");
}

Result<Json> answer_ability_budget(const QuestionInputs& in) {
    AbilityAnswer answer = reckon_abilities(in.plan, in.context.match(), in.locale);
    // The kind is the plan's own family, not a fixed name as in the other answers.
    return answer_json(text_of(in.plan["family"]), answer.voice_line, finish_caption(answer.caption, in.locale),
                       std::move(answer.facts));
}

}
