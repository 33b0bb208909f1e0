/*
 * Answers questions about the plan for the match: how to win or come back, when to group, who
 * begins a fight, where to clear camps. Each function gathers a few readings, such as gold lead,
 * objective timers, the expected fight and the strongest players, and turns them into a text key
 * with its arguments. The conclusion carries the advice, while a second remark goes into the
 * situation or is joined on. Where a player or goal is missing, a function gives the unknown
 * answer or falls back to a simpler one. Some questions are passed to other answerers with a plan
 * built here.
 */
#include "coach/questions/strategy/strategy_answers.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/ganks/best_gank.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/next_step.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/question_scene.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/scoreboard/team_traits.hpp"
#include "coach/questions/strategy/enemy_advice.hpp"
#include "coach/questions/strategy/goals.hpp"
#include "coach/questions/strategy/named_advice.hpp"

namespace tarnivel::coach::strategy {

LiveAnswer win(const ScoreQuestion& question) {
    constexpr int before_soul = 3;
    const LiveMatch& match = question.match();
    const ObjectiveTimerSet timers = objective_timers(match, question.context.game_time);
    // "How do we win this fight at drake?"
    const ObjectiveTimer* named = timers.find(text_of(question.plan["objective"]), question.context.game_time);
    // An objective named in the question is kept unless it is gone for good; then, as when none is
    // named, the one most worth a fight is used.
    const ObjectiveTimer* goal = named && !named->is_gone ? named : goal_worth_fighting_for(question, timers);
    const LivePlayer *best = strongest_of(players_of(match, match.own_team), match),
                     *enemy = strongest_of(players_of(match, other_team(match.own_team)), match);
    if (!goal || !best || !enemy) return question.say("score.unknown");

    const bool is_dragon = goal->objective == "dragon";
    // Gathering is advised only when there is no wait left and call_for agrees.
    const bool gathers =
        wait_for(*goal, question.context.game_time) <= 0 && call_for(question, *goal) == MonsterCall::gather;
    // The own soul is tested first, so with three dragons on both sides the text is about winning
    // it and not about stopping theirs.
    const std::string_view stake = is_dragon && timers.own_dragons >= before_soul     ? "strategy.win.soul"
                                   : is_dragon && timers.enemy_dragons >= before_soul ? "strategy.win.their_soul"
                                   : gathers                                          ? "strategy.win.gather"
                                                                                      : "strategy.win";
    // Exactly 1000 gold behind doesn't count yet. Being behind replaces the stake chosen above,
    // even a soul.
    const bool is_behind = team_gold_lead(match) < -1000;  // who is dead right now decides nothing about the match
    // Without a single kill or assist a friend isn't singled out by name. This doesn't matter if
    // the best is the player himself, since that is tested first.
    const bool stands_out = best->scores.kills.value_or(0) + best->scores.assists.value_or(0) > 0;
    const std::string_view with = best == match.me() ? "strategy.with.me"
                                  : stands_out       ? "strategy.with"
                                                     : "strategy.with.all";
    LiveAnswer answer =
        question.say(is_behind ? "strategy.win.outnumber" : stake, fmt::arg("timer", timer_text(question, *goal)),
                     fmt::arg("with", question.text(with, fmt::arg("name", question.name_of(*best)),
                                                    fmt::arg("score", scores::why_strong(question, *best)))));
    // The strongest enemy goes into the situation, so the advice itself stays one sentence.
    answer.situation = question.text("strategy.win.threat", fmt::arg("name", question.name_of(*enemy)),
                                     fmt::arg("score", scores::why_strong(question, *enemy)));
    return answer;
}

// The strength of both teams gives the basic answer, which a named friend or a near monster can
// replace.
LiveAnswer group(const ScoreQuestion& question) {
    constexpr double soon = 90;
    if (question.plan["wish"] == Json("when")) return when_to_group(question);
    const LiveAnswer by_strength = answer_whether_to_group(question.context, question.locale);
    // The friend is named only if the teams' strength already speaks for a fight; otherwise the
    // question goes on as if he hadn't been mentioned.
    if (const LivePlayer* mate = question.ally(); mate && by_strength.stance == "fight")
        return question.say("advice.group.with", fmt::arg("name", question.name_of(*mate)),
                            fmt::arg("score", scores::why_strong(question, *mate)),
                            fmt::arg("why", fight_of_all(question.context, question.locale).why));
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* goal = next_goal(timers, now);
    // Elder or Baron counts when 90 seconds away or less, or already there.
    const bool is_decisive = goal && one_of(goal->objective, {"elder", "baron"}) && wait_for(*goal, now) <= soon;
    // Only advice to wait is overruled by the monster. Any other stance already stands on its own.
    if (by_strength.stance != "wait" || !is_decisive) return by_strength;
    // Nobody leaves for a side lane while the others take Elder.
    return question.say("strategy.group.monster", fmt::arg("timer", timer_text(question, *goal)),
                        fmt::arg("why", fight_of_all(question.context, question.locale).why));
}

LiveAnswer come_back(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *me = match.me(), *friendly = strongest_of(friends_of_player(match), match);
    if (!me || !friendly) return question.say("score.unknown");
    constexpr std::array<std::uint64_t, 3> ultimates{6, 11, 16};
    // Finds the first level strictly above his own: at 5 it is 6, at 6 it is 11, and from 16 on
    // there is none. An unknown level counts as 1.
    const auto next = std::ranges::upper_bound(ultimates, me->level.value_or(1));
    // The role is tested before the level, so a support gets his own text even past 16. The end of
    // the list must not be read, hence the 0.
    LiveAnswer answer = question.say(me->role == MatchRole::support ? "strategy.behind.support"
                                     : next == ultimates.end()      ? "strategy.behind.late"
                                                                    : "strategy.behind",
                                     fmt::arg("level", next == ultimates.end() ? 0 : *next),
                                     fmt::arg("name", question.name_of(*friendly)),
                                     fmt::arg("score", scores::why_strong(question, *friendly)));
    // The comparison is an extra: if it can't be made, the advice is still given without it.
    if (const LiveAnswer gap = scores::comparison(question); gap.stance != "score.unknown")
        answer.situation = gap.conclusion;
    return answer;
}

// Finds the friend he complains about, by name or by lane, and then names another to play with.
LiveAnswer despite_friend(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const auto roles = lane_role_codes(text_of(question.plan["lane"]));
    const LivePlayer* weak = question.ally()  ? question.ally()
                             : !roles.empty() ? match.ally_in(match_role_named(roles.front()))
                                              : nullptr;
    // If nobody is found, or he means himself, it becomes the question of how he comes back.
    if (!weak || weak == match.me()) return come_back(question);
    LivePlayers others = friends_of_player(match);
    // Whoever blames the one who does best may have lost a fight with him, and not the match.
    if (best_company(others, match) == weak && is_fed(*weak, match))
        return question.say("advice.weak.not", fmt::arg("name", question.name_of(*weak)),
                            fmt::arg("score", scores::why_strong(question, *weak)));
    // He is removed only now, since the check above needs him among the others to see whether he
    // is the best of them.
    std::erase(others, weak);
    const LivePlayer* best = best_company(others, match);
    if (!best) return question.say("score.unknown");
    // If the player himself is fed and stronger than the best remaining friend, no friend is
    // recommended to him.
    if (const LivePlayer* me = match.me(); me && is_fed(*me, match) && strongest_of({best, me}, match) == me)
        return question.say("advice.weak.alone", fmt::arg("weak", question.name_of(*weak)));
    LiveAnswer answer =
        question.say(weak->role == MatchRole::support ? "strategy.despite.support" : "strategy.despite",
                     fmt::arg("weak", question.name_of(*weak)), fmt::arg("name", question.name_of(*best)),
                     fmt::arg("score", scores::why_strong(question, *best)));
    // A fresh plan points the comparison at the weak friend, who may have been found by lane and
    // so not be named in the original plan.
    const Json plan = Json::object({{"allyRef", player_id(*weak)}});
    if (const LiveAnswer gap = scores::comparison({question.context, question.facts, plan, question.locale});
        gap.stance != "score.unknown")
        answer.situation = gap.conclusion;
    return answer;
}

// Sends him to the lane that is furthest behind, or to the next goal if no lane needs him.
LiveAnswer use_lead(const ScoreQuestion& question) {
    constexpr std::int64_t clearly_behind = 500;
    const LiveMatch& match = question.match();
    const auto own_lane = role_lane_word(question.context.lcu_cycle.role);
    std::string_view worst;
    // Starting at the threshold makes the loop skip lanes less than 500 behind. With top at -600,
    // mid at -900 and bot at -700, mid is chosen.
    std::int64_t least = -clearly_behind;
    for (const std::string_view lane : {"top", "mid", "bot"})
        if (const std::int64_t lead = scores::lane_lead(match, lane); lane != own_lane && lead <= least) {
            worst = lane;
            least = lead;
        }
    const auto say = [&](std::string_view key, const auto&... parts) {
        // A player without a lane gets texts ending in .jungle, so every key passed to this helper
        // needs both forms.
        return question.say(fmt::format("{}{}", key, own_lane ? "" : ".jungle"), parts...);
    };
    if (!worst.empty())
        return say("strategy.ahead.help", fmt::arg("lane", ascii_lower(lane_phrase(worst, question.locale))),
                   fmt::arg("gold", to_nearest(50, std::abs(least))));
    const ObjectiveTimerSet timers = objective_timers(match, question.context.game_time);
    const ObjectiveTimer* goal = goal_worth_fighting_for(question, timers);
    return goal ? say("strategy.ahead.goal", fmt::arg("timer", timer_text(question, *goal)))
                : question.say("score.unknown");
}

LiveAnswer stall(const ScoreQuestion& question) {
    const ObjectiveTimerSet timers = objective_timers(question.match(), question.context.game_time);
    const ObjectiveTimer* goal = next_goal(timers, question.context.game_time);
    // With no objective left to wait for, towers are what remains to defend or trade.
    if (!goal) return question.say("strategy.stall.towers");
    return at_pit(question, *goal, "strategy.stall");
}

LiveAnswer hold(const ScoreQuestion& question) {
    // After a lost fight nobody engages, whatever the next one would be like.
    if (question.plan["wish"] == Json("lost")) return question.say("strategy.hold.lost");
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    // The outcome becomes part of the key, so each value it can have needs a text under
    // strategy.hold.
    return question.say(fmt::format("strategy.hold.{}", fight.outcome()), fmt::arg("why", fight.why));
}

LiveAnswer begin_or_wait(const ScoreQuestion& question) {
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    const LivePlayer *me = question.match().me(), *mate = friend_who_begins(question.match());
    // He begins himself if he can engage and no friend does it better; a team without such a
    // friend leaves it to him.
    const bool is_mine = me && champion_can(*me, "engage") && (!mate || begins_better(*me, *mate));
    // A fight that isn't expected to be won is answered first, whoever could begin it. The name is
    // empty where no friend was found, so the text for nobody must not use it.
    return question.say(!fight.is_won() ? "strategy.begin.wait"
                        : is_mine       ? "strategy.begin.you"
                        : mate          ? "strategy.begin.he"
                                        : "strategy.begin.nobody",
                        fmt::arg("why", fight.why), fmt::arg("name", mate ? question.name_of(*mate) : std::string()));
}

namespace {

// Says the given text and adds the timer of the next objective, if there is one.
LiveAnswer with_next_goal(const ScoreQuestion& question, std::string_view key) {
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* goal = next_goal(timers, now);
    LiveAnswer answer = question.say(key);
    return goal ? answer_with_second(std::move(answer), timer_text(question, *goal)) : answer;
}

}

LiveAnswer force_fight(const ScoreQuestion& question) { return with_next_goal(question, "strategy.force"); }
LiveAnswer without_group(const ScoreQuestion& question) { return with_next_goal(question, "strategy.ungrouped"); }

LiveAnswer why_lost(const ScoreQuestion& question) {
    constexpr double all_are_back = 120;
    // The extra argument sets this apart from hold and begin_or_wait, which use the default: the
    // reason should lie in the teams, not in who happens to be dead at the moment.
    const ExpectedFight fight = fight_of_all(question.context, question.locale, {all_are_back});
    return question.say(fmt::format("strategy.lost.{}", fight.outcome()), fmt::arg("why", fight.why));
}

// Tries the jobs from the most particular to the most general, and ends with a place in the fight.
LiveAnswer fight_job(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    // Asks scores::strongest with a plan of its own, so the wish and side in the original question
    // have no influence on the result.
    const auto about = [&](std::string_view wish, std::string_view side) {
        const Json plan = Json::object({{"wish", wish}, {"side", side}});
        return scores::strongest({question.context, question.facts, plan, question.locale});
    };
    // His own, or a friend's: "what should Lillia do in fights?"
    const LivePlayer *mate = question.ally(), *one = mate ? mate : match.me(), *first = friend_who_begins(match);
    // Made before the player is looked up, because it is the whole answer when there is none.
    const LiveAnswer target = about("kill", "enemy");
    if (!one) return target;
    const bool is_melee = fights_close(*one), can_dash = !champion_dashes(*one).value_or("").empty();
    // For a friend the job is wrapped in a sentence with his name and the target is dropped; for
    // the player himself the target follows the job.
    const auto of_one = [&](LiveAnswer job) {
        return mate ? question.say("strategy.job.friend", fmt::arg("name", question.name_of(*mate)),
                                   fmt::arg("job", job.conclusion))
                    : answer_with_second(std::move(job), target.conclusion);
    };
    // Being able to engage isn't enough: a ranged champion doesn't get this job.
    if (champion_can(*one, "engage") && is_melee && (!first || begins_better(*one, *first)))
        return of_one(question.say(mate ? "strategy.job.begin.he" : "strategy.job.begin"));
    if (is_melee && can_dash && !is_tank(*one))
        return of_one(first && first != one
                          ? question.say("strategy.job.side.behind", fmt::arg("name", question.name_of(*first)))
                          : question.say("strategy.job.side"));
    return mate ? friend_place(question) : of_one(about("front", "ally"));
}

// Weighs the gold lead of now against which team has more champions that are strong late.
LiveAnswer tempo(const ScoreQuestion& question) {
    constexpr std::int64_t clear = 1500;
    const LiveMatch& match = question.match();
    const auto ours = scores::strong_late(question, match.own_team),
               theirs = scores::strong_late(question, other_team(match.own_team));
    const std::int64_t gold = team_gold_lead(match);
    // Both become -1, 0 or 1. A lead of 1800 gold gives 1, one of 1400 gives 0; two late champions
    // against their three give -1.
    const int now = (gold >= clear) - (gold <= -clear),
              late = (ours.size() > theirs.size()) - (ours.size() < theirs.size());
    // Whoever leads now and later needs no haste, and whoever trails in both gains nothing by waiting.
    const std::string_view key = now > 0    ? (late > 0 ? "strategy.tempo.ahead.late" : "strategy.tempo.ahead")
                                 : now < 0  ? (late < 0 ? "strategy.tempo.behind.late" : "strategy.tempo.behind")
                                 : late > 0 ? "strategy.tempo.ours"
                                 : late < 0 ? "strategy.tempo.theirs"
                                            : "strategy.tempo.even";
    // On a tie this is their list, but the key for a tie is then chosen by gold alone.
    const auto& strong = late > 0 ? ours : theirs;
    const auto say = [&](std::string_view text) {
        // The s is a verb ending for a list with exactly one name.
        return question.say(text, fmt::arg("gold", to_nearest(100, std::abs(gold))),
                            fmt::arg("list", question.list(strong)), fmt::arg("s", strong.size() == 1 ? "s" : ""));
    };
    LiveAnswer answer = say(key);
    // The product is negative only when gold and late strength favour different teams. A lead of
    // 1800 with late strength on their side adds the warning about later.
    if (now * late < 0) answer.situation = say(late > 0 ? "score.late.ours" : "score.late.theirs").conclusion;
    return answer;
}

// An invade is answered on its own; otherwise camps and a possible gank are put together.
LiveAnswer clear_camps(const ScoreQuestion& question) {
    constexpr double long_enough = 15;  // to take a camp and leave
    const LiveMatch& match = question.match();
    const double now = question.context.game_time;
    const LivePlayer* theirs = match.jungler(other_team(match.own_team));
    // Without a known enemy jungler an invade question is answered like one about camps.
    if (question.plan["wish"] == Json("invade") && theirs) {
        const std::string_view half = QuestionScene(question.context).enemy_jungler_half();
        // Needs its own variable, because fmt::arg keeps a reference to the string and the
        // argument is used in several calls below.
        const std::string champion = question.name_of(*theirs);
        const auto name = fmt::arg("name", champion);
        // His death counts only if it lasts 15 seconds longer than the way back takes: with 20
        // seconds for that, 35 are enough and 30 are not. Otherwise the half where he was placed
        // decides.
        LiveAnswer answer =
            theirs->dead == true && theirs->respawns_in.value_or(0) >= back_in(match) + long_enough
                ? question.say("strategy.invade.dead", name,
                               fmt::arg("time", timing_phrase(theirs->respawns_in.value_or(0), question.locale)))
            : one_of(half, {"upper", "lower"}) ? question.say(fmt::format("strategy.invade.{}", half), name)
                                               : question.say("strategy.invade.unseen", name);
        answer.affirms = answer.stance != "strategy.invade.unseen";
        return answer;
    }
    // The gank is asked with an empty plan, so nothing from this question narrows it.
    LiveAnswer gank = answer_best_gank(question.context, question.facts, Json(), question.locale, now_ms(question));
    const ObjectiveTimerSet timers = objective_timers(match, now);
    const ObjectiveTimer* goal = next_goal(timers, now);
    // With no objective to clear towards, the gank answer stands alone, whatever its stance.
    if (!goal) return gank;
    // Dragon and Elder lie in the lower half of the map; every other goal sends him to the upper
    // camps.
    const bool is_lower = one_of(goal->objective, {"dragon", "elder"});
    LiveAnswer clear = question.say(is_lower ? "strategy.camps.lower" : "strategy.camps.upper",
                                    fmt::arg("timer", timer_text(question, *goal)));
    if (gank.stance != "gank") return clear;
    // Both pieces of advice are given, and the wish decides which one leads.
    if (question.plan["wish"] != Json("gank")) {
        clear.situation = gank.conclusion;
        return clear;
    }
    gank.situation = clear.conclusion;
    return gank;
}

}
