#pragma once
#include <string_view>

// The map in three parts, for what isn't known any closer: "upper" holds the top lane and the baron's pit, "lower" the
// bottom lane and the dragon's; between them lies "mid".
namespace tarnivel {

// By the words for places that occur anywhere in the text; empty when there are none.
std::string_view map_band_from_text(std::string_view text);

// "same_side", "mid_adjacent", "opposite_side" or "unknown"
std::string_view map_band_relation(std::string_view band, std::string_view other);
std::string_view lane_side_relation(std::string_view lane, std::string_view band);

}
