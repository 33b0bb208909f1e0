#include "coach/questions/scoreboard/team_scores.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/own_answers.hpp"

namespace tarnivel::coach::scores {

namespace {

std::uint64_t kills_of(const LiveMatch& match, Team team) {
    std::uint64_t kills = 0;
    for (const LivePlayer& player : match.of(team)) kills += player.scores.kills.value_or(0);
    return kills;
}

std::string gold_text(const ScoreQuestion& question, std::int64_t lead) {
    constexpr std::int64_t unit = 100;
    return question.text(lead > 0 ? "score.part.gold.more" : "score.part.gold.less",
                         fmt::arg("count", (std::abs(lead) + unit / 2) / unit * unit));
}

template <class Count>
std::int64_t difference(Count one, Count other) {
    return static_cast<std::int64_t>(one) - static_cast<std::int64_t>(other);
}

constexpr auto tower_fell = LiveEvent::Kind::turret_killed;

// Those that one team has brought down
std::size_t count_taken(const LiveMatch& match, LiveEvent::Kind kind, Team by) {
    return static_cast<std::size_t>(std::ranges::count_if(match.events, [&](const LiveEvent& event) {
        const LivePlayer* killer = match.at(event.killer);
        return event.kind == kind &&
               (event.owner != Team::unknown ? event.owner == other_team(by) : killer && killer->team == by);
    }));
}

std::string_view terrain_of(const LiveMatch& match) { return text_of(match.told()["gameData"]["mapTerrain"]); }

}

LiveAnswer kills(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    return question.say("score.kills", fmt::arg("own", kills_of(match, match.own_team)),
                        fmt::arg("enemy", kills_of(match, other_team(match.own_team))));
}

// By items, kills and towers: who leads in more of them is ahead.
LiveAnswer lead(const ScoreQuestion& question) {
    constexpr std::int64_t even_gold = 1000, even_kills = 3, even_towers = 1;
    const LiveMatch& match = question.match();
    const Team enemies = other_team(match.own_team);
    const auto own_kills = kills_of(match, match.own_team), their_kills = kills_of(match, enemies);
    const auto own_towers = count_taken(match, tower_fell, match.own_team),
               their_towers = count_taken(match, tower_fell, enemies);
    const std::int64_t gold = team_items_lead(item_prices_of(match), match).value_or(0);
    const auto side = [](std::int64_t lead, std::int64_t even) { return (lead > even) - (lead < -even); };
    const int sum = side(gold, even_gold) + side(difference(own_kills, their_kills), even_kills) +
                    side(difference(own_towers, their_towers), even_towers);
    std::vector<std::string> parts;
    if (std::abs(gold) > even_gold) parts.push_back(gold_text(question, gold));
    parts.push_back(question.text("score.kills", fmt::arg("own", own_kills), fmt::arg("enemy", their_kills)));
    parts.push_back(question.text("score.towers.short", fmt::arg("own", own_towers), fmt::arg("enemy", their_towers)));
    return question.say(sum > 0   ? "score.lead.ahead"
                        : sum < 0 ? "score.lead.behind"
                                  : "score.lead.even",
                        fmt::arg("list", question.list(parts)));
}

LiveAnswer dragons(const ScoreQuestion& question) {
    constexpr int soul = 4;
    const ObjectiveTimerSet set = objective_timers(question.match(), question.context.game_time);
    LiveAnswer answer =
        question.say("score.dragons", fmt::arg("own", set.own_dragons), fmt::arg("enemy", set.enemy_dragons));
    for (const auto& [count, whose] : {std::pair(set.own_dragons, "ours"), {set.enemy_dragons, "theirs"}}) {
        if (count < soul - 1 || std::max(set.own_dragons, set.enemy_dragons) > count) continue;
        const std::string key = fmt::format("score.dragons.{}.{}", count >= soul ? "soul" : "point", whose);
        return answer_with_detail(std::move(answer), question.text(key));
    }
    return answer;
}

LiveAnswer next_dragon(const ScoreQuestion& question) {
    const ObjectiveTimerSet set = objective_timers(question.match(), question.context.game_time);
    const ObjectiveTimer* next = set.find("dragon", question.context.game_time);
    if (next && next->objective == "elder") return question.say("score.next_dragon.elder");
    const auto kind = find_native_text(question.locale, fmt::format("dragon_kind.{}", terrain_of(question.match())));
    return kind ? question.say("score.next_dragon.known", fmt::arg("kind", *kind))
                : question.say("score.next_dragon.unknown");
}

LiveAnswer towers(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    return question.say("score.towers", fmt::arg("own", count_taken(match, tower_fell, match.own_team)),
                        fmt::arg("enemy", count_taken(match, tower_fell, other_team(match.own_team))));
}

LiveAnswer grubs(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    constexpr auto kind = LiveEvent::Kind::grub_killed;
    return question.say("score.grubs", fmt::arg("own", count_taken(match, kind, match.own_team)),
                        fmt::arg("enemy", count_taken(match, kind, other_team(match.own_team))));
}

namespace {

LiveAnswer extreme(const ScoreQuestion& question, std::string_view which, double sign) {
    const LivePlayer* found = nullptr;
    auto team = question.match().of(question.team());
    const auto has_fought = [](const LivePlayer& player) {
        return player.scores.kills.value_or(0) + player.scores.deaths.value_or(0) > 0;
    };
    if (std::ranges::none_of(team, has_fought)) return question.say("score.nobody_stands_out");
    for (const LivePlayer& player : team)
        if (!found || sign * player_power_score(player) > sign * player_power_score(*found)) found = &player;
    if (!found) return unsupported_question_answer(question.locale);
    const bool is_me = found == question.match().me();
    // Somebody with a kill and no death may still be the weakest: what he has is what tells.
    const std::string why = question.text(
        sign > 0 ? "score.extreme.kills" : "score.extreme.items", fmt::arg("kills", found->scores.kills.value_or(0)),
        fmt::arg("deaths", found->scores.deaths.value_or(0)), fmt::arg("assists", found->scores.assists.value_or(0)),
        fmt::arg("level", found->level.value_or(1)),
        fmt::arg("gold", items_worth(item_prices_of(question.match()), *found).value_or(0)));
    return question.say(is_me ? "score.you_are" : question.of_side(fmt::format("score.{}", which)),
                        fmt::arg("name", question.name_of(*found)), fmt::arg("why", why));
}

}

LiveAnswer strongest(const ScoreQuestion& question) { return extreme(question, "strongest", 1); }
LiveAnswer weakest(const ScoreQuestion& question) { return extreme(question, "weakest", -1); }

LiveAnswer lanes(const ScoreQuestion& question) {
    constexpr std::int64_t even = 300, unit = 50;
    const LiveMatch& match = question.match();
    const ItemPrices prices = item_prices_of(match);
    std::vector<std::string> told;
    for (const std::string_view lane : {"top", "mid", "bot"}) {
        std::int64_t gold = 0;
        for (const std::string_view role : lane_role_codes(lane)) {
            const LivePlayer *own = match.ally_in(match_role_named(role)),
                             *enemy = match.enemy_in(match_role_named(role));
            if (own && enemy) gold += items_worth(prices, *own).value_or(0) - items_worth(prices, *enemy).value_or(0);
        }
        told.push_back(question.text(std::abs(gold) < even ? "score.lane.even"
                                     : gold > 0            ? "score.lane.ahead"
                                                           : "score.lane.behind",
                                     fmt::arg("lane", ascii_lower(lane_phrase(lane, question.locale))),
                                     fmt::arg("gold", (std::abs(gold) + unit / 2) / unit * unit)));
    }
    return question.say("score.lanes", fmt::arg("list", question.list(told)));
}

LiveAnswer missing(const ScoreQuestion& question) {
    // "Are they doing Baron?" while there is none
    if (const auto monster = question.plan["objective"].as_text()) {
        const LiveAnswer timer = answer_objective_timer(question.context, *monster, question.locale);
        if (timer.evidence["etaS"].as_f64().value_or(0) > 0)
            return question.say("score.missing.no_monster", fmt::arg("timer", timer.conclusion));
    }
    std::vector<std::string> unseen;
    for (const Json& player : question.facts["players"].items()) {
        if (player["side"].as_text() != "enemy" || player["dead"].as_bool() == true || player["observed"].is_object())
            continue;
        const std::string name = champion_in(player, question.locale).value_or("");
        const Json& last = latest_sighting(player);
        const auto age = last["ageSec"].as_f64();
        unseen.push_back(age ? question.text("score.missing.entry", fmt::arg("name", name),
                                             fmt::arg("region", region_in(text_of(last["region"]), question.locale)),
                                             fmt::arg("time", timing_phrase(*age, question.locale)))
                             : name);
    }
    if (unseen.empty()) return question.say("score.missing.none");
    return question.say("score.missing", fmt::arg("count", unseen.size()),
                        fmt::arg("are", unseen.size() == 1 ? "is" : "are"), fmt::arg("list", question.list(unseen)));
}

}
