#include "coach/questions/answer_families.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/self_position.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/abilities/ability_budget.hpp"
#include "coach/questions/abyss_questions.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/combos/combo_target.hpp"
#include "coach/questions/duels/dive_answer.hpp"
#include "coach/questions/duels/duel_context.hpp"
#include "coach/questions/duels/strength_answer.hpp"
#include "coach/questions/fights/fight_arrival.hpp"
#include "coach/questions/fights/fight_facts.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/fights/trip_brief.hpp"
#include "coach/questions/ganks/best_gank.hpp"
#include "coach/questions/ganks/gank_answer.hpp"
#include "coach/questions/ganks/gank_timing.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/named_together.hpp"
#include "coach/questions/next_step.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/purchases.hpp"
#include "coach/questions/pushes/end_answer.hpp"
#include "coach/questions/pushes/lane_choice.hpp"
#include "coach/questions/pushes/push_verdict.hpp"
#include "coach/questions/pushes/recall_answer.hpp"
#include "coach/questions/pushes/roam_answer.hpp"
#include "coach/questions/said_state.hpp"
#include "coach/questions/scoreboard/pace.hpp"
#include "coach/questions/scoreboard/scoreboard_answer.hpp"
#include "coach/questions/strategy/decisions.hpp"
#include "coach/questions/strategy/enemy_advice.hpp"
#include "coach/questions/strategy/map_advice.hpp"
#include "coach/questions/strategy/monster_advice.hpp"
#include "coach/questions/strategy/named_advice.hpp"
#include "coach/questions/strategy/purchase_advice.hpp"
#include "coach/questions/strategy/shopping_advice.hpp"
#include "coach/questions/strategy/strategy_answers.hpp"
#include "coach/questions/strategy/verdicts.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view question_invalid = "question_invalid";

Error invalid() { return Error(std::string(question_invalid)); }

std::string_view text_or(const Json& value, std::string_view otherwise) { return value.as_text().value_or(otherwise); }

Json answer_json(std::string_view kind, std::string_view voice_line, std::string_view caption, Json evidence) {
    return Json::object(
        {{"kind", kind}, {"voiceLine", voice_line}, {"caption", caption}, {"evidence", std::move(evidence)}});
}

// Nobody prepares for what is minutes away, or there already.
bool is_worth_preparing(const Json& timer) {
    constexpr double soon = 120;
    const double eta = timer["etaS"].as_f64().value_or(0);
    return eta > 0 && eta <= soon;
}

// What the line says already isn't offered once more.
Json other_options(LiveAnswer answer) {
    const std::string line = to_lower(answer.voice_line());
    std::erase_if(answer.options, [&](const AnswerOption& option) { return line.contains(to_lower(option.action)); });
    return answer.options_json();
}

bool is_on_rift(const CoachLiveContext& context) {
    return context.match().map.value_or(GameMap::rift) == GameMap::rift;
}

// An answer of the coach's own, in the form that pages get
Json written(const LiveAnswer& answer, std::string_view family) {
    Json result =
        answer_json(family, answer.voice_line(), finish_caption(answer.caption(), answer.locale), answer.evidence);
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
    if (seconds < 1) return answer;
    const std::string time = timing_phrase(seconds, in.locale);
    return answer_with_second(std::move(answer), native_text(in.locale, "score.respawn", fmt::arg("time", time)));
}

// That he has to leave those who are on him; nothing where he would beat them, or nobody is
std::string danger_here(const QuestionInputs& in) {
    const auto here = fight_here(in.context, in.locale);
    if (!here || here->odds.is_won()) return {};
    return native_text(in.locale, "answer.danger",
                       fmt::arg("names", join(here->enemies, native_text(in.locale, "known.flash.between"))),
                       fmt::arg("is", here->enemies.size() == 1 ? "is" : "are"));
}

// He can't but go home first.
bool is_too_low(const QuestionInputs& in) {
    constexpr double too_low = 0.3;
    const LiveMatch& match = in.context.match();
    return is_on_rift(in.context) && match.own_dead() != true && match.own.health_share().value_or(1) < too_low &&
           !answer_at_home(in.context, in.locale);
}

