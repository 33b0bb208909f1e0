#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/questions/fights/known_places.hpp"

namespace tarnivel::coach {

struct FightFactsAnswer {
    std::string voice_line, caption;
    Json evidence;
};
// Whether to go somewhere, answered by facts alone: how long it takes, who is there, and who is ahead in what. None
// where nothing of it is known.
std::optional<FightFactsAnswer> tell_fight_facts(const FightQuestion& question, const KnownPlaces& places);

// The great monster that appears soon where the player would go; empty without one.
std::string_view objective_soon_there(const Json& facts, std::string_view destination);

}
