#pragma once
#include <span>
#include <string>
#include <vector>
#include "services/evidence/minimap_evidence.hpp"

// Champions' icons on the minimap as boxes that can lie over one another, and whose they can be.
namespace tarnivel::coach {

// Whether an icon of that size can be there, and the map says where that is. The box is the minimap's.
bool presence_icon_plausible(const Json& entry, const evidence::PixelBox& minimap);
// The icon's box, by its size alone
std::optional<evidence::PixelBox> occlusion_icon_box(const Json& entry, const evidence::PixelBox& minimap);

// Whether the second icon hides the first one: it lies over its middle, and over a quarter of it.
bool box_covers(const evidence::PixelBox& hidden, const evidence::PixelBox& above);
bool entry_covers(const Json& hidden, const Json& above);

// A player of the match with all names of his champion
struct RosterPlayer {
    const Json& record;
    std::vector<std::string> names;

    bool is_called(std::string_view champion) const;
    bool lives() const { return record["isDead"].as_bool() == false; }  // and the game says so
};
std::vector<RosterPlayer> roster_players(const Json& snapshot);

}
