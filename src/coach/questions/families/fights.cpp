#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/combos/combo_target.hpp"
#include "coach/questions/duels/dive_answer.hpp"
#include "coach/questions/duels/duel_context.hpp"
#include "coach/questions/duels/strength_answer.hpp"
#include "coach/questions/families/answer_forms.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/families/service_words.hpp"
#include "coach/questions/fights/fight_arrival.hpp"
#include "coach/questions/fights/fight_facts.hpp"
#include "coach/questions/fights/fight_gates.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/fights/known_places.hpp"
#include "coach/questions/fights/trip_brief.hpp"
#include "coach/questions/ganks/best_gank.hpp"
#include "coach/questions/ganks/gank_answer.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/next_step.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/lane_choice.hpp"
#include "coach/questions/pushes/recall_answer.hpp"

namespace tarnivel::coach::families {

// By a plan of version 2 the coach works these out himself; one of version 1 brings the words.
Result<Json> answer_gank(const QuestionInputs& in) {
    if (auto waiting = self_respawn_answer(in.context.match(), "gank_risk", in.locale)) {
        waiting->evidence.set("snapshotId", in.snapshot_id);
        // Whoever can't be ganked yet wants to know where the danger is.
        if (const LiveAnswer place = answer_whereabouts(in.facts, "", in.locale); place.stance != "unknown") {
            waiting->conclusion = native_text(in.locale, "answer.dead.jungler", fmt::arg("place", place.conclusion));
            waiting->spoken = native_text(in.locale, "answer.short", fmt::arg("conclusion", waiting->conclusion));
        }
        return written(*waiting, "gank_risk");
    }
    if (in.plan_version == 1) return answer_in_its_words(in);
    if (auto home = answer_safe_at_home(in.context, in.locale)) {
        // He asks about where he goes next.
        if (const LiveAnswer place = answer_whereabouts(in.facts, "", in.locale); place.stance != "unknown") {
            home->conclusion = native_text(in.locale, "gank.home.jungler", fmt::arg("place", place.conclusion));
            home->spoken = native_text(in.locale, "answer.short", fmt::arg("conclusion", home->conclusion));
        }
        return written(*home, "gank_risk");
    }
    const auto here = fight_here(in.context, in.locale);
    if (here && !here->odds.is_won()) {
        LiveAnswer danger = *answer_fight_here(in.context, in.locale);
        danger.affirms.reset();  // "am I safe?" and "am I in danger?" want opposite words
        return written(danger, "gank_risk");
    }
    const auto risk = assess_gank_risk(in.facts, in.locale);
    if (!risk) return std::unexpected(invalid());
    // Who is near is no danger to those who are stronger, unless more may come.
    if (risk->facts["grade"] == Json("high") && here && here->odds.is_won() &&
        risk->facts["possibleEnemyCount"].as_u64().value_or(0) <= here->enemies.size())
        return written(plain_answer("gank_risk", "fight",
                                    native_text(in.locale, "gank.beaten", fmt::arg("why", here->odds.why)), in.locale),
                       "gank_risk");
    Json answer = answer_json(
        "gank_risk", risk->voice_line, finish_gank_caption(in, risk->caption),
        Json::object(
            {{"source", "native_gank_assessment"}, {"gankRisk", risk->facts}, {"snapshotId", in.snapshot_id}}));
    answer.set("conclusion", risk->voice_line);
    if (!risk->says_where)
        answer.set("situation",
                   answer_whereabouts(in.facts, text_of(risk->facts["selectedEnemyId"]), in.locale).voice_line());
    return answer;
}

Result<Json> answer_fight(const QuestionInputs& in) {
    const bool is_dive = in.plan["about"] == Json("dive") || in.plan["isDive"] == Json(true);
    if (is_dive && in.plan["by"] != Json("enemy") && is_on_rift(in.context))
        if (const auto elsewhere = answer_dive_elsewhere(in.facts, in.plan, in.locale))
            return written(*elsewhere, "fight_assessment");
    if (in.plan["about"].as_text() == "group") {
        LiveAnswer fight = answer_group_fight(in.context, in.plan, in.locale);
        const bool is_about_them = in.plan["isAboutThem"] == Json(true),
                   is_of_others = in.plan["isOfOthers"] == Json(true),
                   is_now = in.plan["wish"] == Json("now") && !is_about_them;
        if (fight.affirms && is_about_them) fight.affirms = !*fight.affirms;
        return written(is_of_others ? fight
                       : is_now     ? with_fight_here(in, std::move(fight))
                                    : with_respawn(in, std::move(fight)),
                       "fight_assessment");
    }
    if (in.plan["about"] == Json("enemys_ability"))
        return written(plain_answer("fight_assessment", "unknown",
                                    std::string(native_text(in.locale, "fight.enemys_ability")), in.locale),
                       "fight_assessment");
    if (in.plan_version == 1) return answer_in_its_words(in);
    const LiveMatch& match = in.context.match();
    const LivePlayer *mate = player_with_id(match, text_of(in.plan["allyRef"])),
                     *enemy = player_with_id(match, text_of(in.plan["targetRef"]));
    if (in.plan["about"].as_text() == "dive" && mate && enemy && mate != match.me()) {
        const bool is_by_enemy = in.plan["by"] == Json("enemy");
        return written(
            answer_dive_of_others(match, is_by_enemy ? *enemy : *mate, is_by_enemy ? *mate : *enemy, in.locale),
            "fight_assessment");
    }
    const auto target = in.plan["targetRef"].as_text();
    const Json duel = target ? build_duel_context(in.context, in.facts, *target, in.now_ms) : Json();
    StrengthAnswer strength = assess_strength(in.facts, in.plan, duel, in.locale);
    strength.evidence.set("snapshotId", in.snapshot_id);
    const bool can_dive = in.context.match().own_dead() != true;
    if (can_dive && in.plan["about"].as_text() == "dive" &&
        std::as_const(strength.evidence)["vsYou"]["score"].is_number())
        return written(answer_dive(in.context, strength, in.locale), "fight_assessment");
    Json answer = answer_json("fight_assessment", strength.voice_line, strength.caption, strength.evidence);
    if (const Json& unknowns = std::as_const(strength.evidence)["unknowns"]; unknowns.is_array())
        answer.set("unknowns", unknowns);
    return answer;
}

namespace {

// Whoever asks about a pit where a great monster is, or appears soon, asks about the monster.
Result<Json> answer_trip_as_objective(const QuestionInputs& in, std::string_view objective) {
    Json plan = in.plan;
    plan.set("objective", objective);
    auto answer =
        answer_fight_for_objective({in.context, plan, in.facts, in.snapshot_id, in.locale, in.plan_version, in.now_ms});
    if (!answer) return answer;
    answer->set("kind", "participation_brief");
    Json& evidence = answer->member("evidence");
    evidence.set("source", "native_participation_objective");
    evidence.set("fromParticipation", true);
    evidence.set("requestedDestination", in.plan["destination"]);
    return answer;
}

// Who teleports, or reaches the fight with his ultimate, needs no time for the way.
std::string way_there(const QuestionInputs& in, const std::string& on_foot) {
    const std::string_view wish = text_of(in.plan["wish"]);
    const LivePlayer* me = in.context.match().me();
    if (wish == "ultimate" || (wish == "teleport" && me && me->has_spell(SummonerSpell::teleport) != false)) return {};
    if (wish != "teleport") return on_foot;
    return fmt::format("{}{}{}", native_text(in.locale, "join.no_teleport"), in.locale == "en-US" ? " " : "", on_foot);
}

}

Result<Json> answer_participation(const QuestionInputs& in) {
    const LiveMatch& match = in.context.match();
    if (is_too_low(in))
        return written(
            plain_answer("participation_brief", "recall", std::string(native_text(in.locale, "join.low")), in.locale),
            "participation_brief");
    if (in.plan["about"].as_text() == "gank") {
        const LiveAnswer gank = answer_best_gank(in.context, in.facts, in.plan, in.locale, in.now_ms);
        // Once lanes are over, "which lane do I go to?" is about towers.
        const bool is_open = gank.stance == "unknown" && in.context.game_time >= laning_ends;
        return written(
            with_moment(
                in, is_open ? answer_lane_choice(in.context, in.locale, in.now_ms, in.plan["lanes"].items()) : gank),
            "participation_brief");
    }
    // "Is Quinn gankable?"
    if (const LivePlayer* enemy = planned_enemy(in.plan, match); enemy && is_away(*enemy, match))
        return written(with_respawn(in, answer_respawn(in.facts, player_id(*enemy), in.locale)), "participation_brief");
    if (in.plan_version == 1) return answer_in_its_words(in);
    const FightQuestion question{in.context, in.facts, in.plan, in.locale, in.now_ms};
    if (auto answer = answer_objective_trip(question, trip_tables(), in.snapshot_id)) return std::move(*answer);
    if (names_a_monster(question.destination()))
        if (const std::string_view monster = monster_to_join(in.facts, question.destination()); !monster.empty())
            return answer_trip_as_objective(in, monster);
    const KnownPlaces places(question);
    auto told = tell_fight_facts(question, places);
    if (!told) return std::unexpected(invalid());
    Json assessment = assess_fight_arrival(question, places, fight_arrival_weights());
    if (auto lines = arrival_lines(assessment, in.locale)) {
        told->conclusion = told->voice_line = std::move(lines->voice_line);
        told->caption = std::move(lines->caption);
    } else if (!std::as_const(assessment)["conclusion"].is_null()) {
        assessment.set("conclusion", Json());
        assessment.set("renderNotMet", Json::object({{"reason", "factor_not_renderable"}}));
    }
    // "Should I go bot?" wants a yes or a no before the way there.
    std::string stance;
    if (const auto fight = answer_whether_to_join(question, places)) {
        told->way = way_there(in, told->way);
        const std::string_view gap = in.locale == "en-US" && !told->way.empty() ? " " : "";
        stance = fight->stance;
        told->conclusion = told->voice_line = fight->stance == "join.nobody"
                                                  ? fight->voice_line()
                                                  : fmt::format("{}{}{}", fight->voice_line(), gap, told->way);
    }
    if (const std::string danger = danger_here(in); !danger.empty()) {
        constexpr double is_there = 10;  // seconds
        const std::string first = native_text(in.locale, "answer.short", fmt::arg("conclusion", danger));
        told->voice_line = places.travel_seconds().value_or(is_there) < is_there
                               ? answer_fight_here(in.context, in.locale)->voice_line()
                               : fmt::format("{}{}{}", first, in.locale == "en-US" ? " " : "", told->voice_line);
        told->conclusion = told->voice_line;
    }
    if (match.own_dead() == true) {
        const std::string then =
            native_text(in.locale, "answer.short", fmt::arg("conclusion", todo_after_respawn(in.context, in.locale)));
        told->voice_line += (in.locale == "en-US" ? " " : "") + then;
        told->conclusion = told->voice_line;
    }
    told->evidence.set("participationV2", std::move(assessment));
    told->evidence.set("snapshotId", in.snapshot_id);
    constexpr std::size_t longest_caption = 80;
    Json answer = answer_json("participation_brief", told->voice_line,
                              in.locale == "en-US" ? told->caption : clip_caption(told->caption, longest_caption),
                              std::move(told->evidence));
    answer.set("conclusion", told->conclusion);
    answer.set("situation", told->situation);
    if (!stance.empty()) answer.set("stance", stance);
    return answer;
}

}
