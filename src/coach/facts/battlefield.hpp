#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/facts/sightings.hpp"

namespace tarnivel::coach {

// Everybody's whereabouts at this moment: {gameTime, team, meIndex, me, observationCurrent, enemies, allies}. Null
// without the player's team.
Json battlefield_view(const SightingsMemory& memory, const LiveMatch& match, double game_time);

// What reminders can ask about the map: the enemy jungler, that view, the waves of minions, and how the allies are.
// Empty for another match than the remembered one. The evidence is null when nothing of use is seen.
Json build_battlefield_facts(const SightingsMemory& memory, const TickView& tick, const Json& evidence);

}
