#pragma once
#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include "base/game/live_match.hpp"
#include "base/game/map_geometry.hpp"

// Kills that lie close together in time and place are one fight. The clock knows those of the last two minutes. Times
// are game seconds.
namespace tarnivel::coach {

struct SightingsMemory;

struct FightKill {
    enum class Victim : std::uint8_t { enemy, ally, unknown };

    double time = 0, noted_at = 0;
    std::string key;
    std::uint64_t event = 0;  // its id
    Victim victim = Victim::unknown;
    std::optional<MapPoint> at;  // where the victim was seen last before
};

struct FightClock {
    std::deque<FightKill> kills;          // the oldest first
    std::optional<double> dropped_until;  // kills up to then are never taken in again
    std::optional<double> confused_at;    // when events contradicted one another
    bool can_read_events = false;
};
// Takes in the kills of the match with what the memory, whose clock this is, knows of places.
void update_fight_clock(SightingsMemory& memory, const LiveMatch& match);

struct RunningFight {
    std::string first_kill;  // its key
    double began_at = 0;
    double lasts = 0, last_kill_age = 0;  // since the first kill, and since the last one
    std::size_t deaths = 0;
    MapPoint centre;
    std::optional<double> last_ally_death_age;
};
// The fight that is going on somewhere; none when that can't be said.
std::optional<RunningFight> current_fight(const FightClock& clock, double game_time);

struct FightNearby {
    std::optional<RunningFight> fight;
    bool is_known = false;  // else there may be one or not
};
FightNearby fight_near(const FightClock& clock, MapPoint at, double game_time);

}
