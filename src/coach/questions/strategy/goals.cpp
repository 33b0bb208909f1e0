/*
 * Chooses the monster worth going for from the objective timers, words its timer for answers, and
 * judges which friend should start a fight. The choices rest on one cost in seconds, lowered for a
 * monster that decides the match. Functions that return a timer or a player give null when nothing
 * fits, so callers have to check.
 */
#include "coach/questions/strategy/goals.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/questions/own_answers.hpp"

namespace tarnivel::coach::strategy {

std::uint64_t now_ms(const ScoreQuestion& question) { return question.facts["capturedAtMs"].as_u64().value_or(0); }

// Never negative: a monster due at 1200 has a wait of 0 at 1230, which callers read as being there
// already.
double wait_for(const ObjectiveTimer& timer, double now) { return std::max(timer.spawns_at - now, 0.0); }

// A dragon counts once either team has 3. With 3 against 1 it does, with 2 against 2 it doesn't.
bool decides_match(const ObjectiveTimerSet& timers, std::string_view monster) {
    constexpr int before_soul = 3;
    return one_of(monster, {"elder", "baron"}) ||
           (monster == "dragon" && std::max(timers.own_dragons, timers.enemy_dragons) >= before_soul);
}

namespace {

const ObjectiveTimer* best_goal(const ObjectiveTimerSet& timers, double now, bool is_at_once) {
    constexpr double worth_waiting = 90;
    // A deciding monster may come up to 90 seconds later and still win: a baron in 120 seconds
    // costs 30 and beats an ordinary dragon in 60. On equal cost the timer listed first stays.
    const auto cost = [&](const ObjectiveTimer& timer) {
        return wait_for(timer, now) - (decides_match(timers, timer.objective) ? worth_waiting : 0);
    };
    const ObjectiveTimer* goal = nullptr;
    for (const ObjectiveTimer& timer : timers.timers) {
        // While it's unclear which dragon is due, neither kind can be chosen.
        const bool is_unsure = timers.is_dragon_uncertain && one_of(timer.objective, {"dragon", "elder"});
        const bool is_late = is_at_once && wait_for(timer, now) > 0;
        if (!timer.is_gone && !is_unsure && !is_late && (!goal || cost(timer) < cost(*goal))) goal = &timer;
    }
    return goal;
}

}

const ObjectiveTimer* next_goal(const ObjectiveTimerSet& timers, double now) { return best_goal(timers, now, false); }
// Prefers what is already there, and otherwise takes the next one, which may still be null.
const ObjectiveTimer* goal_at_once(const ObjectiveTimerSet& timers, double now) {
    const ObjectiveTimer* goal = best_goal(timers, now, true);
    return goal ? goal : next_goal(timers, now);
}

MonsterCall call_for(const ScoreQuestion& question, const ObjectiveTimer& timer) {
    return call_for_monster(question.context, timer.objective, question.locale, now_ms(question));
}

const ObjectiveTimer* goal_worth_fighting_for(const ScoreQuestion& question, const ObjectiveTimerSet& timers) {
    const double now = question.context.game_time;
    const ObjectiveTimer *goal = next_goal(timers, now), *later = timers.find("next", now);
    // Only a monster that is up can be given up for a later one, and only if that one is yet to
    // appear; otherwise the goal stands, null included.
    if (!goal || wait_for(*goal, now) > 0 || !later || later->spawns_at <= now) return goal;
    return call_for(question, *goal) == MonsterCall::leave ? later : goal;
}

std::string timer_text(const ScoreQuestion& question, const ObjectiveTimer& timer) {
    return answer_objective_timer(question.context, timer.objective, question.locale).conclusion;
}

LiveAnswer at_pit(const ScoreQuestion& question, const ObjectiveTimer& monster, std::string_view key) {
    return question.say(key, fmt::arg("pit", question.text(fmt::format("brief.pit.{}", monster.objective))),
                        fmt::arg("timer", timer_text(question, monster)));
}

LiveAnswer with_wait_for(const ScoreQuestion& question, const ObjectiveTimer& monster, LiveAnswer answer) {
    if (wait_for(monster, question.context.game_time) <= 0) return answer;
    return answer_with_second(std::move(answer), timer_text(question, monster));
}

// Roles that nobody fills are skipped, and the jungler is added after the lane's own players.
LivePlayers keepers_of(std::string_view lane, const LiveMatch& match) {
    LivePlayers keepers;
    for (const std::string_view role : lane_role_codes(lane))
        if (const LivePlayer* player = match.ally_in(match_role_named(role))) keepers.push_back(player);
    if (const LivePlayer* jungler = match.jungler(match.own_team)) keepers.push_back(jungler);
    return keepers;
}

std::string resistance_to(const ScoreQuestion& question, DamageKind kind) {
    return question.text(kind == DamageKind::magic ? "score.magic_resist" : "score.armor");
}

bool fights_close(const LivePlayer& player) { return champion_lineup_facts(player)["range"] == Json("melee"); }

bool begins_better(const LivePlayer& one, const LivePlayer& other) {
    const auto worth = [](const LivePlayer& player) {
        // Being able to engage outweighs fighting close: a ranged champion who engages has 2, a
        // melee one who can't has 1.
        return 2 * champion_can(player, "engage") + (fights_close(player) ? 1 : 0);
    };
    return worth(one) >= worth(other);
}

const LivePlayer* friend_who_begins(const LiveMatch& match) {
    const LivePlayer* first = nullptr;
    // Since equals count as beginning better, the later of two equal friends is taken.
    for (const LivePlayer* mate : friends_of_player(match))
        if (!is_away(*mate, match) && champion_can(*mate, "engage") && (!first || begins_better(*mate, *first)))
            first = mate;
    return first;
}

}
