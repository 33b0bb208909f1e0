#pragma once
#include <cstddef>
#include "base/core/json.hpp"

// What a scene of a match is shown with
namespace tarnivel::commands {

// From an entry of the recording's index of scenes. The payload may be null: then there are no official events.
Json recorded_scene(const Json& payload, const Json& entry, std::size_t position, bool in_english);

Json scene_challenge_refs(const Json& payload);
Json scene_minimap_summary(const Json& payload, double time, double start, double end);
bool has_minimap_evidence(const Json& payload);

}
