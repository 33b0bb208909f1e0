/*
 * Answers questions about a choice by picking one sentence key and filling in names, scores or
 * timers. An answer reads the wish, and the player, lane or objective meant, from the question's
 * plan, looks up the live match and then tests its conditions in order, so the first one that fits
 * wins and their order is part of the verdict. A friend or enemy who is needed but can't be found
 * leads to "score.unknown". Several answers lean on a shared reckoning, such as the scoreboard,
 * the objective timers or the fight forecast, and turn its result into advice. Nothing is kept
 * between calls.
 */
#include "coach/questions/strategy/verdicts.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/arrivals.hpp"
#include "coach/questions/abilities/ability_budget.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/strategy/goals.hpp"

namespace tarnivel::coach::strategy {

namespace {

// What the scoreboard has to say about the own team
template <class Answer>
auto of_own_team(const ScoreQuestion& question, std::string_view wish, Answer answer) {
    // The plan is built anew instead of copied, so a player, lane or objective in the asker's plan
    // can't narrow what the scoreboard is asked. Context, facts and locale stay the asker's.
    const Json plan = Json::object({{"side", "ally"}, {"wish", wish}});
    return answer(ScoreQuestion{question.context, question.facts, plan, question.locale});
}

}

// The scoreboard's stance is the verdict here: "score.tanks" counts as having enough, and whatever
// else it returns counts as too few.
LiveAnswer enough_tanks(const ScoreQuestion& question) {
    const LiveAnswer tanks = of_own_team(question, "tanks", scores::strongest);
    // "Do we need another?" turns the question round, so the same stance that means yes further
    // down means needless here.
    if (question.plan["wish"] == Json("needed"))
        return question.say(tanks.stance == "score.tanks" ? "advice.tanks.needless" : "advice.tanks.needed",
                            fmt::arg("list", tanks.conclusion));
    // With too few tanks there is no list worth reading out, so a second query, with the wish
    // "tank", finds whom to name as the nearest to one.
    return tanks.stance == "score.tanks"
               ? question.say("advice.tanks.yes", fmt::arg("list", tanks.conclusion))
               : question.say("advice.tanks.no",
                              fmt::arg("best", of_own_team(question, "tank", scores::strongest).conclusion));
}

LiveAnswer frontline(const ScoreQuestion& question) {
    // It's about the fights to come, so the dead are compared as well.
    const LiveMatch& match = question.match();
    // The best is sought in the whole own team, so it can turn out to be the friend himself or the
    // asker, and both cases have their own sentence.
    const LivePlayer *mate = question.ally(), *best = scores::toughest_of_team(players_of(match, match.own_team));
    if (!mate || !best) return question.say("score.unknown");
    // The return that goes with the answer is that of the toughest player, not of the friend asked
    // about, because he is the one the advice builds on.
    return question.with_return_of(
        *best, question.say(mate == best         ? "advice.front.yes"
                            : best == match.me() ? "advice.front.you"
                                                 : "advice.front.no",
                            fmt::arg("name", question.name_of(*mate)), fmt::arg("best", question.name_of(*best))));
}

LiveAnswer party(const ScoreQuestion& question) {
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* monster = timers.find(text_of(question.plan["objective"]), now);
    if (!monster) return question.say("score.unknown");
    // Once the monster is gone for good a head count makes no sense, so the timer's answer
    // replaces it.
    if (monster->is_gone) return answer_objective_timer(question.context, monster->objective, question.locale);
    const LivingPlayers living = count_living_players(question.match());
    // The wish for damage is tested before the kind of monster, so it wins for Baron and Elder
    // too. The living of both teams are passed along whichever key is chosen.
    LiveAnswer answer = question.say(question.plan["wish"] == Json("damage")          ? "advice.party.damage"
                                     : one_of(monster->objective, {"baron", "elder"}) ? "advice.party.all"
                                                                                      : "advice.party.few",
                                     fmt::arg("own", living.own), fmt::arg("enemy", living.enemy));
    return with_wait_for(question, *monster, std::move(answer));
}

// Weighs how long an enemy stays dead against how long the monster still takes, and then whether
// he, or his jungler, could have Smite.
LiveAnswer thief(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(match, now);
    const ObjectiveTimer* monster = timers.find(text_of(question.plan["objective"]), now);
    if (monster && monster->is_gone)
        return answer_objective_timer(question.context, monster->objective, question.locale);
    // Without a named enemy the question is about their jungler. He is looked up in either case,
    // since he may help a named laner.
    const LivePlayer *jungler = match.jungler(other_team(match.own_team)),
                     *enemy = question.enemy() ? question.enemy() : jungler;
    if (!enemy) return question.say("score.unknown");
    // Whoever is back before it's done can steal it.
    const double wait = monster ? wait_for(*monster, now) : 0,
                 done_in = wait + seconds_to_take(monster ? monster->objective : "baron", now);
    // With 40 seconds until the spawn and 20 to take it, done_in is 60: an enemy back in 50 can
    // still come, while one back in 60 or later misses it. A dead player whose respawn time is
    // unknown counts as back at once, which errs towards a warning.
    const auto misses_it = [&](const LivePlayer& player) {
        return player.dead == true && player.respawns_in.value_or(0) >= done_in;
    };
    // Smite is ruled out just by a definite false, so an unknown spell still counts as a threat.
    // The helper has to be someone other than the enemy asked about, or he would be counted twice.
    const bool may_have_smite = enemy->has_spell(SummonerSpell::smite) != false,
               has_helper = jungler && jungler != enemy && !misses_it(*jungler);
    // Being dead for long enough comes first, even for who asks how to stop him: there is nobody
    // to stop. The jungler's name may be empty, as the arguments are built before the key is known
    // to need them.
    LiveAnswer answer = question.say(misses_it(*enemy)                       ? "advice.thief.dead"
                                     : question.plan["wish"] == Json("stop") ? "advice.thief.stop"
                                     : may_have_smite ? (enemy->dead == true ? "advice.thief.back" : "advice.thief")
                                     : has_helper     ? "advice.thief.luck"
                                                      : "advice.thief.no_smite",
                                     fmt::arg("name", question.name_of(*enemy)),
                                     fmt::arg("jungler", jungler ? question.name_of(*jungler) : std::string()),
                                     fmt::arg("time", timing_phrase(enemy->respawns_in.value_or(0), question.locale)));
    // Without a timer the reckoning above assumed Baron with no wait, so there is no wait to add
    // to the answer either.
    return monster ? with_wait_for(question, *monster, std::move(answer)) : answer;
}

// Borrows the mana reckoning of the ability answers by handing it a plan with nothing but the
// family, and takes the cost from its facts instead of its wording.
LiveAnswer save_mana(const ScoreQuestion& question) {
    const Json plan = Json::object({{"family", "mana_budget"}});
    const AbilityAnswer budget = reckon_abilities(plan, question.match(), question.locale);
    const auto cost = budget.facts["mana"].as_f64();
    // A missing cost and a cost of zero are treated alike, since advice to save 0 mana would say
    // nothing.
    if (!cost || *cost <= 0) return question.say("score.unknown");
    return question.say("advice.mana", fmt::arg("cost", rounded_i64(*cost)));
}

LiveAnswer alone_in_lane(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *mate = question.ally(), *best = best_company(at_hand(friends_of_player(match), match), match);
    if (!best) return question.say("score.unknown");
    // The end of laning outranks the friend who roams, so from then on the advice is the same
    // whether or not one was named. His name has to be guarded even so, because it is evaluated
    // for each key.
    return question.say(question.context.game_time >= laning_ends ? "advice.alone.later"
                        : mate                                    ? "advice.alone.until"
                                                                  : "advice.alone",
                        fmt::arg("name", mate ? question.name_of(*mate) : std::string()),
                        fmt::arg("best", question.name_of(*best)));
}

LiveAnswer without_friend(const ScoreQuestion& question) {
    const LivePlayer* mate = question.ally();
    if (!mate) return question.say("score.unknown");
    // The friend is handed to the forecast of the full fight. A fight that is won without him
    // means fighting on, otherwise holding, and the forecast's own reason is told with both.
    const ExpectedFight fight = fight_of_all(question.context, question.locale, {0, mate});
    return question.say(fight.is_won() ? "advice.without.fight" : "advice.without.hold",
                        fmt::arg("name", question.name_of(*mate)), fmt::arg("why", fight.why));
}

LiveAnswer play_with(const ScoreQuestion& question) {
    const LivePlayer* mate = question.ally();
    if (!mate) return question.say("score.unknown");
    // Being fed makes a carry of a friend in whatever role he plays; ADC and mid count as such
    // without it.
    const bool carries = one_of(mate->role, {MatchRole::adc, MatchRole::mid}) || is_fed(*mate, question.match());
    // Engage is tested before carrying: a mid who can start fights is followed in, not guarded.
    return question.say(champion_can(*mate, "engage") ? "advice.with.engager"
                        : carries                     ? "advice.with.carry"
                                                      : "advice.with.other",
                        fmt::arg("name", question.name_of(*mate)),
                        fmt::arg("score", scores::why_strong(question, *mate)));
}

// Compares the asker with the other friends as company for the one to be sent, and names whoever
// comes out best.
LiveAnswer send_friend(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *mate = question.ally(), *me = match.me();
    if (!mate || !me) return question.say("score.unknown");
    LivePlayers others = question.named_together();
    // He can't be his own company. He is erased once more below because the list of all friends,
    // taken when nobody else was named, may hold him again.
    std::erase(others, mate);
    if (others.empty()) others = friends_of_player(match);
    std::erase(others, mate);
    // The asker is added last, after the test for an empty list; added earlier, he would keep the
    // friends from being filled in.
    others.push_back(me);
    const LivePlayer* best = best_company(at_hand(others, match), match);
    // If the asker himself is the best company, that settles it, even where the wish was to
    // engage. Engaging is advised just when it was asked for and the champion can do it.
    const std::string_view key = best == me ? "advice.send.me"
                                 : question.plan["wish"] == Json("engage") && champion_can(*mate, "engage")
                                     ? "advice.send.engage"
                                     : "advice.send.other";
    return question.say(key, fmt::arg("name", question.name_of(*mate)), fmt::arg("best", question.name_of(*best)),
                        fmt::arg("score", scores::why_strong(question, *best)));
}

// Goes by the timer if the question has an objective that can be found, and otherwise by the fight
// forecast and by what the asker's own ultimate does.
LiveAnswer keep_ultimate(const ScoreQuestion& question) {
    constexpr double back_again = 90;  // after which most ultimates are
    const LiveMatch& match = question.match();
    const ObjectiveTimerSet timers = objective_timers(match, question.context.game_time);
    const std::string_view named = text_of(question.plan["objective"]);
    // "next" isn't a monster's name but stands for whichever goal comes next, so it takes another
    // way than a lookup by name.
    const ObjectiveTimer* monster = named == "next" ? next_goal(timers, question.context.game_time)
                                                    : timers.find(named, question.context.game_time);
    if (monster && monster->is_gone)
        return answer_objective_timer(question.context, monster->objective, question.locale);
    // At 80 seconds to the goal an ultimate used now might still be missing, so it is saved; at
    // 120 it should be back, so it can be used. Exactly 90 still means saving.
    if (monster)
        return question.say(wait_for(*monster, question.context.game_time) <= back_again ? "advice.ultimate.save"
                                                                                         : "advice.ultimate.use",
                            fmt::arg("timer", timer_text(question, *monster)));
    const LivePlayer* best = best_company(at_hand(friends_of_player(match), match), match);
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    const LivePlayer* me = match.me();
    // A missing own player counts as saving friends. That isn't just a default: it ends the chain
    // below before the branches that dereference me, so the !me part has to stay.
    const bool begins = me && champion_can(*me, "engage") && fight.is_won(),
               saves_friends = !me || !champion_hold(*me, "R").empty() || is_for_friends(*me, "R");
    // With no friend to name the answer is "begin", which keeps the empty name away from the keys
    // that follow. A won fight started by an engager comes before an ultimate that could save
    // friends.
    return question.say(begins || !best                                   ? "advice.ultimate.begin"
                        : saves_friends                                   ? "advice.ultimate.keep"
                        : champion_dashes(*me).value_or("").contains('R') ? "advice.ultimate.dash"
                        : can_dodge_ultimate(*me).has_value()             ? "advice.ultimate.harm"
                                                                          : "advice.ultimate.early",
                        fmt::arg("why", fight.why), fmt::arg("name", best ? question.name_of(*best) : std::string()));
}

LiveAnswer help_friend(const ScoreQuestion& question) {
    const LivePlayer* mate = question.ally();
    if (!mate) return question.say("score.unknown");
    const auto lane = role_lane_word(mate->role);
    const LivePlayer* me = question.match().me();
    // The check of lane is needed beside the comparison: two empty optionals are equal, so without
    // it two players who both have no lane would pass for lane partners.
    const bool is_beside_him = lane && me && lane == role_lane_word(me->role);
    // After laning, or with a partner in the same lane, there is no way to walk, so the question
    // becomes how to fight beside him.
    if (question.context.game_time >= laning_ends || is_beside_him) return play_with(question);
    // A friend whose role has no lane word gets the jungle sentence, and the lane argument stays
    // empty.
    return question.say(lane ? "advice.help.lane" : "advice.help.jungle", fmt::arg("name", question.name_of(*mate)),
                        fmt::arg("lane", lane ? ascii_lower(lane_phrase(*lane, question.locale)) : std::string()));
}

LiveAnswer take_farm(const ScoreQuestion& question) {
    if (question.plan["wish"] == Json("away")) return question.say("advice.farm_of.away");
    const bool asks_whose = question.plan["wish"] == Json("whose_kill");
    // "Whose kill is it?" names nobody, so the best company among the friends stands in for the
    // named one, and the answer is to leave it to him.
    const LivePlayer* mate =
        asks_whose ? best_company(friends_of_player(question.match()), question.match()) : question.ally();
    if (!mate) return question.say("score.unknown");
    if (asks_whose) return question.say("advice.kill_for.yes", fmt::arg("name", question.name_of(*mate)));
    // Gold is left to an ADC by role, or to a champion whose late strength is exactly 1, whatever
    // he plays.
    const bool needs_it = mate->role == MatchRole::adc || champion_late_strength(*mate) == 1;
    const Json& wish = question.plan["wish"];
    const LivePlayer* me = question.match().me();
    if (wish == Json("kill"))
        return question.say(needs_it ? "advice.kill_for.yes" : "advice.kill_for.no",
                            fmt::arg("name", question.name_of(*mate)));
    // An asker who isn't found is treated like a support and told to share.
    if (wish == Json("mine"))  // which a laner's support should leave him
        return question.say(me && me->role != MatchRole::support ? "advice.farm_of.mine" : "advice.farm_of.shared",
                            fmt::arg("name", question.name_of(*mate)));
    // The live state beats the wording: a dead friend gets the sentence with his respawn time,
    // while who asks about a dead friend who isn't known to be dead hears "lost".
    return question.say(mate->dead == true     ? "advice.farm_of.dead"
                        : wish == Json("dead") ? "advice.farm_of.lost"
                        : needs_it             ? "advice.farm_of.no"
                                               : "advice.farm_of.some",
                        fmt::arg("name", question.name_of(*mate)),
                        fmt::arg("time", timing_phrase(mate->respawns_in.value_or(0), question.locale)));
}

LiveAnswer swap_lanes(const ScoreQuestion& question) {
    // The leads are compared with >, so -500 itself already counts as clearly behind.
    constexpr std::int64_t clearly_behind = -500;
    const LiveMatch& match = question.match();
    // A friend who was named decides the other lane by his role, even if the plan holds a lane
    // too; that one is read just without him.
    const auto named = question.ally() ? role_lane_word(question.ally()->role) : question.plan["lane"].as_text();
    const auto own = match.me() ? role_lane_word(match.me()->role) : std::nullopt;
    // A swap needs an own lane and a different one. Without the first check a role with no lane
    // word would be dereferenced below.
    if (!own || (named && *own == *named)) return question.say("score.unknown");
    if (question.context.game_time >= laning_ends) return question.say("advice.swap.later");
    // With no second lane to compare, the own lead alone decides between staying and asking for a
    // swap.
    if (!named)
        return question.say(scores::lane_lead(match, *own) > clearly_behind ? "advice.swap.fine" : "advice.swap.ask",
                            fmt::arg("own", ascii_lower(lane_phrase(*own, question.locale))));
    const std::int64_t mine = scores::lane_lead(match, *own), theirs = scores::lane_lead(match, *named);
    // At -300 in the own lane there is no need to swap. At -800 against -200 the other lane would
    // be given up for nothing, so no. At -800 and -900 both are losing, and a swap is worth a try.
    return question.say(mine > clearly_behind     ? "advice.swap.fine"
                        : theirs > clearly_behind ? "advice.swap.no"
                                                  : "advice.swap.yes",
                        fmt::arg("own", ascii_lower(lane_phrase(*own, question.locale))),
                        fmt::arg("other", ascii_lower(lane_phrase(*named, question.locale))));
}

// Guards protect and others kill. Support as a role is enough to be a guard, as is a champion who
// can peel.
LiveAnswer peel_or_dive(const ScoreQuestion& question) {
    const LivePlayer* me = question.match().me();
    const bool guards = me && (me->role == MatchRole::support || champion_can(*me, "peel"));
    const LivePlayer* mate = question.ally();
    if (guards && mate)  // whom he names himself
        return question.with_return_of(*mate, question.say("score.protect", fmt::arg("name", question.name_of(*mate)),
                                                           fmt::arg("why", scores::why_strong(question, *mate))));
    const bool is_ranged = me && !fights_close(*me);
    // A ranged damage dealer who names a friend to fight with is told to stay behind him, instead
    // of whom to dive.
    if (!guards && is_ranged && mate && question.plan["wish"] == Json("damage"))
        return question.say("worry.from_behind", fmt::arg("name", question.name_of(*mate)));
    Json plan = Json::object({{"wish", guards ? "protect" : "kill"}, {"side", guards ? "ally" : "enemy"}});
    Json behind = Json::array();
    // Gathers the enemies worth diving: those who don't stand in front and aren't away. The filter
    // is useless to a guard, whose plan never gets the list.
    for (const LivePlayer& enemy : question.match().enemies())
        if (!stands_in_front(enemy) && !is_away(enemy, question.match())) behind.push(player_id(enemy));
    // With nobody left in the back line no players are set, so the scoreboard picks among the
    // enemies by itself and its answer goes out unwrapped.
    const bool dives = !guards && behind.size() > 0;
    if (dives) plan.set("players", std::move(behind));
    const LiveAnswer whom = scores::strongest({question.context, question.facts, plan, question.locale});
    return dives ? question.say("decide.dive_them", fmt::arg("whom", whom.conclusion)) : whom;
}

LiveAnswer theft(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    // The own team is looked at first, so with a Sylas on both sides the advice is for the own
    // one.
    for (const Team team : {match.own_team, other_team(match.own_team)}) {
        if (std::ranges::none_of(match.of(team), [](const LivePlayer& one) { return one.champion == "sylas"; }))
            continue;
        // He steals from his opponents, so the candidates are the team across from his, which is
        // the asker's own if Sylas is an enemy.
        LivePlayers robbed = players_of(match, other_team(team));
        std::erase_if(robbed, [](const LivePlayer* one) { return !hits_many_with_ultimate(*one); });
        // If no opponent at hand has an ultimate that hits many, the loop goes on to the other
        // team instead of giving up.
        if (const LivePlayer* best = strongest_of(at_hand(std::move(robbed), match), match))
            return question.say("advice.theft", fmt::arg("name", question.name_of(*best)));
    }
    return question.say("score.unknown");
}

LiveAnswer without_splitter(const ScoreQuestion& question) {
    return question.ally() ? question.say("advice.four", fmt::arg("name", question.name_of(*question.ally())))
                           : question.say("score.unknown");
}

LiveAnswer wave_or_team(const ScoreQuestion& question) {
    constexpr double soon = 45;
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* goal = goal_worth_fighting_for(question, timers);
    // A goal 45 seconds away or nearer calls for the team, whatever was asked. The wish for a
    // tower matters just when no goal is that close.
    return goal && wait_for(*goal, now) <= soon
               ? question.say("advice.wave.team", fmt::arg("timer", timer_text(question, *goal)))
               : question.say(question.plan["wish"] == Json("tower") ? "advice.wave.tower" : "advice.wave.first");
}

}
