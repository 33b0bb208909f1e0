#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/facts/sightings.hpp"

// Who can be at a great monster, and when: for every player of the match, and for both teams together. What isn't known
// stays empty and is named among the unknowns. Times are seconds from now.
namespace tarnivel::coach {

// One moment of a match, and what is known of where everybody is
struct Whereabouts {
    const LiveMatch& match;
    const Json& evidence;  // what the minimap shows; null without
    const SightingsMemory& memory;
    double game_time = 0;
    std::uint64_t now_ms = 0;
    std::vector<std::optional<SeenPlace>> seen = {};  // in that frame, in the order of all players
};
Whereabouts whereabouts_of(Whereabouts moment);  // with who is seen

struct ArrivalRow {
    std::size_t index = 0;  // among all players
    std::string role, champion;
    bool is_ally = false, is_dead = false, has_teleport = false;
    bool is_missing = false;  // where he is isn't known well enough
    std::optional<double> respawn, arrival, teleport_arrival;
    std::optional<double> clear_delay = 0;  // until his lane's minions are dealt with; nothing where nobody looked

    std::optional<MapPoint> at;
    std::string_view source = "none";    // how that place is known
    std::optional<double> sighting_age;  // how old it is
    std::vector<std::string_view> unknowns;

    double margin() const;  // by how much the arrival of an ally may be off
};
ArrivalRow arrival_row(const LivePlayer& player, const LiveMatch& match);  // without his way

struct ArrivalModel {
    double begins = 0, lasts = 0;  // the fight
    std::vector<ArrivalRow> rows;
    std::vector<std::size_t> allies, allies_by_teleport, unsure_allies;  // who is there when it begins
    std::vector<std::size_t> enemies, possible_enemies;                  // who is there before it ends
    std::optional<std::size_t> own_jungler, enemy_jungler;
    bool is_scoreboard_only = false;  // nobody's place on the map is known
    std::vector<std::string_view> unknowns;

    const ArrivalRow* row_of(std::size_t index) const;
};

// The careful one counts an ally only when he comes for sure. The generous one counts everybody who may come, and knows
// how long somebody needs from home by a rule of thumb.
enum class Arrivals { careful, generous };
ArrivalModel objective_arrivals(const Whereabouts& whereabouts, std::string_view objective, double spawns_in,
                                Arrivals which);

// Who can be at a place within so many seconds, whatever it is that happens there
struct PointReach {
    std::vector<ArrivalRow> rows;
    std::vector<std::size_t> allies, unsure_allies;      // who is there by then, and of whom that isn't known
    std::vector<std::size_t> enemies, possible_enemies;  // who is there for sure, and who may be
    std::vector<std::string_view> unknowns;

    const ArrivalRow* row_of(std::size_t index) const;
};
PointReach point_reach(const Whereabouts& whereabouts, MapPoint at, double seconds);

inline constexpr double detour = 1.15;  // ways lead around walls
inline constexpr double teleport_seconds = 8;

Json arrival_row_json(const ArrivalRow& row, double game_time);
Json arrival_model_json(const ArrivalModel& model, double game_time);

}
