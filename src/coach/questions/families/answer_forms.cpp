/*
 * Turns a LiveAnswer into the JSON that a page gets, and adds to an answer what the present moment
 * asks of the player. written() fills the fields from the answer's stance, kind and evidence, and
 * leaves out parts that would say something twice. The with_ functions take an answer by value and
 * hand it back, unchanged or with a second sentence, so they have to run before written(). Being
 * dead comes first, then enemies close by, then low health.
 */
#include "coach/questions/families/answer_forms.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/next_step.hpp"
#include "coach/questions/pushes/recall_answer.hpp"

namespace tarnivel::coach::families {

namespace {

// Nobody prepares for what is minutes away, or there already.
bool is_worth_preparing(const Json& timer) {
    // In seconds. A missing etaS counts as 0 and so as nothing to prepare for; 90 passes, 121
    // doesn't.
    constexpr double soon = 120;
    const double eta = timer["etaS"].as_f64().value_or(0);
    return eta > 0 && eta <= soon;
}

// What the line says already isn't offered once more.
Json other_options(LiveAnswer answer) {
    // Both sides are lowercased, so an option also goes when the line has it in other capitals.
    // The answer is a copy, and the caller's options stay whole.
    const std::string line = to_lower(answer.voice_line());
    std::erase_if(answer.options, [&](const AnswerOption& option) { return line.contains(to_lower(option.action)); });
    return answer.options_json();
}

}

Error invalid() { return Error("question_invalid"); }

Json answer_json(std::string_view kind, std::string_view voice_line, std::string_view caption, Json evidence) {
    return Json::object(
        {{"kind", kind}, {"voiceLine", voice_line}, {"caption", caption}, {"evidence", std::move(evidence)}});
}

bool is_on_rift(const CoachLiveContext& context) {
    // A match whose map isn't known counts as the rift.
    return context.match().map.value_or(GameMap::rift) == GameMap::rift;
}

Json written(const LiveAnswer& answer, std::string_view family) {
    Json result =
        answer_json(family, answer.voice_line(), finish_caption(answer.caption(), answer.locale), answer.evidence);
    // Set when the answer is a yes or a no; without the key, the question wasn't answered that
    // way.
    if (answer.affirms) result.set("affirms", *answer.affirms);
    result.set("stance", answer.stance);
    if (!answer.unknowns.empty()) result.set("unknowns", answer.unknowns);
    // The caption is for who logs and reviews it. The page shows its parts: what is said aloud, but for how a timer was
    // reckoned, and what a verdict on a great monster doesn't say already.
    const bool is_timer = answer.stance == "timer";
    result.set("conclusion", is_timer ? begin_sentence(answer.conclusion, answer.locale) : answer.voice_line());
    const bool is_about_monster = answer.kind == "objective_fight" && family == "objective_fight";
    result.set("situation", is_timer || is_about_monster ? "" : answer.situation);
    const bool is_about_later = is_timer || answer.stance == "early";
    result.set("options",
               is_about_later && !is_worth_preparing(answer.evidence) ? Json::array() : other_options(answer));
    return result;
}

LiveAnswer with_respawn(const QuestionInputs& in, LiveAnswer answer) {
    const double seconds = back_in(in.context.match());
    // Less than a second left isn't worth a sentence, and the answer goes back as it came.
    if (seconds < 1) return answer;
    const std::string time = timing_phrase(seconds, in.locale);
    return answer_with_second(std::move(answer), native_text(in.locale, "score.respawn", fmt::arg("time", time)));
}

std::string danger_here(const QuestionInputs& in) {
    const auto here = fight_here(in.context, in.locale);
    // An empty text means there is no danger to tell, which with_moment() tests for.
    if (!here || here->odds.is_won()) return {};
    return native_text(in.locale, "answer.danger",
                       fmt::arg("names", join(here->enemies, native_text(in.locale, "known.flash.between"))),
                       fmt::arg("is", here->enemies.size() == 1 ? "is" : "are"));
}

bool is_too_low(const QuestionInputs& in) {
    constexpr double too_low = 0.3;
    const LiveMatch& match = in.context.match();
    // Unknown health counts as full, and an unknown state as alive, so a gap in the data doesn't
    // send him home. At 0.29 of his health he is too low, at 0.3 he isn't.
    return is_on_rift(in.context) && match.own_dead() != true && match.own.health_share().value_or(1) < too_low &&
           !answer_at_home(in.context, in.locale);
}

LiveAnswer with_moment(const QuestionInputs& in, LiveAnswer answer) {
    if (in.context.match().own_dead() == true) return with_respawn(in, std::move(answer));
    const std::string danger = danger_here(in);
    const bool is_told = std::as_const(answer).evidence["matchedRule"] == Json(1);  // by a push that he'd better leave
    // Danger ends the matter: low health isn't mentioned beside it, even where the answer already
    // tells him to leave and stays as it is.
    if (!danger.empty()) return is_told ? answer : answer_with_second(std::move(answer), danger);
    const bool sends_home = one_of(answer.stance, {"recall", "advice.dive.low"});
    return is_too_low(in) && !sends_home
               ? answer_with_second(std::move(answer), std::string(native_text(in.locale, "answer.low")))
               : answer;
}

LiveAnswer with_fight_here(const QuestionInputs& in, LiveAnswer of_all) {
    auto here = answer_fight_here(in.context, in.locale);
    if (!here) return with_respawn(in, std::move(of_all));
    // The answer on those here replaces the wider one. If it says yes but the whole group wouldn't
    // win, a second sentence limits that yes.
    return here->affirms == true && of_all.stance != "group.win"
               ? answer_with_second(*std::move(here), std::string(native_text(in.locale, "next.fight.more")))
               : *std::move(here);
}

}
