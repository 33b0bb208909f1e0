/*
 * Derives from two render documents whether the fog of war was off throughout, and words the
 * result for the clip's record.
 */
#include "commands/postgame/clips/replay_vision.hpp"

namespace tarnivel::commands {

Json replay_vision(const Json& before, const Json& after) {
    const auto fog = before["fogOfWar"].as_bool();
    // Both have to give the same value: off twice is "hidden", on twice is "shown", and a change
    // or a missing value is "unknown". "fogOfWarApiValue" still carries the first one then.
    const bool is_consistent = fog && after["fogOfWar"].as_bool() == fog;
    const bool shows_all = is_consistent && !*fog;
    return Json::object({{"visionMode", shows_all ? "spectator_omniscient" : "unknown"},
                         {"fogOfWarState", !is_consistent ? "unknown"
                                           : shows_all    ? "hidden"
                                                          : "shown"},
                         {"visionAttribution", !is_consistent ? "unverified"
                                               : shows_all    ? "observer_full_map"
                                                              : "team_or_player_scope_unverified"},
                         {"fogOfWarApiValue", fog},
                         {"visionVerified", shows_all},
                         {"stateConsistent", is_consistent}});
}

}