// Whoever asks about more than this moment still has to know what it wants of him first.
LiveAnswer with_moment(const QuestionInputs& in, LiveAnswer answer) {
    if (in.context.match().own_dead() == true) return with_respawn(in, std::move(answer));
    const std::string danger = danger_here(in);
    const bool is_told = std::as_const(answer).evidence["matchedRule"] == Json(1);  // by a push that he'd better leave
    if (!danger.empty()) return is_told ? answer : answer_with_second(std::move(answer), danger);
    const bool sends_home = one_of(answer.stance, {"recall", "advice.dive.low"});
    return is_too_low(in) && !sends_home
               ? answer_with_second(std::move(answer), std::string(native_text(in.locale, "answer.low")))
               : answer;
}

// "Do we fight now?" is about those who are here, wherever there are any.
LiveAnswer with_fight_here(const QuestionInputs& in, LiveAnswer of_all) {
    auto here = answer_fight_here(in.context, in.locale);
    if (!here) return with_respawn(in, std::move(of_all));
    return here->affirms == true && of_all.stance != "group.win"
               ? answer_with_second(*std::move(here), std::string(native_text(in.locale, "next.fight.more")))
               : *std::move(here);
}

// How long the player needs to where the plan sends him: to a place, or to a teammate who is seen
std::optional<std::uint64_t> travel_seconds_to(const Json& facts, std::string_view destination) {
    if (const auto known = facts["travelFromSelf"]["seconds"][destination].as_u64()) return known;
    for (const Json& player : facts["players"].items())
        if (player["id"].as_text() == destination && player["side"].as_text() == "ally")
            return player["travelFromSelfSec"].as_u64();
    return {};
}

std::string_view place_key(std::string_view destination) {
    if (one_of(destination, {"dragon", "elder"})) return "place.dragon";
    if (one_of(destination, {"herald", "baron", "grubs"})) return "place.baron";
    if (destination == "top") return "place.top";
    if (destination == "mid") return "place.mid";
    return destination == "bot" ? "place.bot" : "place.ally";
}

std::string travel_sentence(const QuestionInputs& in, std::string_view destination) {
    const auto seconds = travel_seconds_to(in.facts, destination);
    if (!seconds) return {};
    return native_text(in.locale, "answer.travel",
                       fmt::arg("time", timing_phrase(static_cast<double>(*seconds), in.locale)),
                       fmt::arg("place", native_text(in.locale, place_key(destination))));
}

// What the answer assumes of the player's place comes first, whatever has to be cut for it.
std::string with_assumption(const QuestionInputs& in, std::string caption) {
    constexpr std::size_t most = 60;
    const std::string_view assumption = text_of(in.facts["selfPosition"]["assumption"]);
    if (assumption.empty() || caption.contains(assumption)) return caption;
    const std::string prefix = std::string(assumption) + "，";
    const std::size_t length = count_characters(prefix);
    return prefix + (length > most ? caption : clip_caption(caption, most - length));
}

// The sentence on such ganks at his rank stays whole.
std::string finish_gank_caption(const QuestionInputs& in, std::string_view caption) {
    const std::string timing = gank_time_estimate(in.facts, in.locale).value_or("");
    if (timing.empty() || !caption.ends_with(timing)) return finish_caption(caption, in.locale);
    caption.remove_suffix(timing.size());
    return finish_caption(caption, in.locale) + (in.locale == "en-US" ? " " : "") + timing;
}

Json evidence_of_words(const QuestionInputs& in, std::string_view family) {
    Json evidence = Json::object({{"source", "model_advice"}, {"snapshotId", in.snapshot_id}});
    const auto rest_on = [&](std::string_view source, std::string_view key, const Json& value) {
        if (!value.is_object()) return;
        evidence.set("source", source);
        evidence.set(key, value);
    };
    if (family == "gank_risk") rest_on("bounded_gank_assessment", "gankRisk", in.plan["gankEvidence"]);
    if (family == "fight_assessment") rest_on("bounded_target_assessment", "target", in.plan["targetEvidence"]);
    return evidence;
}

