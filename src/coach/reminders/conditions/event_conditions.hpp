#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Conditions about what has happened in the match: kills, monsters, buildings.
namespace tarnivel::coach {

std::optional<double> latest_event_id(std::span<const Json> events);

// The players that the condition may mean as the one who acted
struct EventActors {
    std::span<const Json> players;  // all of them
    std::string_view own_team;
    std::span<const Json* const> actors;
};
// The last event that was seen, and the game time from which others are news
struct EventCursor {
    double id = 0, since = 0;
};
// The first event after the cursor that the condition speaks of
const Json* find_matching_event(EventCursor cursor, std::span<const Json> events, const Json& condition,
                                const EventActors& actors);

std::string event_key(const Json& event);                                        // who did what, and to which building
std::string_view acting_team(const Json& event, std::span<const Json> players);  // empty when nobody's

// The dragons that each side has taken, without the elders; nothing when it can't be told whose one was
struct DragonsTaken {
    int mine = 0, theirs = 0;
};
std::optional<DragonsTaken> dragons_taken(const Json& snapshot, std::string_view own_team);

}
