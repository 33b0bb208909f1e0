/*
 * Scores the lanes to say where to push, and weighs one opposing player to say whether to answer a
 * side lane. The lane choice adds up points from dead defenders, the wave, a coming monster and
 * fallen turrets, then asks answer_push_wave about the winner to learn whether he should bring his
 * team. The side lane answer goes through its cases in order and compares strength last, when
 * neither a death nor a great monster has settled it.
 */
#include "coach/questions/pushes/lane_choice.hpp"
#include <algorithm>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/duels/duel_context.hpp"
#include "coach/questions/duels/strength_answer.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/push_verdict.hpp"
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view kind = "push_wave";

struct Lane {
    std::string_view name;
    int score = 0;
    std::string why;

    // Keeps the first reason that brings points, not the weightiest, so the order of the calls
    // ranks the reasons. A wave worth 2 is named before a monster worth 3 when both count. Zero
    // points leave why empty.
    void add(int points, std::string reason) {
        if (points > 0 && why.empty()) why = std::move(reason);
        score += points;
    }
};

// Those who would defend a lane are dead for long enough to get there.
std::vector<std::string> dead_defenders(const LiveMatch& match, std::string_view lane, double within,
                                        std::string_view locale) {
    // Travel time on top of the wait passed in: with within at 5, a defender must stay dead for 15
    // more seconds. One who lives, is unknown or has a shorter timer empties the whole list, since
    // a single defender is enough to hold the lane. A missing timer counts as 0.
    constexpr double way_there = 10;
    std::vector<std::string> names;
    for (const std::string_view role : lane_role_codes(lane)) {
        const LivePlayer* enemy = match.enemy_in(match_role_named(role));
        if (!enemy || enemy->dead != true || enemy->respawns_in.value_or(0) < within + way_there) return {};
        names.push_back(everyday_champion_name(enemy->champion_name, locale));
    }
    return names;
}

// A spawn time already past gives a negative difference and passes the limit too. The pointer is
// obtained from the set, so callers keep that set in a local for as long as they use it.
const ObjectiveTimer* next_soon(const ObjectiveTimerSet& timers, double now) {
    constexpr double soon = 120;
    const ObjectiveTimer* next = timers.find("next", now);
    return next && next->spawns_at - now <= soon ? next : nullptr;
}

}

