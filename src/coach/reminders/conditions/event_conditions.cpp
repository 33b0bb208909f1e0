/*
 * Searches the match's event list for what a condition describes, and derives from it who acted
 * and how many dragons each side has. An event is taken when it is news to the cursor, fits the
 * condition's fields and, unless the filter is off, was done by one of the given actors. Nothing
 * is remembered here: the caller brings the cursor.
 */
#include "coach/reminders/conditions/event_conditions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::coach {

namespace {

bool structure_passes(const Json& condition, const LiveEvent& event, const LiveMatch& match) {
    // Only a condition that names some part of a building demands one; the others pass at once.
    if (!condition.contains("structureTeam") && !condition.contains("structureLane") &&
        !condition.contains("turretTier"))
        return true;
    auto fits = [&](const char* key, std::string_view value) {
        // A key that the condition leaves out fits everything.
        return !condition.contains(key) || text_of(condition[key]) == value;
    };
    // The building is tested first, as the checks after it read its lane and tier.
    return event.building && fits("structureTeam", event.owner == match.own_team ? "my" : "enemy") &&
           fits("structureLane", event.building->lane) && fits("turretTier", event.building->tier);
}

// What a condition names, it names as the game does.
bool is_meant(const Json& condition, const LiveEvent& event, const LiveMatch& match) {
    const Json& record = *event.record;
    if (record["EventName"] != condition["event"]) return false;
    if (const auto dragon = condition["dragonType"].as_text();
        dragon && !text_eq_ignore_case(*dragon, text_of(record["DragonType"])))
        return false;
    if (condition.contains("byTeam")) {
        const Team team = acting_team(event, match);
        // An unknown team fits neither side. Words other than "my" count as the enemy.
        if (team == Team::unknown || (text_of(condition["byTeam"]) == "my") != (team == match.own_team)) return false;
    }
    return structure_passes(condition, event, match);
}

}

std::optional<double> latest_event_id(const LiveMatch& match) {
    std::optional<double> latest;
    for (const LiveEvent& event : match.events)
        if (event.id) latest = std::max(latest.value_or(0), static_cast<double>(*event.id));
    return latest;
}

const LiveEvent* find_matching_event(EventCursor cursor, const LiveMatch& match, const Json& condition,
                                     std::span<const LivePlayer* const> actors) {
    for (const LiveEvent& event : match.events) {
        // An event without an id is never news. The id must be greater than the cursor's, while
        // the time may equal it: with id 7 and since 300, event 8 at 300 counts.
        const bool is_news = event.id && static_cast<double>(*event.id) > cursor.id && event.time >= cursor.since;
        // Only an explicit false switches the filter off; a missing field still asks for the
        // actor.
        if (is_news && is_meant(condition, event, match) &&
            (condition["actorFilter"].as_bool() == false ||
             std::ranges::find(actors, match.at(event.killer)) != actors.end()))
            return &event;
    }
    return nullptr;
}

std::string event_key(const LiveEvent& event) {
    const Json& record = *event.record;
    // An ace is credited to a team, so it has no killer's name to use.
    const Json& actor = record[event.kind == LiveEvent::Kind::ace ? "AcingTeam" : "KillerName"];
    const auto& structure = event.building;
    // The event's id at the end keeps apart two like deeds of the same actor.
    return fmt::format("event:{}:{}:{}:{}", record["EventName"].to_text(), text_of(actor),
                       structure ? fmt::format("{} {} {}", structure->team, structure->lane, structure->tier) : "",
                       record["EventID"].to_text());
}

Team acting_team(const LiveEvent& event, const LiveMatch& match) {
    if (event.kind == LiveEvent::Kind::ace) return team_named(text_of((*event.record)["AcingTeam"]));
    const LivePlayer* killer = match.at(event.killer);
    return killer ? killer->team : Team::unknown;
}

std::optional<DragonsTaken> dragons_taken(const LiveMatch& match) {
    if (match.players.empty() || !match.tells_events) return {};
    DragonsTaken taken;
    for (const LiveEvent& event : match.events) {
        if (event.kind != LiveEvent::Kind::dragon_killed || event.is_elder == true) continue;
        const LivePlayer* killer = match.at(event.killer);
        // One dragon of unknown owner voids the whole count, since a difference built on the rest
        // could be wrong.
        if (!killer || killer->team == Team::unknown) return {};
        ++(match.is_ally(*killer) ? taken.mine : taken.theirs);
    }
    return taken;
}

}
