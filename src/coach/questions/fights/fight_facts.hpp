#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/questions/fights/known_places.hpp"

namespace tarnivel::coach {

struct FightFactsAnswer {
    std::string voice_line, caption;
    std::string way;                    // how long it takes him
    std::string conclusion, situation;  // what is read of it during a match
    Json evidence;
};
// Whether to go somewhere, answered by facts alone: how long it takes, who is there, and who is ahead in what. None
// where nothing of it is known.
std::optional<FightFactsAnswer> tell_fight_facts(const FightQuestion& question, const KnownPlaces& places);

// The great monster that is in the pit to which the player would go, or appears there soon; empty without one.
std::string_view monster_to_join(const Json& facts, std::string_view destination);
// Whether he would go to a monster, and not to a lane, a teammate or a fight
bool names_a_monster(std::string_view destination);

}
