#include "coach/questions/strategy/decisions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/lane_choice.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/strategy/goals.hpp"

namespace tarnivel::coach::strategy {

LiveAnswer dare(const ScoreQuestion& question) {
    const ExpectedFight fight = fight_at_hand(question.context, question.locale);
    const std::string_view deed = text_of(question.plan[fight.is_won() ? "bold" : "careful"]);
    return question.say(fmt::format("decide.{}", fight.outcome()),
                        fmt::arg("deed", question.text(fmt::format("deed.{}", deed))), fmt::arg("why", fight.why));
}

LiveAnswer way_in(const ScoreQuestion& question) {
    const LivePlayer* me = question.match().me();
    if (!me) return question.say("score.unknown");
    const bool is_melee = champion_lineup_facts(*me)["range"] == Json("melee");
    return question.say(is_tank(*me) ? "decide.way.tank" : is_melee ? "decide.way.flank" : "decide.way.behind");
}

LiveAnswer will_contest(const ScoreQuestion& question) {
    constexpr int few = 2;
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const ObjectiveTimer* monster = timers.find(text_of(question.plan["objective"]), now);
    if (!monster || monster->is_gone)
        return answer_objective_timer(question.context, text_of(question.plan["objective"]), question.locale);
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
    if (!lane) return question.say("score.unknown");
    const bool holds = scores::lane_lead(question.match(), *lane) > clearly_behind && !dies_often(*mate);
    const Json plan = Json::object({{"allyRef", player_id(*mate)}});
    return answer_with_second(
        question.say(holds ? "decide.alone.yes" : "decide.alone.no", fmt::arg("name", question.name_of(*mate))),
        scores::lanes({question.context, question.facts, plan, question.locale}).conclusion);
}

LiveAnswer keep_spell(const ScoreQuestion& question) { return question.say("decide.spell"); }

}
