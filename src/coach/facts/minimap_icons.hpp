#pragma once
#include <optional>
#include "services/evidence/minimap_evidence.hpp"

// Champions' icons on the minimap: whose they are, and as boxes that can lie over one another
namespace tarnivel::coach {

// The confidence from which on an icon is believed to be that champion's
inline constexpr double sure_icon = 0.55;
// Whether its source isn't sure whose it is. Without a confidence, or with 0, it only doesn't tell.
bool is_doubtful_icon(const Json& icon);

// Whether an icon of that size can be there, and the map says where that is. The box is the minimap's.
bool presence_icon_plausible(const Json& entry, const evidence::PixelBox& minimap);
// The icon's box, by its size alone
std::optional<evidence::PixelBox> occlusion_icon_box(const Json& entry, const evidence::PixelBox& minimap);

// Whether the second icon hides the first one: it lies over its middle, and over a quarter of it.
bool box_covers(const evidence::PixelBox& hidden, const evidence::PixelBox& above);
bool entry_covers(const Json& hidden, const Json& above);

}
