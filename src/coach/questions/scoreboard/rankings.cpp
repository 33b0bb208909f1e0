/*
 * Answers questions that compare the players of a match: who leads in a measure, why somebody is
 * behind, who can stand up to an enemy and whose damage hurts. For rankings, amount_of gives one
 * number per player or nothing, leaders_of widens the top to those who can't be told apart, and
 * told_amount puts the result into words. Some answers build on others: damage is answered through
 * gold, while rival and hurts hand comparison a fresh plan with two player ids. Players are told
 * apart by address, so their pointers have to come from the question's own match.
 */
#include "coach/questions/scoreboard/rankings.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/damage_kinds.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/scoreboard/player_scores.hpp"
#include "coach/questions/scoreboard/team_scores.hpp"
#include "coach/reminders/conditions/life_history.hpp"

namespace tarnivel::coach::scores {

namespace {

// Told gold goes through to_nearest with this step, since the sums are estimates. Comparisons use
// the unrounded numbers.
constexpr std::int64_t gold_unit = 50;

// A missing count of kills or assists adds zero, so the sum exists even where the game gave
// nothing.
std::uint64_t takedowns(const LivePlayer& player) {
    return player.scores.kills.value_or(0) + player.scores.assists.value_or(0);
}
// In percent of his team's kills; nothing before the first one
std::optional<double> kill_part(const LiveMatch& match, const LivePlayer& player) {
    // Zero kills would mean a division by zero, hence the empty result. With 3 kills and 4 assists
    // out of 10 team kills the part is 70.
    const std::uint64_t kills = team_kills(match, player.team);
    return kills > 0 ? std::optional(100.0 * static_cast<double>(takedowns(player)) / static_cast<double>(kills))
                     : std::nullopt;
}

// Keeps a missing count missing instead of making it 0, so that ranking leaves the player out
// rather than putting him last.
std::optional<double> number(std::optional<std::uint64_t> count) {
    return count ? std::optional(static_cast<double>(*count)) : std::nullopt;
}

// The number that a measure is ranked by. The order of the checks matters: the player's own health
// has to be caught before the general line for figures, which works for everybody. A measure that
// no check knows ends up as wards.
std::optional<double> amount_of(const LiveMatch& match, const LivePlayer& player, std::string_view measure) {
    const auto& scores = player.scores;
    if (measure == "gold") return earned_gold(item_prices_of(match), player);
    if (measure == "participation") return kill_part(match, player);
    if (measure == "level") return number(player.level);
    // For the player himself the match holds the real maximum; everybody else's health comes from
    // figure_of.
    if (measure == "health" && &player == match.me()) return match.own.max_health;
    if (one_of(measure, {"armor", "magic_resist", "health"})) return figure_of(match, player, measure);
    // Deaths count as at least 1, so 5 kills and 3 assists without a death give 8 and not a
    // division by zero.
    if (measure == "kda")
        return static_cast<double>(takedowns(player)) /
               static_cast<double>(std::max<std::uint64_t>(scores.deaths.value_or(0), 1));
    return measure == "creeps"    ? number(scores.creeps)
           : measure == "kills"   ? number(scores.kills)
           : measure == "deaths"  ? number(scores.deaths)
           : measure == "assists" ? number(scores.assists)
                                  : scores.wards;
}

// "160 creeps"; of gold what the items are worth, as nobody sees what isn't spent
std::string told_amount(const ScoreQuestion& question, const LivePlayers& players) {
    // Needs at least one player, as both front() and minmax read the first element. Several
    // players share one text, so differing amounts become a range from least to most.
    const LiveMatch& match = question.match();
    const std::string_view measure = text_of(question.plan["measure"]);
    // This ratio is told through why_strong, and for the first player alone, however many are
    // passed.
    if (measure == "kda") return why_strong(question, *players.front(), "score.extreme.kills");
    std::vector<std::int64_t> amounts;
    // Gold is ranked by what was earned but told by what the items are worth. Missing values
    // become 0 here, so callers sort out unknown items and amounts beforehand.
    for (const LivePlayer* player : players)
        amounts.push_back(measure == "gold"
                              ? to_nearest(gold_unit, items_worth(item_prices_of(match), *player).value_or(0))
                              : rounded_i64(amount_of(match, *player, measure).value_or(0)));
    // With 150 and 160 the text gets the range, with 160 twice the plain number. The plural
    // follows the larger one.
    const auto [least, most] = std::ranges::minmax(amounts);
    return question.text(fmt::format("score.amount.{}", measure),
                         fmt::arg("count", least == most ? std::to_string(most)
                                                         : question.text("score.range", fmt::arg("least", least),
                                                                         fmt::arg("most", most))),
                         fmt::arg("s", most == 1 ? "" : "s"));
}

using Ranked = std::vector<std::pair<double, const LivePlayer*>>;  // the first has the least number

// Whoever is alike with the first. Nobody sees what isn't spent: who has nearly as much gold may have more, and who
// has items for as much as one of these can't be told to have less.
LivePlayers leaders_of(const ScoreQuestion& question, const Ranked& ranked, double sign) {
    // Share of the first one's gold within which somebody still counts as level with him.
    constexpr double nearly = 0.07;
    const bool is_gold = question.plan["measure"] == Json("gold");
    // The numbers in ranked carry a flipped sign when the most is asked for, so the margin takes
    // the absolute value. With 10000 earned by the first the margin is 700, and whoever has 9300
    // or more is level with him. For other measures it is 0 and just exact ties count.
    const double first = ranked.front().first, margin = is_gold ? nearly * std::abs(first) : 0;
    const ItemPrices prices = item_prices_of(question.match());
    // The sign turns the comparison for "least": there a larger result means cheaper items, so one
    // test serves both directions.
    const auto items_of = [&](const auto& one) {
        return sign * static_cast<double>(items_worth(prices, *one.second).value_or(0));
    };
    // First pass: the weakest items among those within the margin. This has to be finished before
    // the second pass, which measures everybody against it.
    double least = std::numeric_limits<double>::infinity();
    for (const auto& one : ranked)
        if (one.first - first <= margin) least = std::min(least, items_of(one));
    LivePlayers leaders;
    // Second pass. Say three players earned 10000, 9500 and 9000 and have items for 8000, 7000 and
    // 7200. The third is outside the margin of 700, but his items beat the 7000 of the second, so
    // he is a leader too. The order of the ranking is kept.
    for (const auto& one : ranked)
        if (one.first - first <= margin || (is_gold && items_of(one) >= least)) leaders.push_back(one.second);
    return leaders;
}

}

// Takes one of three ways: the amount of a named player, the player's own place, or the leaders.
// Only the last two need the sorted list.
LiveAnswer ranking(const ScoreQuestion& question) {
    // Nobody sees how much damage somebody has dealt; what he can deal goes with his gold.
    if (question.plan["measure"] == Json("damage")) {
        // The plan is copied with gold as its measure and asked again. As the copy no longer says
        // "damage", this goes one step deep and no further.
        Json plan = question.plan;
        plan.set("measure", "gold");
        const ScoreQuestion instead{question.context, question.facts, plan, question.locale};
        const LiveAnswer known = question.enemy() ? comparison(instead) : ranking(instead);
        return question.say("score.ranking.no_damage", fmt::arg("gold", known.conclusion));
    }
    constexpr std::size_t most_names = 3;
    const LiveMatch& match = question.match();
    const std::string_view measure = text_of(question.plan["measure"]);
    const LivePlayer *named = question.named(),
                     *rival = named ? match.in_role(other_team(named->team), named->role) : nullptr;
    const ItemPrices prices = item_prices_of(match);
    const auto has_unknown_items = [&](const LivePlayer& player) { return !items_worth(prices, player); };
    // One player whose items have no known price spoils the whole ranking: told_amount would count
    // him as 0 and leaders_of would compare against that 0.
    if (measure == "gold" && std::ranges::any_of(match.players, has_unknown_items))
        return question.say("score.unknown");
    // With a name there is nothing to rank. Whether his amount is good shows best beside that of
    // his opponent in the same role, which is added for that wish if there is one.
    if (named) {
        LiveAnswer answer = question.say(named == match.me() ? "score.ranking.own" : "score.ranking",
                                         fmt::arg("name", question.name_of(*named)),
                                         fmt::arg("amount", told_amount(question, {named})));
        if (question.plan["wish"] != Json("good") || !rival) return answer;
        return answer_with_second(std::move(answer),
                                  question.text("score.ranking", fmt::arg("name", question.name_of(*rival)),
                                                fmt::arg("amount", told_amount(question, {rival}))));
    }
    // Amounts are stored as -sign * amount, so the sought player comes first in ascending order
    // either way. For the most, 160 and 120 creeps become -160 and -120; for the least they stay
    // 160 and 120.
    const double sign = question.plan["wish"] == Json("least") ? -1 : 1;
    Ranked ranked;
    for (const LivePlayer& player : match.players)
        if (const auto amount = amount_of(match, player, measure);
            amount && (!question.plan["side"].is_text() || player.team == question.team()))
            ranked.emplace_back(-sign * *amount, &player);
    // The sort is stable, so players with equal amounts keep the order of the match.
    std::ranges::stable_sort(ranked, {}, &std::pair<double, const LivePlayer*>::first);
    // The check for empty has to come first, as front() and back() need an element. In a sorted
    // list, equal ends mean that all are equal.
    if (ranked.empty() || ranked.front().first == ranked.back().first) return question.say("score.nobody_stands_out");

    const LivePlayer *me = match.me(), *first = ranked.front().second;
    // Not found if the player is unknown, has no amount or isn't on the side asked about. The uses
    // of me below rely on this check, since me may be null.
    const auto own = std::ranges::find(ranked, me, &std::pair<double, const LivePlayer*>::second);
    if (question.plan["wish"] == Json("place") && own != ranked.end()) {
        // Counts who is strictly ahead, so ties share a place: with 160, 150, 150 and 120 creeps
        // both players with 150 are second.
        const auto before = std::ranges::count_if(ranked, [&](const auto& one) { return one.first < own->first; });
        // The yes or no depends on what was asked: being last holds for everybody level with the
        // end of the list, being first for everybody with nobody ahead.
        LiveAnswer place =
            question.say(before == 0 ? "score.ranking.first" : "score.ranking.place", fmt::arg("place", before + 1),
                         fmt::arg("count", ranked.size()), fmt::arg("amount", told_amount(question, {me})),
                         fmt::arg("name", question.name_of(*first)), fmt::arg("top", told_amount(question, {first})));
        // "Am I the lowest level?"
        place.affirms = question.plan["isLast"] == Json(true) ? own->first == ranked.back().first : before == 0;
        return place;
    }
    const LivePlayers leaders = leaders_of(question, ranked, sign);
    const std::string top = told_amount(question, leaders);
    // More than three names are too many to tell, so their number stands in for them.
    if (leaders.size() > most_names)
        return question.say("score.ranking.many", fmt::arg("count", leaders.size()), fmt::arg("amount", top));
    std::vector<std::string> names;
    for (const LivePlayer* player : leaders) names.push_back(question.called_within(*player));
    LiveAnswer answer = question.say("score.ranking", fmt::arg("name", question.list(names)), fmt::arg("amount", top));
    // The player's own amount is added just when he was ranked and isn't a leader. If he wasn't
    // ranked, this counts as being among them, which also keeps a null me out of told_amount.
    const bool is_among_them = own == ranked.end() || std::ranges::find(leaders, me) != leaders.end();
    return is_among_them
               ? answer
               : answer_with_detail(std::move(answer), question.text("score.ranking.own",
                                                                     fmt::arg("amount", told_amount(question, {me}))));
}

LiveAnswer participation(const ScoreQuestion& question) {
    const LivePlayer* player = question.named() ? question.named() : question.match().me();
    // Without a player or a team kill there is no part, and the return below it comes before
    // player is dereferenced.
    const auto part = player ? kill_part(question.match(), *player) : std::nullopt;
    if (!part) return question.say("score.participation.none");
    return question.say(player == question.match().me() ? "score.participation" : "score.participation.his",
                        fmt::arg("name", question.name_of(*player)), fmt::arg("percent", rounded_i64(*part)),
                        fmt::arg("part", takedowns(*player)),
                        fmt::arg("kills", team_kills(question.match(), player->team)));
}

namespace {

// One of the player's team and his opponent, as far as he is behind
struct Gap {
    // Both point to players held elsewhere. The numbers below are the enemy's minus the own
    // player's, so positive means that the own player is behind.
    const LivePlayer *own, *enemy;
    std::int64_t gold = 0, levels = 0;
    // A level weighs as much as 250 gold, which puts both on one scale: 200 gold and one level
    // behind make 450.
    std::int64_t worth() const { return gold + 250 * levels; }
};

std::vector<Gap> gaps_in(const LiveMatch& match, std::string_view lane, const LivePlayer* named) {
    // Least worth for a gap to be told. One level alone, at 250, falls short of it; with 50 gold
    // more it is enough.
    constexpr std::int64_t clear = 300;
    const ItemPrices prices = item_prices_of(match);
    std::vector<Gap> gaps;
    for (const LivePlayer& own : match.allies()) {
        const LivePlayer* enemy = match.enemy_in(own.role);
        // The name may belong to either side, as both belong to the same pair. Without a name each
        // pair is considered.
        const bool is_asked = !named || named == &own || named == enemy;
        // Roles without an opponent are skipped before enemy is dereferenced below. An empty lane
        // stands for all lanes.
        if (!enemy || !is_asked || (!lane.empty() && role_lane_word(own.role) != lane)) continue;
        const Gap gap{
            &own, enemy, static_cast<std::int64_t>(earned_gold(prices, *enemy) - earned_gold(prices, own)),
            static_cast<std::int64_t>(enemy->level.value_or(0)) - static_cast<std::int64_t>(own.level.value_or(0))};
        if (gap.worth() >= clear) gaps.push_back(gap);
    }
    // Largest first, as reason takes its gaps from the front.
    std::ranges::sort(gaps, std::greater{}, &Gap::worth);
    return gaps;
}

std::string told_gap(const ScoreQuestion& question, const Gap& gap) {
    std::vector<std::string> parts;
    // Gold is left out when he is ahead in it or the rounded amount is 0. The parts still can't be
    // empty for a gap from gaps_in: without gold to tell, it takes levels to reach 300.
    if (const std::int64_t gold = to_nearest(gold_unit, gap.gold); gold > 0)
        parts.push_back(question.text("score.reason.gold", fmt::arg("count", gold)));
    if (gap.levels > 0)
        parts.push_back(question.text("score.reason.levels", fmt::arg("count", gap.levels),
                                      fmt::arg("s", gap.levels == 1 ? "" : "s")));
    return question.text(gap.own == question.match().me() ? "score.reason.you" : "score.reason.he",
                         fmt::arg("own", question.name_of(*gap.own)), fmt::arg("enemy", question.name_of(*gap.enemy)),
                         fmt::arg("parts", join(parts, question.text("score.reason.and"))));
}

}

// Explains why the team, a lane or a named player is behind, with the current standing as the
// situation. Without a lane the standing is that of the whole team.
LiveAnswer reason(const ScoreQuestion& question) {
    constexpr std::size_t most = 2;
    const std::string_view lane = text_of(question.plan["lane"]);
    const LiveAnswer now = lane.empty() ? lead(question) : lanes(question);
    const std::int64_t gold = lane.empty() ? team_gold_lead(question.match()) : lane_lead(question.match(), lane);
    std::vector<std::string> told;
    // At most two gaps are told, which are the largest because the list comes sorted.
    for (const Gap& gap : gaps_in(question.match(), lane, question.named()))
        if (told.size() < most) told.push_back(told_gap(question, gap));
    // Somebody was named but no gap is clear, so his kill score answers instead.
    if (told.empty() && question.named()) return kill_score(question);
    // When ahead, single gaps explain nothing, so the standing alone is the answer. A named
    // player's gap is told even if his team leads.
    if (told.empty() || (gold > 0 && !question.named())) return now;
    LiveAnswer answer = question.say("score.reason", fmt::arg("list", question.list(told)));
    answer.situation = now.conclusion;
    return answer;
}

// Picks the strongest of the own team who is at hand and lets comparison tell how he stands
// against the enemy.
LiveAnswer rival(const ScoreQuestion& question) {
    const LiveMatch& match = question.match();
    const LivePlayer* enemy = question.enemy();
    const LivePlayer* best = strongest_of(at_hand(players_of(match, match.own_team), match), match);
    if (!enemy || !best) return question.say("score.unknown");
    // The results follow the order of the list: 0 is the team's best, 1 the enemy.
    const std::vector<double> strengths = gathered_strengths({best, enemy}, match);
    const Json plan = Json::object({{"allyRef", player_id(*best)}, {"targetRef", player_id(*enemy)}});
    const LiveAnswer now = comparison({question.context, question.facts, plan, question.locale});
    // He has to be strictly stronger. If even the best isn't, nobody is, and the comparison is
    // told as part of that answer.
    if (strengths[0] > strengths[1]) return now;
    return question.say("score.rival.nobody", fmt::arg("now", now.conclusion));
}

LiveAnswer hurts(const ScoreQuestion& question) {
    // Resistance from which the victim counts as well protected, and how many seconds a death
    // still counts as recent.
    constexpr double much = 90, recent = 180;
    const LiveMatch& match = question.match();
    const LivePlayer* victim = question.ally() ? question.ally() : match.me();
    const LiveEvent* death = victim ? latest_death(match, *victim) : nullptr;
    // A death up to 180 seconds old names the killer. The result may still be null, and then the
    // strongest enemy takes his place.
    const LivePlayer* killer =
        death && question.context.game_time - death->time <= recent ? match.at(death->killer) : nullptr;
    // The enemy asked about comes before the recent killer, and the killer before the strongest
    // enemy.
    const LivePlayer* enemy = question.enemy() ? question.enemy()
                              : killer         ? killer
                                               : strongest_of(players_of(match, other_team(match.own_team)), match);
    // His kind of damage decides which resistance matters. Without an enemy it stays unknown.
    const DamageKind kind = enemy ? damage_kind_of(*enemy) : DamageKind::unknown;
    const auto resistance = victim ? resistance_of(match, *victim, kind) : std::nullopt;
    // This check also guards the dereferences below: a known kind means there is an enemy, a
    // resistance means there is a victim.
    if (kind == DamageKind::unknown || !resistance) return question.say("score.unknown");
    // From 90 on the kind of damage no longer changes the text. That text also serves for friends,
    // so ".his" is added just below 90: a friend with 60 against magic gets
    // "score.hurts.magic.his".
    const std::string key = *resistance >= much         ? "score.hurts.strong"
                            : kind == DamageKind::magic ? "score.hurts.magic"
                                                        : "score.hurts.physical";
    const Json plan = Json::object({{"allyRef", player_id(*victim)}, {"targetRef", player_id(*enemy)}});
    return answer_with_second(
        question.say(victim == match.me() || *resistance >= much ? key : key + ".his",
                     fmt::arg("name", question.name_of(*enemy)), fmt::arg("friend", question.name_of(*victim)),
                     fmt::arg("score", why_strong(question, *enemy)), fmt::arg("amount", rounded_i64(*resistance))),
        comparison({question.context, question.facts, plan, question.locale}).conclusion);
}

LiveAnswer ultimates(const ScoreQuestion& question) {
    // Level at which a player counts as having his ultimate: at 5 he is listed as without, at 6 he
    // isn't.
    constexpr std::uint64_t first_rank = 6;
    std::vector<std::string> without;
    // A player of unknown level is taken as level 6 and so isn't listed.
    for (const LivePlayer& player : question.match().of(question.team()))
        if (player.level.value_or(first_rank) < first_rank) without.push_back(question.name_of(player));
    return without.empty() ? question.say(question.of_side("score.ultimates.all"))
                           : question.say("score.ultimates.without", fmt::arg("list", question.list(without)));
}

}