// The service has worded the answer itself.
Result<Json> answer_in_its_words(const QuestionInputs& in) {
    constexpr std::size_t longest_caption = 600;
    const std::string_view family = text_of(in.plan["family"]);
    const std::string_view line = trim(text_of(in.plan["voiceLine"])), told = trim(text_of(in.plan["caption"]));
    if (line.empty() || told.empty() || count_characters(told) > longest_caption) return std::unexpected(invalid());
    std::string caption(told);
    if (const auto destination = in.plan["destination"].as_text()) caption += travel_sentence(in, *destination);
    if (in.locale != "en-US" && family == "participation_brief") caption = with_assumption(in, std::move(caption));
    return answer_json(family, clip_voice_line(line, in.locale),
                       family == "gank_risk" ? finish_gank_caption(in, caption) : finish_caption(caption, in.locale),
                       evidence_of_words(in, family));
}

bool is_there_within(const CoachLiveContext& context, std::string_view objective, double seconds) {
    const ObjectiveTimerSet timers = objective_timers(context.match(), context.game_time);
    const ObjectiveTimer* timer = timers.find(objective, context.game_time);
    return timer && !timer->is_gone && whole_seconds(timer->spawns_at - context.game_time) <= seconds;
}
bool is_there(const CoachLiveContext& context, std::string_view objective) {
    return is_there_within(context, objective, 0);
}

bool is_gone(const CoachLiveContext& context, std::string_view objective) {
    const ObjectiveTimerSet timers = objective_timers(context.match(), context.game_time);
    const ObjectiveTimer* timer = timers.find(objective, context.game_time);
    return !timer || timer->is_gone;
}

