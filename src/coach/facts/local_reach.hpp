#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>
#include "base/core/json.hpp"
#include "base/game/map_geometry.hpp"

namespace tarnivel::coach {

// Who can be at a place within so many seconds, by the battlefield_view(); he himself isn't among the allies.
struct Reach {
    std::vector<const Json*> near;
    std::int64_t unknown = 0;  // nobody can tell of so many

    std::int64_t surely() const { return static_cast<std::int64_t>(near.size()); }
    std::vector<std::size_t> places() const;  // among all players
};
Reach enemies_in_reach(const Json& battlefield, MapPoint at, double seconds);
Reach allies_in_reach(const Json& battlefield, MapPoint at, double seconds);

}
