/*
 * Finds the player's lane opponents in a match and reads single facts about them and their lane.
 * Where an opponent, a level or a respawn time isn't certain, the answer is an empty list or
 * nullopt and not a guess, so callers must handle that first.
 */
#include "coach/lanes/lane_players.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::coach {

std::vector<const LivePlayer*> enemy_laners_for_role(MatchRole role, const LiveMatch& match) {
    std::vector<const LivePlayer*> laners;
    for (const MatchRole wanted : roles_beside(role)) {
        const LivePlayer* laner = match.enemy_in(wanted);
        // One missing opponent empties the list, or half a bottom lane would pass for a whole one.
        if (!laner) return {};
        laners.push_back(laner);
    }
    return laners;
}

std::optional<std::uint64_t> known_level(const LivePlayer& player) {
    constexpr std::uint64_t highest = 18;
    return player.level >= 1u && player.level <= highest ? player.level : std::nullopt;
}

std::optional<double> seconds_to_respawn(const LivePlayer& player) {
    // An unset timer fails the comparison with 0.
    return player.dead == true && player.respawns_in > 0 ? player.respawns_in : std::nullopt;
}

bool outer_turret_destroyed(const LiveMatch& match, std::string_view lane) {
    return std::ranges::any_of(match.events, [&](const LiveEvent& event) {
        const auto& turret = event.building;
        // The one before mid's inhibitor counts too: it can't fall while the outer one stands.
        return event.kind == LiveEvent::Kind::turret_killed && turret && ascii_equal(turret->lane, lane) &&
               (turret->tier == "outer" || (lane == "mid" && turret->tier == "base"));
    });
}

}
