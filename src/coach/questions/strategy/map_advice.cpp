#include "coach/questions/strategy/map_advice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/damage_kinds.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/ganks/best_gank.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/fallen_inhibitors.hpp"
#include "coach/questions/question_scene.hpp"
#include "coach/questions/strategy/goals.hpp"

namespace tarnivel::coach::strategy {

namespace {

constexpr std::int64_t clearly_behind = -1500;  // in the teams' gold

// "Lillia was last seen in the top river, 10s ago"; empty while that says nothing of where she is
std::string jungler_seen(const ScoreQuestion& question) {
    constexpr double fresh = 60;
    for (const Json& player : question.facts["players"].items())
        if (player["side"].as_text() == "enemy" && plays_jungle(player) &&
            latest_sighting(player)["ageSec"].as_f64().value_or(fresh) < fresh)
            return answer_whereabouts(question.facts, "", question.locale).conclusion;
    return {};
}

std::optional<std::string_view> own_lane(const ScoreQuestion& question) {
    return role_lane_word(question.context.lcu_cycle.role);
}
std::optional<std::string_view> lane_meant(const ScoreQuestion& question) {
    const auto named = question.plan["lane"].as_text();
    return named ? named : own_lane(question);
}

// Until he can be there
double back_in(const LiveMatch& match) { return match.own_dead() == true ? match.me()->respawns_in.value_or(0) : 0; }

LiveAnswer ward_at(const ScoreQuestion& question, const ObjectiveTimer& monster, std::string_view key) {
    return question.say(key, fmt::arg("pit", question.text(fmt::format("brief.pit.{}", monster.objective))),
                        fmt::arg("timer", timer_text(question, monster)));
}

// Where they come from who are after him
LiveAnswer ward_against(const ScoreQuestion& question) {
    const LivePlayer* enemy = question.enemy();
    return answer_with_second(
        question.say(question.context.game_time < laning_ends ? "map.ward.camps" : "map.ward.way"),
        answer_whereabouts(question.facts, enemy ? player_id(*enemy) : std::string(), question.locale).conclusion);
}

}

LiveAnswer ward(const ScoreQuestion& question) {
    constexpr double soon = 120;
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const Json& wish = question.plan["wish"];
    const ObjectiveTimer *named = timers.find(text_of(question.plan["objective"]), now),
                         *goal = named && !named->is_gone ? named : next_goal(timers, now);
    if (goal && wish == Json("when"))
        return ward_at(question, *goal, wait_for(*goal, now) > 0 ? "map.ward.when" : "map.ward.now");
    if (named && !named->is_gone) return ward_at(question, *named, "strategy.ward.monster");
    if (wish == Json("bush")) return question.say("map.ward.bush");

    const bool is_after_him = wish == Json("ganks") || question.enemy(), is_lane_phase = now < laning_ends;
    const auto lane = question.plan["lane"].is_text() ? question.plan["lane"].as_text()
                      : is_after_him && is_lane_phase ? own_lane(question)
                                                      : std::nullopt;
    if (lane) {
        LiveAnswer answer = question.say(fmt::format("strategy.ward.lane.{}", *lane));
        answer.situation = jungler_seen(question);
        return answer;
    }
    if (is_after_him) return ward_against(question);
    if (goal && one_of(wish, {"deep", "safe"})) {
        const bool is_safe = wish == Json("safe") || team_gold_lead(question.match()) < clearly_behind;
        return ward_at(question, *goal, is_safe ? "map.ward.safe" : "map.ward.deep");
    }
    const std::string jungler = jungler_seen(question);
    const std::string_view half = QuestionScene(question.context).enemy_jungler_half();
    const bool is_seen = one_of(half, {"upper", "lower"});
    if (goal && (wait_for(*goal, now) <= soon || !is_seen)) {
        LiveAnswer answer = ward_at(question, *goal, "strategy.ward.monster");
        answer.situation = jungler;
        return answer;
    }
    return is_seen ? question.say(fmt::format("strategy.ward.{}", half), fmt::arg("jungler", jungler))
                   : question.say("score.unknown");
}

LiveAnswer who_wards(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer *support = match.ally_in(MatchRole::support), *jungler = match.jungler(match.own_team);
    // "Brand or Maokai?": who has the least to lose by it
    if (const auto named = question.named_together(); !named.empty()) {
        constexpr MatchRole order[] = {MatchRole::support, MatchRole::jungle, MatchRole::top, MatchRole::mid,
                                       MatchRole::adc};
        const LivePlayer* first = *std::ranges::min_element(
            named, {}, [&](const LivePlayer* player) { return std::ranges::find(order, player->role); });
        return question.say("map.wards.one", fmt::arg("name", question.called(*first)));
    }
    if (!support || !jungler) return question.say("score.unknown");
    return question.say(match.me() == support   ? "map.wards.support"
                        : match.me() == jungler ? "map.wards.jungler"
                                                : "map.wards.others",
                        fmt::arg("support", question.name_of(*support)),
                        fmt::arg("jungler", question.name_of(*jungler)));
}

LiveAnswer hold_tower(const ScoreQuestion& question) {
    if (question.context.game_time < laning_ends) return question.say("map.tower.lane");
    const auto lane = lane_meant(question);
    const auto standing = standing_turrets(question.match());
    const std::string upper = ascii_upper(lane.value_or("mid"));
    const bool guards_base = standing && std::ranges::none_of(Words{"outer", "inner"}, [&](std::string_view tier) {
                                 return standing->contains({team_label(question.match().own_team), upper, tier});
                             });
    const ExpectedFight fight = fight_of_all(question.context, question.locale, {back_in(question.match())});
    return question.say(fight.is_won()    ? "map.tower.fight"
                        : guards_base     ? "map.tower.base"
                        : fight.is_even() ? "map.tower.even"
                                          : "map.tower.leave",
                        fmt::arg("why", fight.why));
}

LiveAnswer wave_or_fight(const ScoreQuestion& question) {
    if (question.context.game_time < laning_ends)
        return question.say(question.plan["wish"] == Json("defend") ? "map.wave.clear" : "map.wave.lane");
    const ExpectedFight fight = fight_of_all(question.context, question.locale, {back_in(question.match())});
    return question.say(fight.is_won() ? "map.wave.fight" : "map.wave.clear", fmt::arg("why", fight.why));
}

LiveAnswer tower_or_monster(const ScoreQuestion& question) {
    constexpr double soon = 60;
    const double now = question.context.game_time;
    const ObjectiveTimerSet timers = objective_timers(question.match(), now);
    const std::string_view objective = text_of(question.plan["objective"]);
    const ObjectiveTimer* monster = timers.find(objective, now);
    const auto lane = question.plan["lane"].as_text();
    const std::string push =
        lane ? question.text("map.push.lane", fmt::arg("lane", ascii_lower(lane_phrase(*lane, question.locale))))
             : question.text("map.push");
    const double wait = monster ? std::max(wait_for(*monster, now), back_in(question.match())) : 0;
    // "If they do Elder, do we contest or take their base?" is about then.
    if (!monster || monster->is_gone || (wait_for(*monster, now) > soon && question.plan["wish"] != Json("then")))
        return question.say(
            "map.push.first", fmt::arg("push", push),
            fmt::arg("timer", trim_sentence_piece(
                                  answer_objective_timer(question.context, objective, question.locale).conclusion,
                                  question.locale)
                                  .value_or("")));
    const ExpectedFight fight = fight_of_all(question.context, question.locale, {wait});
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
    const double wait = wait_for(*monster, now);
    constexpr double another_wave = 45;
    if (question.plan["wish"] == Json("farm"))
        return question.say(monster->is_gone || wait >= another_wave ? "map.time.yes" : "map.time.no",
                            fmt::arg("timer", timer_text(question, *monster)));
    return question.say(monster->is_gone || question.match().own_dead() == true ? "map.recall.free"
                        : wait >= way_home_and_back                             ? "map.recall.yes"
                        : wait > 0                                              ? "map.recall.no"
                                                                                : "map.recall.there",
                        fmt::arg("timer", timer_text(question, *monster)));
}

LiveAnswer super_minions(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    std::vector<std::string> lanes;
    for (const auto& [lane, back_in] : fallen_inhibitors(match, match.own_team, question.context.game_time))
        lanes.push_back(ascii_lower(lane_phrase(lane, question.locale)));
    return lanes.empty() ? question.say("score.supers.none")
                         : question.say("map.supers", fmt::arg("list", question.list(lanes)));
}

LiveAnswer no_camps(const ScoreQuestion& question) {
    constexpr double long_enough = 15;  // to take a camp and leave
    const LiveMatch& match = question.match();
    LiveAnswer gank = answer_best_gank(question.context, question.facts, Json(), question.locale, now_ms(question));
    if (gank.stance == "gank") return gank;
    const LivePlayer* theirs = match.jungler(other_team(match.own_team));
    const std::string_view half = QuestionScene(question.context).enemy_jungler_half();
    const bool is_dead =
        theirs && theirs->dead == true && theirs->respawns_in.value_or(0) >= back_in(match) + long_enough;
    if (is_dead || (theirs && one_of(half, {"upper", "lower"})))
        return question.say(is_dead ? "map.no_camps.dead" : fmt::format("map.no_camps.{}", half),
                            fmt::arg("name", question.name_of(*theirs)),
                            fmt::arg("time", timing_phrase(theirs->respawns_in.value_or(0), question.locale)));
    const ObjectiveTimerSet timers = objective_timers(match, question.context.game_time);
    const ObjectiveTimer* goal = next_goal(timers, question.context.game_time);
    return goal ? ward_at(question, *goal, "map.no_camps") : question.say("score.unknown");
}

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

bool lives_off_mana(const LivePlayer& player) {
    return damage_kind_of(player) == DamageKind::magic &&
           champion_tags_and_resource(player.champion)["resourceType"] == Json("Mana");
}

}

LiveAnswer give_buff(const ScoreQuestion& question) {
    constexpr double second_buffs = 360;  // from then on there are some to give
    const LiveMatch& match = question.match();
    const bool is_blue = question.plan["wish"] == Json("blue");
    const LivePlayer* jungler = match.jungler(match.own_team);
    const LivePlayer* mate = question.ally() && question.ally() != jungler
                                 ? question.ally()
                                 : match.ally_in(is_blue ? MatchRole::mid : MatchRole::adc);
    if (!mate || !jungler) return question.say("score.unknown");
    const bool gains = is_blue ? lives_off_mana(*mate) : mate->role == MatchRole::adc;
    const std::string_view key = question.context.game_time < second_buffs ? "map.buff.later"
                                 : !gains             ? (is_blue ? "map.buff.no_mana" : "map.buff.keep")
                                 : !is_blue           ? "map.buff.red"
                                 : mate == match.me() ? "map.buff.me"
                                                      : "map.buff.blue";
    return question.say(key, fmt::arg("name", question.name_of(*mate)),
                        fmt::arg("jungler", question.name_of(*jungler)));
}

}
