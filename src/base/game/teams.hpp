#pragma once
#include <fmt/format.h>
#include <cstdint>
#include <string_view>

namespace tarnivel {

// The two sides of a match
enum class Team : std::uint8_t { order, chaos, unknown };

Team team_named(std::string_view text);  // of the game's own word, "ORDER" or "CHAOS"
std::string_view team_label(Team team);  // that word, for documents and logs; empty for an unknown one
constexpr Team other_team(Team team) {
    return team == Team::order ? Team::chaos : team == Team::chaos ? Team::order : Team::unknown;
}

}

template <>
struct fmt::formatter<tarnivel::Team> : fmt::formatter<std::string_view> {
    auto format(tarnivel::Team team, fmt::format_context& context) const {
        return fmt::formatter<std::string_view>::format(tarnivel::team_label(team), context);
    }
};
