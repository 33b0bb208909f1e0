#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"
#include "coach/facts/enemy_anchors.hpp"
#include "coach/facts/fight_clock.hpp"
#include "coach/facts/jungler_visibility.hpp"

namespace tarnivel::coach {

// The last time that an enemy was seen on the minimap
struct EnemySighting {
    double game_time = 0;
    MapPoint at;
    std::string_view side;  // "upper", "lower" or "mid"
};
Json sighting_json(const EnemySighting& sighting);

// Where everybody was last seen in this match, and which enemies are dead
struct SightingsMemory {
    template <class T>
    using ByChampion = std::map<std::string, T, std::less<>>;

    std::string game_key;
    double last_game_time = 0;
    ByChampion<EnemySighting> enemies;  // the living ones
    AllyTracks allies;
    ByChampion<std::optional<double>> dead_enemies;  // when they are expected back
    ByChampion<double> revived_enemies;              // since when they are
    EnemyAnchors anchors;
    FightClock fights;

    // The last frames that were taken in: of the minimap, and of the map on a panel, which shows allies alone
    std::string frame_key, panel_frame_key;
    std::optional<double> frame_time, panel_frame_time;

    struct {
        JunglerVisibility visibility;
        std::optional<bool> dead;
        std::optional<double> revived_at;
        std::optional<EnemySighting> last;
        std::optional<std::uint64_t> counted_seen_at_ms;
        std::uint64_t sequence = 0;  // how many times he came into sight
        std::map<std::string_view, EnemySighting> last_by_side;
        std::map<std::string_view, std::uint64_t> sequence_by_side;
    } jungler;  // the enemy's

    bool sees_the_map_at(double game_time) const;  // the minimap was read just before
};

// Takes in a moment of the match, and the frame that shows it: who lives, who was seen where, who fights
void remember_moment(SightingsMemory& memory, std::string_view game_key, const LiveMatch& match,
                     const Json& visual_evidence, std::uint64_t now_ms);

// Between ticks only the enemy jungler is looked for. True when he comes into sight.
bool look_for_enemy_jungler(SightingsMemory& memory, std::string_view game_key, const LiveMatch& match,
                            const Json& visual_evidence, std::uint64_t now_ms);
bool note_jungler_seen(SightingsMemory& memory, std::uint64_t observed_at_ms, std::uint64_t fresh_for_ms);
// When a fresh reading of the minimap shows him; nothing when none does.
std::optional<std::uint64_t> fresh_minimap_sightings(SightingsMemory& memory, std::string_view game_key,
                                                     const LiveMatch& match, const Json& map_position_evidence,
                                                     std::uint64_t now_ms);
// Takes over where such a reading shows him. False when that was known already.
bool record_minimap_jungler_position(SightingsMemory& memory, std::string_view game_key, const LiveMatch& match,
                                     const Json& map_position_evidence, std::uint64_t now_ms);

// Where the newest frame of the minimap shows the players, in the order of all players, and how long ago it was taken
struct SeenPlace {
    MapPoint at;
    double age = 0;  // game seconds
};
std::vector<std::optional<SeenPlace>> places_on_minimap(const SightingsMemory& memory, const LiveMatch& match,
                                                        double game_time, const Json& evidence, std::uint64_t now_ms);

// Whether what was read from the minimap belongs to this match and is fresh.
bool minimap_receipt_positions(const Json& evidence, std::string_view game_key, std::uint64_t now_ms);

// The enemy jungler's last sighting, {gameTime, side}, while it is at most 30 seconds old; else null.
Json fresh_battlefield_facts(const SightingsMemory& memory, std::string_view game_key, double game_time);

// Why a tick has or hasn't seen any enemy, in the order of the heartbeat's counters
enum class SightingSituation : std::uint8_t {
    suspended,
    stale,
    no_roster_match,
    dead,
    no_map,
    no_enemy_marker,
    rejected_marker,
    measured
};
SightingSituation count_enemy_sightings(const LiveMatch& match, const Json& visual_evidence, std::uint64_t now_ms);

}