Result<Json> answer_timer(const QuestionInputs& in) {
    const std::string_view objective = text_or(in.plan["objective"], "next");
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

Result<Json> answer_fight_for_objective(const QuestionInputs& in) {
    // "Dragon or end?": who can end the match leaves the dragon.
    if (in.plan["orEnd"] == Json(true))
        if (const auto end = end_in_reach(in.context, in.locale); end && end->stance == "end")
            return written(*end, "objective_fight");
    const std::string_view objective = text_or(in.plan["objective"], "next");
    if (in.plan["wish"] == Json("give") && !is_gone(in.context, objective))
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
Result<Json> answer_push(const QuestionInputs& in) {
    if (in.plan["about"].as_text() == "which")
        return written(with_moment(in, answer_lane_choice(in.context, in.locale, in.now_ms)), "push_wave");
    if (in.plan["about"].as_text() == "defend")
        return written(with_moment(in, answer_side_lane(in.context, in.facts, in.plan, in.locale, in.now_ms)),
                       "push_wave");
    if (one_of(in.plan["about"], {"recall", "safe_recall"}))
        if (const auto home = answer_at_home(in.context, in.locale)) return written(*home, "push_wave");
    if (in.plan["about"].as_text() == "safe_recall")
        return written(with_respawn(in, fight_here(in.context, in.locale)
                                            ? answer_recall(in.context, in.purchase, in.locale, in.now_ms)
                                            : answer_safe_recall(in.facts, in.locale)),
                       "push_wave");
    if (in.plan["about"].as_text() == "roam") {
        LiveAnswer roam = answer_roam(in.context, in.locale);  // which tells the dead for how long
        return written(in.context.match().own_dead() == true ? roam : with_moment(in, std::move(roam)), "push_wave");
    }
    if (in.plan["about"].as_text() == "recall") {
        LiveAnswer recall = answer_recall(in.context, in.purchase, in.locale, in.now_ms);
        // "Do I go home first, or clear my camps?"
        const bool is_choice = in.plan["wish"] == Json("or_camps") && one_of(recall.stance, {"recall", "stay"});
        if (is_choice)
            recall = plain_answer("push_wave", recall.stance,
                                  native_text(in.locale, fmt::format("push.first.{}", recall.stance),
                                              fmt::arg("line", recall.conclusion)),
                                  in.locale);
        return written(with_respawn(in, std::move(recall)), "push_wave");
    }
    if (const auto end = end_in_reach(in.context, in.locale)) return written(*end, "push_wave");
    const LiveAnswer push = answer_push_wave(in.context, text_or(in.plan["lane"], "own"), in.locale, in.now_ms);
    // Who has no lane of his own asks which one.
    const bool has_lane = std::ranges::find(push.unknowns, "lane_not_named") == push.unknowns.end();
    return written(has_lane         ? push
                   : is_too_low(in) ? answer_recall(in.context, in.purchase, in.locale, in.now_ms)
                                    : answer_lane_choice(in.context, in.locale, in.now_ms),
                   "push_wave");
}
Result<Json> answer_ability_budget(const QuestionInputs& in) {
    AbilityAnswer answer = reckon_abilities(in.plan, in.context.match(), in.locale);
    Json result = answer_json(text_of(in.plan["family"]), answer.voice_line, finish_caption(answer.caption, in.locale),
                              std::move(answer.facts));
    if (answer.situation.empty()) return result;
    result.set("conclusion", answer.voice_line);
    result.set("situation", answer.situation);
    return result;
}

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

// What the coach knows anyway
Result<Json> answer_flash_state(const QuestionInputs& in) {
    return written(answer_flash(in.context, in.facts, in.plan, in.locale, in.now_ms), "flash_state");
}
// How long a friend needs to the lane that is named, or to the player
std::optional<std::uint64_t> seconds_for_friend(const QuestionInputs& in) {
    const FightQuestion question{in.context, in.facts, in.plan, in.locale, in.now_ms};
    const KnownPlaces places(question);
    for (const Json& player : in.facts["players"].items())
        if (player["id"] == in.plan["targetRef"] && is_other_ally(player))
            return travel_seconds(places.of(player), places.destination() ? places.destination() : places.self(),
                                  question.move_speed());
    return {};
}
Result<Json> answer_place(const QuestionInputs& in) {
    const bool is_about_life = in.plan["about"].as_text() == "respawn" || !is_on_rift(in.context);
    const auto answer = is_about_life ? answer_respawn : answer_whereabouts;
    LiveAnswer place = answer(in.facts, text_of(in.plan["targetRef"]), in.locale);
    if (!is_on_rift(in.context)) place.situation.clear();  // all are in one lane
    if (in.plan["wish"] == Json("next") && is_on_rift(in.context))
        if (std::string goal = strategy::likely_goal({in.context, in.facts, in.plan, in.locale}); !goal.empty())
            return written(answer_with_second(std::move(place), std::move(goal)), "whereabouts");
    if (const auto way = is_about_life ? std::nullopt : seconds_for_friend(in))
        place = answer_with_detail(std::move(place),
                                   native_text(in.locale, "known.place.way",
                                               fmt::arg("time", timing_phrase(static_cast<double>(*way), in.locale))));
    return written(place, "whereabouts");
}
// What he asks about is weighed, and not merely followed by what comes next.
std::optional<LiveAnswer> answer_thing_to_buy(const QuestionInputs& in) {
    const std::string_view about = text_of(in.plan["about"]);
    const ScoreQuestion question{in.context, in.facts, in.plan, in.locale};
    const LiveMatch& match = in.context.match();
    // "Shadowflame or Void Staff first?" wants one of the two, whatever else can be said of them.
    if (one_of(about, {"penetration", "resistance"}) && in.plan["items"].size() == 2)
        if (auto one = strategy::weigh_item(question)) return one;
    if (about == "resistance") return strategy::resistance(question);
    if (about == "resist_or_damage") return strategy::resist_or_damage(question);
    if (about == "penetration" && in.plan["items"].size() < 2) return strategy::penetration(question);
    if (about == "anti_heal") return strategy::anti_heal(question);
    if (about == "tenacity") return strategy::tenacity(question);
    if (about == "describe") return strategy::describe_item(question);
    if (about == "giving") return strategy::items_giving(question);
    if (about == "anti_heal_who") return strategy::who_buys_anti_heal(question);
    if (about == "for_friend") return strategy::for_friend(question);
    if (about == "potion") return strategy::potions(question);
    if (about == "control_ward") return strategy::control_ward(question);
    if (about == "boots") return strategy::boots(question);
    if (about == "support_upgrade") return strategy::support_upgrade(question);
    const auto item = parse_u64(text_of(in.plan["item"]));
    if (about == "sell")
        return item && in.plan["wish"] == Json("price") ? answer_sale_price(match, *item, in.locale)
                                                        : answer_selling(match, in.locale);
    if (about == "elixir") return answer_elixir(match, in.locale);
    if (!item || about != "price") return {};
    const std::uint64_t count = in.plan["count"].as_u64().value_or(1);
    LiveAnswer price = answer_item_price(match, {*item, count, in.plan["wish"] == Json("price")}, in.locale);
    if (price.stance != "save" || count > 1 || in.plan["asksWhen"] != Json(true)) return price;
    return scores::with_time_to_earn(question, rest_of_price(match, *item) - rounded_i64(match.own.gold.value_or(0)),
                                     std::move(price));
}
Result<Json> answer_purchase(const QuestionInputs& in) {
    if (auto weighed = answer_thing_to_buy(in)) return written(*std::move(weighed), "next_item");
    LiveAnswer answer = answer_next_item(in.purchase, in.locale);
    const auto item = parse_u64(text_of(in.plan["item"]));
    // Who names something that isn't due wants to know whether it is any good.
    const bool is_due =
        item && item_display_name(*item, in.locale == "en-US") == in.purchase["target"]["name"].as_text();
    if (auto weighed =
            item && !is_due ? strategy::weigh_item({in.context, in.facts, in.plan, in.locale}) : std::nullopt) {
        if (answer.stance != "unknown") weighed->situation = answer.conclusion;
        return written(*weighed, "next_item");
    }
    if (answer.stance != "unknown") return written(answer, "next_item");
    // Without a plan he can still finish what he has begun, and hear what he has already or what it costs.
    if (auto begun = strategy::finish_begun_item({in.context, in.facts, in.plan, in.locale}))
        answer = *std::move(begun);
    if (item) {
        const LiveAnswer price = answer_item_price(in.context.match(), {*item}, in.locale);
        const bool asks_which = *item == plain_boots;
        if (price.stance == "complete" && !asks_which) return written(price, "next_item");
        answer.situation = price.situation.empty() ? trim_sentence_piece(price.spoken, in.locale).value_or("")
                                                   : price.spoken + (in.locale == "en-US" ? " " : "") + price.situation;
    }
    return written(answer, "next_item");
}
Result<Json> answer_scores(const QuestionInputs& in) {
    return written(answer_scoreboard({in.context, in.facts, in.plan, in.locale}), "scoreboard");
}

// Whom all friends have left to several enemies
bool is_last_alive(const LiveMatch& match) {
    constexpr int several = 2;
    const LivingPlayers living = count_living_players(match);
    const bool has_friends = std::ranges::any_of(
        match.players, [&](const LivePlayer& player) { return &player != match.me() && match.is_ally(player); });
    return match.own_dead() == false && has_friends && living.own == 1 && living.enemy >= several;
}

// How to play on, which this very moment doesn't answer
struct Strategy {
    std::string_view about;
    LiveAnswer (*answer)(const ScoreQuestion&);
};
constexpr Strategy strategies[] = {
    {"group", strategy::group},
    {"win", strategy::win},
    {"comeback", strategy::come_back},
    {"weak_friend", strategy::despite_friend},
    {"lead", strategy::use_lead},
    {"ward", strategy::ward},
    {"who_wards", strategy::who_wards},
    {"hold_tower", strategy::hold_tower},
    {"wave_or_fight", strategy::wave_or_fight},
    {"tower_or_monster", strategy::tower_or_monster},
    {"recall_in_time", strategy::recall_in_time},
    {"super_minions", strategy::super_minions},
    {"take_building", strategy::take_building},
    {"who_farms", strategy::who_farms},
    {"spoils", strategy::spoils},
    {"steal", strategy::steal},
    {"interrupted", strategy::interrupted},
    {"solo", strategy::solo},
    {"prepare", strategy::prepare},
    {"side_of_map", strategy::side_of_map},
    {"answer_them", strategy::answer_them},
    {"bait", strategy::bait},
    {"trinket", strategy::trinket},
    {"robbed", strategy::robbed},
    {"no_camps", strategy::no_camps},
    {"scuttle", strategy::scuttle},
    {"give_buff", strategy::give_buff},
    {"approach", strategy::approach},
    {"lane_place", strategy::lane_place},
    {"friend_place", strategy::friend_place},
    {"team_weakness", strategy::team_weakness},
    {"jungle", strategy::clear_camps},
    {"stall", strategy::stall},
    {"tempo", strategy::tempo},
    {"hold", strategy::hold},
    {"job", strategy::fight_job},
    {"begin", strategy::begin_or_wait},
    {"force", strategy::force_fight},
    {"ungrouped", strategy::without_group},
    {"why_lost", strategy::why_lost},
    {"lives", strategy::trade_lives},
    {"follow_in", strategy::follow_in},
    {"farm_on", strategy::farm_on},
    {"wait_for", strategy::wait_for_friend},
    {"side_lane", strategy::side_lane},
    {"splitter", strategy::splitter},
    {"defend_or_push", strategy::defend_or_push},
    {"company", strategy::company},
    {"enough_tanks", strategy::enough_tanks},
    {"frontline", strategy::frontline},
    {"party", strategy::party},
    {"thief", strategy::thief},
    {"escape", strategy::escape},
    {"save_mana", strategy::save_mana},
    {"alone_in_lane", strategy::alone_in_lane},
    {"without_friend", strategy::without_friend},
    {"play_with", strategy::play_with},
    {"send_friend", strategy::send_friend},
    {"keep_ultimate", strategy::keep_ultimate},
    {"help_friend", strategy::help_friend},
    {"take_farm", strategy::take_farm},
    {"swap_lanes", strategy::swap_lanes},
    {"wave_or_team", strategy::wave_or_team},
    {"theft", strategy::theft},
    {"peel_or_dive", strategy::peel_or_dive},
    {"four", strategy::without_splitter},
    {"dare", strategy::dare},
    {"way_in", strategy::way_in},
    {"will_contest", strategy::will_contest},
    {"keep_spell", strategy::keep_spell},
    {"alone_there", strategy::alone_there},
    {"siege", strategy::siege},
    {"their_goal", strategy::their_goal},
};

std::optional<LiveAnswer> answer_strategy(const QuestionInputs& in) {
    const std::string_view about = text_of(in.plan["about"]);
    // Neither with his team nor in a side lane is he of any use then.
    if (about == "group" && is_too_low(in))
        return plain_answer("team_plan", "recall", std::string(native_text(in.locale, "join.low")), in.locale);
    if (one_of(about, {"group", "win", "lead"}))
        if (auto end = end_in_reach(in.context, in.locale); end && end->stance == "end") return end;
    const auto* found = std::ranges::find(strategies, about, &Strategy::about);
    return found == std::end(strategies) ? std::nullopt
                                         : std::optional(found->answer({in.context, in.facts, in.plan, in.locale}));
}

// What to do now: as the service says it, else the player's task, else what the moment calls for
Result<Json> answer_plan(const QuestionInputs& in) {
    constexpr std::string_view family = "team_plan";
    if (in.plan["about"].as_text() == "end") {
        const auto answer = in.plan["side"] == Json("enemy") ? answer_whether_they_end : answer_end;
        return written(answer(in.context, in.locale), family);
    }
    if (in.plan_version == 1 || in.plan["voiceLine"].is_text()) return answer_in_its_words(in);
    if (auto strategy = answer_strategy(in)) return written(with_moment(in, *std::move(strategy)), family);
    if (const auto end = end_in_reach(in.context, in.locale)) return written(*end, family);
    if (in.plan["about"].as_text() == "alone" || is_last_alive(in.context.match()))
        return written(plain_answer(family, "hold", std::string(native_text(in.locale, "answer.alone")), in.locale),
                       family);
    if (const auto task = answer_next_task(in.tasks, in.locale)) return written(*task, family);
    return written(answer_next_step(in.context, in.facts, in.purchase, in.locale, in.now_ms), family);
}

// Whoever says that he is nearly dead, or out of mana, isn't sent to fight by what the match knows of the others.
std::optional<LiveAnswer> answer_to_weak(const QuestionInputs& in) {
    constexpr double soon = 60;
    const std::string_view family = text_of(in.plan["family"]);
    const bool is_own_fight =
        one_of(family, {"fight_assessment", "participation_brief", "mana_budget"}) ||
        (family == "objective_fight" && is_there_within(in.context, text_or(in.plan["objective"], "next"), soon));
    if (!is_own_fight || !is_on_rift(in.context) || !says_he_is_weak(in.plan, in.context.match()) ||
        in.plan["isOfOthers"] == Json(true) || in.context.match().own_dead() == true ||
        answer_at_home(in.context, in.locale))
        return {};
    if (auto here = answer_fight_here(in.context, in.locale)) return here;
    return plain_answer(family, "recall",
                        std::string(native_text(in.locale, is_too_low(in) ? "join.low" : "push.recall.no_mana")),
                        in.locale);
}

struct Family {
    std::string_view name;
    Result<Json> (*answer)(const QuestionInputs&);
    bool is_for_any_map = false;  // and not for Summoner's Rift alone
};
constexpr Family families[] = {
    {"objective_timer", answer_timer},
    {"objective_fight", answer_fight_for_objective},
    {"push_wave", answer_push},
    {"combat_budget", answer_ability_budget},
    {"mana_budget", answer_ability_budget, true},
    {"gank_risk", answer_gank},
    {"fight_assessment", answer_fight, true},
    {"participation_brief", answer_participation},
    {"team_plan", answer_plan},
    {"flash_state", answer_flash_state, true},
    {"whereabouts", answer_place, true},
    {"next_item", answer_purchase, true},
    {"scoreboard", answer_scores, true},
};

const Family* family_of(std::string_view name) {
    const auto* found = std::ranges::find(families, name, &Family::name);
    return found == std::end(families) ? nullptr : found;
}

// "Where are Corki and Rell?" gets an answer for each.
Result<Json> answer_for_each(const QuestionInputs& in, const Family& family, const std::vector<Json>& plans) {
    Json whole;
    std::vector<std::string> lines;
    for (const Json& plan : plans) {
        Json answer =
            TRY(family.answer({in.context, plan, in.facts, in.snapshot_id, in.locale, in.plan_version, in.now_ms}));
        lines.emplace_back(text_of(std::as_const(answer)["voiceLine"]));
        if (whole.is_null()) whole = std::move(answer);
    }
    const std::string line = join(lines, in.locale == "en-US" ? " " : "");
    for (const char* key : {"voiceLine", "conclusion", "caption"}) whole.set(key, line);
    whole.set("situation", "");
    return whole;
}

// What speaks for one of the things between which he chooses
struct Choice {
    Json answer;
    int worth = 0;
    std::string line;
};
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
    constexpr std::string_view by_rank[] = {"grubs", "herald", "dragon", "baron", "elder"};
    return static_cast<int>(std::ranges::find(by_rank, monster) - std::begin(by_rank));
}

// "Grubs or dragon?": what is gone is no choice, and of two that are yet to come the first comes first.
std::optional<Json> answer_choice_of_monsters(const QuestionInputs& in, const std::vector<Choice>& choices) {
    const ObjectiveTimerSet timers = objective_timers(in.context.match(), in.context.game_time);
    constexpr double worth_waiting = 30;  // for the one that decides more
    struct Awaited {
        double cost;
        std::string told;
        std::string_view monster;
    };
    std::vector<Awaited> awaited;
    std::string gone;
    int there = 0;
    const Choice* best = nullptr;
    std::string_view name;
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
        line += there > 1 && best->worth <= bad
                    ? native_text(in.locale, "answer.neither", fmt::arg("monster", begin_sentence(called, in.locale)),
                                  fmt::arg("line", best->line))
                : ascii_lower(best->line).contains(ascii_lower(called))
                    ? best->line
                    : native_text(in.locale, "answer.about", fmt::arg("name", begin_sentence(called, in.locale)),
                                  fmt::arg("line", best->line));
        if (best->worth <= bad && !awaited.empty()) line += std::string(gap) + awaited.front().told;
    } else {
        if (awaited.size() > 1)
            line += native_text(
                in.locale, "answer.first",
                fmt::arg("monster", begin_sentence(monster_phrase(awaited.front().monster, in.locale), in.locale)));
        for (const Awaited& one : awaited) line += one.told + std::string(&one == &awaited.back() ? "" : gap);
    }
    Json answer = best ? best->answer : choices.front().answer;
    for (const char* key : {"voiceLine", "conclusion", "caption"}) answer.set(key, line);
    answer.set("situation", "");
    return answer;
}

