/*
 * Answers conditions about the map and the match around the player: whether an ally is in an area,
 * whether the player carries his team, how a great monster's timer stands, and whether much is at
 * stake. Each works on its own from the context. What can't be known is kept apart from a no,
 * which is given only when the known facts rule the condition out.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/great_monsters.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"
#include "coach/reminders/conditions/objective_spawns.hpp"
#include "coach/reminders/conditions/positions.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

ConditionAnswer holds::area(std::string_view position, const Json& condition, const ConditionContext& context) {
    return {ally_is_in_area(position, text_of(condition["area"]), context)};
}

// Whether the player is one of the two richest of his team. Whoever can't be valued may be richer.
ConditionAnswer holds::self_carry(const ConditionContext& context) {
    constexpr int carries = 2, teammates = 4;
    if (context.pass.role != MatchRole::adc && context.pass.role != MatchRole::mid) return {Truth::no};
    const ItemPrices prices = item_prices_of(context.pass.match);
    const auto own = lasting_items_worth(prices, context.player.me);
    if (!own) return {};
    int known = 0, unpriced = 0, rank = 1;
    for (const LivePlayer& player : context.pass.match.allies()) {
        // He is told apart by address, so `me` has to be the very entry in the match's list.
        if (&player == &context.player.me) continue;
        ++known;
        const auto worth = lasting_items_worth(prices, player);
        unpriced += !worth;
        rank += worth && *worth > *own;
    }
    // Teammates absent from the list count as unpriced too.
    unpriced += std::max(teammates - known, 0);
    // The rank counts those known to be richer, and the unpriced could all be richer as well. With
    // one richer and one unpriced teammate, rank 2 could become 3: unknown. Rank 3 is a no,
    // whatever the others have.
    ConditionAnswer answer{rank + unpriced <= carries ? Truth::yes : rank <= carries ? Truth::unknown : Truth::no};
    if (unpriced == 0) answer.facts.set("my_gold_rank", rank);
    return answer;
}

ConditionAnswer holds::objective_state(const Json& condition, const ConditionContext& context) {
    const std::string_view objective = text_of(condition["objective"]), state = text_of(condition["state"]);
    if (!next_spawn("baron", context)) return {};
    const double now = context.player.game_time;
    if (objective == "herald" && now >= great_monsters::herald.leaves) return {Truth::no};
    // The one dragon's timer also stands for the elder's.
    const auto spawn = next_spawn(objective == "elder" ? "dragon" : objective, context);
    // The timer may belong to another objective, such as the ordinary dragon when the elder is
    // asked for. Then it is a no, but for anything except the herald only if the dragons taken are
    // known.
    if (!spawn || spawn->objective != objective)
        return {objective == "herald" || dragons_taken(context.pass.match) ? Truth::no : Truth::unknown};
    const double spawn_in = spawn->at - now;
    // With a spawn at 1200 and a value of 30, the state other than "up" holds from 1170 until just
    // before 1200; from 1200 on it is "up".
    const bool holds = state == "up" ? spawn_in <= 0 : spawn_in > 0 && spawn_in <= number_of(condition, "value");
    if (!holds) return {Truth::no};
    Json facts = Json::object({{"objective", objective}, {"state", state}});
    if (state != "up") facts.set("spawnIn", spawn_in);
    return {Truth::yes, Json::object({{"objective_state", std::move(facts)}})};
}

// Whether a lost fight would cost more than usual
ConditionAnswer holds::stakes(const ConditionContext& context) {
    constexpr double soon = 60;
    const auto baron = next_spawn("baron", context), dragon = next_spawn("dragon", context);
    const auto dragons = dragons_taken(context.pass.match);
    const Truth open_base = base_structure_down(buildings_of(context.pass.match), context.player.team);
    auto is_soon = [&](const std::optional<ObjectiveSpawn>& spawn) {
        // Also true for what has already spawned, as the difference is then negative.
        return spawn && spawn->at - context.player.game_time <= soon;
    };
    auto because = [](std::string_view reason) {
        return ConditionAnswer{Truth::yes, Json::object({{"stakes_reason", reason}})};
    };
    // The first reason that applies is the one told, so the order is a ranking.
    if (is_soon(baron)) return because("baron");
    if (is_soon(dragon) && dragon->objective == "elder") return because("elder");
    if (is_soon(dragon) && dragons && std::max(dragons->mine, dragons->theirs) >= great_monsters::soul_point)
        return because("soul_point");
    if (open_base == Truth::yes) return because("highground");
    // A no needs all three to be known; otherwise a reason may have gone unnoticed.
    return {baron && dragons && open_base == Truth::no ? Truth::no : Truth::unknown};
}

}
