/*
 * Answers what to do about the great monsters, and about the camps, buffs and super minions that
 * compete with them for time. Where a monster matters, the timers are built from the match at the
 * current game time, the monster is looked up by the plan's objective, and a missing or gone one
 * is dealt with before its wait is compared with anything. Where a clash is likely, the expected
 * fight of all players picks the text. Some answers hand over to others: contesting and baiting
 * fall back to prepare until the monster is there, and a contest that isn't won becomes spoils,
 * which ends in the choice of a lane.
 */
#include "coach/questions/strategy/monster_advice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/damage_kinds.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/ganks/best_gank.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/fallen_inhibitors.hpp"
#include "coach/questions/pushes/lane_choice.hpp"
#include "coach/questions/pushes/recall_answer.hpp"
#include "coach/questions/question_scene.hpp"
#include "coach/questions/strategy/goals.hpp"
#include "coach/questions/strategy/strategy_answers.hpp"

namespace tarnivel::coach::strategy {

// Sets a push against a monster. The push is first worded as a piece of text that is put into
// whichever sentence wins, so the wish or lane shapes the wording while timer and fight make the
// decision.
LiveAnswer tower_or_monster(const ScoreQuestion& question) {
    constexpr double soon = 60;
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const std::string_view objective = text_of(question.plan["objective"]);
    const ObjectiveTimer* monster = objective == "next" ? goal_at_once(timers, now) : timers.find(objective, now);
    const auto lane = question.plan["lane"].as_text();
    // Somebody who isn't the jungler and asks about camps is answered as if he had asked about
    // farming.
    const bool farms_lane =
        question.plan["wish"] == Json("camps") && question.context.lcu_cycle.role != MatchRole::jungle;
    const std::string_view wish = farms_lane ? "farm" : text_of(question.plan["wish"]);
    const std::string push =
        one_of(wish, {"camps", "farm", "gank", "defend"}) ? question.text(fmt::format("map.push.{}", wish))
        : lane ? question.text("map.push.lane", fmt::arg("lane", ascii_lower(lane_phrase(*lane, question.locale))))
               : question.text("map.push");
    // The fight is judged for the later of two moments. A monster due in 30 seconds with back_in
    // at 45 gives a fight 45 seconds from now. The limit of 60 seconds below still looks at the
    // monster's own wait alone.
    const double wait = monster ? std::max(wait_for(*monster, now), back_in(question.match())) : 0;
    // "If they do Elder, do we contest or take their base?" is about then.
    if (!monster || monster->is_gone || (wait_for(*monster, now) > soon && question.plan["wish"] != Json("then")))
        return question.say(
            "map.push.first", fmt::arg("push", push),
            fmt::arg("timer", trim_sentence_piece(
                                  answer_objective_timer(question.context, monster ? monster->objective : objective,
                                                         question.locale)
                                      .conclusion,
                                  question.locale)
                                  .value_or("")));
    const ExpectedFight fight = fight_of_all(question.context, question.locale, {wait});
    // A won fight takes the monster and a lost one the push. Only an even fight asks what the
    // monster is worth: one that decides the match is worth the risk, another isn't.
    return question.say(fight.is_won()                              ? "map.monster.win"
                        : !fight.is_even()                          ? "map.push.rather"
                        : decides_match(timers, monster->objective) ? "map.monster.even"
                                                                    : "map.push.even",
                        fmt::arg("push", push), fmt::arg("why", fight.why),
                        fmt::arg("monster", monster_phrase(monster->objective, question.locale)));
}

LiveAnswer recall_in_time(const ScoreQuestion& question) {
    constexpr double way_home_and_back = 60;
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* monster = timers.find(text_of(question.plan["objective"]), now);
    if (!monster) return question.say("score.unknown");
    // Only who asks whether he may go home hears more than that it's gone.
    if (monster->is_gone && question.plan["wish"].is_text())
        return answer_objective_timer(question.context, monster->objective, question.locale);
    const double wait = wait_for(*monster, now);
    if (question.plan["wish"] == Json("go"))
        return question.say(wait > 0 ? "map.go.when" : "map.go.now", fmt::arg("timer", timer_text(question, *monster)));
    if (question.plan["wish"] == Json("ward"))
        return question.say(wait >= way_home_and_back ? "map.first.recall" : "map.first.ward",
                            fmt::arg("timer", timer_text(question, *monster)));
    // Shorter than the way home and back, so the two limits can disagree: at 50 seconds there is
    // time for another wave but not for a recall.
    constexpr double another_wave = 45;
    if (question.plan["wish"] == Json("farm"))
        return question.say(wait >= another_wave ? "map.time.yes" : "map.time.no",
                            fmt::arg("timer", timer_text(question, *monster)));
    // Time is no reason to recall at home, or beside an enemy.
    if (auto home = answer_at_home(question.context, question.locale)) return *std::move(home);
    if (fight_here(question.context, question.locale))
        return answer_recall(question.context, Json(), question.locale, now_ms(question));
    // A gone monster or his own death makes the wait meaningless, so both come first; an unknown
    // death doesn't count as one. After that 70 seconds allow a recall, 30 don't, and 0 means the
    // monster is already there.
    return question.say(monster->is_gone || question.match().own_dead() == true ? "map.recall.free"
                        : wait >= way_home_and_back                             ? "map.recall.yes"
                        : wait > 0                                              ? "map.recall.no"
                                                                                : "map.recall.there",
                        fmt::arg("timer", timer_text(question, *monster)));
}

// Works in two ways. If the plan names what the enemy takes, a monster at the other end of the map
// is offered without asking about the fight; if it names nothing, a monster is offered only with a
// won fight. If none qualifies, the choice of a lane is the answer.
LiveAnswer spoils(const ScoreQuestion& question) {
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    // What they take at one end of the map is paid for at the other.
    const std::string_view theirs = text_of(question.plan["objective"]);
    const auto is_lower = [](std::string_view monster) { return one_of(monster, {"dragon", "elder"}); };
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    // The first monster that qualifies is returned, so this order is the order of preference.
    for (const std::string_view name : {"elder", "baron", "dragon", "herald", "grubs"}) {
        const auto found = std::ranges::find(timers.timers, name, &ObjectiveTimer::objective);
        // A monster has to be there by the time back_in gives; with 0 that means one that is up
        // already.
        if (found == timers.timers.end() || found->is_gone || wait_for(*found, now) > back_in(question.match()))
            continue;
        const std::string monster = begin_sentence(monster_phrase(name, question.locale), question.locale);
        // If they take the dragon, herald or grubs are offered, being at the upper end; if they
        // take Baron, elder or dragon. Baron itself isn't handed out as free, as it would be
        // offered here without a look at the fight.
        if (!theirs.empty() && is_lower(theirs) != is_lower(name) && name != "baron")
            return question.say("map.spoils.free", fmt::arg("monster", monster));
        if (theirs.empty() && fight.is_won())
            return question.say("map.spoils.monster", fmt::arg("monster", monster), fmt::arg("why", fight.why));
    }
    return answer_lane_choice(question.context, question.locale, now_ms(question));
}

// Needs both junglers, since the text names them both. A timer is added only if the monster is
// found, so the advice also works for a question that names none.
LiveAnswer steal(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *own = match.jungler(match.own_team), *enemy = match.jungler(other_team(match.own_team));
    if (!own || !enemy) return question.say("score.unknown");
    LiveAnswer answer =
        question.say(own == match.me() ? "map.steal.smite" : "map.steal.other",
                     fmt::arg("name", question.name_of(*own)), fmt::arg("enemy", question.name_of(*enemy)));
    const ObjectiveTimerSet timers = objective_timers(match, question.context.game_time);
    const ObjectiveTimer* monster = timers.find(text_of(question.plan["objective"]), question.context.game_time);
    if (monster) answer = answer_with_second(std::move(answer), timer_text(question, *monster));
    return question.with_return_of(*own, std::move(answer));
}

namespace {

constexpr std::uint64_t strong_enough = 6;  // the level from which a jungler takes a dragon alone

// "Can Viego solo the dragon?"
LiveAnswer solo_by(const ScoreQuestion& question, const LivePlayer& player, const ObjectiveTimer& timer) {
    // An unknown level counts as 1 and so gives the answer for too low. An unknown smite, by
    // contrast, doesn't rule him out: only a spell known to be missing does. Baron and elder are
    // settled before either is looked at.
    const std::uint64_t level = player.level.value_or(1);
    LiveAnswer answer = question.say(one_of(timer.objective, {"baron", "elder"})       ? "map.solo.his.great"
                                     : player.has_spell(SummonerSpell::smite) == false ? "map.solo.his.no"
                                     : level < strong_enough                           ? "map.solo.his.low"
                                                                                       : "map.solo.his.yes",
                                     fmt::arg("name", question.name_of(player)), fmt::arg("level", level),
                                     fmt::arg("monster", monster_phrase(timer.objective, question.locale)));
    return with_wait_for(question, timer, std::move(answer));
}

}

// The checks run from what makes the question moot to what he can change himself: missing facts, a
// gone monster, a question about another player, enemies alive, the kind of monster, his role, his
// level and last the timer. Only a jungler of sufficient level, with the monster there, is told
// yes, along with where the enemy jungler is.
LiveAnswer solo(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *me = match.me(), *jungler = match.jungler(match.own_team),
                     *theirs = match.jungler(other_team(match.own_team));
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(match, now);
    const ObjectiveTimer* timer = timers.find(text_of(question.plan["objective"]), now);
    if (!me || !jungler || !timer) return question.say("score.unknown");
    const std::string_view monster = timer->objective;
    if (timer->is_gone) return answer_objective_timer(question.context, monster, question.locale);
    if (const LivePlayer* other = question.named(); other && other != me) return solo_by(question, *other, *timer);
    // Who may come is only known of this moment.
    const auto with_timer = [&](LiveAnswer answer) { return with_wait_for(question, *timer, std::move(answer)); };
    const int enemies = count_living_players(match).enemy;
    // With no enemy alive nobody can interfere, so the general answer on the objective is used,
    // for Baron and elder too.
    if (enemies == 0) return answer_objective_fight(question.context, monster, question.locale, now_ms(question));
    if (one_of(monster, {"baron", "elder"}))
        return with_timer(question.say("objective.alone", fmt::arg("monster", monster_phrase(monster, question.locale)),
                                       fmt::arg("enemies", enemies), fmt::arg("s", enemies == 1 ? "s" : "")));
    // A level in the plan goes before his present one, so he can ask ahead: at level 4, asking
    // about level 6, he passes the check below. If neither is known, 1 is used and he fails it.
    const std::uint64_t level = question.plan["level"].as_u64().value_or(me->level.value_or(1));
    if (me != jungler)
        return question.with_return_of(
            *jungler, with_timer(question.say("map.solo.no", fmt::arg("name", question.name_of(*jungler)))));
    if (level < strong_enough) return with_timer(question.say("map.solo.low", fmt::arg("level", level)));
    if (wait_for(*timer, now) > 0)
        return question.say("map.solo.later", fmt::arg("timer", timer_text(question, *timer)));
    return question.say(
        "map.solo.yes",
        fmt::arg("place",
                 answer_whereabouts(question.facts, theirs ? player_id(*theirs) : std::string(), question.locale)
                     .conclusion));
}

namespace {

bool is_there_now(const ScoreQuestion& question) {
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* monster = timers.find(text_of(question.plan["objective"]), now);
    return monster && monster->is_there(now);
}

}

// Covers the three states of a monster: gone or unknown gives its timer, present gives the fight
// for it, still to come gives the way to set up at its pit. When answer_them or bait calls this,
// the monster isn't there, so the middle case arises only for a direct question.
LiveAnswer prepare(const ScoreQuestion& question) {
    const std::string_view objective = text_of(question.plan["objective"]);
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* monster = timers.find(objective, now);
    if (!monster || monster->is_gone) return answer_objective_timer(question.context, objective, question.locale);
    return monster->is_there(now)
               ? answer_objective_fight(question.context, objective, question.locale, now_ms(question))
               : at_pit(question, *monster, "map.prepare");
}

LiveAnswer side_of_map(const ScoreQuestion& question) {
    const ObjectiveTimerSet timers = objective_timers(question.match(), question.context.game_time);
    const ObjectiveTimer* goal = goal_worth_fighting_for(question, timers);
    if (!goal) return question.say("score.unknown");
    return question.say(one_of(goal->objective, {"dragon", "elder"}) ? "map.side.lower" : "map.side.upper",
                        fmt::arg("timer", timer_text(question, *goal)));
}

// An even fight isn't contested but traded, like a lost one. The same question is passed on, so
// spoils reads the plan's objective as what the enemy is taking and looks across the map.
LiveAnswer answer_them(const ScoreQuestion& question) {
    if (!is_there_now(question)) return prepare(question);
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    return fight.is_won() ? question.say("map.contest", fmt::arg("why", fight.why)) : spoils(question);
}

LiveAnswer bait(const ScoreQuestion& question) {
    if (!is_there_now(question)) return prepare(question);
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    return question.say(fight.is_won() ? "map.bait.yes" : "map.bait.no", fmt::arg("why", fight.why));
}

LiveAnswer interrupted(const ScoreQuestion& question) {
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    // With the monster nearly down an even fight is enough to finish it; only a lost one goes on
    // to the keys by outcome, where a question without that wish goes in any case.
    if (question.plan["wish"] == Json("low") && (fight.is_won() || fight.is_even())) return question.say("map.finish");
    return question.say(fmt::format("map.turn.{}", fight.outcome()), fmt::arg("why", fight.why));
}

// The first list holds lanes where his own team's inhibitor is down, the second those of the
// enemy. Own losses win: if both lists have entries, the answer is about defending his lanes. Only
// with none of his own down do the enemy's fallen inhibitors lead to a goal, and without a goal
// worth fighting for the answer is that of no super minions.
LiveAnswer super_minions(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const auto lanes_without = [&](Team owner) {
        std::vector<std::string> lanes;
        for (const auto& [lane, seconds] : fallen_inhibitors(match, owner, question.context.game_time))
            lanes.push_back(ascii_lower(lane_phrase(lane, question.locale)));
        return lanes;
    };
    const auto lanes = lanes_without(match.own_team), theirs = lanes_without(other_team(match.own_team));
    const ObjectiveTimerSet timers = objective_timers(match, question.context.game_time);
    const ObjectiveTimer* goal = goal_worth_fighting_for(question, timers);
    if (!theirs.empty() && lanes.empty() && goal)
        return question.say("map.inhibitor.theirs", fmt::arg("list", question.list(theirs)),
                            fmt::arg("timer", timer_text(question, *goal)));
    return lanes.empty() ? question.say("score.supers.none")
                         : question.say("map.supers", fmt::arg("list", question.list(lanes)));
}

LiveAnswer no_camps(const ScoreQuestion& question) {
    constexpr double long_enough = 15;  // to take a camp and leave
    const LiveMatch& match = question.match();
    // A gank is tried before everything else, with an empty plan so that the wording of this
    // question doesn't narrow it. Any other stance is dropped and the search goes on to the
    // enemy's camps.
    LiveAnswer gank = answer_best_gank(question.context, question.facts, Json(), question.locale, now_ms(question));
    if (gank.stance == "gank") return gank;
    const LivePlayer* theirs = match.jungler(other_team(match.own_team));
    const std::string_view half = QuestionScene(question.context).enemy_jungler_half();
    // The enemy jungler must stay dead for 15 seconds beyond back_in. With back_in at 10 he needs
    // 25: a respawn in 30 passes, one in 20 doesn't. An unknown respawn time counts as 0, so it
    // doesn't pass for a long death.
    const bool is_dead =
        theirs && theirs->dead == true && theirs->respawns_in.value_or(0) >= back_in(match) + long_enough;
    // His death goes before the half of the map, as a dead jungler is no threat in either. Both
    // cases require that he is known, because he is named in the text.
    if (is_dead || (theirs && one_of(half, {"upper", "lower"})))
        return question.say(is_dead ? "map.no_camps.dead" : fmt::format("map.no_camps.{}", half),
                            fmt::arg("name", question.name_of(*theirs)),
                            fmt::arg("time", timing_phrase(theirs->respawns_in.value_or(0), question.locale)));
    const ObjectiveTimerSet timers = objective_timers(match, question.context.game_time);
    const ObjectiveTimer* goal = next_goal(timers, question.context.game_time);
    return goal ? at_pit(question, *goal, "map.no_camps") : question.say("score.unknown");
}

LiveAnswer robbed(const ScoreQuestion& question) {
    const LivePlayer* theirs = question.match().jungler(other_team(question.match().own_team));
    if (!theirs) return question.say("score.unknown");
    return question.say(
        "map.robbed", fmt::arg("name", question.name_of(*theirs)),
        fmt::arg("place", answer_whereabouts(question.facts, player_id(*theirs), question.locale).conclusion));
}

// A named ally turns this into a question about that teammate, whose answer depends on whether
// laning is over. Without one it is about the enemy jungler and where he is.
LiveAnswer scuttle(const ScoreQuestion& question) {
    const LivePlayer *mate = question.ally(), *theirs = question.match().jungler(other_team(question.match().own_team));
    if (!mate && theirs)
        return question.say(
            "map.scuttle.own", fmt::arg("name", question.name_of(*theirs)),
            fmt::arg("place", answer_whereabouts(question.facts, player_id(*theirs), question.locale).conclusion));
    if (!mate) return question.say("score.unknown");
    return question.say(question.context.game_time < laning_ends ? "map.scuttle.lane" : "map.scuttle.later",
                        fmt::arg("name", question.name_of(*mate)));
}

namespace {

// Both conditions are needed: a mage on energy gains nothing from mana, and a physical fighter
// with a mana bar isn't counted either.
bool lives_off_mana(const LivePlayer& player) {
    return damage_kind_of(player) == DamageKind::magic &&
           champion_tags_and_resource(player.champion)["resourceType"] == Json("Mana");
}

}

LiveAnswer give_buff(const ScoreQuestion& question) {
    constexpr double second_buffs = 360;  // from then on there are some to give
    const LiveMatch& match = question.match();
    const LivePlayer* mage = match.ally_in(MatchRole::mid);
    // "Which buff should I give away?"
    const bool is_blue = question.plan["wish"] == Json("blue") ||
                         (question.plan["wish"] == Json("which") && mage && lives_off_mana(*mage));
    const LivePlayer *jungler = match.jungler(match.own_team), *named = question.ally();
    // A jungler who wants it himself asks what to clear.
    if (named && named == jungler && jungler == match.me()) return clear_camps(question);
    // A named ally other than the jungler is the one to judge. Otherwise blue is considered for
    // the mid laner and red for the adc.
    const LivePlayer* mate =
        named && named != jungler ? named : match.ally_in(is_blue ? MatchRole::mid : MatchRole::adc);
    if (!mate || !jungler) return question.say("score.unknown");
    const bool gains = is_blue ? lives_off_mana(*mate) : mate->role == MatchRole::adc;
    // Whether he gains from it is asked before the time, so a player with no use for the buff
    // isn't put off until later. For a mid mage and blue, 300 seconds gives map.buff.later and 400
    // gives map.buff.blue; if he is the one asking, ".me" is added to the key.
    const std::string key = !gains ? "map.buff.keep"
                            : question.context.game_time < second_buffs
                                ? "map.buff.later"
                                : fmt::format("map.buff.{}", is_blue ? "blue" : "red");
    const LiveAnswer answer =
        question.say(mate == match.me() ? key + ".me" : key, fmt::arg("name", question.name_of(*mate)),
                     fmt::arg("jungler", question.name_of(*jungler)));
    // For a question of which buff to give, the finished answer becomes one line inside a sentence
    // that first names the buff.
    return question.plan["wish"] == Json("which") ? question.say(is_blue ? "map.buff.which.blue" : "map.buff.which.red",
                                                                 fmt::arg("line", answer.conclusion))
                                                  : answer;
}

}
