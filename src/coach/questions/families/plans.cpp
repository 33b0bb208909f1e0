/*
 * Answers two families of questions, about pushing or leaving a lane and about what the team
 * should do next. Both entry points are ladders: each case tests the plan, the match or an
 * optional helper answer, and the first that applies is written out under its family name. The
 * order of the cases therefore decides which advice wins when several would fit. answer_plan also
 * looks the subject up in a table of strategy functions before it falls back on the present state
 * of the match. Nothing is kept between calls, as what the cases need comes in with
 * QuestionInputs.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/families/answer_forms.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/families/service_words.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/next_step.hpp"
#include "coach/questions/pushes/end_answer.hpp"
#include "coach/questions/pushes/lane_choice.hpp"
#include "coach/questions/pushes/push_verdict.hpp"
#include "coach/questions/pushes/recall_answer.hpp"
#include "coach/questions/pushes/roam_answer.hpp"
#include "coach/questions/scoreboard/score_question.hpp"
#include "coach/questions/strategy/decisions.hpp"
#include "coach/questions/strategy/enemy_advice.hpp"
#include "coach/questions/strategy/map_advice.hpp"
#include "coach/questions/strategy/monster_advice.hpp"
#include "coach/questions/strategy/named_advice.hpp"
#include "coach/questions/strategy/strategy_answers.hpp"
#include "coach/questions/strategy/verdicts.hpp"

namespace tarnivel::coach::families {

// Named subjects return before end_in_reach is asked, so a game that can be ended displaces the
// plain push answer but not a question about defending, roaming or going home. Each answer goes
// out as "push_wave", even one that sends him home, because the family names the question and not
// the advice.
Result<Json> answer_push(const QuestionInputs& in) {
    if (in.plan["about"].as_text() == "which")
        return written(with_moment(in, answer_lane_choice(in.context, in.locale, in.now_ms)), "push_wave");
    if (in.plan["about"].as_text() == "defend")
        return written(with_moment(in, answer_side_lane(in.context, in.facts, in.plan, in.locale, in.now_ms)),
                       "push_wave");
    // Both ways of asking for a recall share this test, and it has to come before their own
    // branches: those work out whether to leave, which is pointless for somebody who is at home.
    // Without a value from answer_at_home the ladder simply goes on below.
    if (one_of(in.plan["about"], {"recall", "safe_recall"}))
        if (const auto home = answer_at_home(in.context, in.locale)) return written(*home, "push_wave");
    // With a fight around him the full recall answer is given, which weighs the match and the
    // purchase. Otherwise the facts are enough to say where a recall is safe. Either one passes
    // through with_respawn.
    if (in.plan["about"].as_text() == "safe_recall")
        return written(with_respawn(in, fight_here(in.context, in.locale)
                                            ? answer_recall(in.context, in.purchase, in.locale, in.now_ms)
                                            : answer_safe_recall(in.facts, in.locale)),
                       "push_wave");
    if (in.plan["about"].as_text() == "roam") {
        LiveAnswer roam = answer_roam(in.context, in.locale);  // which tells the dead for how long
        // The roam answer speaks of the respawn itself, so with_moment is left out for a dead
        // player, who would otherwise hear of it twice. The comparison with true means that an
        // unknown state is treated like a living player.
        return written(in.context.match().own_dead() == true ? roam : with_moment(in, std::move(roam)), "push_wave");
    }
    if (in.plan["about"].as_text() == "recall") {
        LiveAnswer recall = answer_recall(in.context, in.purchase, in.locale, in.now_ms);
        // "Do I go home first, or clear my camps?"
        const bool is_choice = in.plan["wish"] == Json("or_camps") && one_of(recall.stance, {"recall", "stay"});
        // The stance becomes part of the text key, so "stay" looks up "push.first.stay" and the
        // former conclusion is put in as its line. is_choice lets through just the two stances
        // that answer "which first"; another stance keeps its own wording. The new answer is
        // complete before it is assigned, so reading from recall on the right-hand side is sound.
        if (is_choice)
            recall = plain_answer("push_wave", recall.stance,
                                  native_text(in.locale, fmt::format("push.first.{}", recall.stance),
                                              fmt::arg("line", recall.conclusion)),
                                  in.locale);
        return written(with_respawn(in, std::move(recall)), "push_wave");
    }
    if (const auto end = end_in_reach(in.context, in.locale)) return written(*end, "push_wave");
    // A plan that names no lane asks about "own". If that can't be resolved, the answer carries
    // "lane_not_named" among its unknowns, which the next step looks for.
    const LiveAnswer push =
        answer_push_wave(in.context, in.plan["lane"].as_text().value_or("own"), in.locale, in.now_ms);
    // Who has no lane of his own asks which one.
    const bool has_lane = std::ranges::find(push.unknowns, "lane_not_named") == push.unknowns.end();
    // The push answer is thrown away when it lacks a lane. He is then told about going home if he
    // is too low to push anywhere, and else which lane to choose.
    return written(has_lane         ? push
                   : is_too_low(in) ? answer_recall(in.context, in.purchase, in.locale, in.now_ms)
                                    : answer_lane_choice(in.context, in.locale, in.now_ms),
                   "push_wave");
}

namespace {

// Whom all friends have left to several enemies
bool is_last_alive(const LiveMatch& match) {
    // One against two counts, one against one doesn't, since a duel is no reason to hold back.
    constexpr int several = 2;
    const LivingPlayers living = count_living_players(match);
    // Without this, a match that lists nobody else on his side would look as if his friends had
    // just died.
    const bool has_friends = std::ranges::any_of(
        match.players, [&](const LivePlayer& player) { return &player != match.me() && match.is_ally(player); });
    // own_dead() has to be known as false. As he lives himself, a count of one on his side means
    // him.
    return match.own_dead() == false && has_friends && living.own == 1 && living.enemy >= several;
}

// How to play on, which this very moment doesn't answer
struct Strategy {
    // Matched against plan["about"] as a whole word, so it has to be spelled as the plan spells
    // it.
    std::string_view about;
    LiveAnswer (*answer)(const ScoreQuestion&);
};

// The search runs from the top and stops at the first match, so a second entry with the same key
// would never be reached. A key needn't resemble its function: "four" leads to without_splitter
// and "jungle" to clear_camps. "end" and "alone" are absent because answer_plan deals with them
// itself, and a subject that isn't listed falls through to its later cases.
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
    // For these three subjects a game that can be ended now beats general advice, but just with
    // the stance "end". Any other stance is dropped here and the table answers; answer_plan takes
    // end_in_reach with whatever stance it has, though not until the table has found nothing.
    if (one_of(about, {"group", "win", "lead"}))
        if (auto end = end_in_reach(in.context, in.locale); end && end->stance == "end") return end;
    const auto* found = std::ranges::find(strategies, about, &Strategy::about);
    // A listed subject always gets an answer, since the functions return a LiveAnswer and not an
    // optional one. An empty result thus means that the subject isn't in the table.
    return found == std::end(strategies) ? std::nullopt
                                         : std::optional(found->answer({in.context, in.facts, in.plan, in.locale}));
}

}

// General cases stand below specific ones: asked about the end, worded by the service, listed as a
// strategy, the end within reach, alone, a task that is due, and at last the next step, which
// needs no condition and so makes the ladder complete.
Result<Json> answer_plan(const QuestionInputs& in) {
    constexpr std::string_view family = "team_plan";
    if (in.plan["about"].as_text() == "end") {
        const auto answer = in.plan["side"] == Json("enemy") ? answer_whether_they_end : answer_end;
        return written(answer(in.context, in.locale), family);
    }
    // Standing before the strategies, this keeps a plan of version 1, or one that brings its own
    // voice line, away from the table. A question about the end has been answered by then,
    // whatever wording came with it.
    if (in.plan_version == 1 || in.plan["voiceLine"].is_text()) return answer_in_its_words(in);
    if (auto strategy = answer_strategy(in)) return written(with_moment(in, *std::move(strategy)), family);
    if (const auto end = end_in_reach(in.context, in.locale)) return written(*end, family);
    // He needn't say that he is alone: with one friend dead after another the match shows it, and
    // an open question gets the same advice to hold.
    if (in.plan["about"].as_text() == "alone" || is_last_alive(in.context.match()))
        return written(plain_answer(family, "hold", std::string(native_text(in.locale, "answer.alone")), in.locale),
                       family);
    if (const auto task = answer_next_task(in.tasks, in.locale)) return written(*task, family);
    return written(answer_next_step(in.context, in.facts, in.purchase, in.locale, in.now_ms), family);
}

}