LiveAnswer answer_lane_choice(const CoachLiveContext& context, std::string_view locale, std::uint64_t now_ms,
                              std::span<const Json> asked) {
    const LiveMatch& match = context.match();
    const QuestionScene scene(context);
    const ObjectiveTimerSet timers = objective_timers(match, context.game_time);
    const ObjectiveTimer* monster = next_soon(timers, context.game_time);
    // A monster that he is told to leave must not draw him to its side of the map, so it earns no
    // lane any points.
    if (monster && call_for_monster(context, monster->objective, locale, now_ms) == MonsterCall::leave)
        monster = nullptr;
    // The fallback when no lane earns a reason: mid, or the first one asked about. The loop
    // replaces it by a strictly higher score, so equal lanes go to the earlier in the order mid,
    // bot, top.
    Lane best{asked.empty() ? "mid" : text_of(asked.front()), -1, {}};
    for (const std::string_view name : {"mid", "bot", "top"}) {
        if (!asked.empty() && std::ranges::find(asked, Json(name)) == asked.end()) continue;
        Lane lane{name, 0, {}};
        if (const auto dead = dead_defenders(match, name, back_in(match), locale); !dead.empty())
            lane.add(4, native_text(locale, "push.which.dead",
                                    fmt::arg("names", join(dead, native_text(locale, "known.flash.between"))),
                                    fmt::arg("are", dead.size() == 1 ? "is" : "are")));
        const LaneWaveReading& wave = scene.wave(name);
        if (wave.at == LaneWaveReading::At::enemy_turret)
            lane.add(2, std::string(native_text(locale, "push.which.wave")));
        const bool is_lower = monster && one_of(monster->objective, {"dragon", "elder"});
        if (monster && name == (is_lower ? "bot" : "top"))
            lane.add(3, answer_objective_timer(context, monster->objective, locale).conclusion);
        if (scene.turrets()) {
            const std::string upper = ascii_upper(name);
            const auto standing = std::ranges::count_if(Words{"outer", "inner", "base"}, [&](std::string_view tier) {
                return scene.turrets()->contains({scene.enemy_team(), upper, tier});
            });
            // One point for each fallen turret of the three: with the outer one gone, 2 stand and
            // the lane gets 1. With all three standing it gets 0, and so no reason either.
            lane.add(static_cast<int>(3 - standing),
                     standing == 0 ? std::string(native_text(locale, "push.which.open"))
                                   : native_text(locale, "push.which.towers", fmt::arg("count", standing),
                                                 fmt::arg("s", standing == 1 ? "" : "s")));
        }
        if (lane.score > best.score && !lane.why.empty()) best = std::move(lane);
    }
    // Where he would be told not to push alone, he goes with his team.
    const bool needs_team = one_of(answer_push_wave(context, best.name, locale, now_ms).stance, {"hold", "retreat"});
    // Two yes-or-no parts make four keys, from "push.which" to "push.which.none.together", and
    // each needs its text. The stance below stays "push" in all four.
    const std::string key =
        fmt::format("push.which{}{}", best.why.empty() ? ".none" : "", needs_team ? ".together" : "");
    return plain_answer(kind, "push",
                        native_text(locale, key, fmt::arg("lane", ascii_lower(lane_phrase(best.name, locale))),
                                    fmt::arg("why", best.why)),
                        locale);
}

LiveAnswer answer_side_lane(const CoachLiveContext& context, const Json& facts, const Json& plan,
                            std::string_view locale, std::uint64_t now_ms) {
    constexpr std::int64_t clear = 2;
    const LiveMatch& match = context.match();
    const LivePlayer* named = player_with_id(match, text_of(plan["targetRef"]));
    // A player named in the plan goes before the lane opponent, who is the fallback when the
    // reference finds nobody.
    const LivePlayer* enemy = named ? named : match.lane_opponent();
    const auto say = [&](std::string_view stance, std::string_view key, double seconds = 0) {
        return plain_answer(
            kind, stance,
            native_text(locale, key,
                        fmt::arg("name", enemy ? everyday_champion_name(enemy->champion_name, locale) : std::string()),
                        fmt::arg("time", timing_phrase(seconds, locale))),
            locale);
    };
    if (!enemy) return say("unknown", "push.no_lane");
    if (enemy->dead == true) return say("stay", "push.side.dead", enemy->respawns_in.value_or(0));
    const ObjectiveTimerSet timers = objective_timers(match, context.game_time);
    // Comes before the duel, because grouping for one of these two goes before the side lane
    // however strong the opponent is.
    if (const ObjectiveTimer* monster = next_soon(timers, context.game_time);
        monster && one_of(monster->objective, {"elder", "baron"})) {
        LiveAnswer answer = say("group", "push.side.monster");
        answer.situation = answer_objective_timer(context, monster->objective, locale).conclusion;
        return answer;
    }
    const std::string id = player_id(*enemy);
    const Json duel = build_duel_context(context, facts, id, now_ms);
    const StrengthAnswer strength = assess_strength(facts, Json::object({{"targetRef", id}}), duel, locale);
    // A missing score counts as 0 and so as even. At 2 or more he defends, at -2 or less he is the
    // weaker; 1 is still even. Weaker and even share the stance "hold" and differ in their text.
    const std::int64_t score = strength.evidence["vsYou"]["score"].as_i64().value_or(0);
    LiveAnswer answer = score >= clear    ? say("defend", "push.side.stronger")
                        : score <= -clear ? say("hold", "push.side.weaker")
                                          : say("hold", "push.side.even");
    answer.situation = strength.voice_line;
    return answer;
}

}
