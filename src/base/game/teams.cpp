/*
 * Turns the game's words for the sides into Team values and back, matching exact capitals.
 */
#include "base/game/teams.hpp"

namespace tarnivel {

Team team_named(std::string_view text) {
    return text == "ORDER" ? Team::order : text == "CHAOS" ? Team::chaos : Team::unknown;
}

std::string_view team_label(Team team) { return team == Team::order ? "ORDER" : team == Team::chaos ? "CHAOS" : ""; }

}
