#pragma once
#include <optional>
#include "platform/system/bounds.hpp"

namespace tarnivel::mayhem {

// The row of champions in the League client's window during a draft, over which the draft's overlay lies. In logical
// pixels; nothing for a window that is too small.
struct MayhemHeroSlotStrip {
    double left = 0, top = 0, width = 0, height = 0, unit = 0;
    bool operator==(const MayhemHeroSlotStrip&) const = default;
};
std::optional<MayhemHeroSlotStrip> mayhem_hero_slot_strip(const Bounds& client, double scale);

}
