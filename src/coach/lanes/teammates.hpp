#pragma once
#include "coach/lanes/status_scene.hpp"

// The other members of the player's team: how far they are, and whether they could join a fight.
namespace tarnivel::coach {

// None when nobody can say which role he plays.
std::optional<TeammateState> build_teammate_state(const Json& player, const StatusScene& scene);
bool teammate_ready(const TeammateState& teammate);

// How the records of a decision tell them
Json companion_status_rows(std::span<const TeammateState> teammates);

}
