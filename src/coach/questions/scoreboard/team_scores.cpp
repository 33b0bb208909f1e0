/*
 * Tells how both teams stand: kills, gold, towers, dragons and grubs, who is strong, tough or
 * weak, how the lanes go, and which enemies are out of sight. Kills come from the players' scores,
 * towers and monsters from the match's events, and where somebody was seen from the facts. The
 * larger answers look at the plan's wish first, hand special ones to a helper and end in a general
 * sentence. Questions about players take their candidates from asked_about and then compare
 * toughness or strength. Where a yes or no fits, affirms is set, often through holds_for_subject,
 * which turns the own team's view round for a question about the enemies.
 */
#include "coach/questions/scoreboard/team_scores.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "coach/facts/match_state_value.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/facts/tower_keys.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/own_answers.hpp"

namespace tarnivel::coach::scores {

std::uint64_t team_kills(const LiveMatch& match, Team team) {
    std::uint64_t kills = 0;
    // A player whose kills aren't known adds nothing, so the sum is a lower bound while scores are
    // missing.
    for (const LivePlayer& player : match.of(team)) kills += player.scores.kills.value_or(0);
    return kills;
}

namespace {

std::string gold_text(const ScoreQuestion& question, std::int64_t lead) {
    // The sign goes into the choice of the sentence, and the amount is said without it. A lead of
    // zero would be told as "less", so lead() calls this only beyond its limit for an even match.
    return question.text(lead > 0 ? "score.part.team_gold.more" : "score.part.team_gold.less",
                         fmt::arg("count", to_nearest(100, std::abs(lead))));
}

LiveAnswer lead_in_gold(const ScoreQuestion& question, std::int64_t gold) {
    // From -499 to 499 it is even, and affirms stays unset, as neither yes nor no would fit. At
    // -800 the own team is behind: a no for "are we ahead?" and a yes when the question is about
    // them.
    constexpr std::int64_t even = 500;
    LiveAnswer answer = question.say(std::abs(gold) < even ? "score.gold_lead.even"
                                     : gold > 0            ? "score.gold_lead.ahead"
                                                           : "score.gold_lead.behind",
                                     fmt::arg("gold", to_nearest(100, std::abs(gold))));
    if (std::abs(gold) >= even) answer.affirms = question.holds_for_subject(gold);
    return answer;
}

constexpr auto tower_fell = LiveEvent::Kind::turret_killed;

// Of a team, but for those in its base
std::vector<TowerIdentity> fallen_lane_towers(const LiveMatch& match, Team owner) {
    std::vector<TowerIdentity> fallen;
    // The record is read for fallen towers only. The team compared is the one that owned the
    // tower, so what a team has taken is found by asking for the other team's fallen ones.
    for (const LiveEvent& event : match.events)
        if (const auto tower = event.kind == tower_fell ? turret_kill_tower(*event.record) : std::nullopt;
            tower && team_named(tower->team) == owner)
            fallen.push_back(*tower);
    return fallen;
}

// next_dragon makes a text key of this word. A terrain without a text of its own ends there as not
// known yet.
std::string_view terrain_of(const LiveMatch& match) { return text_of(match.told()["gameData"]["mapTerrain"]); }

// Buildings or monsters that one team has brought down
std::size_t count_taken(const LiveMatch& match, LiveEvent::Kind kind, Team by) {
    return static_cast<std::size_t>(std::ranges::count_if(match.events, [&](const LiveEvent& event) {
        const LivePlayer* killer = match.at(event.killer);
        // Where the event has an owner, that decides, so a tower counts for the other team even if
        // no player struck the last blow. The killer's team is the way out for events without an
        // owner; with neither, the event counts for nobody.
        return event.kind == kind &&
               (event.owner != Team::unknown ? event.owner == other_team(by) : killer && killer->team == by);
    }));
}

}

LiveAnswer kills(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const auto own = team_kills(match, match.own_team), theirs = team_kills(match, other_team(match.own_team));
    LiveAnswer answer = question.say("score.kills", fmt::arg("own", own), fmt::arg("enemy", theirs));
    // "Are we ahead on kills?" wants more than "do they have any?"
    const bool asks_for_lead = question.plan["wish"] == Json("lead");
    // At 3 to 7 the plain question gets a yes, since there are kills, while the wish "lead" gets a
    // no, or a yes if it is about them. An equal score leaves the question of the lead without
    // either. The counts are unsigned, which is why they are compared and not subtracted.
    if (!asks_for_lead)
        answer.affirms = (question.plan["isAboutThem"] == Json(true) ? theirs : own) > 0;
    else if (own != theirs)
        answer.affirms = question.holds_for_subject(own > theirs ? 1 : -1);
    return answer;
}

namespace {

// "Can we still win?"; nobody can tell it to the percent.
LiveAnswer tell_chance(const ScoreQuestion& question, const WinningChance& chance) {
    constexpr double unit = 5, least = 0.05, worth_playing = 0.1, fair = 0.35;
    // Kept between 5 and 95 and rounded to steps of five, so nothing sounds certain: 0.63 is told
    // as 65 percent, 0.02 as 5.
    const double percent = std::round(100 * std::clamp(chance.p, least, 1 - least) / unit) * unit;
    const std::string_view whose = chance.p < 0.5 ? "theirs" : "ours";
    // The plan holds the topic alone. With the wish of the question still in it, lead() would come
    // back here without end. As isAboutThem is missing too, its affirms is from the own team's
    // view, which the comparison below needs.
    const Json plan = Json::object({{"about", "lead"}});
    const LiveAnswer now = lead({question.context, question.facts, plan, question.locale});
    const std::string& score = now.conclusion;
    // "They have more gold" mustn't stand beside "it's about even".
    const bool is_contradicted = chance.reason == "economy" && now.affirms != (chance.p >= 0.5);
    // An even score leaves affirms unset, which equals neither true nor false, so then an economic
    // reason is dropped as well. A reason that has no text in this language is left out in the
    // same way, and the sentence without a "why" is used.
    const auto why = is_contradicted
                         ? std::nullopt
                         : find_native_text(question.locale, fmt::format("score.chance.{}.{}", chance.reason, whose));
    if (question.plan["wish"] == Json("surrender")) {
        // The limit is held against the chance itself and not the rounded number: 0.09 is told as
        // 10 percent and still means giving up.
        LiveAnswer answer = question.say(chance.p >= worth_playing ? "score.chance.play" : "score.chance.give_up",
                                         fmt::arg("percent", percent));
        answer.situation = score;
        return answer;
    }
    LiveAnswer answer = question.say(why ? "score.chance.why" : "score.chance", fmt::arg("percent", percent),
                                     fmt::arg("why", why.value_or("")));
    // A yes to "can they still win?" would sound as if it were about the number.
    // "Is it lost?" with a small chance is neither a yes nor a no.
    const bool is_clear = chance.p < worth_playing || chance.p >= fair || question.plan["isOpposite"] != Json(true);
    // The yes means that the match can still be won: 0.4 gives yes and 0.05 gives no. With
    // isOpposite, 0.2 lies between the limits and gets neither.
    if (question.plan["isAboutThem"] != Json(true) && is_clear) answer.affirms = chance.p >= worth_playing;
    answer.situation = score;
    return answer;
}

}

LiveAnswer lead(const ScoreQuestion& question) {
    // Exactly 1000 gold still counts as even here, and 1001 as ahead. The wish "gold" is answered
    // by lead_in_gold with its own, narrower limit.
    constexpr std::int64_t even = 1000;
    const LiveMatch& match = question.match();
    const Team enemies = other_team(match.own_team);
    const auto own_kills = team_kills(match, match.own_team), their_kills = team_kills(match, enemies);
    const auto own_towers = count_taken(match, tower_fell, match.own_team),
               their_towers = count_taken(match, tower_fell, enemies);
    const std::int64_t gold = team_gold_lead(match);
    if (question.plan["wish"] == Json("gold")) return lead_in_gold(question, gold);
    // Without a chance to tell, or on another map, these wishes get the ordinary score below. An
    // unknown map is taken as the Rift.
    if (one_of(question.plan["wish"], {"winnable", "surrender"}) && match.map.value_or(GameMap::rift) == GameMap::rift)
        if (const auto chance = chance_of_winning(match)) return tell_chance(question, *chance);
    // Becomes 1, -1 or 0. Only the gold decides who is ahead; kills and towers are told beside it
    // but don't change the verdict.
    const int ahead = (gold > even) - (gold < -even);
    std::vector<std::string> parts;
    if (ahead != 0) parts.push_back(gold_text(question, gold));
    parts.push_back(question.text("score.kills", fmt::arg("own", own_kills), fmt::arg("enemy", their_kills)));
    parts.push_back(question.text("score.towers.short", fmt::arg("own", own_towers), fmt::arg("enemy", their_towers)));
    LiveAnswer answer = question.say(ahead > 0   ? "score.lead.ahead"
                                     : ahead < 0 ? "score.lead.behind"
                                                 : "score.lead.even",
                                     fmt::arg("list", question.list(parts)));
    // An even match stays without yes or no, because holds_for_subject(0) would be a no for both
    // teams.
    if (ahead != 0) answer.affirms = question.holds_for_subject(ahead);
    return answer;
}

namespace {

// "Which drakes did we get?"
std::string kinds_taken_by(const ScoreQuestion& question, Team team) {
    std::vector<std::string> kinds;
    // Each dragon adds an entry of its own, so two of the same kind are named twice, in the order
    // of the events.
    for (const LiveEvent& event : question.match().events)
        if (const LivePlayer* by = question.match().at(event.killer);
            event.kind == LiveEvent::Kind::dragon_killed && by && by->team == team)
            if (const auto name = find_native_text(
                    question.locale, fmt::format("dragon_taken.{}", text_of((*event.record)["DragonType"]))))
                kinds.emplace_back(*name);
    const std::string whose = team == question.match().own_team ? "ours" : "theirs";
    // An empty list leads to "score.dragons.kinds.none.ours" and a filled one to
    // "score.dragons.kinds.ours", or the same with "theirs".
    return question.text(fmt::format("score.dragons.kinds.{}{}", kinds.empty() ? "none." : "", whose),
                         fmt::arg("list", question.list(kinds)));
}

LiveAnswer dragon_kinds(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const auto tell = [&](Team team) {
        return plain_answer("scoreboard", "dragons", kinds_taken_by(question, team), question.locale);
    };
    // Without a side both teams are told, the own one first.
    return question.plan["side"].is_text()
               ? tell(question.team())
               : answer_with_second(tell(match.own_team), kinds_taken_by(question, other_team(match.own_team)));
}

}

LiveAnswer dragons(const ScoreQuestion& question) {
    constexpr int soul = 4;
    if (question.plan["wish"] == Json("which")) return dragon_kinds(question);
    const ObjectiveTimerSet set = objective_timers(question.match(), question.context.game_time);
    // Without a side in the plan the question is taken as one about the own team, although team()
    // would then give the enemies.
    const bool is_about_them = question.plan["side"].is_text() && !question.is_about_own_team();
    const int taken = is_about_them ? set.enemy_dragons : set.own_dragons;
    // With two dragons taken, two are missing. Once either team has four, nothing is left to count
    // up to, and the wish falls through to the general score at the end, which tells of the soul.
    if (question.plan["wish"] == Json("needed") && std::max(set.own_dragons, set.enemy_dragons) < soul)
        return question.say(is_about_them ? "score.dragons.needed.theirs" : "score.dragons.needed.ours",
                            fmt::arg("missing", soul - taken), fmt::arg("taken", taken));
    // Looks at what the next dragon would bring. The enemies' third is checked first, so at 3 to 3
    // the danger is told and not the chance. If they have one, the sentence speaks of a count of 2
    // with 2 missing.
    if (question.plan["wish"] == Json("stake") && std::max(set.own_dragons, set.enemy_dragons) < soul)
        return question.say(set.enemy_dragons + 1 >= soul ? "score.dragons.stake.theirs"
                            : set.own_dragons + 1 >= soul ? "score.dragons.stake.ours"
                                                          : "score.dragons.stake.small",
                            fmt::arg("count", set.enemy_dragons + 1),
                            fmt::arg("missing", soul - set.enemy_dragons - 1));
    // This looks at the enemies' dragons alone, so it is also used when the own team already has
    // four.
    if (question.plan["wish"] == Json("past") && set.enemy_dragons < soul)
        return question.say("score.dragons.past", fmt::arg("count", set.enemy_dragons),
                            fmt::arg("missing", soul - set.enemy_dragons));
    // Counts as if the enemies had taken the next one: from three that makes the soul, from one it
    // makes 2 with 2 missing.
    if (question.plan["wish"] == Json("lost") && std::max(set.own_dragons, set.enemy_dragons) < soul)
        return question.say(set.enemy_dragons + 1 >= soul ? "score.dragons.lost.soul" : "score.dragons.lost",
                            fmt::arg("count", set.enemy_dragons + 1),
                            fmt::arg("missing", soul - set.enemy_dragons - 1));
    // These wishes get this far only when a team has four, since both cases above have returned
    // otherwise. From then on the elder dragon is at stake.
    if (one_of(question.plan["wish"], {"stake", "lost"})) return question.say("score.dragons.lost.elder");
    if (question.plan["wish"] == Json("soul")) {
        // Becomes 1 for the own team, -1 for the enemies and 0 while nobody has four. Unlike with
        // a lead, zero is a proper no here, for whichever team he asks about.
        const int holder = (set.own_dragons >= soul) - (set.enemy_dragons >= soul);
        LiveAnswer answer = question.say(holder > 0   ? "score.dragons.soul.ours"
                                         : holder < 0 ? "score.dragons.soul.theirs"
                                                      : "score.dragons.soul.nobody",
                                         fmt::arg("own", set.own_dragons), fmt::arg("enemy", set.enemy_dragons));
        answer.affirms = question.holds_for_subject(holder);
        return answer;
    }
    LiveAnswer answer =
        question.say("score.dragons", fmt::arg("own", set.own_dragons), fmt::arg("enemy", set.enemy_dragons));
    for (const auto& [count, whose] : {std::pair(set.own_dragons, "ours"), {set.enemy_dragons, "theirs"}}) {
        // Only a team with three or more that isn't behind gets the extra sentence. At 3 to 4 ours
        // is skipped and theirs is told as the soul; at 3 to 3 the loop returns with ours. Moving
        // the answer out is fine because the loop ends there.
        if (count < soul - 1 || std::max(set.own_dragons, set.enemy_dragons) > count) continue;
        const std::string key = fmt::format("score.dragons.{}.{}", count >= soul ? "soul" : "point", whose);
        return answer_with_detail(std::move(answer), question.text(key));
    }
    return answer;
}

LiveAnswer next_dragon(const ScoreQuestion& question) {
    const ObjectiveTimerSet set = objective_timers(question.match(), question.context.game_time);
    // A search for "dragon" can also give the elder, which has no kind by terrain and is therefore
    // told apart first.
    const ObjectiveTimer* next = set.find("dragon", question.context.game_time);
    if (next && next->objective == "elder") return question.say("score.next_dragon.elder");
    const auto kind = find_native_text(question.locale, fmt::format("dragon_kind.{}", terrain_of(question.match())));
    return kind ? question.say("score.next_dragon.known", fmt::arg("kind", *kind))
                : question.say("score.next_dragon.unknown");
}

namespace {

// "Is our bottom inhibitor turret still there?"
LiveAnswer one_tower(const ScoreQuestion& question, std::string_view lane, std::string_view tier) {
    const auto standing = standing_turrets(question.match());
    // Not knowing which towers stand is different from a fallen one: affirms stays unset, and
    // front_tower relies on that.
    if (!standing) return question.say("score.unknown");
    const std::string upper = ascii_upper(lane);
    // An entry is made of the team's label, the lane in capitals and the tier, so the lane has to
    // be raised to capitals before it can match.
    const bool stands = std::ranges::any_of(*standing, [&](const auto& tower) {
        return std::get<0>(tower) == team_label(question.team()) && std::get<1>(tower) == upper &&
               std::get<2>(tower) == tier;
    });
    // The search needs the exact tier, but in the sentence whatever is neither outer nor inner is
    // called the base one.
    LiveAnswer answer = question.say(
        question.of_side(stands ? "score.tower.stands" : "score.tower.fell"),
        fmt::arg("lane", ascii_lower(lane_phrase(lane, question.locale))),
        fmt::arg("tier", question.text(fmt::format("tower.{}", one_of(tier, {"outer", "inner"}) ? tier : "base"))));
    answer.affirms = stands;
    return answer;
}

// "Do they still have their mid tower?": the outer one, or what is left behind it
LiveAnswer front_tower(const ScoreQuestion& question, std::string_view lane) {
    LiveAnswer outer = one_tower(question, lane, "outer");
    // Comparing with false lets two cases return here: the outer tower stands, or nothing is
    // known. Only a tower that surely fell leads on to the next one.
    if (outer.affirms != false) return outer;
    const LiveAnswer inner = one_tower(question, lane, "inner");
    // If the inner one has fallen too, the base tower is told whether it stands or not, so the
    // answer ends there at the latest.
    return answer_with_second(std::move(outer),
                              inner.affirms == true ? inner.conclusion : one_tower(question, lane, "base").conclusion);
}

// Those before the inhibitors, by their lanes
LiveAnswer base_towers(const ScoreQuestion& question) {
    const auto standing = standing_turrets(question.match());
    if (!standing) return question.say("score.unknown");
    std::vector<std::string> lanes;
    for (const std::string_view lane : {"top", "mid", "bot"})
        if (standing->contains({team_label(question.team()), ascii_upper(lane), "base"}))
            lanes.push_back(ascii_lower(lane_phrase(lane, question.locale)));
    // The empty list has a sentence of its own, and of_side then adds whose towers they are to
    // whichever key was chosen.
    return question.say(question.of_side(lanes.empty() ? "score.base_towers.none" : "score.base_towers"),
                        fmt::arg("list", question.list(lanes)));
}

LiveAnswer towers_left_in(const ScoreQuestion& question, std::string_view lane) {
    const auto standing = standing_turrets(question.match());
    if (!standing) return question.say("score.unknown");
    // Gives 0 to 3, since a lane has one tower of each tier. Those at the nexus belong to no lane
    // and aren't counted.
    const auto count = std::ranges::count_if(Words{"outer", "inner", "base"}, [&](std::string_view tier) {
        return standing->contains({team_label(question.team()), ascii_upper(lane), tier});
    });
    return question.say(question.of_side("score.towers.left.lane"), fmt::arg("count", count),
                        fmt::arg("lane", ascii_lower(lane_phrase(lane, question.locale))));
}

// Of each lane the one that would fall next
LiveAnswer standing_towers(const ScoreQuestion& question) {
    const auto standing = standing_turrets(question.match());
    if (!standing) return question.say("score.unknown");
    std::vector<std::string> next;
    for (const std::string_view lane : {"top", "mid", "bot"})
        for (const std::string_view tier : {"outer", "inner", "base"})
            if (standing->contains({team_label(question.team()), ascii_upper(lane), tier})) {
                next.push_back(question.text("score.tower.one",
                                             fmt::arg("lane", ascii_lower(lane_phrase(lane, question.locale))),
                                             fmt::arg("tier", question.text(fmt::format("tower.{}", tier)))));
                // Tiers are tried from the outside in, so the first that stands is the one to fall
                // next. Without this stop, those behind it would be listed as well. A lane with
                // none left adds nothing.
                break;
            }
    const std::size_t left = towers_left(question.match(), question.team());
    // Both numbers are needed: towers left in total but none in the lanes means that only those at
    // the nexus stand.
    return question.say(question.of_side(left == 0      ? "score.towers.none"
                                         : next.empty() ? "score.towers.nexus"
                                                        : "score.towers.standing"),
                        fmt::arg("count", left), fmt::arg("list", question.list(next)));
}

}

std::size_t towers_left(const LiveMatch& match, Team owner) {
    // A team starts with 11 towers, three in each of three lanes and two at the nexus, or with 4
    // on the abyss map. An unknown map counts as 11.
    const std::size_t all = match.map == GameMap::abyss ? 4 : 11;
    // What the other team has taken is what the owner lost: after four fallen ones 7 are left. The
    // minimum keeps the unsigned subtraction from wrapping round if more falls are recorded than
    // there were towers.
    return all - std::min(all, count_taken(match, tower_fell, other_team(owner)));
}

namespace {

LiveAnswer nexus_towers(const ScoreQuestion& question) {
    const auto standing = standing_turrets(question.match());
    if (!standing) return question.say("score.unknown");
    const auto in_lanes = static_cast<std::size_t>(std::ranges::count_if(
        *standing, [&](const auto& tower) { return std::get<0>(tower) == team_label(question.team()); }));
    const std::size_t left = towers_left(question.match(), question.team());
    // The nexus towers are what remains of the total once the standing lane towers are taken off:
    // with 5 left and 3 in lanes there are 2. This relies on standing_turrets listing lane towers
    // only.
    const std::size_t count = left - std::min(left, in_lanes);
    // The ending is added for one and left off for more, as a verb needs it and a noun doesn't.
    return question.say(question.of_side("score.towers.nexus.left"), fmt::arg("count", count),
                        fmt::arg("s", count == 1 ? "s" : ""));
}

}

LiveAnswer towers(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const std::string_view lane = text_of(question.plan["lane"]), tier = text_of(question.plan["tier"]);
    // The order runs from the narrowest question to the widest, and each case relies on those
    // above having returned. The plain lane case has to stay behind "stands" and "left", or it
    // would swallow them.
    if (tier == "nexus" && match.map != GameMap::abyss) return nexus_towers(question);
    if (!lane.empty() && !tier.empty()) return one_tower(question, lane, tier);
    if (tier == "base" && match.map != GameMap::abyss) return base_towers(question);
    if (question.plan["wish"] == Json("which") && match.map != GameMap::abyss) return standing_towers(question);
    if (!lane.empty() && question.plan["wish"] == Json("stands")) return front_tower(question, lane);
    if (!lane.empty() && question.plan["wish"] == Json("left")) return towers_left_in(question, lane);
    if (!lane.empty()) {
        const auto count_of = [&](Team owner) {
            return std::ranges::count(fallen_lane_towers(match, owner), lane, &TowerIdentity::lane);
        };
        // What the own team has taken in the lane are the enemies' fallen towers, hence the
        // crossing of the teams.
        return question.say("score.towers.lane", fmt::arg("lane", ascii_lower(lane_phrase(lane, question.locale))),
                            fmt::arg("own", count_of(other_team(match.own_team))),
                            fmt::arg("enemy", count_of(match.own_team)));
    }
    const Team enemies = other_team(match.own_team);
    if (question.plan["wish"] == Json("left") && one_of(tier, {"outer", "inner"})) {
        const auto left = [&](Team owner) {
            // There is one tower of a tier in each of the three lanes: with two outer ones fallen,
            // one is left.
            return 3 - std::ranges::count(fallen_lane_towers(match, owner), tier, &TowerIdentity::tier);
        };
        return question.say("score.towers.left.tier", fmt::arg("tier", question.text(fmt::format("tower.{}", tier))),
                            fmt::arg("own", left(match.own_team)), fmt::arg("enemy", left(enemies)));
    }
    if (question.plan["wish"] == Json("left"))
        return question.say("score.towers.left", fmt::arg("own", towers_left(match, match.own_team)),
                            fmt::arg("enemy", towers_left(match, enemies)));
    // Here "own" is what the own team has brought down, while in the cases of "left" above it is
    // what the own team still has.
    const auto own = count_taken(match, tower_fell, match.own_team), theirs = count_taken(match, tower_fell, enemies);
    LiveAnswer answer = question.say("score.towers", fmt::arg("own", own), fmt::arg("enemy", theirs));
    // A tie leaves affirms unset, as neither side leads.
    if (question.plan["wish"] == Json("lead") && own != theirs)
        answer.affirms = question.holds_for_subject(own > theirs ? 1 : -1);
    return answer;
}

// Where to go once a lane's tower has fallen
LiveAnswer next_tower(const ScoreQuestion& question) {
    // The order is the preference, because the first lane that remains is the one advised. If the
    // middle has fallen and he names bottom as the one falling, top is left.
    std::vector<std::string_view> lanes{"mid", "bot", "top"};
    for (const TowerIdentity& tower : fallen_lane_towers(question.match(), other_team(question.match().own_team)))
        if (tower.tier == "outer") std::erase(lanes, tower.lane);
    // The tower he asks about may still stand and have no event yet, so its lane is taken out
    // separately.
    if (const auto falls = question.plan["lane"].as_text()) std::erase(lanes, *falls);
    return lanes.empty() ? question.say("score.next_tower.none")
                         : question.say("score.next_tower",
                                        fmt::arg("lane", ascii_lower(lane_phrase(lanes.front(), question.locale))));
}

LiveAnswer grubs(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    constexpr auto kind = LiveEvent::Kind::grub_killed;
    const auto own = count_taken(match, kind, match.own_team),
               theirs = count_taken(match, kind, other_team(match.own_team));
    if (question.plan["wish"] == Json("left")) {
        constexpr std::size_t all = 3;
        const ObjectiveTimerSet set = objective_timers(match, question.context.game_time);
        const ObjectiveTimer* grubs = set.find("grubs", question.context.game_time);
        // Counting down from three makes sense only while they are there: after one for each team,
        // one is left. Otherwise the timer is the answer. The minimum again guards the unsigned
        // subtraction.
        return grubs && grubs->is_there(question.context.game_time)
                   ? question.say("score.grubs.left", fmt::arg("count", all - std::min(all, own + theirs)))
                   : answer_objective_timer(question.context, "grubs", question.locale);
    }
    return question.say("score.grubs", fmt::arg("own", own), fmt::arg("enemy", theirs));
}

namespace {

// How much it takes to kill somebody with full health, by damage of both kinds; nothing where that isn't known
std::optional<double> toughness_of(const LivePlayer& player) {
    const auto defenses = target_defenses(player);
    if (!defenses) return {};
    // Half the sum stands for damage that is physical and magic in equal parts. With 2000 health,
    // 80 armor and 40 magic resist this gives 60, and so a toughness of 2000 * 160 / 100 = 3200.
    const double resistance =
        (defenses->armor + defenses->bonus_armor + defenses->magic_resist + defenses->bonus_magic_resist) / 2;
    return defenses->health * (100 + resistance) / 100;
}

// Those whom the player asks about: whom he names, or a team
std::vector<const LivePlayer*> asked_about(const ScoreQuestion& question) {
    auto found = question.named_together();
    // Without a side team() means the enemies, so a question that names nobody is about them.
    if (found.empty()) found = players_of(question.match(), question.team());
    return found;
}

bool has_fought(const LivePlayer* player) {
    // Assists don't count, so before the first kill or death extreme() says that nobody stands
    // out.
    return player->scores.kills.value_or(0) + player->scores.deaths.value_or(0) > 0;
}

LiveAnswer tell_extreme(const ScoreQuestion& question, const LivePlayer& found, std::string_view key,
                        const std::string& why) {
    return question.say(key, fmt::arg("name", question.called_within(found)), fmt::arg("why", why));
}

// Whom to kill first: the strongest of those who don't take much longer than the others. Who is away can wait.
LiveAnswer best_target(const ScoreQuestion& question) {
    constexpr double much_longer = 1.5;
    auto enemies = asked_about(question);
    std::erase_if(enemies, [&](const LivePlayer* player) { return is_away(*player, question.match()); });
    // Has to come before the minimum below, which may not be taken of an empty range.
    if (enemies.empty()) return question.say("group.dead");
    const auto toughness = [](const LivePlayer* player) { return toughness_of(*player).value_or(0); };
    // An unknown toughness counts as zero here. One such enemy makes the minimum zero, which turns
    // the filter off, as nothing could be compared with it.
    const double easiest = std::ranges::min(enemies | std::views::transform(toughness));
    if (easiest > 0)
        std::erase_if(enemies, [&](const LivePlayer* player) { return toughness(player) > much_longer * easiest; });
    // The list can't be empty here, because the easiest one passes his own limit. With toughness
    // of 2000, 2800 and 3400 the limit is 3000: the third drops out, and the stronger of the first
    // two is named.
    const LivePlayer* found = strongest_of(enemies, question.match());
    return tell_extreme(question, *found, question.plan["wish"] == Json("prey") ? "score.prey" : "score.target",
                        why_strong(question, *found));
}

LiveAnswer easiest_to_kill(const ScoreQuestion& question) {
    const LivePlayer* found = nullptr;
    // Whose toughness isn't known is passed over, so the one found has a value and may be read
    // without a check, here and below. On a tie the first stays.
    for (const LivePlayer* player : at_hand(asked_about(question), question.match()))
        if (const auto toughness = toughness_of(*player); toughness && (!found || *toughness < *toughness_of(*found)))
            found = player;
    if (!found) return question.say("score.unknown");
    // Chosen by toughness but told by health, in steps of 50: 1830 is said as 1850.
    return question.say("score.easiest", fmt::arg("name", question.name_of(*found)),
                        fmt::arg("health", std::round(target_defenses(*found)->health / 50) * 50));
}

// Whom of his team to look after, or to play with
LiveAnswer best_friend(const ScoreQuestion& question, std::string_view key) {
    const LiveMatch& match = question.match();
    auto friends = asked_about(question);
    // "Do I follow the jungler or stay with the ADC?" is about his own ones.
    for (const LivePlayer*& each : friends)
        if (match.is_enemy(*each)) each = match.ally_in(each->role);
    // Clears away the nulls of roles without an ally, before anything reads through them, and the
    // player himself.
    std::erase_if(friends, [&](const LivePlayer* each) { return !each || each == match.me(); });
    const LivePlayer *found = best_company(friends, question.match()), *named = question.ally();
    if (!found) return question.say("score.unknown");
    // "Should I just follow Nocturne?"
    if (named && named != found && key == "score.follow" && question.plan["players"].empty())
        return question.say("score.follow.rather", fmt::arg("name", question.name_of(*found)),
                            fmt::arg("why", why_strong(question, *found)), fmt::arg("named", question.name_of(*named)),
                            fmt::arg("score", why_strong(question, *named)));
    // He is still the one for the rest of the match.
    return question.with_return_of(*found, tell_extreme(question, *found, key, why_strong(question, *found)));
}

// Where to stand in a fight: behind whoever can take the most
LiveAnswer place_in_fight(const ScoreQuestion& question) {
    const LivePlayer* found = toughest(question);
    if (!found) return question.say("score.unknown");
    // Being the toughest isn't enough: if he is one who stays behind, nobody is to be followed,
    // and that is checked before whether it is the player himself.
    return question.say(!stands_in_front(*found)         ? "score.front.nobody"
                        : found == question.match().me() ? "score.front.me"
                                                         : "score.front",
                        fmt::arg("name", question.name_of(*found)));
}

LiveAnswer all_tanks(const ScoreQuestion& question) {
    std::vector<std::string> names;
    // Each is measured against the middle of the whole match and not against the others asked
    // about, so there can be several tanks or none.
    for (const LivePlayer* player : asked_about(question))
        if (relative_toughness(question.match(), *player) >= clearly_tougher)
            names.push_back(question.name_of(*player));
    return names.empty()
               ? question.say("score.tanks.none")
               : question.say("score.tanks", fmt::arg("count", names.size()), fmt::arg("list", question.list(names)));
}

LiveAnswer extreme(const ScoreQuestion& question, std::string_view which, double sign) {
    const auto players = asked_about(question);
    // This is true for an empty list as well, so the search below has at least one player to find.
    if (std::ranges::none_of(players, has_fought)) return question.say("score.nobody_stands_out");
    const std::vector<double> strengths = gathered_strengths(players, question.match());
    // The sign turns the search for the strongest into one for the weakest: strengths of 3, 5 and
    // 2 become -3, -5 and -2, whose maximum is the third.
    const auto which_one = std::ranges::max_element(strengths, {}, [&](double strength) { return sign * strength; });
    // The place among the strengths serves as the place among the players, so gathered_strengths
    // has to keep their order and number.
    const LivePlayer* found = players[static_cast<std::size_t>(which_one - strengths.begin())];
    // Somebody with a kill and no death may still be the weakest: what he has is what tells.
    const std::string why =
        sign > 0 ? why_strong(question, *found) : why_strong(question, *found, "score.extreme.items");
    // Checked before the named ones, so that he is told "you" even if he put himself in the list.
    if (found == question.match().me()) return tell_extreme(question, *found, "score.you_are", why);
    if (!question.plan["players"].empty()) return tell_extreme(question, *found, "score.that_one", why);
    return tell_extreme(question, *found, question.of_side(fmt::format("score.{}", which)), why);
}

}

double relative_toughness(const LiveMatch& match, const LivePlayer& player) {
    std::vector<double> all;
    for (const LivePlayer& each : match.players) all.push_back(toughness_of(each).value_or(0));
    std::ranges::sort(all);
    // The value in the middle, which a single very tough player hardly moves. Of ten it is the
    // sixth from below. Unknown ones enter as zero, so with six unknown it is zero itself.
    const double usual = all.empty() ? 0 : all[all.size() / 2];
    // A toughness of 4200 against a usual 3000 gives 1.4. Without a usual value everybody counts
    // as ordinary with 1, which also avoids dividing by zero.
    return usual > 0 ? toughness_of(player).value_or(0) / usual : 1;
}

namespace {

const LivePlayer* toughest_of(const LivePlayers& players) {
    const LivePlayer* found = nullptr;
    // Only somebody with a known toughness becomes the one found, so his value may be read without
    // a check. Null means that it is known of nobody.
    for (const LivePlayer* player : players)
        if (const auto toughness = toughness_of(*player); toughness && (!found || *toughness > *toughness_of(*found)))
            found = player;
    return found;
}

}

const LivePlayer* toughest_of_team(LivePlayers players) {
    const auto stays_behind = [](const LivePlayer* player) { return !stands_in_front(*player); };
    // Those who stay behind are dropped only if somebody else remains. A team made up of them
    // still gets its toughest.
    if (!std::ranges::all_of(players, stays_behind)) std::erase_if(players, stays_behind);
    return toughest_of(players);
}

namespace {

const LivePlayer* toughest_among(const ScoreQuestion& question, LivePlayers players) {
    // Only the own team as a whole is narrowed to those who stand in front. If he names some, or
    // asks about the enemies, toughness alone decides.
    const bool is_of_team = question.is_about_own_team() && question.named_together().empty();
    return is_of_team ? toughest_of_team(std::move(players)) : toughest_of(players);
}

// He is it for the whole match, also while he is dead.
LiveAnswer who_tanks(const ScoreQuestion& question) {
    const LivePlayer* found = toughest_among(question, asked_about(question));
    const auto defenses = found ? target_defenses(*found) : std::nullopt;
    // One check covers both cases: nobody was found, or his values aren't known.
    if (!defenses) return question.say("score.unknown");
    if (found == question.match().me())
        return question.say("score.tank.me", fmt::arg("health", std::round(defenses->health / 50) * 50));
    return question.with_return_of(*found, question.say("score.tank", fmt::arg("name", question.name_of(*found)),
                                                        fmt::arg("health", std::round(defenses->health / 50) * 50)));
}

}

const LivePlayer* toughest(const ScoreQuestion& question) {
    // Narrowed by at_hand first, since he is to be followed in a fight now; who_tanks leaves that
    // step out.
    return toughest_among(question, at_hand(asked_about(question), question.match()));
}

std::string why_strong(const ScoreQuestion& question, const LivePlayer& player, std::string_view key) {
    // The names must match the members of the scores in number and order, so creeps and wards are
    // listed though they aren't used. A new member there has to be added here.
    const auto& [kills, deaths, assists, creeps, wards] = player.scores;
    // Deaths alone make no score: somebody at 0/4/0 is described by his equipment instead.
    const bool has_score = kills.value_or(0) + assists.value_or(0) > 0;
    // A key from the caller goes before both. Each sentence is given the same values and takes
    // what it needs.
    return question.text(!key.empty() ? key
                         : has_score  ? "score.extreme.kills"
                                      : "score.extreme.equipped",
                         fmt::arg("kills", kills.value_or(0)), fmt::arg("deaths", deaths.value_or(0)),
                         fmt::arg("assists", assists.value_or(0)), fmt::arg("level", player.level.value_or(1)),
                         fmt::arg("gold", items_worth(item_prices_of(question.match()), player).value_or(0)));
}

namespace {

// "Who do I W?" asks for a friend where that ability is for friends, or where he chooses between them.
bool is_meant_for_friend(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const auto named = question.named_together();
    // One enemy among those named is enough to make it a question about a target.
    if (!named.empty())
        return std::ranges::all_of(named, [&](const LivePlayer* player) { return match.is_ally(*player); });
    // With nobody listed the ability itself decides. If the own player isn't known, it is taken as
    // meant for an enemy.
    return match.me() && is_for_friends(*match.me(), text_of(question.plan["slot"]));
}

LiveAnswer protect(const ScoreQuestion& question) {
    // The plan is only referred to by the question, so a copy is changed and passed on in a new
    // question. Setting the side makes asked_about give the own team.
    Json plan = question.plan;
    plan.set("side", "ally");
    // While lanes last, a support looks after the one beside him.
    const LiveMatch& match = question.match();
    const LivePlayer* laner = match.ally_in(MatchRole::adc);
    // The one beside him is put in only if he named nobody, so his own choice stays. As the only
    // entry in the list he is then the only candidate of best_friend.
    if (question.context.game_time < laning_ends && match.me() && match.me()->role == MatchRole::support && laner &&
        question.named_together().empty() && !question.ally())
        plan.set("players", Json::array({player_id(*laner)}));
    return best_friend({question.context, question.facts, plan, question.locale}, "score.protect");
}

}

LiveAnswer strongest(const ScoreQuestion& question) {
    const Json& wish = question.plan["wish"];
    // Has to come before best_target, which would name an enemy for an ability that is meant for a
    // friend.
    if (wish == Json("protect") || (wish == Json("kill") && is_meant_for_friend(question))) return protect(question);
    // A wish that isn't listed, or none, gets the general answer on who is strongest.
    return one_of(wish, {"kill", "prey"}) ? best_target(question)
           : wish == Json("vow")          ? best_friend(question, "score.vow")
           : wish == Json("follow")       ? best_friend(question, "score.follow")
           : wish == Json("front")        ? place_in_fight(question)
           : wish == Json("tank")         ? who_tanks(question)
           : wish == Json("tanks")        ? all_tanks(question)
                                          : extreme(question, "strongest", 1);
}
LiveAnswer weakest(const ScoreQuestion& question) {
    return question.plan["wish"] == Json("kill") ? easiest_to_kill(question) : extreme(question, "weakest", -1);
}

std::int64_t lane_lead(const LiveMatch& match, std::string_view lane) {
    const ItemPrices prices = item_prices_of(match);
    double gold = 0;
    for (const std::string_view role : lane_role_codes(lane)) {
        const LivePlayer *own = match.ally_in(match_role_named(role)), *enemy = match.enemy_in(match_role_named(role));
        // Both sides must have somebody in the role, or one player's whole gold would count as a
        // lead. With two roles in a lane the differences add up: 400 and -150 give 250.
        if (own && enemy) gold += earned_gold(prices, *own) - earned_gold(prices, *enemy);
    }
    return static_cast<std::int64_t>(gold);
}

namespace {

// "Which lane has the most kills?"
LiveAnswer kills_by_lane(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    std::vector<std::string> told;
    for (const std::string_view lane : {"top", "mid", "bot"}) {
        std::uint64_t own = 0, theirs = 0;
        // Kills go to the lane of the killer's role, wherever they happened. Players whose role
        // has no lane of these three are left out.
        for (const LivePlayer& player : match.players)
            if (role_lane_word(player.role) == lane)
                (match.is_ally(player) ? own : theirs) += player.scores.kills.value_or(0);
        told.push_back(question.text("score.lane.kills",
                                     fmt::arg("lane", ascii_lower(lane_phrase(lane, question.locale))),
                                     fmt::arg("own", own), fmt::arg("enemy", theirs)));
    }
    return question.say("score.lanes.kills", fmt::arg("list", question.list(told)));
}

}

LiveAnswer lanes(const ScoreQuestion& question) {
    if (question.plan["wish"] == Json("kills")) return kills_by_lane(question);
    // Below 300 gold either way a lane is even, and at 300 it is already ahead or behind.
    constexpr std::int64_t even = 300;
    const auto tell = [&](std::string_view key, std::string_view lane) {
        const std::int64_t gold = lane_lead(question.match(), lane);
        const std::string_view verdict = std::abs(gold) < even ? "even" : gold > 0 ? "ahead" : "behind";
        return question.text(fmt::format("{}.{}", key, verdict),
                             fmt::arg("lane", ascii_lower(lane_phrase(lane, question.locale))),
                             fmt::arg("gold", to_nearest(50, std::abs(gold))));
    };
    // The lane of a named player goes before one in the plan. If his role has no lane, the plan's
    // is used, and without that all three are told.
    const auto of_player = question.named() ? role_lane_word(question.named()->role) : std::nullopt;
    if (const auto lane = of_player ? of_player : question.plan["lane"].as_text())
        return plain_answer("scoreboard", "lane", tell("score.one_lane", *lane), question.locale);
    std::vector<std::string> told;
    for (const std::string_view lane : {"top", "mid", "bot"}) told.push_back(tell("score.lane", lane));
    return question.say("score.lanes", fmt::arg("list", question.list(told)));
}

namespace {

// Both dragons share the lower pit, and any other monster is looked for at the upper one.
bool is_lower_monster(std::string_view monster) { return one_of(monster, {"dragon", "elder"}); }

bool is_seen_at(const Json& player, std::string_view monster) {
    // The region is compared with the Chinese wording of the facts, whatever language the answer
    // is in. A change of wording there has to be made here too.
    return player["observed"].is_object() &&
           text_of(latest_sighting(player)["region"]) == (is_lower_monster(monster) ? "小龙坑附近" : "大龙坑附近");
}

// "Are they doing Baron?": who is in sight elsewhere isn't there, unless he is next to it.
bool may_be_at(const Json& player, std::string_view monster) {
    // Seconds it takes to get there from elsewhere: out of sight for 3 he can't have arrived, for
    // 8 he may. Somebody without a known age gets this value and so counts as possible.
    constexpr double way = 5;
    const Json& seen = latest_sighting(player);
    const std::string_view region = text_of(seen["region"]);
    // The river must match exactly, while for the jungle it is enough that the name contains this
    // half, so either team's side of it fits.
    const bool is_lower = is_lower_monster(monster),
               is_next_to_it =
                   region == (is_lower ? "下河道" : "上河道") || region.contains(is_lower ? "下半野区" : "上半野区");
    return is_next_to_it || is_seen_at(player, monster) ||
           (!player["observed"].is_object() && seen["ageSec"].as_f64().value_or(way) >= way);
}

}

namespace {

// "Who is pushing top?": who is in sight there, else who was seen in the lane or its river last
LiveAnswer who_is_in_lane(const ScoreQuestion& question, std::string_view lane) {
    constexpr double lately = 45;
    // The middle has no river here. Its empty word would equal the empty region of somebody not
    // seen yet, which is why the region is checked for being empty below.
    const std::string_view river = lane == "top" ? "上河道" : lane == "bot" ? "下河道" : "";  // as facts name regions
    std::vector<std::string> there, before, perhaps;
    for (const Json& player : question.facts["players"].items()) {
        if (player["side"] != Json("enemy") || player["dead"] == Json(true)) continue;
        const std::string name = champion_in(player, question.locale).value_or("");
        const Json& seen = latest_sighting(player);
        // A missing age becomes the limit itself and so fails the test for "lately": he can't be
        // told as seen some time ago, only as perhaps there.
        const double age = seen["ageSec"].as_f64().value_or(lately);
        const std::string_view region = text_of(seen["region"]);
        const bool is_in_lane = region == lane_phrase(lane, "zh-CN");
        // Each enemy lands in one list at most, by how sure it is: in sight there now, seen there
        // within 45 seconds, or merely possible.
        if (is_in_lane && player["observed"].is_object())
            there.push_back(name);
        else if ((is_in_lane || (!region.empty() && region == river)) && age < lately)
            before.push_back(question.text("score.missing.entry", fmt::arg("name", name),
                                           fmt::arg("region", region_in(region, question.locale)),
                                           fmt::arg("time", timing_phrase(age, question.locale))));
        else if (may_be_in_lane(player, lane, question.context.game_time))
            perhaps.push_back(name);
    }
    // The surest list that isn't empty is told alone. The choice of the sentence below goes by the
    // same order and has to change with it.
    const auto& list = !there.empty() ? there : !before.empty() ? before : perhaps;
    return question.say(!there.empty()     ? "score.in_lane.now"
                        : !before.empty()  ? "score.in_lane.before"
                        : !perhaps.empty() ? "score.in_lane.perhaps"
                                           : "score.in_lane.nobody",
                        fmt::arg("list", question.list(list)));
}

}

LiveAnswer missing(const ScoreQuestion& question) {
    if (const auto lane = question.plan["lane"].as_text()) return who_is_in_lane(question, *lane);
    const auto monster = question.plan["objective"].as_text();
    if (monster) {
        const LiveAnswer timer = answer_objective_timer(question.context, *monster, question.locale);
        // While time is left until the monster comes, nobody can be doing it, and its timer is the
        // answer. Without an eta the value is zero and the search goes on.
        if (timer.evidence["etaS"].as_f64().value_or(0) > 0)
            return question.say("score.missing.no_monster", fmt::arg("timer", timer.conclusion));
    }
    std::vector<std::string> unseen;
    // Without a monster this gathers those out of sight. With one it gathers those who may be at
    // it, and that can include somebody in sight close by.
    for (const Json& player : question.facts["players"].items()) {
        if (player["side"].as_text() != "enemy" || player["dead"].as_bool() == true ||
            (monster ? !may_be_at(player, *monster) : player["observed"].is_object()))
            continue;
        const std::string name = champion_in(player, question.locale).value_or("");
        const Json& last = latest_sighting(player);
        const auto age = last["ageSec"].as_f64();
        // Without an age there is no last place to tell, so the name stands alone.
        unseen.push_back(age ? question.text("score.missing.entry", fmt::arg("name", name),
                                             fmt::arg("region", region_in(text_of(last["region"]), question.locale)),
                                             fmt::arg("time", timing_phrase(*age, question.locale)))
                             : name);
    }
    if (monster) {
        const bool is_seen = std::ranges::any_of(question.facts["players"].items(), [&](const Json& player) {
            return player["side"].as_text() == "enemy" && is_seen_at(player, *monster);
        });
        // For Baron or the elder one possible enemy is too few, unless somebody is in sight at the
        // pit. For other monsters one is enough: a single missing enemy gives "too_few" at Baron
        // and "maybe" at a dragon.
        const std::size_t enough = one_of(*monster, {"baron", "elder"}) && !is_seen ? 2 : 1;
        return question.say(unseen.empty()           ? "score.missing.elsewhere"
                            : unseen.size() < enough ? "score.missing.too_few"
                                                     : "score.missing.maybe",
                            fmt::arg("list", question.list(unseen)));
    }
    if (unseen.empty()) return question.say("score.missing.none");
    return question.say("score.missing", fmt::arg("count", unseen.size()),
                        fmt::arg("are", unseen.size() == 1 ? "is" : "are"), fmt::arg("list", question.list(unseen)));
}

}
