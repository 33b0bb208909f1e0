/*
 * Answers questions on what to dare or to expect: taking a fight, going in, contesting a monster,
 * leaving a mate alone, sieging, and what the enemies want next. Each answer picks a text key by
 * facts such as the outcome of the fight at hand, the living enemies, the objective timers or the
 * gold in a lane. The forecast in likely_goal gives an empty string for "nothing to expect", which
 * their_goal turns into a text of its own.
 */
#include "coach/questions/strategy/decisions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/damage_kinds.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/strategy/goals.hpp"

namespace tarnivel::coach::strategy {

// The plan brings two deeds, one bold and one careful. A fight that would be won picks the bold
// one, any other outcome the careful one, and the fight's own reason is told with it.
LiveAnswer dare(const ScoreQuestion& question) {
    const ExpectedFight fight = fight_at_hand(question.context, question.locale);
    const std::string_view deed = text_of(question.plan[fight.is_won() ? "bold" : "careful"]);
    return question.say(fmt::format("decide.{}", fight.outcome()),
                        fmt::arg("deed", question.text(fmt::format("deed.{}", deed))), fmt::arg("why", fight.why));
}

LiveAnswer way_in(const ScoreQuestion& question) {
    const LivePlayer* me = question.match().me();
    if (!me) return question.say("score.unknown");
    const bool is_melee = fights_close(*me);
    // Tank is asked first, since a tank who fights close would otherwise be sent around the flank.
    return question.say(is_tank(*me) ? "decide.way.tank" : is_melee ? "decide.way.flank" : "decide.way.behind");
}

LiveAnswer will_contest(const ScoreQuestion& question) {
    // More than two living enemies can contest, one or two hardly, none not at all.
    constexpr int few = 2;
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* monster = timers.find(text_of(question.plan["objective"]), now);
    // Without a timer, or if the monster is gone for good, there is nothing to contest, so the
    // timer's own answer is given.
    if (!monster || monster->is_gone)
        return answer_objective_timer(question.context, text_of(question.plan["objective"]), question.locale);
    // The living are counted for the time when the monster is there and not for now, so the wait
    // is passed along.
    const int enemies = count_living_players(question.match(), wait_for(*monster, now)).enemy;
    return with_wait_for(question, *monster,
                         question.say(enemies > few ? "decide.contest.yes"
                                      : enemies > 0 ? "decide.contest.hardly"
                                                    : "decide.contest.no",
                                      fmt::arg("count", enemies), fmt::arg("are", enemies == 1 ? "is" : "are")));
}

LiveAnswer alone_there(const ScoreQuestion& question) {
    constexpr std::int64_t clearly_behind = -500;
    const LivePlayer* mate = question.ally();
    const auto lane = mate ? role_lane_word(mate->role) : std::nullopt;
    // No mate named, or a role that has no lane: there is nothing to measure him by.
    if (!lane) return question.say("score.unknown");
    // Both must hold: a lane less than 500 gold behind and a mate who doesn't die often. Exactly
    // 500 behind is already too much.
    const bool holds = scores::lane_lead(question.match(), *lane) > clearly_behind && !dies_often(*mate);
    // Only the mate goes into the new plan, so that the second part of the answer is about his
    // lane.
    const Json plan = Json::object({{"allyRef", player_id(*mate)}});
    return answer_with_second(
        question.say(holds ? "decide.alone.yes" : "decide.alone.no", fmt::arg("name", question.name_of(*mate))),
        scores::lanes({question.context, question.facts, plan, question.locale}).conclusion);
}

LiveAnswer keep_spell(const ScoreQuestion& question) { return question.say("decide.spell"); }

LiveAnswer siege(const ScoreQuestion& question) {
    constexpr std::size_t most = 2;
    const LiveMatch& match = question.match();
    LivePlayers breakers;  // who hit towers hard with plain attacks, the marksman first
    // The marksman goes to the front and the others are added at the end, so the first entry is
    // the one to rely on for towers.
    for (const LivePlayer* player : players_of(match, match.own_team))
        if (damage_kind_of(*player) == DamageKind::physical && !is_tank(*player))
            breakers.insert(player->role == MatchRole::adc ? breakers.begin() : breakers.end(), player);
    if (breakers.empty()) return question.say("worry.siege.slow");
    // He is told that it's up to him only if he is first, that is, if he is the marksman or no
    // marksman stands before him.
    if (breakers.front() == match.me()) return question.say("worry.siege.you");
    std::vector<std::string> names;
    // At most two names, without the player himself. The first breaker isn't him at this point, so
    // at least one name is found.
    for (const LivePlayer* player : breakers)
        if (player != match.me() && names.size() < most) names.push_back(question.name_of(*player));
    return question.say("worry.siege", fmt::arg("list", question.list(names)));
}

LiveAnswer their_goal(const ScoreQuestion& question) {
    const std::string goal = likely_goal(question);
    return goal.empty() ? question.say("worry.goal.none")
                        : plain_answer("team_plan", "worry.goal", goal, question.locale);
}

// An empty result means that no goal is likely; otherwise it's a finished line about the next
// objective.
std::string likely_goal(const ScoreQuestion& question) {
    constexpr double soon = 90;
    const double now = question.context.game_time;
    const LivePlayer* enemy = question.enemy();
    // Only a named enemy outside the jungle is held back by the laning phase. For a jungler, or if
    // nobody is named, the objectives count from the start.
    if (enemy && enemy->role != MatchRole::jungle && now < laning_ends) return {};  // he stays in his lane
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* goal = next_goal(timers, now);
    // A monster more than 90 seconds away is too far off to be called their goal.
    if (!goal || wait_for(*goal, now) > soon) return {};
    // A named enemy who stays dead well past the monster's arrival can't be going for it. An
    // unknown respawn time counts as 0, so he isn't taken as missing then.
    const bool is_missing =
        enemy && enemy->dead == true && enemy->respawns_in.value_or(0) > wait_for(*goal, now) + soon;
    return is_missing ? std::string() : at_pit(question, *goal, "worry.goal").conclusion;
}

}
