#pragma once
#include <optional>
#include "base/core/json.hpp"

// Champions' icons that were recognised on the minimap: which of them can be trusted, and where they stand.
namespace tarnivel::evidence {

inline constexpr double map_extent = 14820;  // both axes begin at the lower left

struct MapPoint {
    double x = 0, y = 0;
    bool operator==(const MapPoint&) const = default;
};
double distance(MapPoint a, MapPoint b);

std::optional<MapPoint> entry_game_coord(const Json& entry);  // as it was written there, however sure it is
bool visual_identity_ambiguous(const Json& entry);
bool minimap_entry_confident(const Json& entry);
std::optional<MapPoint> minimap_evidence_from_entry(const Json& entry);
std::optional<MapPoint> usable_minimap_position(const Json& entry);  // seen, not estimated, and sure who it is

}