// "Stay bot or help top?": each is weighed as it would be alone.
Result<Json> answer_choice(const QuestionInputs& in) {
    std::vector<Choice> choices;
    for (const Json& plan : in.plan["options"].items()) {
        auto answer = answer_question(
            {in.context, plan, in.facts, in.snapshot_id, in.locale, in.plan_version, in.now_ms, in.tasks, in.purchase});
        if (!answer) continue;
        std::string line(text_of(std::as_const(*answer)["voiceLine"]));
        const int worth = worth_of(*answer);
        choices.push_back({*std::move(answer), worth, std::move(line)});
    }
    if (choices.empty()) return std::unexpected(invalid());
    if (std::ranges::all_of(choices, [](const Choice& each) {
            return std::as_const(each.answer)["evidence"]["askedObjective"].is_text();
        }))
        if (auto answer = answer_choice_of_monsters(in, choices)) return *std::move(answer);

    const auto best = std::ranges::max_element(choices, {}, &Choice::worth);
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

Result<Json> answer_question(const QuestionInputs& inputs) {
    if (inputs.plan["options"].size() > 1) return answer_choice(inputs);
    const Family* family = family_of(text_of(inputs.plan["family"]));
    if (!family) return std::unexpected(invalid());
    if (const auto plans = plans_for_each(inputs.plan); !plans.empty()) return answer_for_each(inputs, *family, plans);
    const auto say = [&](std::string_view key) {
        return written(
            plain_answer(family->name, "unknown", std::string(native_text(inputs.locale, key)), inputs.locale),
            family->name);
    };
    if (inputs.plan["about"] == Json("unknown_player")) return say("answer.unknown_player");
    if (const auto weak = answer_to_weak(inputs)) return written(*weak, family->name);
    if (inputs.context.match().map == GameMap::abyss)
        if (const auto answer = answer_on_abyss(inputs)) return written(*answer, family->name);
    const bool is_worded = family->name == "team_plan" && inputs.plan["voiceLine"].is_text();  // by the service
    if (is_on_rift(inputs.context) || family->is_for_any_map || is_worded) return family->answer(inputs);
    return say("answer.other_map");
}

namespace {

// "Dragon in 79 seconds", "Garen has Flash": whoever asked for something else hears at once that this is another thing.
// A verdict, "don't push", could be taken for an answer to it.
bool tells_its_topic(const Json& plan) {
    if (plan["family"] == Json("next_item")) return plan["item"].is_text();  // "Guinsoo's Rageblade costs 3000"
    if (plan["family"] != Json("scoreboard"))
        return one_of(plan["family"], {"objective_timer", "flash_state", "whereabouts"});
    return !one_of(plan["about"], {"lead", "strongest", "weakest", "lanes", "comparison", "trait", "scaling", "spike"});
}

}

Json tell_what_was_understood(const QuestionInputs& in, Json answer) {
    // "Do I beat her at level 3?" is answered for the present, and said so.
    if (in.plan["isAboutOtherTime"] == Json(true)) {
        for (const char* key : {"voiceLine", "conclusion"})
            if (const auto line = std::as_const(answer)[key].as_text())
                answer.set(key, native_text(in.locale, "answer.right_now", fmt::arg("line", *line)));
        return answer;
    }
    const bool is_in_doubt =
        in.plan["isDoubtful"] == Json(true) || (in.plan["isLikely"] == Json(true) && !tells_its_topic(in.plan));
    if (!is_in_doubt) return answer;
    const std::string family = fmt::format("understood.{}", text_of(in.plan["family"]));
    const auto special = find_native_text(in.locale, fmt::format("{}.{}", family, text_of(in.plan["about"])));
    const std::string_view subject = special ? *special : native_text(in.locale, family);
    for (const char* key : {"voiceLine", "conclusion"})
        if (const auto line = std::as_const(answer)[key].as_text())
            answer.set(key,
                       native_text(in.locale, "understood", fmt::arg("subject", subject), fmt::arg("line", *line)));
    return answer;
}

Json name_assumed_target(const QuestionInputs& in, Json answer) {
    const bool is_about_himself = one_of(std::as_const(answer)["stance"], {"recall", "retreat"});
    if (in.plan["isTargetAssumed"] != Json(true) || in.plan["about"] == Json("group") || is_about_himself)
        return answer;
    const LivePlayer* target = planned_enemy(in.plan, in.context.match());
    if (!target) return answer;
    const bool is_place = in.plan["family"] == Json("whereabouts");
    const std::string name = everyday_champion_name(target->champion_name, in.locale);
    for (const char* key : {"voiceLine", "conclusion"}) {
        const auto line = std::as_const(answer)[key].as_text();
        if (!line || (!is_place && line->contains(name))) continue;
        answer.set(key, native_text(in.locale, is_place ? "answer.of_opponent" : "answer.about", fmt::arg("name", name),
                                    fmt::arg("line", *line)));
    }
    return answer;
}

}
