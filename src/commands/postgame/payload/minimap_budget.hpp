#pragma once
#include <cstddef>
#include "base/core/json.hpp"

// What the player saw on the minimap is the largest thing in a payload: a sample for every moment of the match. Here it
// is thinned, always evenly.
namespace tarnivel::commands {

// So that the whole match's samples take at most so many bytes. False when they did.
bool thin_minimap_timeline(Json& payload, std::size_t most_bytes);
// The same by as much as the whole payload is too large; half a megabyte always stays.
std::size_t fit_minimap_timeline(Json& payload, std::size_t payload_budget);

Json minimap_of_window(const Json& evidence, double start, double end);  // a scene's few samples
Json minimap_reference(const Json& evidence);                            // without the samples, but where they are

}
