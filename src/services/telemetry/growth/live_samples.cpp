/*
 * Turns a snapshot of the running game into one sample of a LiveRecord. take_live_sample first
 * asks for the game's time, whether a sample is due and whether the active player is the record's
 * own, then reads the players and after them the objectives. The record changes on the way too:
 * its roster learns roles, and seen_events remembers which kills were already taken.
 */
#include "services/telemetry/growth/live_samples.hpp"
#include <algorithm>
#include "base/game/match_fields.hpp"
#include "services/telemetry/growth/chances.hpp"
#include "services/telemetry/growth/match_binding.hpp"

namespace tarnivel::telemetry {

namespace {

Objective objective_of(const Json& event) {
    const std::string_view name = text_of(event["EventName"]);
    if (name == "DragonKill")
        return one_of(event["DragonType"], {"Elder", "ElderDragon"}) ? Objective::elder : Objective::dragon;
    if (one_of(name, {"HordeKill", "VoidgrubKill", "VoidMonsterKill"})) return Objective::grubs;
    if (name == "HeraldKill") return Objective::herald;
    return name == "BaronKill" ? Objective::baron : Objective::none;
}

// Repeats an id for each piece, so a stack of 2 gives it twice. A count is held between 1 and 6,
// which keeps an absurd number from filling the list.
std::vector<std::int64_t> item_pieces(const Json& items) {
    constexpr std::int64_t most_of_one = 6;
    std::vector<std::int64_t> pieces;
    for (const Json& item : items.items())
        if (const auto id = positive(json_integer(item["itemID"])))
            pieces.insert(pieces.end(),
                          static_cast<std::size_t>(
                              std::clamp<std::int64_t>(json_integer(item["count"]).value_or(1), 1, most_of_one)),
                          *id);
    return pieces;
}

// False when the player himself isn't among them
bool read_players(LiveRecord& record, const Json& players, LiveSample& sample) {
    constexpr std::int64_t most_minions = 2000;
    bool found_own = false;
    for (const Json& player : players.items()) {
        const std::int64_t team = live_team_id(player);
        // A team of 0 would make live_player_by_name() search both teams, so such a player is
        // skipped beforehand.
        const auto place = team ? live_player_by_name(record.roster, player_name_keys(player), team) : std::nullopt;
        if (!place) continue;
        record.roster[*place].observe_role(match_role_named(text_of(player["position"])));
        const Json& scores = player["scores"];
        if (const auto minions = json_integer(scores["creepScore"]); minions && *minions <= most_minions)
            sample.minions[*place] = *minions;
        if (*place != record.own_place) continue;
        found_own = true;
        sample.ward_score = scores["wardScore"].as_f64();
        sample.is_dead = player["isDead"].as_bool();
        sample.level = json_integer(player["level"]);
        sample.items = item_pieces(player["items"]);
    }
    return found_own;
}

void read_objectives(LiveRecord& record, const Json& events, LiveSample& sample) {
    constexpr std::int64_t ahead_ms = 250;
    for (const Json& event : events.items()) {
        const Objective objective = objective_of(event);
        const auto seconds = event["EventTime"].as_f64();
        if (objective == Objective::none || !seconds) continue;
        const std::int64_t at_ms = game_ms(*seconds);
        // An event more than 250 ms ahead of this sample is left for a later one; that test comes
        // before emplace(), so it isn't marked as seen yet. Without an EventID the time serves as
        // the id. A kill that is listed again later is dropped.
        if (at_ms > sample.at_ms + ahead_ms ||
            !record.seen_events.emplace(json_integer(event["EventID"]).value_or(at_ms), at_ms).second)
            continue;
        const auto killer = event_player(record.roster, event["KillerName"]);
        const bool is_stolen = event["Stolen"] == true || event["Stolen"] == "True";
        // A killer who isn't found in the roster leaves the kill with team 0.
        sample.objectives.push_back({at_ms, objective, killer ? record.roster[*killer].team : 0, is_stolen});
    }
}

}

std::optional<std::int64_t> snapshot_game_ms(const Json& snapshot) {
    constexpr double longest = 7200;
    const auto seconds = snapshot["gameData"]["gameTime"].as_f64();
    return seconds && *seconds >= 0 && *seconds < longest ? std::optional(game_ms(*seconds)) : std::nullopt;
}

// 2400 samples at least 1.5 seconds apart cover an hour or more. A time before the last sample
// isn't due either, which keeps the samples in order.
bool is_sample_due(const LiveRecord& record, std::int64_t now_ms) {
    constexpr std::size_t most = 2400;
    constexpr std::int64_t apart_ms = 1500;
    return record.samples.size() < most && (record.samples.empty() || now_ms - record.samples.back().at_ms >= apart_ms);
}

bool take_live_sample(LiveRecord& record, const Json& snapshot) {
    const auto now = snapshot_game_ms(snapshot);
    const Json& own = snapshot["activePlayer"];
    if (!now || !is_sample_due(record, *now) ||
        live_player_by_name(record.roster, player_name_keys(own)) != record.own_place)
        return false;
    LiveSample sample{.at_ms = *now};
    // Has to come before the objectives: once read_objectives() has marked kills as seen, giving
    // up the sample would lose them.
    if (!read_players(record, snapshot["allPlayers"], sample)) return false;
    const auto gold = own["currentGold"].as_f64(), health = own["championStats"]["currentHealth"].as_f64(),
               most_health = own["championStats"]["maxHealth"].as_f64();
    if (gold && *gold >= 0) sample.gold = gold;
    // 450 of 1800 health is 0.25. Without a positive maximum there is nothing to divide by, and
    // health stays unset.
    if (health && most_health && *most_health > 0) sample.health = std::clamp(*health / *most_health, 0.0, 1.0);
    read_objectives(record, snapshot["events"]["Events"], sample);
    record.samples.push_back(std::move(sample));
    return true;
}

}
