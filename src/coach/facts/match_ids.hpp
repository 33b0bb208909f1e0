#pragma once
#include <optional>
#include <string>
#include "base/game/live_match.hpp"

// How the coach's documents name the players and the events of a match
namespace tarnivel::coach {

std::string participant_id(const LivePlayer& player);  // "riot:Name#TAG"

// Of an event as the game or one of the program's own parts tells it
std::string event_id_of(const Json& event);  // "event_id_17"
std::optional<double> event_time_of(const Json& event);

}
