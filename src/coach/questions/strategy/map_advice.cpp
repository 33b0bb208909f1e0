/*
 * Chooses the advice on wards, trinkets, towers, waves and farming by weighing what the question
 * asks against the state of the match and picking a text key for the answer. A wish, lane or
 * monster in the plan is looked at before anything is inferred. After that the match clock counts,
 * with laning_ends parting advice for a lane from advice for the whole map, and then the expected
 * fight of all players. Branches return early, so their order is part of the logic, and lacking
 * facts lead to a fallback or to score.unknown.
 */
#include "coach/questions/strategy/map_advice.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/purchases.hpp"
#include "coach/questions/question_scene.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/questions/strategy/goals.hpp"

namespace tarnivel::coach::strategy {

namespace {

// The lead is negative while his team trails: at exactly -1500 a wish for a deep ward is still
// granted, at -1600 it is turned into the safe one.
constexpr std::int64_t clearly_behind = -1500;  // in the teams' gold

// "Lillia was last seen in the top river, 10s ago"; empty while that says nothing of where she is
std::string jungler_seen(const ScoreQuestion& question) {
    // A missing age is read as 60, which is not below 60, so a jungler without a sighting is
    // treated like one seen too long ago. A sighting 10 seconds old passes.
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
    // A named monster counts only while it can still be had; otherwise goal becomes the next one
    // to play for. Both are kept because a named monster settles the place at once, while an
    // inferred goal has to compete with lanes and enemies below.
    const ObjectiveTimer *named = timers.find(text_of(question.plan["objective"]), now),
                         *goal = named && !named->is_gone ? named : next_goal(timers, now);
    if (goal && wish == Json("when"))
        return at_pit(question, *goal, wait_for(*goal, now) > 0 ? "map.ward.when" : "map.ward.now");
    if (named && !named->is_gone) return at_pit(question, *named, "strategy.ward.monster");
    if (wish == Json("bush")) return question.say("map.ward.bush");

    const bool is_after_him = wish == Json("ganks") || question.enemy(), is_lane_phase = now < laning_ends;
    // A lane in the plan holds at any time. His own steps in only if somebody is after him before
    // laning ends, so later on, or in a role without a lane, the question goes on to ward_against.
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
        return at_pit(question, *goal, is_safe ? "map.ward.safe" : "map.ward.deep");
    }
    const std::string jungler = jungler_seen(question);
    const std::string_view half = QuestionScene(question.context).enemy_jungler_half();
    const bool is_seen = one_of(half, {"upper", "lower"});
    // With the goal 90 seconds away its pit is warded. With 200 seconds to go and the enemy
    // jungler placed in the upper half, the key is strategy.ward.upper instead; if no half is
    // known, the goal is used however far off it is.
    if (goal && (wait_for(*goal, now) <= soon || !is_seen)) {
        LiveAnswer answer = at_pit(question, *goal, "strategy.ward.monster");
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
    if (const auto named = at_hand(question.named_together(), match); !named.empty()) {
        // The position in this list is the rank and the lowest wins: of a mid and a jungler the
        // jungler is picked, 1 against 3. A role that isn't listed compares as the end, so it
        // comes last.
        constexpr MatchRole order[] = {MatchRole::support, MatchRole::jungle, MatchRole::top, MatchRole::mid,
                                       MatchRole::adc};
        const LivePlayer* first = *std::ranges::min_element(
            named, {}, [&](const LivePlayer* player) { return std::ranges::find(order, player->role); });
        return question.say("map.wards.one", fmt::arg("name", question.called(*first)));
    }
    if (!support || !jungler) return question.say("score.unknown");
    // "Isn't that Brand's job?"
    if (question.ally() && question.ally() != match.me()) {
        // The question is const, so the ally is taken out of a copy of the plan. The nested call
        // then finds no ally and gives the general answer as the second sentence; with the ally
        // left in, it would come back to this branch without end.
        Json plan = question.plan;
        plan.erase("allyRef");
        return answer_with_second(question.say(question.ally() == support ? "map.wards.yes" : "map.wards.no"),
                                  who_wards({question.context, question.facts, plan, question.locale}).conclusion);
    }
    return question.say(match.me() == support   ? "map.wards.support"
                        : match.me() == jungler ? "map.wards.jungler"
                                                : "map.wards.others",
                        fmt::arg("support", question.name_of(*support)),
                        fmt::arg("jungler", question.name_of(*jungler)));
}

// Role goes before time, and time before range. A support or jungler is pointed to the sweeper at
// any stage, a laner only after laning ends and if he fights at close range; other laners then get
// farsight. Owning the right one already turns the answer into keeping it.
LiveAnswer trinket(const ScoreQuestion& question) {
    const LivePlayer* me = question.match().me();
    if (!me) return question.say("score.unknown");
    constexpr std::uint64_t farsight = 3363, sweeper = 3364;
    const bool clears = one_of(me->role, {MatchRole::support, MatchRole::jungle});
    if (!clears && question.context.game_time < laning_ends) return question.say("map.trinket.yellow");
    const bool is_melee = fights_close(*me);
    const std::uint64_t best = clears || is_melee ? sweeper : farsight;
    if (has_item(question.match(), best))
        return question.say("map.trinket.keep", fmt::arg("item", scores::item_name(question, best)));
    return question.say(clears ? "map.trinket.sweeper" : is_melee ? "map.trinket.late" : "map.trinket.blue");
}

// The three wishes are tested before the clock. An outnumbered wish needs at least two living
// enemies; with one or none it falls through to the ordinary advice.
LiveAnswer hold_tower(const ScoreQuestion& question) {
    const auto lane = lane_meant(question), own = own_lane(question);
    const int enemies = count_living_players(question.match()).enemy;
    if (question.plan["wish"] == Json("outnumbered") && enemies > 1) return question.say("map.tower.many");
    if (question.plan["wish"] == Json("dying")) return question.say("map.tower.dying");
    if (question.plan["wish"] == Json("alone"))
        return question.say(enemies == 0 ? "map.tower.nobody" : "map.tower.alone", fmt::arg("enemies", enemies),
                            fmt::arg("s", enemies == 1 ? "s" : ""));
    if (question.context.game_time < laning_ends)
        return !own          ? question.say("map.tower.jungler")
               : lane != own ? answer_with_second(question.say("map.tower.other"), scores::lanes(question).conclusion)
                             : question.say("map.tower.lane");
    const auto standing = standing_turrets(question.match());
    const std::string upper = ascii_upper(lane.value_or("mid"));
    // Holds only if the standing towers are known and this lane has neither its outer nor its
    // inner one left. Without any lane to go by, mid is examined.
    const bool guards_base = standing && std::ranges::none_of(Words{"outer", "inner"}, [&](std::string_view tier) {
                                 return standing->contains({team_label(question.match().own_team), upper, tier});
                             });
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    // The base is held even when the fight looks lost, so it is tested before an even fight; a
    // tower further out is left in that case.
    return question.say(fight.is_won()    ? "map.tower.fight"
                        : guards_base     ? "map.tower.base"
                        : fight.is_even() ? "map.tower.even"
                                          : "map.tower.leave",
                        fmt::arg("why", fight.why));
}

LiveAnswer wave_or_fight(const ScoreQuestion& question) {
    if (question.context.game_time < laning_ends)
        return question.say(question.plan["wish"] == Json("defend") ? "map.wave.clear" : "map.wave.lane");
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    return question.say(fight.is_won() ? "map.wave.fight" : "map.wave.clear", fmt::arg("why", fight.why));
}

LiveAnswer take_building(const ScoreQuestion& question) {
    const ExpectedFight fight = fight_of_all(question.context, question.locale);
    return question.say(fmt::format("map.building.{}", fight.outcome()), fmt::arg("why", fight.why));
}

// Before laning ends a known lane goes to its keepers. Otherwise, also for a jungler who names no
// lane, the team is ranked by the order of insertion, and the support isn't considered.
LiveAnswer who_farms(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    LivePlayers players;
    const auto lane = lane_meant(question);
    if (question.context.game_time < laning_ends && lane)
        players = keepers_of(*lane, match);
    else  // all can get there, and who makes the most of it comes first
        for (const MatchRole role : {MatchRole::adc, MatchRole::mid, MatchRole::top, MatchRole::jungle})
            if (const LivePlayer* player = match.ally_in(role)) players.push_back(player);
    if (players.empty()) return question.say("score.unknown");
    const LivePlayer* found = at_hand(players, match).front();
    return question.say(found == match.me() ? "map.farms.you" : "map.farms",
                        fmt::arg("name", question.name_of(*found)));
}

}
