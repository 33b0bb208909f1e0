#pragma once
#include "base/game/live_match.hpp"

// How each of the game's events becomes a record of normalize_domain_events; null where it tells nothing of use.
namespace tarnivel::coach {

Json normalize_champion_kill(const Json& event, const LiveMatch& match);
Json normalize_plate(const Json& event, const LiveMatch& match);
Json normalize_tower(const Json& event, const LiveMatch& match);
Json normalize_objective(const Json& event, const LiveMatch& match);

// Events that the program's own parts add to those of the game
Json normalize_counter_jungle_camp(const Json& event, const LiveMatch& match);
Json normalize_soft_opportunity(const Json& event);

// "plate", "first_tower", "inner", "inhibitor" and so on, by what the event itself says
std::string_view classify_tower_kind(const Json& event);

}
