#include "coach/questions/strategy/verdicts.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/laning.hpp"
#include "coach/questions/abilities/ability_budget.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/strategy/goals.hpp"

namespace tarnivel::coach::strategy {

namespace {

// What the scoreboard has to say about the own team
template <class Answer>
auto of_own_team(const ScoreQuestion& question, std::string_view wish, Answer answer) {
    const Json plan = Json::object({{"side", "ally"}, {"wish", wish}});
    return answer(ScoreQuestion{question.context, question.facts, plan, question.locale});
}

const LivePlayer* toughest_friend(const ScoreQuestion& question) { return of_own_team(question, "", scores::toughest); }

}

LiveAnswer enough_tanks(const ScoreQuestion& question) {
    const LiveAnswer tanks = of_own_team(question, "tanks", scores::strongest);
    return tanks.stance == "score.tanks"
               ? question.say("advice.tanks.yes", fmt::arg("list", tanks.conclusion))
               : question.say("advice.tanks.no",
                              fmt::arg("best", of_own_team(question, "tank", scores::strongest).conclusion));
}

LiveAnswer frontline(const ScoreQuestion& question) {
    const LivePlayer *mate = question.ally(), *best = toughest_friend(question);
    if (!mate || !best) return question.say("score.unknown");
    return question.say(mate == best                    ? "advice.front.yes"
                        : best == question.match().me() ? "advice.front.you"
                                                        : "advice.front.no",
                        fmt::arg("name", question.name_of(*mate)), fmt::arg("best", question.name_of(*best)));
}

LiveAnswer party(const ScoreQuestion& question) {
    const std::string_view monster = text_of(question.plan["objective"]);
    const LivingPlayers living = count_living_players(question.match());
    return question.say(question.plan["wish"] == Json("damage") ? "advice.party.damage"
                        : one_of(monster, {"baron", "elder"})   ? "advice.party.all"
                                                                : "advice.party.few",
                        fmt::arg("own", living.own), fmt::arg("enemy", living.enemy));
}

LiveAnswer thief(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer* enemy = question.enemy() ? question.enemy() : match.jungler(other_team(match.own_team));
    if (!enemy) return question.say("score.unknown");
    return question.say(enemy->dead == true ? "advice.thief.dead" : "advice.thief",
                        fmt::arg("name", question.name_of(*enemy)),
                        fmt::arg("time", timing_phrase(enemy->respawns_in.value_or(0), question.locale)));
}

LiveAnswer escape(const ScoreQuestion& question) {
    const LivePlayer *enemy = question.enemy(), *me = question.match().me();
    if (!enemy || !me) return question.say("score.unknown");
    const auto theirs = champion_dashes(*enemy), own = champion_dashes(*me);
    return question.say(!theirs || theirs->empty() ? "advice.escape.yes"
                        : own.value_or("").empty() ? "advice.escape.no"
                                                   : "advice.escape.dash",
                        fmt::arg("name", question.name_of(*enemy)));
}

LiveAnswer save_mana(const ScoreQuestion& question) {
    const Json plan = Json::object({{"family", "mana_budget"}});
    const AbilityAnswer budget = reckon_abilities(plan, question.match(), question.locale);
    const auto cost = budget.facts["mana"].as_f64();
    if (!cost || *cost <= 0) return question.say("score.unknown");
    return question.say("advice.mana", fmt::arg("cost", rounded_i64(*cost)));
}

LiveAnswer alone_in_lane(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *mate = question.ally(), *best = best_company(friends_of_player(match), match);
    if (!best) return question.say("score.unknown");
    return question.say(question.context.game_time >= laning_ends ? "advice.alone.later"
                        : mate                                    ? "advice.alone.until"
                                                                  : "advice.alone",
                        fmt::arg("name", mate ? question.name_of(*mate) : std::string()),
                        fmt::arg("best", question.name_of(*best)));
}

LiveAnswer without_friend(const ScoreQuestion& question) {
    const LivePlayer* mate = question.ally();
    if (!mate) return question.say("score.unknown");
    const ExpectedFight fight = fight_of_all(question.context, question.locale, {0, mate});
    return question.say(fight.is_won() ? "advice.without.fight" : "advice.without.hold",
                        fmt::arg("name", question.name_of(*mate)), fmt::arg("why", fight.why));
}

LiveAnswer play_with(const ScoreQuestion& question) {
    const LivePlayer* mate = question.ally();
    if (!mate) return question.say("score.unknown");
    const bool carries = one_of(mate->role, {MatchRole::adc, MatchRole::mid}) || is_fed(*mate, question.match());
    return question.say(champion_can(*mate, "engage") ? "advice.with.engager"
                        : carries                     ? "advice.with.carry"
                                                      : "advice.with.other",
                        fmt::arg("name", question.name_of(*mate)),
                        fmt::arg("score", scores::why_strong(question, *mate)));
}

LiveAnswer send_friend(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *mate = question.ally(), *me = match.me();
    if (!mate || !me) return question.say("score.unknown");
    LivePlayers others = question.named_together();
    std::erase(others, mate);
    if (others.empty()) others = friends_of_player(match);
    std::erase(others, mate);
    others.push_back(me);
    const LivePlayer* best = best_company(others, match);
    const std::string_view key = best == me ? "advice.send.me"
                                 : question.plan["wish"] == Json("engage") && champion_can(*mate, "engage")
                                     ? "advice.send.engage"
                                     : "advice.send.other";
    return question.say(key, fmt::arg("name", question.name_of(*mate)), fmt::arg("best", question.name_of(*best)),
                        fmt::arg("score", scores::why_strong(question, *best)));
}

}
