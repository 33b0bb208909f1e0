/*
 * Picks a ready-made advice text for questions about something the player names: a friend, a
 * level, a lane or a monster. Each answer reads the question's plan and the match, weighs one or
 * two things and turns the result into a text key. Two weights come back throughout: goal_of gives
 * the next great monster with its wait, and fight_in gives the expected team fight now or some
 * seconds ahead. The conditions form ladders in which the first match wins, so their order is part
 * of the advice. Where a named friend is needed and none is found, the answer is mostly
 * "score.unknown", and some questions are handed on to the lane, roam and objective answers.
 */
#include "coach/questions/strategy/named_advice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/next_step.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/pushes/lane_choice.hpp"
#include "coach/questions/pushes/push_verdict.hpp"
#include "coach/questions/pushes/roam_answer.hpp"
#include "coach/questions/question_scene.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/strategy/goals.hpp"

namespace tarnivel::coach::strategy {

namespace {

// "advice.follow.win"
std::string by_odds(std::string_view key, const ExpectedFight& fight) {
    // Every key given to this needs a text for each outcome it can meet, since the outcome is
    // simply appended to it.
    return fmt::format("{}.{}", key, fight.outcome());
}

// What to play for next, and whether nobody may miss it: Elder, Baron or a soul, there now or in a moment
struct Goal {
    // Only a view, so the text from monster_phrase has to outlive the Goal.
    std::string_view monster;  // in the player's language
    std::string timer;
    // In seconds; anything above zero means that the monster isn't there yet, which is how
    // when_to_group reads it.
    double wait = 0;
    bool is_decisive = false;
};
// Without a goal the wait is 1e9 seconds, so no test of the form "wait <= soon" can succeed, and
// is_decisive keeps its default of false. Callers therefore needn't ask whether there is a goal.
Goal goal_of(const ScoreQuestion& question) {
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* goal = next_goal(timers, now);
    if (!goal) return {monster_phrase("", question.locale), "", 1e9};
    return {monster_phrase(goal->objective, question.locale), timer_text(question, *goal), wait_for(*goal, now),
            decides_match(timers, goal->objective)};
}

bool gets_strong_late(const LivePlayer& player) { return champion_late_strength(player) == 1; }

constexpr double next_time = 120;  // seconds, by which all are back who are dead now

// The fight of both teams, that many seconds from now: 0 takes the moment as it is. Whoever is
// passed as "without" is left out, which lets wait_for_friend compare the same fight with him and
// without him.
ExpectedFight fight_in(const ScoreQuestion& question, double seconds, const LivePlayer* without = nullptr) {
    return fight_of_all(question.context, question.locale, {seconds, without});
}

}

// The plan's wish "lags" comes before everything else, then a friend who dies often, and only then
// do the odds choose the text. The fight is computed in any case because its reason is an argument
// of all these texts.
LiveAnswer follow_in(const ScoreQuestion& question) {
    const LivePlayer* mate = question.ally();
    if (!mate) return question.say(question.plan["wish"] == Json("lags") ? "advice.follow.lags.all" : "score.unknown");
    constexpr double too_low = 0.3;  // to follow anybody before he has been home
    // Unknown health counts as full. At 25 percent, 0.25 < 0.3 holds and the fight is weighed as
    // of now; at 60 percent it is weighed 120 seconds ahead.
    const bool is_low = question.match().own.health_share().value_or(1) < too_low;
    const ExpectedFight fight = fight_in(question, is_low ? 0 : next_time);
    const bool dies = question.plan["wish"] == Json("dies") || dies_often(*mate);
    return question.say(question.plan["wish"] == Json("lags") ? "advice.follow.lags"
                        : dies                                ? "advice.follow.alone"
                                                              : by_odds("advice.follow", fight),
                        fmt::arg("name", question.name_of(*mate)),
                        fmt::arg("score", scores::why_strong(question, *mate)), fmt::arg("why", fight.why));
}

// A level already reached is told first, even when a decisive monster is near; that monster in
// turn beats every reason to go on farming. A plan without a level gives 0, which stands for
// farming until his items are there.
LiveAnswer farm_on(const ScoreQuestion& question) {
    constexpr double soon = 60;
    constexpr std::uint64_t close = 3;
    const LivePlayer* me = question.match().me();
    if (!me || !me->level) return question.say("score.unknown");
    const Goal goal = goal_of(question);
    // Both are unsigned, so "level - own" below would wrap round if own were greater. The earlier
    // branches rule that out: own >= level has been answered by then, and so has level 0. With
    // level 16, somebody at 13 is 3 away and hears "soon", while at 12 it is 4 and "long".
    const std::uint64_t own = *me->level, level = question.plan["level"].as_u64().value_or(0);
    const std::string_view key = level > 0 && own >= level               ? "advice.farm.reached"
                                 : goal.is_decisive && goal.wait <= soon ? "advice.farm.not_now"
                                 : level == 0
                                     ? (gets_strong_late(*me) ? "advice.farm.items.late" : "advice.farm.items.early")
                                 : gets_strong_late(*me) ? "advice.farm.late"
                                 : level - own <= close  ? "advice.farm.soon"
                                                         : "advice.farm.long";
    return question.say(key, fmt::arg("own", own), fmt::arg("level", level), fmt::arg("timer", goal.timer),
                        fmt::arg("monster", goal.monster),
                        fmt::arg("group", answer_whether_to_group(question.context, question.locale).conclusion));
}

// Goes from the strongest reason against grouping to the weaker ones: the laning phase, then a
// fight that is won now, then a monster still to come. The last two texts are reached only when
// the goal is already there and the fight isn't won.
LiveAnswer when_to_group(const ScoreQuestion& question) {
    const Goal goal = goal_of(question);
    if (question.context.game_time < laning_ends)
        return question.say("advice.group.later", fmt::arg("monster", goal.monster));
    const ExpectedFight fight = fight_in(question, 0);
    if (fight.is_won()) return question.say("advice.group.now", fmt::arg("why", fight.why));
    if (goal.wait > 0) return question.say("advice.group.monster", fmt::arg("timer", goal.timer));
    return fight.is_even()
               ? question.say("next.group.even")
               : question.say("strategy.group.monster", fmt::arg("timer", goal.timer), fmt::arg("why", fight.why));
}

// Compares the fight without the friend to the fight with him. He is worth waiting for only if the
// others don't win without him, so that test comes before the one for whether he is away: a dead
// friend doesn't matter in a fight that is won anyway.
LiveAnswer wait_for_friend(const ScoreQuestion& question) {
    const LivePlayer* mate = question.ally();
    if (!mate) return question.say("score.unknown");
    const ExpectedFight alone = fight_in(question, 0, mate), together = fight_in(question, 0);
    const auto say = [&](std::string_view key, const ExpectedFight& fight) {
        return question.say(key, fmt::arg("name", question.name_of(*mate)), fmt::arg("why", fight.why),
                            fmt::arg("level", mate->level.value_or(1)),
                            fmt::arg("time", timing_phrase(mate->respawns_in.value_or(0), question.locale)));
    };
    const LivePlayer* me = question.match().me();
    // Who goes in first matters only when both can be there, so if the friend is away or the
    // player himself is unknown, the question is answered like one about waiting.
    if (question.plan["wish"] == Json("first") && !is_away(*mate, question.match()) && me)
        return say(begins_better(*mate, *me) ? "advice.first.he" : "advice.first.you", together);
    if (alone.is_won()) return say("advice.wait.needless", alone);
    if (is_away(*mate, question.match())) return say("group.friend_dead", alone);
    // From here on the friend is present and the others don't win without him, so a fight won
    // together is won because of him.
    if (together.is_won())
        return say(question.plan["wish"] == Json("grows") ? "advice.wait.grown" : "advice.wait.win", together);
    // The fight isn't won even with him. If he gets strong late and that time hasn't begun,
    // waiting can still change it; otherwise the plain odds decide.
    if (gets_strong_late(*mate) && question.context.game_time < late_game_begins)
        return say(together.is_even() ? "advice.wait.late.even" : "advice.wait.late", together);
    return say(by_odds("advice.wait", together), together);
}

namespace {

// Who does best alone, far from his team: first of all who plays alone anyway
const LivePlayer* best_alone(const ScoreQuestion& question) {
    // Players named in the question are compared only with each other; without names the whole
    // team is. After the laning phase those who aren't at hand drop out, so the result is null
    // when nobody is left.
    auto asked = question.named_together();
    if (asked.empty()) asked = players_of(question.match(), question.match().own_team);
    if (question.context.game_time >= laning_ends) asked = at_hand(std::move(asked), question.match());
    const LivePlayer* found = nullptr;
    int most = 0;
    for (const LivePlayer* player : asked) {
        // A top laner with teleport who dies often gets 3 + 1 - 2 = 2 and loses to a mid laner who
        // can split, with 2 + 2 = 4. Spells that aren't known add nothing.
        const int worth = (player->role == MatchRole::top   ? 3
                           : player->role == MatchRole::mid ? 2
                                                            : 0) +
                          (champion_can(*player, "split") ? 2 : 0) +
                          (player->has_spell(SummonerSpell::teleport) == true ? 1 : 0) - (dies_often(*player) ? 2 : 0);
        // The first player is taken whatever his worth, even a negative one, so the starting 0 is
        // no threshold. On a tie the earlier player stays.
        if (found && worth <= most) continue;
        found = player;
        most = worth;
    }
    return found;
}

}

LiveAnswer side_lane(const ScoreQuestion& question) {
    constexpr double soon = 60;
    const LiveMatch& match = question.match();
    const bool defends = question.plan["wish"] == Json("defend");
    const LivePlayer* found = best_alone(question);
    // While lanes are still held, defending one is its keeper's business, not that of the best
    // lone player. A name in the question overrides the keeper. Without a lane or a keeper at hand
    // nobody is found, and the text for that goes out with an empty name.
    if (defends && question.context.game_time < laning_ends) {
        const auto lane = question.plan["lane"].as_text();
        const LivePlayers keepers = lane ? at_hand(keepers_of(*lane, match), match) : LivePlayers();
        if (question.named_together().empty()) found = keepers.empty() ? nullptr : keepers.front();
        return question.say(!found                ? "advice.side.own"
                            : found == match.me() ? "advice.side.keeper.you"
                                                  : "advice.side.keeper",
                            fmt::arg("name", found ? question.name_of(*found) : std::string()));
    }
    if (!found) return question.say("score.unknown");
    const Goal goal = goal_of(question);
    const bool is_me = found == match.me();
    const std::string name = is_me ? question.text("advice.side.you") : question.name_of(*found);
    // A decisive monster within a minute calls the player off the side lane, but not when the
    // question is about defending it. The text for the player himself comes before the teleport
    // one, which therefore only speaks of friends.
    const std::string_view key = question.context.game_time < laning_ends            ? "advice.side.lanes"
                                 : goal.is_decisive && goal.wait <= soon && !defends ? "advice.side.monster"
                                 : is_me                                             ? "advice.side.me"
                                 : found->has_spell(SummonerSpell::teleport) == true ? "advice.side.teleport"
                                                                                     : "advice.side.who";
    return question.say(key, fmt::arg("name", name), fmt::arg("timer", goal.timer),
                        fmt::arg("score", scores::why_strong(question, *found)));
}

// A decisive monster within 90 seconds calls the friend back whatever the odds. Otherwise the
// fight is weighed two minutes ahead, when the dead are back, and he is left there only if it is
// neither even nor won.
LiveAnswer splitter(const ScoreQuestion& question) {
    constexpr double soon = 90;
    const LivePlayer* mate = question.ally();
    if (!mate) return question.say("score.unknown");
    const Goal goal = goal_of(question);
    const ExpectedFight fight = fight_in(question, next_time);
    const std::string_view key = goal.is_decisive && goal.wait <= soon ? "advice.splitter.back"
                                 : fight.is_even()                     ? "advice.splitter.even"
                                 : fight.is_won()                      ? "advice.splitter.fight"
                                                                       : "advice.splitter.stay";
    return question.with_return_of(
        *mate, question.say(key, fmt::arg("name", question.name_of(*mate)), fmt::arg("timer", goal.timer),
                            fmt::arg("monster", goal.monster), fmt::arg("why", fight.why)));
}

LiveAnswer defend_or_push(const ScoreQuestion& question) {
    // In the laning phase the player's own wave decides. Only when nothing can be said about it
    // does the question go on to the whole map.
    if (question.context.game_time < laning_ends)
        if (LiveAnswer own = answer_push_wave(question.context, "own", question.locale, now_ms(question));
            own.stance != "unknown")
            return own;
    const QuestionScene scene(question.context);
    // The first lane in this order with a wave at an allied turret is named: with waves at the mid
    // and top turrets he hears about mid. This comes before the fight, so even a team that would
    // win it is sent to the wave first.
    for (const std::string_view lane : {"mid", "bot", "top"})
        if (scene.wave(lane).at == LaneWaveReading::At::ally_turret)
            return question.say("advice.defend.wave",
                                fmt::arg("lane", ascii_lower(lane_phrase(lane, question.locale))));
    const ExpectedFight fight = fight_in(question, 0);
    if (fight.is_won()) return answer_lane_choice(question.context, question.locale, now_ms(question));
    return question.say(fight.is_even() ? "advice.defend.even" : "advice.defend", fmt::arg("why", fight.why));
}

namespace {

// Whom he names besides this friend, or who plays where he would go; else anybody
LivePlayers others_than(const ScoreQuestion& question, const LivePlayer* mate) {
    // Names count first, then the ally whose role fits the lane in the plan, then all friends. The
    // mate may be null here, as company checks him only afterwards.
    const LiveMatch& match = question.match();
    LivePlayers others = question.named_together();
    if (const auto roles = lane_role_codes(text_of(question.plan["lane"])); others.empty() && !roles.empty())
        others = {match.ally_in(match_role_named(roles.front()))};
    // ally_in can leave a null in the list, and the player may have named himself or the mate; all
    // of these have to go before the list is tested for being empty, or the fallback to all
    // friends would be missed.
    std::erase_if(others, [&](const LivePlayer* player) { return !player || player == mate || player == match.me(); });
    if (!others.empty()) return others;
    others = friends_of_player(match);
    std::erase(others, mate);
    return others;
}

// Nobody leaves a friend who does well for one who does a little better.
bool is_worth_leaving(const LivePlayer& mate, const LivePlayer& other, const LiveMatch& match) {
    // If the mate is at 10, another at 13 isn't enough, since the bar is 14, but 15 is. A mate who
    // dies often is left for anybody who doesn't, however strong the two are.
    constexpr double clearly_stronger = 1.4;
    // The strengths are read in the order passed in: 0 is the mate, 1 the other.
    const std::vector<double> strengths = gathered_strengths({&mate, &other}, match);
    return !dies_often(other) && (dies_often(mate) || strengths[1] > clearly_stronger * strengths[0]);
}

}

LiveAnswer company(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *mate = question.ally(), *other = best_company(at_hand(others_than(question, mate), match), match);
    if (!mate || !other) return question.say("score.unknown");
    // While lanes are held, going elsewhere is a roam and is answered as one. If the player is
    // known to be dead he can't roam now, so the two friends are compared instead; an unknown
    // state counts as alive.
    if (question.context.game_time < laning_ends && match.own_dead() != true)
        return answer_roam(question.context, question.locale);
    // With the mate away, the other is recommended without comparing strengths; if both are away,
    // the answer only tells when the mate returns.
    const bool has_other = !is_away(*other, match);
    return question.say(is_away(*mate, match) ? (has_other ? "advice.company.dead" : "group.friend_dead")
                        : has_other && is_worth_leaving(*mate, *other, match) ? "advice.company.go"
                                                                              : "advice.company.stay",
                        fmt::arg("name", question.name_of(*mate)), fmt::arg("other", question.name_of(*other)),
                        fmt::arg("score", scores::why_strong(question, *mate)),
                        fmt::arg("better", scores::why_strong(question, *other)),
                        fmt::arg("time", timing_phrase(mate->respawns_in.value_or(0), question.locale)));
}

LiveAnswer give_away(const ScoreQuestion& question, std::string_view monster) {
    const ObjectiveTimerSet timers = objective_timers(question.match(), question.context.game_time);
    const ObjectiveTimer* timer = timers.find(monster, question.context.game_time);
    // Weighed for the moment at which the monster appears; without a timer for it, for now.
    const ExpectedFight fight = fight_in(question, timer ? wait_for(*timer, question.context.game_time) : 0);
    if (timer && timer->is_there(question.context.game_time)) {
        // Nobody hears the opposite of what he'd hear who asks whether to fight for it.
        LiveAnswer verdict =
            answer_objective_fight(question.context, timer->objective, question.locale, now_ms(question));
        const bool is_lost = fight.outcome() == "lose";
        // The verdict is returned only where it contradicts the odds: "take" or "contest" though
        // the fight is lost, or "skip" though it isn't. When both agree, the texts below say it in
        // terms of giving the monster away.
        if (one_of(verdict.stance, {"take", "contest"}) ? is_lost : verdict.stance == "skip" && !is_lost)
            return verdict;
    }
    const bool decides = timer && decides_match(timers, timer->objective);
    // A monster that decides the match has a text of its own unless the fight is won; then the
    // ordinary text for the odds is enough.
    LiveAnswer answer = question.say(
        decides && !fight.is_won() ? "advice.give.decides" : by_odds("advice.give", fight), fmt::arg("why", fight.why),
        fmt::arg("monster", monster_phrase(timer ? timer->objective : monster, question.locale)));
    return timer ? answer_with_second(std::move(answer), timer_text(question, *timer)) : answer;
}

}
