#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"

// Conditions about what has happened in the match: kills, monsters, buildings.
namespace tarnivel::coach {

std::optional<double> latest_event_id(const LiveMatch& match);

// The last event that was seen, and the game time from which others are news
struct EventCursor {
    double id = 0, since = 0;
};
// The first event after the cursor that the condition speaks of. The actors are those whom it may mean as the one who
// acted.
const LiveEvent* find_matching_event(EventCursor cursor, const LiveMatch& match, const Json& condition,
                                     std::span<const LivePlayer* const> actors);

std::string event_key(const LiveEvent& event);  // who did what, and to which building
Team acting_team(const LiveEvent& event, const LiveMatch& match);

// The dragons that each side has taken, without the elders; nothing when it can't be told whose one was
struct DragonsTaken {
    int mine = 0, theirs = 0;
};
std::optional<DragonsTaken> dragons_taken(const LiveMatch& match);

}
