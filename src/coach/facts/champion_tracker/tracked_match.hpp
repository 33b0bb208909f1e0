#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"
#include "base/game/map_geometry.hpp"

// What the champion tracker reads of one moment: the players who can be told from each other, and what was seen of
// them.
namespace tarnivel::coach {

enum class ChampionLife : std::uint8_t { unknown, alive, dead };

struct TrackedPlayer {
    const LivePlayer* told;  // by the game
    std::string key;
    std::string_view team;
    std::string_view relation;
    ChampionLife life;
};

struct MinimapIcon {
    const Json* entry;
    std::string key;
    std::string_view team;  // "ally" or "enemy"
    std::optional<MapPoint> at;
};

struct TrackedMatch {
    const LiveMatch& told;  // by the game
    double game_time;
    std::uint64_t now_ms;
    std::string self_key;
    std::string_view self_team;
    std::optional<double> self_speed;
    std::vector<TrackedPlayer> players;  // only those whose champion is the only one of its kind in the team

    const Json* visible = nullptr;  // what the screen shows, when that can be used as a whole
    std::vector<MinimapIcon> icons;
    bool allies_only = false;  // the icons vouch for nobody else
    double seen_at;            // when the icons were, in game seconds
    double seen_age() const;

    std::string_view side_of(std::string_view team) const { return team == self_team ? "ally" : "enemy"; }
};

struct TrackerMoment {
    const LiveMatch& match;
    const Json& evidence;  // what the health bars and the minimap show; may be null
    std::uint64_t now_ms = 0;
    std::string_view game_id;
    std::string_view session_key;
};
// None unless it is clear who the local player is.
std::optional<TrackedMatch> read_tracked_match(const TrackerMoment& moment, double game_time);

// Where the minimap shows a champion: more than one place when his icon was recognised twice
std::vector<MapPoint> champion_positions(const TrackedMatch& match, std::string_view key, std::string_view team);
// Who of the same team is close to a place
std::vector<std::string> anchor_peer_keys(const TrackedMatch& match, MapPoint at, std::string_view key,
                                          std::string_view team);

}
