#pragma once
#include <cstddef>
#include <optional>
#include <vector>
#include "commands/postgame/scenes/scene_metadata.hpp"

// Of a match's hundreds of events, the few that a review tells of. Both give them in the order of time.
namespace tarnivel::commands {

// What is worth a scene, and nothing twice
std::vector<std::size_t> timeline_scenes(const SceneContext& context);

// So many, spread over the match: the player's own come first, but each phase and each side's objectives have a part
std::vector<std::size_t> spread_events(std::span<const Json> events, std::string_view focus_slot, std::size_t limit);

}
