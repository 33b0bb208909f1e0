/*
 * Turns the name of a turret or inhibitor into team, lane and tier. The spelling with words is
 * tried first, then the one with digits, and no name fits both. A structure comes out only when
 * all three are known, while the team alone can be had from less. The fields view string literals,
 * so they outlive the name.
 */
#include "base/game/structures.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

// A failed try leaves the text as it was, so several prefixes can be tried in turn.
bool drop_prefix(std::string_view& text, std::string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

// "Turret_TOrder_L2_P3_…", "Inhib_TChaos_L1_P1_…"
std::optional<Structure> parse_by_words(std::string_view name, bool is_inhibitor) {
    // Names with digits can get past this too: "Turret_T1_L_03_A" is turned away below, as its
    // first part is "1".
    if (!drop_prefix(name, is_inhibitor ? "Inhib_T" : "Turret_T")) return {};
    const auto parts = split(name, '_');
    if (parts.size() < 3 || (parts[0] != "Order" && parts[0] != "Chaos")) return {};
    Structure found{.team = parts[0] == "Order" ? "ORDER" : "CHAOS"};
    found.lane = parts[1] == "L0" ? "BOT" : parts[1] == "L1" ? "MID" : parts[1] == "L2" ? "TOP" : "";
    const std::string_view place = parts[2];
    if (is_inhibitor)
        found.tier = place == "P1" ? "inhib" : "";
    else if (place == "P4" || place == "P5")
        found.tier = found.lane == "MID" ? "nexus" : "";
    else
        found.tier = place == "P1" ? "base" : place == "P2" ? "inner" : place == "P3" ? "outer" : "";
    return found.lane.empty() || found.tier.empty() ? std::nullopt : std::optional(found);
}

// In the middle lane 01 and 02 are nexus turrets, so the other tiers lie two higher: outer is 05
// there, but 03 on a side lane.
std::string_view turret_tier(std::string_view lane, std::string_view number) {
    if (lane != "MID") return number == "03" ? "outer" : number == "02" ? "inner" : number == "01" ? "base" : "";
    if (number == "02" || number == "01") return "nexus";
    return number == "05" ? "outer" : number == "04" ? "inner" : number == "03" ? "base" : "";
}

// "Turret_T1_L_03_A", "Turret_T200_L_03_A", "Barracks_T2_C1"
std::optional<Structure> parse_by_digits(std::string_view name, bool is_inhibitor) {
    if (!drop_prefix(name, is_inhibitor ? "Barracks_T" : "Turret_T")) return {};
    Structure found{.team = drop_prefix(name, "1_") || drop_prefix(name, "100_")   ? "ORDER"
                            : drop_prefix(name, "2_") || drop_prefix(name, "200_") ? "CHAOS"
                                                                                   : ""};
    if (found.team.empty() || name.empty()) return {};
    found.lane = name[0] == 'L' ? "TOP" : name[0] == 'C' ? "MID" : name[0] == 'R' ? "BOT" : "";
    // "L_03_A" becomes "_03_A", where the two characters after the underscore are the number; "C1"
    // becomes "1".
    name.remove_prefix(1);
    if (is_inhibitor) {
        found.tier = name.contains('1') ? "inhib" : "";
    } else if (const std::size_t end = name.find('_'); end != name.npos && name.size() >= end + 3) {
        found.tier = turret_tier(found.lane, name.substr(end + 1, 2));
    }
    return found.lane.empty() || found.tier.empty() ? std::nullopt : std::optional(found);
}

}

std::optional<Structure> parse_structure_name(std::string_view name, bool is_inhibitor) {
    if (auto found = parse_by_words(name, is_inhibitor)) return found;
    return parse_by_digits(name, is_inhibitor);
}

// "Turret_T1_C_07_A" has no known tier and doesn't parse, yet its team is ORDER here.
std::string_view structure_team(std::string_view name) {
    const auto begins = [&](std::initializer_list<std::string_view> words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return name.starts_with(word); });
    };
    if (name.contains("_TOrder_") || begins({"Turret_T1_", "Turret_T100_", "Barracks_T1_", "Barracks_T100_"}))
        return "ORDER";
    if (name.contains("_TChaos_") || begins({"Turret_T2_", "Turret_T200_", "Barracks_T2_", "Barracks_T200_"}))
        return "CHAOS";
    return {};
}

}
