#pragma once
#include <span>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

// What the events of a match say about each other and about the player's tasks. Domain events are those of
// normalize_domain_events.
namespace tarnivel::coach {

bool is_kill_with_player(const Json& domain_event);  // an enemy's death in which the player had a part
bool is_inferred_kill(const Json& domain_event);     // by the change of somebody's score, not told by the game
bool is_own_tower(const Json& domain_event);         // taken by his side, also a plate
std::string_view event_tower_kind(const Json& domain_event);
std::string_view event_objective_type(const Json& domain_event);  // empty where it doesn't say
bool is_great_monster(std::string_view objective_type);

// What the player's team got within so many seconds of a moment, at most four: {type, sourceEventName, sourceEventId,
// gameTimeSec}.
std::vector<Json> counter_jungle_events(const LiveMatch& match, double time, double window);

// Those in which the player had a part in killing the enemy's jungler, with their points and label
std::vector<Json> enemy_jungler_kill_events(std::span<const Json> domain_events);

// Whether the events tell every death of the player that the scoreboard counts
bool deaths_accounted_by_events(std::span<const Json> domain_events, const LiveMatch& match);

// Whether the other side took a great monster within so many seconds
bool support_objective_events(std::span<const Json> domain_events, double time, double window);

// Whether a task's item is a kill that the other side answered so. Such kills are dropped from the items of a task.
bool kill_participation_near_objective(const Json& item, std::span<const Json> domain_events, double window);
void drop_kill_participations_near_objectives(std::vector<Json>& items, std::span<const Json> domain_events);

}
