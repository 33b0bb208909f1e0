#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/map_geometry.hpp"

// Champions' icons that were recognised on the minimap: which of them can be trusted, and where they stand.
namespace tarnivel::evidence {

// In pixels, as [x1, y1, x2, y2]; none for anything that isn't a real box
struct PixelBox {
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    double width() const { return x2 - x1; }
    double height() const { return y2 - y1; }
    bool operator==(const PixelBox&) const = default;
};
std::optional<PixelBox> parse_minimap_box(const Json& value);

// The champion that an icon's fields name, in the form in which champions are compared; empty when they name none, or
// two.
struct NamedChampion {
    std::string key;
    bool conflict = false;  // two
};
NamedChampion champion_field_text(const Json& entry);

std::optional<MapPoint> entry_game_coord(const Json& entry);  // as it was written there, however sure it is
bool visual_identity_ambiguous(const Json& entry);
// How the place of a hidden icon was found, and what its confidence then means, where that is one of the known ways
void copy_position_recovery(Json& target, const Json& entry);
bool minimap_entry_confident(const Json& entry);
std::optional<MapPoint> minimap_evidence_from_entry(const Json& entry);
std::optional<MapPoint> entry_minimap_point(const Json& entry);      // sure who it is, seen or estimated
std::optional<MapPoint> usable_minimap_position(const Json& entry);  // seen, not estimated, and sure who it is

// The same for an icon of which only one player of the match can be meant, and that was seen in this very frame. The
// icon needn't name a frame.
std::optional<MapPoint> official_roster_binding(const Json& entry, const Json& frame);
bool is_bound_to_roster(const Json& entry);  // only one player can be meant

// The list of icons, which stands in several places; none when the copies differ.
const Json* minimap_positions_array(const Json& evidence);

// The lane that the player's camera looks at ("top", "mid" or "bot"), by the camera's frame on the minimap
std::optional<std::string_view> minimap_camera_view_evidence(const Json& observation);
std::optional<std::string_view> camera_current_lane(const Json& camera);
std::optional<std::string_view> evidence_lane_region(const Json& entry);  // the lane that an icon lies in

}
