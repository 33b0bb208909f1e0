#include "coach/reminders/conditions/event_conditions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

namespace {

bool structure_passes(const Json& condition, const Json& event, std::string_view own_team) {
    if (!condition.contains("structureTeam") && !condition.contains("structureLane") &&
        !condition.contains("turretTier"))
        return true;
    const auto structure = building_of(event);
    auto fits = [&](const char* key, std::string_view value) {
        return !condition.contains(key) || text_of(condition[key]) == value;
    };
    return structure && fits("structureTeam", structure->team == own_team ? "my" : "enemy") &&
           fits("structureLane", structure->lane) && fits("turretTier", structure->tier);
}

bool evaluate_event_condition(const Json& condition, const Json& event, const EventActors& actors) {
    if (const auto dragon = condition["dragonType"].as_text();
        dragon && !text_eq_ignore_case(*dragon, text_of(event["DragonType"])))
        return false;
    if (condition.contains("byTeam")) {
        const std::string_view team = acting_team(event, actors.players);
        if (!is_side(team) || (text_of(condition["byTeam"]) == "my") != (team == actors.own_team)) return false;
    }
    return structure_passes(condition, event, actors.own_team);
}

bool was_actor(const Json& event, std::span<const Json* const> actors) {
    const std::string_view killer = text_of(event["KillerName"]);
    return !killer.empty() && std::ranges::any_of(actors, [&](const Json* player) {
        return text_of((*player)["summonerName"]) == killer || text_of((*player)["riotId"]) == killer ||
               text_of((*player)["riotIdGameName"]) == killer;
    });
}

}

std::optional<double> latest_event_id(std::span<const Json> events) {
    std::optional<double> latest;
    for (const Json& event : events)
        if (const auto id = event["EventID"].as_f64(); id && (!latest || *id > *latest)) latest = id;
    return latest;
}

const Json* find_matching_event(EventCursor cursor, std::span<const Json> events, const Json& condition,
                                const EventActors& actors) {
    for (const Json& event : events) {
        const auto id = event["EventID"].as_f64();
        if (id && *id > cursor.id && event["EventTime"].as_f64().value_or(cursor.since) >= cursor.since &&
            event["EventName"] == condition["event"] && evaluate_event_condition(condition, event, actors) &&
            (condition["actorFilter"].as_bool() == false || was_actor(event, actors.actors)))
            return &event;
    }
    return nullptr;
}

std::string event_key(const Json& event) {
    const auto structure = building_of(event);
    const Json& actor = event[text_of(event["EventName"]) == "Ace" ? "AcingTeam" : "KillerName"];
    return fmt::format("event:{}:{}:{}:{}", event["EventName"].to_text(), text_of(actor),
                       structure ? fmt::format("{} {} {}", structure->team, structure->lane, structure->tier) : "",
                       event["EventID"].to_text());
}

std::string_view acting_team(const Json& event, std::span<const Json> players) {
    if (text_of(event["EventName"]) == "Ace") return text_of(event["AcingTeam"]);
    const Json* killer = find_player_by_name(text_of(event["KillerName"]), players);
    return killer ? text_of((*killer)["team"]) : std::string_view();
}

std::optional<DragonsTaken> dragons_taken(const Json& snapshot, std::string_view own_team) {
    if (!snapshot["allPlayers"].is_array() || !snapshot["events"]["Events"].is_array()) return {};
    DragonsTaken taken;
    for (const Json& event : snapshot_events(snapshot)) {
        if (text_of(event["EventName"]) != "DragonKill" || text_of(event["DragonType"]) == "Elder") continue;
        const std::string_view team = acting_team(event, snapshot_all_players(snapshot));
        if (!is_side(team)) return {};
        ++(team == own_team ? taken.mine : taken.theirs);
    }
    return taken;
}

}
