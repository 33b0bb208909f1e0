#pragma once
#include <optional>
#include <string_view>

namespace tarnivel {

// A turret or inhibitor as the game's events name it
struct Structure {
    std::string_view team;  // "ORDER" or "CHAOS"
    std::string_view lane;  // "TOP", "MID" or "BOT"
    std::string_view tier;  // "outer", "inner", "base", "nexus" or "inhib"
    bool operator==(const Structure&) const = default;
};
std::optional<Structure> parse_structure_name(std::string_view name, bool is_inhibitor);
// "ORDER" or "CHAOS", also of one whose place can't be told; else empty
std::string_view structure_team(std::string_view name);

}
