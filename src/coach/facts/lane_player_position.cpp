/*
 * Goes from a lane position to a player's record, from there to his champion's key, and by that
 * key to an icon on the minimap. Each step that finds nothing ends the search without a place, and
 * so does a second player or a second usable icon.
 */
#include "coach/facts/lane_player_position.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/lane_assignment.hpp"
#include "services/evidence/minimap_evidence.hpp"

namespace tarnivel::coach {

namespace {

// The game may not tell whether a player lives; then it is unknown, whatever the record says.
bool is_known_to_live(const Json& player) {
    // A missing first value isn't equal to false, so it fails; a missing observed one raises no
    // objection.
    return player["isDead"].as_bool() == false && player["observed"]["isDead"].as_bool() != false;
}

const Json* only_player(const Json& players, std::string_view team, std::string_view position, LaneSide side,
                        const Json& evidence) {
    const Json* found = nullptr;
    for (const Json& player : players.items()) {
        if (text_of(player["team"]) != team || assigned_lane_label(player, side == LaneSide::own, evidence) != position)
            continue;
        // A second match makes the first worthless, so the result is null, just as when nobody
        // fits.
        if (found) return nullptr;
        found = &player;
    }
    return found;
}

}

std::optional<MapPoint> lane_player_map_position(const Json& players, const Json& minimap_positions,
                                                 std::string_view own_team, std::string_view position, LaneSide side,
                                                 const Json& evidence) {
    if (own_team != "ORDER" && own_team != "CHAOS") return {};
    const std::string_view other_team = own_team == "ORDER" ? "CHAOS" : "ORDER";
    const Json* player = only_player(players, side == LaneSide::own ? own_team : other_team, position, side, evidence);
    // No player, a dead one and one of unknown state all end in an empty key, which must not go on
    // to the icons.
    const std::string champion = player && is_known_to_live(*player) ? player_champion_key(*player) : std::string();
    if (champion.empty()) return {};

    std::optional<MapPoint> found;
    for (const Json& icon : minimap_positions.items()) {
        // Icons name the side as seen by the player, records by team, hence the two ways to
        // compare.
        if (text_of(icon["team"]) != (side == LaneSide::own ? "ally" : "enemy")) continue;
        if (icon_champion_key(icon) != champion) continue;
        const auto point = evidence::usable_minimap_position(icon);
        // Only usable places compete: an icon without one neither counts nor spoils another, while
        // two usable ones give none, even at the same point.
        if (point && found) return {};
        if (point) found = point;
    }
    return found;
}

}
