#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/facts/arrivals.hpp"
#include "coach/facts/coach_live_context.hpp"
#include "coach/facts/objective_buffs.hpp"

// What questions about going to a fight or a great monster rest on
namespace tarnivel::coach {

struct FightQuestion {
    const CoachLiveContext& context;
    const Json& facts;  // build_live_match_facts
    const Json& plan;   // {destination, participationIntent}
    std::string_view locale;
    std::uint64_t now_ms = 0;

    std::string_view destination() const;
    double game_time() const { return context.game_time; }
    std::uint64_t captured_at_ms() const { return facts["capturedAtMs"].as_u64().value_or(0); }
    std::optional<double> move_speed() const;  // the player's
    const LivePlayer* self() const;
    Whereabouts whereabouts() const;
};

inline constexpr double near_enough = 3000;                           // to take part in a fight
inline constexpr double ally_place_holds = 5, enemy_place_holds = 2;  // seconds

bool is_of_side(const Json& player, std::string_view side);  // "ally" or "enemy", of the match's facts
bool is_other_ally(const Json& player);                      // a living one, and not the player himself

// Where everybody surely is at the moment, or was
class KnownPlaces {
public:
    explicit KnownPlaces(const FightQuestion& question);

    std::optional<MapPoint> of(const Json& player) const;         // now
    std::optional<MapPoint> last_seen(const Json& player) const;  // an enemy, however long ago

    const std::optional<MapPoint>& self() const { return self_; }
    const std::optional<MapPoint>& destination() const { return destination_; }
    const std::optional<RunningFight>& fight() const { return fight_; }
    std::vector<const Json*> near_destination(std::string_view side) const;  // the living, without the player
    std::optional<double> travel_seconds() const;                            // to the destination

    struct Buffs {
        BuffCounts allies, enemies;
    };
    std::optional<Buffs> buffs_near_destination() const;

private:
    struct Place {
        std::optional<MapPoint> now, last;
    };
    Place place_of(const Json& player) const;
    std::vector<const LivePlayer*> attendees(std::string_view side) const;

    const FightQuestion& question_;
    std::map<std::string, Place, std::less<>> players_;  // by their ids in the facts
    std::optional<MapPoint> self_, destination_;
    std::optional<RunningFight> fight_;
};

// From where the player sets out, for reckoning with how old that is
struct Origin {
    bool is_current = false;  // else from memory
    MapPoint at;
    double age = 0;
};
std::optional<Origin> own_origin(const FightQuestion& question);

// How long he needs at best from there, and by how much that may be off
struct BestArrival {
    double margin = 0, seconds = 0;
};
std::optional<BestArrival> best_arrival(std::optional<double> seconds, const Origin& origin);

}
