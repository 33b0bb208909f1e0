#pragma once
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/game/live_match.hpp"
#include "coach/facts/arrivals.hpp"

// Who is in time for what. Times are seconds from now.
namespace tarnivel::coach {

// When somebody can be there at best; none for who may cross the whole map, and where it isn't known.
std::optional<double> earliest_possible_arrival(const ArrivalRow& row);

// Whether the player is early or late, and the figure that says so
struct ArrivalFact {
    std::string_view code;  // "arrival_in_time" or "arrival_too_late"
    std::string_view kind;  // "arrivalLeadSec", "arrivalLagSec", "remainingP20Sec" or "elapsedSec"
    std::optional<double> value;

    Json to_json() const;
};
// Against whoever comes first to a fight that hasn't begun; the tolerance is what the estimate may be off.
std::optional<ArrivalFact> arrival_before(std::optional<double> own, std::optional<double> first,
                                          std::optional<double> tolerance);
// Against how long a running fight will go on: for so long four times out of five, and once out of five
struct FightRemains {
    std::optional<double> surely, at_most, elapsed;
};
std::optional<ArrivalFact> arrival_during(std::optional<double> own, const FightRemains& remains);

// How many enemies can be at a great monster within so many seconds, and why: {"can:walk": 2, "cannot:too_far": 3}
struct EnemyReach {
    std::size_t count = 0;
    Json reasons = Json::object();
    std::vector<bool> comes;  // in the order of the rows of enemies
};
EnemyReach enemies_who_reach(const ArrivalModel& model, const LiveMatch& match, MapPoint pit, double seconds);

}
