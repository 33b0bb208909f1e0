/*
 * Replays the match's events up to a given time into a map from lowercase lane to the seconds
 * until that inhibitor of the owner stands again.
 */
#include "coach/questions/pushes/fallen_inhibitors.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

std::map<std::string, double> fallen_inhibitors(const LiveMatch& match, Team owner, double game_time) {
    constexpr double returns_after = 300;  // seconds
    std::map<std::string, double> fallen;
    for (const LiveEvent& event : match.events) {
        if (!event.building || event.owner != owner || event.time > game_time) continue;
        const std::string lane = ascii_lower(event.building->lane);
        // Relies on events in order of time: an older respawn read later would erase a newer fall.
        if (event.kind == LiveEvent::Kind::inhibitor_respawned) fallen.erase(lane);
        if (const double left = event.time + returns_after - game_time;
            event.kind == LiveEvent::Kind::inhibitor_killed && left > 0)
            fallen[lane] = left;
    }
    return fallen;
}

}
