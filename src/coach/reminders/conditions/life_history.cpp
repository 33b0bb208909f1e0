#include "coach/reminders/conditions/life_history.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/respawn.hpp"
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

namespace {

std::optional<std::uint64_t> observed_level(const Json& player) {
    const auto level = player["level"].as_u64();
    const bool is_known = player["observed"]["level"].as_bool() != false && level && *level >= 1 && *level <= 18;
    return is_known ? level : std::nullopt;
}

void note_life(LifeHistory& history, const Json& snapshot, const Json& player, double game_time) {
    const std::string id = player_identity(player);
    const auto level = observed_level(player);
    if (id.empty() || !level) return;
    if (player["isDead"].as_bool() == false) {
        history.alive.insert_or_assign(id, LifeHistory::Seen{*level, game_time});
        history.deaths.erase(id);
        return;
    }
    const auto died_at = latest_death(snapshot, player);
    const auto known = history.deaths.find(id);
    if (!died_at || (known != history.deaths.end() && known->second.at == *died_at)) return;
    history.deaths.erase(id);
    // Who has risen a level since he was last seen alive may have done so before he died, or by it.
    const auto alive = history.alive.find(id);
    if (alive != history.alive.end() && alive->second.level == *level && alive->second.at <= *died_at)
        history.deaths.insert_or_assign(id, LifeHistory::Seen{*level, *died_at});
}

}

void update_life_history(LifeHistory& history, const ConditionContext& context) {
    const double game_time = context.player.game_time;
    if (history.game_time == game_time) return;
    if (history.game_time > game_time) history = {};
    history.game_time = game_time;
    if (!context.player.alive) return;

    const Json& snapshot = context.pass.snapshot;
    const auto players = snapshot_all_players(snapshot);
    const auto is_gone = [&](const auto& entry) {
        return std::ranges::find(players, entry.first, player_identity) == players.end();
    };
    std::erase_if(history.alive, is_gone);
    std::erase_if(history.deaths, is_gone);
    for (const Json& player : players) note_life(history, snapshot, player, game_time);
}

std::string player_identity(const Json& player) {
    for (const char* field : {"riotId", "summonerName"})
        if (const auto name = player[field].as_text(); name && !trim(*name).empty()) return to_lower(*name);
    return {};
}

std::optional<double> latest_death(const Json& snapshot, const Json& player) {
    const auto players = snapshot_all_players(snapshot);
    const auto game_time = snapshot_game_time(snapshot);
    std::optional<double> latest;
    for (const Json& event : snapshot_events(snapshot)) {
        if (text_of(event["EventName"]) != "ChampionKill") continue;
        const auto time = event["EventTime"].as_f64();
        if (time && *time >= 0 && game_time && *time <= *game_time &&
            denotes_player(text_of(event["VictimName"]), player, players))
            latest = std::max(latest.value_or(0), *time);
    }
    return latest;
}

std::optional<double> estimated_respawn_seconds(const Json& snapshot, const Json& evidence, const Json& player,
                                                const LifeHistory& history) {
    const Json& runtime = evidence["lcuRuntime"];
    const Json* queue = first_member(runtime["activeQueue"], {"id", "queueId"});
    const auto queue_id = queue ? queue->as_u64() : std::nullopt;
    const auto version = runtime["gameVersion"].as_text();
    const auto game_time = snapshot_game_time(snapshot);
    const auto death = history.deaths.find(player_identity(player));
    if (!is_classic_match(snapshot) || !version || !queue_id || !game_time || death == history.deaths.end() ||
        latest_death(snapshot, player) != death->second.at)
        return {};
    // Akshan brings his team's dead back early.
    const bool may_rise_early = std::ranges::any_of(snapshot_all_players(snapshot), [&](const Json& each) {
        return each["team"] == player["team"] && player_champion_key(each) == "akshan";
    });
    const auto length = respawn_formula_seconds({death->second.level, death->second.at}, *version, *queue_id);
    if (may_rise_early || !length) return {};
    const double left = death->second.at + *length - *game_time;
    return left > 0 ? std::optional(left) : std::nullopt;
}

}
