/*
 * Keeps a fixed table of named places on the map and looks up their points by exact name.
 */
#include "coach/questions/destinations.hpp"
#include <algorithm>
#include "base/game/map_pits.hpp"

namespace tarnivel::coach {

std::span<const Destination> destinations() {
    // Static storage keeps the returned span valid for good. Several names may share a point, as
    // baron, grubs and herald do.
    static constexpr Destination all[] = {{"top", {2500, 12300}}, {"mid", {7400, 7400}}, {"bot", {12300, 2500}},
                                          {"dragon", dragon_pit}, {"baron", baron_pit},  {"grubs", baron_pit},
                                          {"herald", baron_pit},  {"elder", dragon_pit}};
    return all;
}

std::optional<MapPoint> destination_point(std::string_view name) {
    const auto found = std::ranges::find(destinations(), name, &Destination::name);
    return found == destinations().end() ? std::nullopt : std::optional(found->at);
}

}
