/*
 * Remembers at which level each player was last seen alive and at which he died, and reckons from
 * it how long he stays dead. `update_life_history` has to run as the match goes on, because a
 * level can only be tied to a death if the player was seen before it. `estimated_respawn_seconds`
 * then uses the recorded death, provided that it is still the player's latest one.
 */
#include "coach/reminders/conditions/life_history.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/game/respawn.hpp"
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

namespace {

void note_life(LifeHistory& history, const LiveMatch& match, const LivePlayer& player, double game_time) {
    constexpr std::uint64_t highest = 18;
    const std::uint64_t level = player.level.value_or(0);
    if (level < 1 || level > highest) return;
    // Only a definite false counts as alive; an unknown state goes on to the search for a death.
    if (player.dead == false) {
        history.alive.insert_or_assign(player.place, LifeHistory::Seen{level, game_time});
        history.deaths.erase(player.place);
        return;
    }
    const LiveEvent* death = latest_death(match, player);
    const auto known = history.deaths.find(player.place);
    // The same death keeps the level it was first recorded with, whatever the level is by now.
    if (!death || (known != history.deaths.end() && known->second.at == death->time)) return;
    history.deaths.erase(player.place);
    // Who has risen a level since he was last seen alive may have done so before he died, or by it.
    const auto alive = history.alive.find(player.place);
    // Seen alive at 600 with level 9 and killed at 601.5, still at 9, he is recorded. Seen alive
    // at 640, he can't be tied to a kill at 600.
    if (alive != history.alive.end() && alive->second.level == level && alive->second.at <= death->time)
        history.deaths.insert_or_assign(player.place, LifeHistory::Seen{level, death->time});
}

}

void update_life_history(LifeHistory& history, const ConditionContext& context) {
    const double game_time = context.player.game_time;
    if (history.game_time == game_time) return;
    // Time that runs backwards means another match, or an earlier point of it, so nothing known
    // still applies.
    if (history.game_time > game_time) history = {};
    history.game_time = game_time;
    if (!context.player.alive) return;
    const LiveMatch& match = context.pass.match;
    for (const LivePlayer& player : match.players) note_life(history, match, player, game_time);
}

const LiveEvent* latest_death(const LiveMatch& match, const LivePlayer& player) {
    // Relies on the events being in order of time: the first hit from the end is the latest.
    for (const LiveEvent& event : std::views::reverse(match.events))
        if (event.kind == LiveEvent::Kind::champion_kill && event.victim == player.place &&
            match.game_time >= event.time)
            return &event;
    return nullptr;
}

std::optional<double> estimated_respawn_seconds(const LiveMatch& match, const Json& evidence, const LivePlayer& player,
                                                const LifeHistory& history) {
    const Json& runtime = evidence["lcuRuntime"];
    const Json* queue = first_member(runtime["activeQueue"], {"id", "queueId"});
    const auto queue_id = queue ? queue->as_u64() : std::nullopt;
    const auto version = runtime["gameVersion"].as_text();
    const auto death = history.deaths.find(player.place);
    const LiveEvent* latest = latest_death(match, player);
    if (!match.is_classic() || !version || !queue_id || !match.game_time || death == history.deaths.end() || !latest ||
        latest->time != death->second.at)
        return {};
    // Akshan brings his team's dead back early.
    const bool may_rise_early =
        std::ranges::any_of(match.of(player.team), [](const LivePlayer& each) { return each.is_champion("akshan"); });
    const auto length = respawn_formula_seconds({death->second.level, death->second.at}, *version, *queue_id);
    if (may_rise_early || !length) return {};
    // Dead since 900 for 30 seconds, he has 18 left at 912. From 930 on there is no estimate,
    // rather than 0.
    const double left = death->second.at + *length - *match.game_time;
    return left > 0 ? std::optional(left) : std::nullopt;
}

}
