#include "coach/questions/destinations.hpp"
#include <algorithm>

namespace tarnivel::coach {

std::span<const Destination> destinations() {
    static constexpr Destination all[] = {{"top", {2500, 12300}},    {"mid", {7400, 7400}},    {"bot", {12300, 2500}},
                                          {"dragon", {9945, 4312}},  {"baron", {5000, 10400}}, {"grubs", {5000, 10400}},
                                          {"herald", {5000, 10400}}, {"elder", {9945, 4312}}};
    return all;
}

std::optional<MapPoint> destination_point(std::string_view name) {
    const auto found = std::ranges::find(destinations(), name, &Destination::name);
    return found == destinations().end() ? std::nullopt : std::optional(found->at);
}

}
