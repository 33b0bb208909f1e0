#pragma once
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the team made of the side of the map that the top laner held: domain events, each with what it stands for
struct StrongsideCoverEntry {
    std::string_view kind;
    Json event;
};
inline constexpr std::string_view strongside_cover_pick = "strongside_cover_pick";
inline constexpr std::string_view strongside_cover_tower = "strongside_cover_tower";

inline void tag_strongside_cover(std::vector<StrongsideCoverEntry>& evidence, std::string_view kind,
                                 std::vector<Json> events) {
    for (Json& event : events) evidence.push_back({kind, std::move(event)});
}

}
