/*
 * Answers questions on ganks, on fights and on whether to join one. Plans of version 1 go to
 * answer_in_its_words(); for others the answer is reckoned here from the facts and the live match.
 * Each reckoned answer carries the snapshotId in its evidence, so that it can be traced to the
 * state it was drawn from. A question about joining tries the narrower readings first and weighs
 * the arrival at a fight last.
 */
#include "base/core/json_fields.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/duels/duel_context.hpp"
#include "coach/questions/duels/strength_answer.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/families/service_words.hpp"
#include "coach/questions/fights/fight_arrival.hpp"
#include "coach/questions/fights/fight_facts.hpp"
#include "coach/questions/fights/trip_brief.hpp"
#include "coach/questions/ganks/gank_answer.hpp"
#include "coach/questions/own_answers.hpp"

namespace tarnivel::coach::families {

Result<Json> answer_gank(const QuestionInputs& in) {
    // Comes before the look at the version, so a player waiting to respawn hears that under any
    // plan.
    if (const auto waiting = self_respawn_answer(in.context.match(), "gank_risk", in.locale)) {
        Json evidence = waiting->evidence;
        evidence.set("snapshotId", in.snapshot_id);
        return answer_json(waiting->kind, waiting->voice_line(), waiting->caption(), std::move(evidence));
    }
    if (in.plan_version == 1) return answer_in_its_words(in);
    const auto risk = assess_gank_risk(in.facts, in.locale);
    // Without an assessment there is nothing to say, and the question counts as invalid.
    if (!risk) return std::unexpected(invalid());
    return answer_json(
        "gank_risk", risk->voice_line, finish_gank_caption(in, risk->caption),
        Json::object(
            {{"source", "native_gank_assessment"}, {"gankRisk", risk->facts}, {"snapshotId", in.snapshot_id}}));
}

Result<Json> answer_fight(const QuestionInputs& in) {
    if (in.plan_version == 1) return answer_in_its_words(in);
    const auto target = in.plan["targetRef"].as_text();
    // Without a targetRef there is no single opponent, and the strength is assessed with a null
    // duel.
    const Json duel = target ? build_duel_context(in.context, in.facts, *target, in.now_ms) : Json();
    StrengthAnswer strength = assess_strength(in.facts, in.plan, duel, in.locale);
    // Has to be set before answer_json() takes the evidence over into the answer.
    strength.evidence.set("snapshotId", in.snapshot_id);
    Json answer = answer_json("fight_assessment", strength.voice_line, strength.caption, strength.evidence);
    // Lifted out of the evidence to the top level, where written answers have their unknowns too.
    if (const Json& unknowns = std::as_const(strength.evidence)["unknowns"]; unknowns.is_array())
        answer.set("unknowns", unknowns);
    return answer;
}

namespace {

// Whoever asks about a place where a great monster appears soon asks about the monster.
Result<Json> answer_trip_as_objective(const QuestionInputs& in, std::string_view objective) {
    // A copy, so that the caller's plan keeps what was asked; its destination is still read from
    // there below.
    Json plan = in.plan;
    plan.set("objective", objective);
    auto answer =
        answer_fight_for_objective({in.context, plan, in.facts, in.snapshot_id, in.locale, in.plan_version, in.now_ms});
    if (!answer) return answer;
    // The answer keeps the kind that was asked for, while the evidence records that a monster's
    // verdict stands behind it.
    answer->set("kind", "participation_brief");
    Json& evidence = answer->member("evidence");
    evidence.set("source", "native_participation_objective");
    evidence.set("fromParticipation", true);
    evidence.set("requestedDestination", in.plan["destination"]);
    return answer;
}

}

Result<Json> answer_participation(const QuestionInputs& in) {
    if (in.plan_version == 1) return answer_in_its_words(in);
    const FightQuestion question{in.context, in.facts, in.plan, in.locale, in.now_ms};
    // The order matters: a trip to an objective comes first, then a monster that appears soon at
    // the destination. What neither takes is told as a fight.
    if (auto answer = answer_objective_trip(question, trip_tables(), in.snapshot_id)) return std::move(*answer);
    if (const std::string_view objective = objective_soon_there(in.facts, question.destination()); !objective.empty())
        return answer_trip_as_objective(in, objective);
    // Shared by the telling and the assessment, so both go by the same places.
    const KnownPlaces places(question);
    auto told = tell_fight_facts(question, places);
    if (!told) return std::unexpected(invalid());
    Json assessment = assess_fight_arrival(question, places, fight_arrival_weights());
    // Lines from the assessment replace the plain telling of the facts. Without them that telling
    // stays as the answer.
    if (auto lines = arrival_lines(assessment, in.locale)) {
        told->voice_line = std::move(lines->voice_line);
        told->caption = std::move(lines->caption);
    } else if (!std::as_const(assessment)["conclusion"].is_null()) {
        // A conclusion that couldn't be put into words is taken back and the reason noted, so the
        // evidence doesn't claim what he wasn't told.
        assessment.set("conclusion", Json());
        assessment.set("renderNotMet", Json::object({{"reason", "factor_not_renderable"}}));
    }
    // Moved in last, once the lines have been drawn from it and the conclusion is settled.
    told->evidence.set("participationV2", std::move(assessment));
    told->evidence.set("snapshotId", in.snapshot_id);
    // Holds for languages other than English; an English caption goes out at full length.
    constexpr std::size_t longest_caption = 80;
    return answer_json("participation_brief", told->voice_line,
                       in.locale == "en-US" ? told->caption : clip_caption(told->caption, longest_caption),
                       std::move(told->evidence));
}

}
