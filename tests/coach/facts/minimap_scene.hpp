#pragma once
#include "support/parsed.hpp"

// What is seen of a match on a minimap of 200 by 200 pixels, where an icon takes 20 by 20.
namespace tarnivel::coach {

constexpr double map_units_per_pixel = 14820.0 / 200;

// Ahri is the player. Garen and Lux are on her side, Zed isn't.
inline Json minimap_match() {
    return parsed(R"({"activePlayer":{"riotId":"Me#1"},"allPlayers":[
        {"riotId":"Me#1","championName":"Ahri","team":"ORDER","isDead":false},
        {"riotId":"Top#1","championName":"Garen","team":"ORDER","isDead":false},
        {"riotId":"Bot#1","championName":"Lux","team":"ORDER","isDead":false},
        {"riotId":"They#1","championName":"Zed","team":"CHAOS","isDead":false}]})");
}

// By the icon's middle
inline Json minimap_icon(std::string_view champion, std::string_view team, double x, double y = 100) {
    return Json::object(
        {{"champion", champion},
         {"team", team},
         {"confidence", 0.9},
         {"bindingAuthority", "official_roster_unique_token"},
         {"bbox_minimap", Json::array({x - 10, y - 10, x + 10, y + 10})},
         {"game_coord", Json::object({{"x", x * map_units_per_pixel}, {"y", (200 - y) * map_units_per_pixel}})}});
}

inline Json minimap_frame(std::string_view id, std::uint64_t observed_at_ms, Json icons) {
    return Json::object({{"availability", parsed(R"({"usable":true})")},
                         {"sourceFrameId", id},
                         {"observedAtMs", observed_at_ms},
                         {"freshForMs", 1200},
                         {"minimap", parsed(R"({"box":[10,20,210,220]})")},
                         {"minimap_positions", std::move(icons)}});
}

}
